#include "game/range/SandboxBuilder.h"

#include "engine/core/Noise.h"
#include "engine/core/SceneObject.h"
#include "engine/physics/LooseBody.h"
#include "game/building/BuildingKit.h"
#include "game/enemies/PrototypeDrone.h"
#include "game/voxels/FragmentKillZone.h"

#include <fmt/format.h>

namespace Korvane::Sandbox::SandboxBuilder {
namespace {

using namespace Building;
using namespace Voxels;

constexpr float WallFront = 15, WallBack = 17.5f; ///< metres along z: the wall between cavern and chamber

/// The range's rock as a function of the place.
VoxelType TerrainAt(Vec3 p)
{
    const float n = 0.45f * Noise::Simplex(p * 0.18f) + 0.12f * Noise::Simplex(p * 0.6f), h = n / 2;
    const bool cavern = p.x > n - 10 && p.x < 10 - n && p.y < 8 - n && p.z > n - 6 && p.z < WallFront;
    const bool chamber = p.x > h - 3.5f && p.x < 3.5f - h && p.y < 4 - h && p.z > WallBack && p.z < n + 22;
    if (p.y > 0 && (cavern || chamber))
        return VoxelType::Air;

    constexpr float Bar = 0.125f; // of every 2 m
    const bool inGrate =
        p.z > WallFront && p.z < WallBack && p.y > 0 && p.y < 6.5f && std::abs(p.z - 16.25f) < 0.13f && std::abs(p.x) < 6;
    if (inGrate && (glm::fract(p.y / 2) < Bar || glm::fract((p.x + 0.125f) / 2) < Bar))
        return VoxelType::ReinforcedMetal;
    return Noise::Simplex(p * 0.32f + 17.3f) > 0.8f ? VoxelType::GlowingOre : VoxelType::DarkRock;
}

VoxelType PillarAt(Int3 cell)
{
    const auto [x, y, z] = std::array{cell.x, cell.y, cell.z};
    const bool shaft = x >= 1 && x <= 6 && z >= 1 && z <= 6;
    if (y < 20 && !shaft)
        return VoxelType::Air;
    const bool ring = x == 1 || x == 6 || z == 1 || z == 6;
    if ((y == 10 || y == 11) && ring && (x + z) % 2 == 0)
        return VoxelType::GlowingOre;
    if ((x == 3 || x == 4) && (z == 3 || z == 4) && y >= 9 && y <= 12)
        return VoxelType::RobotCore;
    return y >= 20 || y % 5 == 4 ? VoxelType::ReinforcedMetal : VoxelType::DarkRock;
}

void BuildTerrain(SceneObject& root)
{
    const Vec3 origin{-12, -2, -8};
    NewTerrain(root, "Terrain (voxel cavern)", origin, {96, 48, 128}).Fill([&](ChunkCells& chunk) {
        chunk.Each([&](Int3 cell) { return TerrainAt(origin + (Vec3(cell) + 0.5f) * VoxelSize); });
    });
}

void BuildPillar(SceneObject& root, Vec3 baseCenter)
{
    NewBody(root, "Target: Stacked Pillar", baseCenter, {8, 22, 8}, Connectivity::Ground).Fill([](ChunkCells& chunk) {
        chunk.Each(PillarAt);
    });
}

void BuildBlockStack(SceneObject& root, Vec3 baseCenter)
{
    constexpr VoxelType Materials[] = {VoxelType::DarkRock,   VoxelType::ReinforcedMetal, VoxelType::DarkRock,
                                       VoxelType::GlowingOre, VoxelType::DarkRock,        VoxelType::ReinforcedMetal};
    std::vector<LooseBody*> stack;
    for (int row = 0; row < 3; ++row) {
        const float middle = (static_cast<float>(3 - row) * 0.75f + static_cast<float>(2 - row) * 0.02f) / 2;
        for (int i = 0; i < 3 - row; ++i) {
            SceneObject& object = SceneObject::Create(fmt::format("Target: Block {}-{}", row, i), root);
            object.Pose().SetPosition(baseCenter +
                                      Vec3{static_cast<float>(i) * 0.77f - middle, static_cast<float>(row) * 0.755f, -0.375f});
            auto& world = object.Add<VoxelWorld>();
            world.Init({3, 3, 3}, Connectivity::Free, false, true, VoxelSize);
            const VoxelType material = Materials[stack.size()];
            world.Fill([&](ChunkCells& chunk) {
                chunk.Each([&](Int3 cell) {
                    const bool speck = material == VoxelType::DarkRock && (cell.x + cell.y + cell.z) % 4 == 0;
                    return speck ? VoxelType::GlowingOre : material;
                });
            });
            auto& body = object.Add<LooseBody>();
            body.mass = 1.62f;
            stack.push_back(&body);
            object.Add<FragmentKillZone>();
        }
    }
    for (LooseBody* body : stack)
        body->Sleep(); // it stands until it is hit
}

void BuildLights(SceneObject& root)
{
    AddLight(root, "Secret Chamber Light", {0, 2.4f, 20}, {1, 0.62f, 0.3f, 1}, 7, 9, true);
    AddLight(root, "Secret Chamber Fill", {0, 1, 21.2f}, {1, 0.4f, 0.15f, 1}, 2.5f, 5);
    AddLight(root, "Mine Lamp L", {-8.5f, 6.5f, 2}, {0.45f, 0.6f, 1, 1}, 16, 20);
    AddLight(root, "Mine Lamp R", {8.5f, 6.5f, 10}, {0.45f, 0.6f, 1, 1}, 16, 20);
}

} // namespace

void BuildAll(SceneObject& root)
{
    BuildTerrain(root);
    BuildPillar(root, {-5, 0, 8});
    BuildBlockStack(root, {2.4f, 0, 4.5f});
    Gameplay::BuildPrototypeDrone(&root, {5, 1.3f, 9});
    BuildLights(root);
}

} // namespace Korvane::Sandbox::SandboxBuilder
