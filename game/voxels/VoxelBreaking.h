#pragma once
#include "engine/core/Event.h"
#include "engine/core/Math.h"
#include "game/voxels/VoxelPalette.h"

#include <functional>
#include <vector>

namespace Engine {
class MovingBody;
class SceneObject;
} // namespace Engine

namespace Korvane::Voxels {

class VoxelWorld;

/// A cell that flies off by itself.
struct LooseCube {
    Vec3 position, velocity, spin; ///< radians a second
    VoxelType type;
    float size;
    float glow;      ///< how hot it is, 0..1
    float shade = 1; ///< the light at its place of origin
};

/// How a world breaks: what must not be shot out of it, and what becomes of the rest.
struct VoxelBreaking {
    VoxelType ExtraCoreType = VoxelType::Air; ///< a second material that counts as core
    int CoreBreakAt = 0;                      ///< broken with no more core cells than this
    /// For bosses: so many full shots of a kind kill it, whatever their holes look like. 0: that kind isn't rationed.
    int BossRailShots = 0, BossMegaShots = 0, BossPlasmaShots = 0, BossMissileShots = 0;
    Event<VoxelWorld&, Vec3> CoreDestroyed; ///< with the place

    bool HoldWhenBroken = false;            ///< a broken core is told, but nothing falls
    bool BreaksApart = false;               ///< bursts when its core breaks; see `BreakApartOnDeath`
    bool CollapsesInStages = false;         ///< its large pieces come down slowly, as a set piece
    bool AlwaysResolveConnectivity = false; ///< its loose pieces fall far from the camera too
    std::vector<Ref<SceneObject>> Carries;  ///< objects hidden with the world when a collapse takes it down
    std::vector<Ref<MovingBody>> Pieces;    ///< bodies thrown by this world

    inline static Ref<SceneObject> FragmentParent; ///< the level root
    /// Lets a cube fly and answers with its body; none in a level without debris.
    inline static std::function<MovingBody*(const LooseCube&)> ThrowCube = [](const LooseCube&) { return nullptr; };
    /// Raised for each slice that breaks off a world that collapses in stages: the world, the slice, its cells. A handler that
    /// returns true moves the slice from then on.
    inline static std::function<bool(VoxelWorld&, VoxelWorld&, int)> TakeSlice;
};

} // namespace Korvane::Voxels
