#include "engine/core/SceneObject.h"
#include "engine/render/Light.h"
#include "game/hazards/ElectricalArcHazard.h"
#include "game/voxels/ChunkCells.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {

using Voxels::ChunkCells, Voxels::VoxelType, Voxels::VoxelWorld;

namespace {

constexpr int LongestCable = 48; // cells
constexpr int CollarEvery = 8;

/// Two end caps, collars, and between them the bare conductor.
VoxelType CableAt(Int3 cell, int length)
{
    const bool cap = cell.z <= 1 || cell.z >= length - 2, collar = cell.z % CollarEvery == 0;
    if (cell.x == 1 && cell.y == 1)
        return cap ? VoxelType::CoreSteel : VoxelType::Conduit;
    return cap ? VoxelType::Charcoal : collar ? VoxelType::Obsidian : VoxelType::Air;
}

} // namespace

VoxelWorld& ElectricalArcHazard::CreateConduitCable(SceneObject& parent, Vec3 a, Vec3 b)
{
    constexpr float Cell = CableThickness / 3;
    const Vec3 way = b - a, middle = (a + b) * 0.5f;
    int length = std::min(Ceil(glm::length(way) / Cell) + 2, LongestCable);
    if (length < 5)
        length = 4;

    SceneObject& object = SceneObject::Create("Electrical Conduit Cable", parent);
    const Quat turn = LookRotation(glm::length(way) < 0.01f ? Forward : way);
    object.Pose().SetPose(middle - turn * (Vec3{3, 3, length} * (Cell / 2)), turn);
    auto& cable = object.Add<VoxelWorld>();
    cable.Init({3, 3, length}, Voxels::Connectivity::None, false, false, Cell);
    cable.GreedyMeshing = cable.ExcludeFromLightBake = true;
    cable.EmissionScale = 1.8f;
    cable.Fill([=](ChunkCells& chunk) { chunk.Each([=](Int3 cell) { return CableAt(cell, length); }); });

    SceneObject& lamp = SceneObject::Create("Cable Beacon", object);
    lamp.Pose().SetPosition(middle);
    CableBeacons.push_back(lamp.Add<PointLight>(ArcColor, 2.4f, 7));
    return cable;
}

} // namespace Korvane::Gameplay
