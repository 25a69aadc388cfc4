#pragma once
#include "engine/core/Component.h"
#include "engine/render/Enrolled.h"
#include "engine/render/Material.h"

#include <memory>

namespace Engine {

class FrameWriter;
struct RecordSpace;
struct ViewDescription;

/// Something that cameras see.
class Renderer : public Component, public Enrolled<Renderer> {
public:
    std::shared_ptr<Material> material;
    ShaderValues overrides; ///< values of this renderer alone, before the material's
    bool castsShadows = true, receivesShadows = true;
    bool standsStill = false; ///< its shadow is kept (see `ShadowPlan`, which tells)

    virtual Bounds WorldBounds() const = 0;

    /// Hands over what is to be drawn. Called while the renderer is active, once a frame.
    virtual void Describe(FrameWriter& writer) {}
    /// Fills its records for one view that sees it. `FrameWriter::Heads` tells how many vectors each shape has.
    virtual void WriteRecords(const RecordSpace& records, const ViewDescription& view) const {}
};

} // namespace Engine
