#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Facility {

/// The breakable heart of a giant hall: carves that reach it add up until it blows.
class HallCore : public Component {
public:
    static constexpr float BlowsAt = 60; ///< sum of the squared radii of the carves

    float heartRadius = 2, heartBottom = 0, heartTop = 0; ///< the column that must be hit, in the world
    Event<HallCore&> Blown;

protected:
    void Created() override;

private:
    void OnCarving(Voxels::VoxelWorld& world, Vec3 a, Vec3 b, float radius);

    Ref<Voxels::VoxelWorld> shell;
    float damage = 0;
};

} // namespace Korvane::Facility
