#include "tests/FinaleHall.h"

#include "engine/core/SceneObject.h"
#include "game/building/BuildingKit.h"
#include "game/campaign/ExitPortal.h"
#include "game/campaign/MissionController.h"
#include "game/finale/VaultPart.h"
#include "game/pilot/ScanTarget.h"
#include "game/reactor/ReactorCore.h"
#include "game/voxels/ChunkCells.h"

using namespace Engine;
using namespace Korvane::Gameplay;
using namespace Korvane::Voxels;
namespace Building = Korvane::Building;

namespace {

constexpr float Cell = 0.5f;
constexpr float WayOut = 14, WayOutWide = 5; // height of the tunnel's middle, and its radius
constexpr Vec3 Level{1, 0, 1};

VoxelWorld& NewWorld(SceneObject& root, const std::string& name, Vec3 corner, Vec3 size, Connectivity rule, bool terrain = false)
{
    SceneObject& object = SceneObject::Create(name, root);
    object.Pose().SetPosition(corner);
    auto& world = object.Add<VoxelWorld>();
    world.Init(Int3{glm::ceil(size / Cell)}, rule, terrain, false, Cell, terrain);
    world.GreedyMeshing = world.AmbientOcclusion = true;
    world.ShaderJitter = 0.8f;
    world.Weathering = 0.45f;
    return world;
}

/// The place of a cell's middle, from the corner of its world.
Vec3 Middle(Int3 cell) { return (Vec3(cell) + 0.5f) * Cell; }

/// How wide the spire is at a height: tiers that get narrower downward, and a point.
float SpireRadius(float height)
{
    return height > 66 ? 10 : height > 44 ? 8.5f : height > 32 ? 6 : height > 20 ? (height - 20) / 12 * 4 : 0;
}

VoxelType SpireCell(Vec3 at)
{
    using enum VoxelType;
    const float r = glm::length(at * Level), angle = glm::degrees(std::atan2(at.z, at.x)) + 180;
    if (at.y > 90) // from the ceiling
        return r < (at.y > 99 ? 9.0f : 3.5f) ? Obsidian : Air;
    if (at.y > 87)
        return r < 9 ? (r > 8 ? LatticeAmber : Graphite) : Air;
    if (at.y > 81) { // the clamps
        const bool clamp = std::min(std::abs(std::abs(at.x) - FinaleHall::ClampsOut) + std::abs(at.z),
                                    std::abs(std::abs(at.z) - FinaleHall::ClampsOut) + std::abs(at.x)) < 3;
        return clamp ? AnchorClamp : Air;
    }
    if (glm::distance(at, FinaleHall::Core) < 4.5f)
        return DataCore;
    const float wide = SpireRadius(at.y), storey = std::fmod(at.y, 6.0f), bay = std::fmod(angle, 30.0f);
    if (r > wide)
        return Air;
    if (storey < 1) // a deck, with a shaft for the core's light
        return r > wide - 0.6f ? Graphite : r > 3 ? Slate : Air;
    if (r < wide - 1.5f)
        return std::abs(at.x) < 0.8f || std::abs(at.z) < 0.8f ? Graphite : Air; // cross walls
    const bool nearCore = std::abs(at.y - FinaleHall::Core.y) < 8;
    if (bay > 8 && bay < 22 && storey > 2 && storey < 5)
        return nearCore ? Air : r > wide - 0.6f ? SpireWindows : Obsidian;
    return bay < 3 ? CoreSteel : Obsidian;
}

} // namespace

FinaleHall::FinaleHall() : root(SceneObject::Create("Vault"))
{
    VoxelWorld::FragmentParent = root;
    BuildShell();
    BuildRoom();
    BuildSpire();
    exit = &ExitPortal::Create(root, {0, WayOut, Radius + 6}, Back, 3);
    mission = &SceneObject::Create("Mission", root).Add<MissionController>();
    mission->Init(core, exit, {}, 0, 60, "FUSION VAULT");
}

