#pragma once
#include "engine/render/MeshRenderer.h"

#include <string>

namespace Engine {

/// A line of writing that stands in the world, with its middle on the object. It reads for who looks along the object's
/// forward, and stays sharp from near.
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
