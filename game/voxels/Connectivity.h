#pragma once

namespace Korvane::Voxels {

/// What holds a world's cells in place; whatever is not held breaks off.
enum class Connectivity {
    None,   ///< nothing ever breaks off
    Ground, ///< held by its bottom layer (local y = 0)
    Core,   ///< held by its core cells while enough are left
    Free,   ///< the largest piece stays
    Span,   ///< a bridge, held at both ends
    Hung    ///< held by its top slices
};

} // namespace Korvane::Voxels
