#pragma once
#include "engine/core/SceneObject.h"
#include "game/common/Korvane.h"
#include "game/voxels/VoxelWorld.h"

#include <vector>

namespace Korvane::Monuments::AncientFusionVaultBuilder {

struct Report {
    int totalMs = 0;
    std::vector<Ref<Voxels::VoxelWorld>> worlds;
    int64_t TotalVoxels = 0, TotalTriangles = 0, staticTriangles = 0;
    int lights = 0, dronesSpawned = 0, branches = 0, shards = 0, gates = 0;
};

inline int EditorVariantOverride = 0; ///< 1..3: this variant; else the seed chooses

/// `campaignMode`: the campaign's fusion core instead of the vault alone.
Report BuildAll(SceneObject& root, int seed, bool campaignMode);

} // namespace Korvane::Monuments::AncientFusionVaultBuilder
