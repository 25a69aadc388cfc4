#pragma once
#include "engine/core/SceneObject.h"
#include "game/building/WorldStat.h"
#include "game/common/Korvane.h"
#include "game/voxels/VoxelWorld.h"

/// A plateau at dusk on which large monuments stand, small studies of their shapes at several cell sizes, and silhouettes on the
/// horizon. Ground, air and order are in MonumentGardenBuilder.cpp, the rest in Garden*.cpp.
namespace Korvane::Monuments::MonumentGardenBuilder {

inline constexpr Vec3 SpawnPosition{0, 9, -185};                    ///< before the gate, looking through it
inline constexpr Vec3 ToSun{-0.31949186f, 0.12215864f, 0.9396819f}; ///< low over the horizon, behind the spire

/// The same four shapes, once for each way to lay cells into them.
struct Column {
    std::string label;
    float voxelSize;
    bool aligned;
    Vec3 basePosition{0};
    Ref<Voxels::VoxelWorld> blade, tower, arc, tube;
    Vec3 bladeCenter{0}, bladeNormal{0};
};

struct Report : WorldStats {
    std::vector<Column> columns;
    int silhouettes = 0;
    int64_t silhouetteMs = 0, totalMs = 0;
    // From where, and toward what, one looks at it.
    Vec3 gateAxisStart{0}, gateAxisEnd{0}, spireBase{0}, spireTop{0}, bladesCenter{0}, courtyardCenter{0}, coreCenter{0},
        twistStart{0}, twistEnd{0}, tubeFrom{0}, tubeTo{0};
};

Report BuildAll(SceneObject& root);

} // namespace Korvane::Monuments::MonumentGardenBuilder
