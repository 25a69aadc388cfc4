#pragma once
#include "engine/core/Component.h"
#include "game/common/Korvane.h"

namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Gameplay {

/// The fall of one huge piece, in stages. It isn't staged yet: all pieces fall freely.
class BigCollapse : public Component {
public:
    /// Offered a fragment that has just broken from a structure; true when it takes the piece over.
    static bool Take(Voxels::VoxelWorld& /*source*/, Voxels::VoxelWorld& /*piece*/, int /*voxels*/) { return false; }
};

} // namespace Korvane::Gameplay
