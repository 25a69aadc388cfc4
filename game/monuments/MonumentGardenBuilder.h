#pragma once
#include "engine/core/SceneObject.h"
#include "game/common/Korvane.h"
#include "game/voxels/VoxelWorld.h"

#include <vector>

namespace Korvane::Monuments::MonumentGardenBuilder {

struct Report {
    int totalMs = 0;
    std::vector<Ref<Voxels::VoxelWorld>> worlds;
    int64_t TotalVoxels = 0;
    int silhouettes = 0, silhouetteMs = 0;
};

Report BuildAll(SceneObject& root);

} // namespace Korvane::Monuments::MonumentGardenBuilder
