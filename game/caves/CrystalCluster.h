#pragma once
#include "engine/core/Component.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Sandbox {

/// A crystal cluster bursts as a whole once a little of it is broken off.
class CrystalCluster : public Component {
public:
    float shatterBelow = 0.93f; ///< share of its cells
    int maxShards = 70;

    static bool IsCrystal(Voxels::VoxelType t) { return Voxels::VoxelPalette::IsCrystal(t); }
    void Shatter();

protected:
    void Started() override;
    void Update() override;
    void Disabled() override;

private:
    Vec3 Centre() const;
    void Burst() const; ///< all one hears and sees of it but the shards
    Ref<Voxels::VoxelWorld> world;
    int initialSolid = 1;
    Color glow{1};
};

} // namespace Korvane::Sandbox
