#pragma once

namespace Korvane::Voxels {

/// How a world's cells are held in place; those that nothing holds break off.
enum class Connectivity {
    None,   ///< nothing ever breaks off
    Ground, ///< held by its bottom layer (local y = 0)
    Core,   ///< held by its core cells while enough are left
    Free,   ///< the largest piece stays
    Span,   ///< a bridge, held at both ends
    Hung    ///< held by its top slices
};

} // namespace Korvane::Voxels
