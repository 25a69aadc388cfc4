#pragma once
#include "engine/core/SceneObject.h"
#include "game/voxels/KorvaneLayers.h"
#include "game/voxels/VoxelWorld.h"

/// A world for a test: a solid box at the origin, meshed and solid.
inline Korvane::Voxels::VoxelWorld& SolidBox(Engine::Int3 dims, Korvane::Voxels::Connectivity rule = Korvane::Voxels::Connectivity::None,
                                             Korvane::Voxels::VoxelType type = Korvane::Voxels::VoxelType::Concrete, int layer = 0)
{
    auto& object = Engine::SceneObject::Create("Box");
    object.SetLayer(layer);
    auto& world = object.Add<Korvane::Voxels::VoxelWorld>();
    world.Init(dims, rule);
    std::ranges::fill(world.VoxelData(), static_cast<uint8_t>(type));
    world.MarkAllDirty();
    world.RebuildDirtyNow();
    return world;
}
