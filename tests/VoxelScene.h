/*
 * Builds ready scenery for tests out of solid voxel boxes. SolidBox makes the object, fills its
 * world and meshes it at once; WallAt and DroneAt call it and then move the finished box into
 * place by its lowest corner.
 */
#pragma once
#include "engine/core/SceneObject.h"
#include "game/common/KorvaneLayers.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/voxels/VoxelWorld.h"

/// A world for a test: a solid box at the origin, meshed and solid.
inline Korvane::Voxels::VoxelWorld& SolidBox(Engine::Int3 dims,
                                             Korvane::Voxels::Connectivity rule = Korvane::Voxels::Connectivity::None,
                                             Korvane::Voxels::VoxelType type = Korvane::Voxels::VoxelType::Concrete,
                                             int layer = 0)
{
    auto& object = Engine::SceneObject::Create("Box");
    object.SetLayer(layer);
    auto& world = object.Add<Korvane::Voxels::VoxelWorld>();
    world.Init(dims, rule);
    // The cells are written straight into the data, so the whole world is marked dirty before the
    // rebuild.
    std::ranges::fill(world.VoxelData(), static_cast<uint8_t>(type));
    world.MarkAllDirty();
    world.RebuildDirtyNow();
    return world;
}

/// A wall across the way along +z, 10 × 10 m.
inline Korvane::Voxels::VoxelWorld& WallAt(float z, int cellsThick,
                                           Korvane::Voxels::VoxelType type = Korvane::Voxels::VoxelType::DarkRock, int layer = 0)
{
    // 40 cells make 10 m, and the shift by -5 centres the wall on the z axis, with its near face
    // at z.
    auto& wall = SolidBox({40, 40, cellsThick}, Korvane::Voxels::Connectivity::None, type, layer);
    wall.Pose().SetPosition({-5, -5, z});
    return wall;
}

/// A drone with a solid body of 2 × 2 × 2 m.
inline Korvane::Gameplay::VoxelDroneAI& DroneAt(Engine::Vec3 centre)
{
    auto& body = SolidBox(Engine::Int3{8}, Korvane::Voxels::Connectivity::None, Korvane::Voxels::VoxelType::RobotArmor,
                          Korvane::KorvaneLayers::Enemy);
    // Moves the corner back by half of the 2 m, so that the middle of the body, One in local
    // space, lands on centre.
    body.Pose().SetPosition(centre - 1.0f);
    auto& drone = body.Object().Add<Korvane::Gameplay::VoxelDroneAI>();
    drone.centerLocal = Engine::One;
    drone.bodyRadius = 1;
    return drone;
}
