#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Gameplay {

/// A frame that braces a mine tunnel. Shoot away a third of it, and the roof behind comes down and blocks the way.
class MineBraceCaveIn : public Component {
public:
    static constexpr float Vs = 0.5f;        ///< metres a cell, of frame and pile
    static constexpr float HoldsFrom = 0.7f; ///< share of the frame that must be left

    /// `ySpan` is the tunnel's height in radii.
    static MineBraceCaveIn& Create(SceneObject& parent, Vec3 center, Vec3 dir, float radius, float ySpan);
    /// For a level that is built anew, once its old holes are cut: a roof that came down before lies there at once.
    void LieAsBefore();

    bool IsTriggered() const { return triggered; }
    bool HasSettled() const { return debrisSettled; }
    Voxels::VoxelWorld* Frame() const { return beamWorld.Get(); }
    Voxels::VoxelWorld* Pile() const { return debrisWorld.Get(); } ///< none until the roof comes down

protected:
    void Update() override;

private:
    bool HoldsNoMore() const;
    void BuildBracingBeam();
    void SpawnCaveInDebris();
    void Fall();
    void Settle();
    Voxels::VoxelWorld& Grid(const char* name, Int3 size, Vec3 corner);

    Ref<Voxels::VoxelWorld> beamWorld, debrisWorld;
    int initialBeamSolid = 1;
    bool triggered = false, debrisSettled = false;
    float debrisTargetY = 0, debrisVelY = 0;
    float tunnelRadius = 2.5f, tunnelYSpan = 1;
};

} // namespace Korvane::Gameplay
