#pragma once
#include "engine/render/CellChunk.h"
#include "engine/render/FrameDescription.h"

#include <span>

namespace Engine {

/// Occlusion culling in software: the depth of a view's near faces, in a small picture that the game's thread draws. What they
/// hide is never handed to OpenGL. `Sight` tells the rooms that a view reaches, this what stands behind something in the open.
class Foreground {
public:
    void Begin(const ViewDescription& view);
    void Clear() { depths.clear(); } ///< nothing hides anything
    /// Faces of a chunk, whose corners are told in cells.
    void Add(const CellChunk& chunk, std::span<const BatchRange> runs, const Mat4& toWorld);
    bool Hides(const Bounds& box, const Mat4& toWorld = Mat4{1}) const;

private:
    static constexpr int Width = 640, Height = 360;

    void AddFace(std::span<const Vec3> corners);

    Mat4 toScreen{1}, toPicture{1}; ///< −1..1 both ways; pixels
    std::vector<float> depths;      ///< row by row, 0 at the far plane
};

} // namespace Engine
