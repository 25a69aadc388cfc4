#pragma once
#include "engine/core/Component.h"
#include "engine/core/SceneObject.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {

/// Marks the pieces of a fusion vault, set by their builders: what becomes of a piece when the heap bursts, and where shots may
/// open it. A piece can have several marks.
///
///     VaultPart::Mark(panel, VaultPart::Wall | VaultPart::Solid | VaultPart::Outer);
class VaultPart : public Component {
public:
    enum Trait : unsigned {
        Whole = 1,   ///< comes down in one, as bridges do
        Ceiling = 2, ///< pieces drop out of it
        Wall = 4,    ///< pieces burst out of it, into the hall
        Solid = 8,   ///< can be shot open near the mouths of tunnels only
        Outer = 16   ///< nothing lies behind it: deep inside it can't be broken
    };

    static void Mark(const Voxels::VoxelWorld& piece, unsigned traits) { piece.Object().Add<VaultPart>().traits = traits; }
    static bool Is(const Voxels::VoxelWorld& piece, Trait trait)
    {
        const auto* part = piece.Object().Get<VaultPart>();
        return part && part->traits & trait;
    }

private:
    unsigned traits = 0;
};

} // namespace Korvane::Gameplay