void FinaleHall::BuildShell()
{
    constexpr float Wall = 10;
    const Vec3 size{2 * (Radius + Wall), Height + 2 * Wall, 2 * (Radius + Wall)}, corner{-Radius - Wall, -Wall, -Radius - Wall};
    NewWorld(root, "Rock", corner, size, Connectivity::None, true).Fill([&](ChunkCells& chunk) {
        chunk.Each([&](Int3 cell) {
            using enum VoxelType;
            const Vec3 at = corner + Middle(cell);
            const float r = glm::length(at * Level), bay = std::fmod(glm::degrees(std::atan2(at.z, at.x)) + 180, 30.0f);
            const bool tunnel = at.z > 0 && glm::length(Vec2{at.x, at.y - WayOut}) < WayOutWide && at.z < Radius + Wall - 2;
            const float wide = Radius - (bay < 3 ? 1.5f : 0.0f) - (std::fmod(at.y, 20.0f) < 1.5f ? 1.0f : 0.0f);
            if (tunnel || (at.y > 0 && at.y < Height && r < wide))
                return Air;
            return at.y < 0 ? FloorPlate : bay < 3 ? ReinforcedMetal : static_cast<int>(at.y / 5) % 3 ? Slate : PanelDark;
        });
    });
    for (const float turn : {0.0f, 90.0f, 180.0f, 270.0f}) {
        const Vec3 way = AngleAxis(turn + 45, Up) * Forward;
        Building::AddLight(root, "Lamp", way * (Radius - 4) + Up * 70.0f, {0.55f, 0.75f, 1, 1}, 60, 55);
        Building::AddLight(root, "Lamp", way * (Radius - 3) + Up * 8.0f, {1, 0.6f, 0.28f, 1}, 14, 26);
    }
}

/// What comes loose when the heap bursts.
void FinaleHall::BuildRoom()
{
    const auto add = [&](VaultPart::Trait part, const std::string& name, Vec3 corner, Vec3 size, VoxelType type) {
        VoxelWorld& piece = NewWorld(root, name, corner, size, Connectivity::None);
        piece.Fill([&](ChunkCells& chunk) {
            chunk.Each([&](Int3 cell) { return cell.x % 12 < 2 || cell.z % 12 < 2 ? type : VoxelType::CoreSteel; });
        });
        VaultPart::Mark(piece, part);
    };
    for (int i = 0; i < 4; ++i) {
        const float side = i % 2 ? 1.0f : -1.0f;
        add(VaultPart::Whole, fmt::format("Girder {}", i), {-30, 40.0f + 12 * static_cast<float>(i), side * 20 - 1}, {60, 2, 2},
            VoxelType::GirderOrange);
        add(VaultPart::Wall, fmt::format("Shell Panel {}", i), {side * 31 - 1, 26.0f + 10 * static_cast<float>(i), -9},
            {2, 12, 18}, VoxelType::PanelDark);
    }
    for (const float side : {-1.0f, 1.0f})
        add(VaultPart::Ceiling, "Ceiling Plate", {side * 22 - 9, Height - 3, -16}, {18, 3, 32}, VoxelType::PanelDark);
}

void FinaleHall::BuildSpire()
{
    constexpr float Wide = 12, Foot = 18;
    const Vec3 corner{-Wide, Foot, -Wide};
    spire = &NewWorld(root, "Hanging Spire", corner, {2 * Wide, Height - Foot, 2 * Wide}, Connectivity::Ground);
    spire->TechGlitch = true;
    spire->AlwaysResolveConnectivity = true;
    spire->Fill([&](ChunkCells& chunk) { chunk.Each([&](Int3 cell) { return SpireCell(corner + Middle(cell)); }); });
    spire->HangFromTop(6);

    core = &ReactorCore::AttachFusionCore(*spire, Core);
    std::vector<Ref<ScanTarget>> markers;
    for (const Vec3 way : {Right, Forward, Left, Back}) {
        clamps.push_back(way * ClampsOut + Up * ClampHeight);
        SceneObject& clamp = SceneObject::Create("Anchor Clamp Target", root);
        clamp.Pose().SetPosition(clamps.back());
        markers.emplace_back(ScanTarget::Attach(clamp, ScanKind::WeakWall, "ANCHOR CLAMP", Zero));
        markers.back()->WatchBarrier(*spire, 2.2f, 0.55f);
    }
    sever = &spire->Object().Add<FusionCoreSever>();
    sever->Init(*spire, core, Core, markers);
}

void FinaleHall::Cut(int clamp)
{
    const CarveScope scope;
    VoxelWorld::HardnessCap = 1;
    spire->CarveSphere(clamps[clamp], 4.2f);
}

void FinaleHall::CutAll()
{
    for (int i = 0; i < static_cast<int>(clamps.size()); ++i)
        Cut(i);
}
