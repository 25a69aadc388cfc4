#include "game/range/SandboxBuilder.h"

#include "engine/core/Noise.h"
#include "engine/core/SceneObject.h"
#include "engine/jobs/Jobs.h"
#include "engine/physics/LooseBody.h"
#include "engine/render/Light.h"
#include "game/common/KorvaneLayers.h"
#include "game/enemies/PrototypeDrone.h"
#include "game/voxels/FragmentKillZone.h"

#include <fmt/format.h>

namespace Korvane::Sandbox::SandboxBuilder {
namespace {

using namespace Voxels;

float Fraction(float x) { return x - std::floor(x); }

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
    if (inGrate && (Fraction(p.y / 2) < Bar || Fraction((p.x + 0.125f) / 2) < Bar))
        return VoxelType::ReinforcedMetal;
    return Noise::Simplex(p * 0.32f + 17.3f) > 0.8f ? VoxelType::GlowingOre : VoxelType::DarkRock;
}

VoxelWorld& NewBody(SceneObject& root, const std::string& name, Vec3 baseCenter, Int3 size, Connectivity mode)
{
    SceneObject& object = SceneObject::Create(name, root);
    object.Pose().SetPosition(baseCenter - Vec3{static_cast<float>(size.x), 0, static_cast<float>(size.z)} * (VoxelSize / 2));
    auto& world = object.Add<VoxelWorld>();
    world.Init(size, mode, false, false, VoxelSize);
    return world;
}

/// Calls `type(cell)` for every cell and sets what it answers.
template <class F> void Fill(VoxelWorld& world, F&& type)
{
    for (int z = 0; z < world.Dims.z; ++z)
        for (int y = 0; y < world.Dims.y; ++y)
            for (int x = 0; x < world.Dims.x; ++x)
                if (const VoxelType t = type(x, y, z); t != VoxelType::Air)
                    world.SetRaw(x, y, z, t);
}

VoxelType PillarAt(int x, int y, int z)
{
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

} // namespace

void BuildAll(SceneObject& root)
{
    BuildTerrain(root);
    BuildPillar(root, {-5, 0, 8});
    BuildBlockStack(root, {2.4f, 0, 4.5f});
    BuildRobot(root, {5, 1.3f, 9});
    BuildLights(root);
}

void Finish(VoxelWorld& world)
{
    world.MarkAllDirty();
    world.RebuildDirtyNow();
}

VoxelWorld& BuildTerrain(SceneObject& root)
{
    SceneObject& object = SceneObject::Create("Terrain (voxel cavern)", root);
    const Vec3 origin{-12, -2, -8};
    object.Pose().SetPosition(origin);
    auto& world = object.Add<VoxelWorld>();
    world.Init({96, 48, 128}, Connectivity::None, true, false, VoxelSize);
    world.AmbientOcclusion = world.GreedyMeshing = true;
    world.ShaderJitter = 1;
    const auto cells = world.VoxelData();
    Jobs::For(static_cast<int>(cells.size()), 256,
              [&](int i) { cells[i] = static_cast<uint8_t>(TerrainAt(origin + (Vec3(world.Coord(i)) + 0.5f) * VoxelSize)); });
    Finish(world);
    return world;
}

VoxelWorld& BuildPillar(SceneObject& root, Vec3 baseCenter)
{
    VoxelWorld& world = NewBody(root, "Target: Stacked Pillar", baseCenter, {8, 22, 8}, Connectivity::Ground);
    Fill(world, PillarAt);
    Finish(world);
    return world;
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
            Fill(world, [&](int x, int y, int z) {
                return material == VoxelType::DarkRock && (x + y + z) % 4 == 0 ? VoxelType::GlowingOre : material;
            });
            Finish(world);
            auto& body = object.Add<LooseBody>();
            body.mass = 1.62f;
            stack.push_back(&body);
            object.Add<FragmentKillZone>();
        }
    }
    for (LooseBody* body : stack)
        body->Sleep(); // it stands until it is hit
}

VoxelWorld& BuildRobot(SceneObject& root, Vec3 center) { return Gameplay::BuildPrototypeDrone(&root, center); }

PointLight& AddLight(SceneObject& root, const std::string& name, Vec3 pos, Color color, float intensity, float range,
                     bool shadows)
{
    SceneObject& object = SceneObject::Create(name, root);
    object.Pose().SetPosition(pos);
    auto& light = object.Add<PointLight>();
    light.color = color;
    light.intensity = intensity;
    light.range = range;
    light.shadows = shadows;
    return light;
}

void BuildLights(SceneObject& root)
{
    AddLight(root, "Secret Chamber Light", {0, 2.4f, 20}, {1, 0.62f, 0.3f, 1}, 7, 9, true);
    AddLight(root, "Secret Chamber Fill", {0, 1, 21.2f}, {1, 0.4f, 0.15f, 1}, 2.5f, 5);
    AddLight(root, "Mine Lamp L", {-8.5f, 6.5f, 2}, {0.45f, 0.6f, 1, 1}, 3.5f, 14);
    AddLight(root, "Mine Lamp R", {8.5f, 6.5f, 10}, {0.45f, 0.6f, 1, 1}, 3.5f, 14);
}

} // namespace Korvane::Sandbox::SandboxBuilder
