#pragma once
#include "engine/render/MeshRenderer.h"

#include <string>

namespace Engine {

/// A line of text in the world, centred on the object, and readable to a viewer who looks along the object's forward. It stays
/// sharp from nearby.
class TextMesh : public MeshRenderer {
public:
    TextMesh();

    float size = 1; ///< em height in metres
    void Write(std::string to);
    const std::string& Text() const { return text; }
    void SetColor(Color color, float brightness = 1);

    void Describe(FrameWriter& writer) override;

private:
    void Layout();

    std::string text;
    uint32_t version = 0; ///< of the atlas, when it was laid out; 0: not yet
};

} // namespace Engine
