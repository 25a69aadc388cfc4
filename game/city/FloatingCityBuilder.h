#pragma once
#include "engine/core/SceneObject.h"
#include "game/common/LevelOrder.h"
#include "game/voxels/VoxelWorld.h"

#include <vector>

namespace Korvane::Gameplay {
class FloatingCityMission;
}

namespace Korvane::Monuments {
class FloatingCityDetailSystem;
class DetachablePlatform;
} // namespace Korvane::Monuments

/// A city over burning clouds: a citadel, a spire above it, arms that end in forests under glass, and a dock far below. The order
/// in which it is built is in FloatingCityBuilder.cpp; its parts are told of in CityKit.h. It is the same for every seed.
namespace Korvane::Monuments::FloatingCityBuilder {

struct Report {
    std::vector<Ref<Voxels::VoxelWorld>> worlds, hallWorlds, domeWorlds;
    Ref<Voxels::VoxelWorld> centralCitadelWorld;
    std::vector<Ref<DetachablePlatform>> detachablePlatforms;
    Ref<FloatingCityDetailSystem> detailSystem; ///< none without a blueprint
    Ref<Gameplay::FloatingCityMission> mission;
    int forestDomeCount = 0, craneDomeCount = 0, detailIslandCount = 0, redBeaconCount = 0;
    int factoryPropCount = 0, interiorVolatileCount = 0, exteriorVolatileCount = 0;
    int64_t buildMs = 0;

    int64_t TotalVoxels() const;
    int64_t StorageBytes() const;
};

Report BuildAll(SceneObject& parent, const LevelOrder& order);

} // namespace Korvane::Monuments::FloatingCityBuilder
