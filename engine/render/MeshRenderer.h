#pragma once
#include "engine/render/Mesh.h"
#include "engine/render/Renderer.h"

namespace Engine {

class MeshRenderer : public Renderer {
public:
    std::shared_ptr<Mesh> mesh;
    int order = 0; ///< among transparent things at the same place, higher lies on top
    Bounds WorldBounds() const override;
    void Describe(FrameWriter& writer) override;
};

} // namespace Engine
