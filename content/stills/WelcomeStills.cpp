#include "content/stills/WelcomeStills.h"

#include "content/stills/Still.h"
#include "engine/core/Noise.h"
#include "engine/core/Scenes.h"
#include "engine/render/Light.h"
#include "game/building/BuildingKit.h"
#include "game/fx/BeamVisual.h"
#include "game/fx/FxSystem.h"
#include "game/fx/GodRayVolume.h"
#include "game/levels/Craft.h"
#include "game/voxels/VoxelStampLoader.h"

namespace Korvane::Content {
namespace {

using Building::AddLight, Building::NewBody, Building::NewTerrain;
using FX::FxSystem;
using Voxels::ChunkCells, Voxels::Connectivity, Voxels::VoxelWorld;
using enum Voxels::VoxelType;

constexpr const char* Studio = "Studio"; ///< an empty scene with effects and a camera

constexpr Color Violet{0.68f, 0.14f, 1, 1}, Amber{1, 0.6f, 0.22f, 1}, Ice{0.62f, 0.86f, 1, 1}, Gold{1, 0.72f, 0.32f, 1};

void OpenStudio()
{
    Surroundings& around = Scenes::Around();
    around.sky = {0.020f, 0.026f, 0.040f, 1};
    around.horizon = {0.014f, 0.018f, 0.028f, 1};
    around.ground = {0.010f, 0.010f, 0.014f, 1};
    around.fogColor = {0.012f, 0.017f, 0.028f, 1};
    around.fogDensity = 0.010f;
    SceneObject::Create("Effects").Add<FxSystem>();
    Levels::PlaceFreeCamera(Zero, NoTurn, false);
}

/// A craft or drone with its middle at a place.
SceneObject& Pose(SceneObject& stage, const char* model, Vec3 centre, Quat turn, float emission = 2.6f, float scale = 1)
{
    const auto stamp = Voxels::VoxelStampLoader::Load(model);
    if (!stamp)
        throw std::runtime_error(std::string("there is no model ") + model);
    SceneObject& object = SceneObject::Create(model, stage);
    const float cell = stamp->voxelSize * scale;
    object.Pose().SetPose(centre - turn * (Vec3(stamp->dims) * (cell / 2)), turn);
    auto& world = object.Add<VoxelWorld>();
    world.Init(stamp->dims, Connectivity::None, false, false, cell);
    world.AmbientOcclusion = world.GreedyMeshing = true;
    world.EmissionScale = emission;
    world.ShaderJitter = 0.6f;
    world.Weathering = 0.15f;
    std::ranges::copy(stamp->voxels, world.VoxelData().begin());
    world.MarkAllDirty();
    world.RebuildDirtyNow();
    return object;
}

void Bolt(SceneObject& stage, Vec3 from, Vec3 to, Color color)
{
    auto& beam = FX::BeamVisual::Create(stage, "Bolt", color, 9, 0.5f, Lerp(color, Color{1}, 0.7f), 16, 0.13f).FadeTail();
    beam.Set(from, to);
    beam.Show(true);
}

/// Drones look along their −z.
Quat Facing(Vec3 from, Vec3 to) { return LookRotation(from - to); }

// ---- Dusk at the mother ship ----------------------------------------------------------------------------------------

constexpr Vec3 SplashEye{30, 5.5f, -34}, SplashTarget{-6, 9.5f, -2};

void StageDeparture(SceneObject& stage)
{
    const Vec3 way = Normalised(SplashTarget - SplashEye), aside = Normalised(glm::cross(Up, way));
    const auto place = [&](float far, float right, float up) { return SplashEye + way * far + aside * right + Up * up; };
    const Vec3 hero = place(7.5f, 1.9f, -0.6f);
    Pose(stage, "Stamps/player_ship", hero, LookRotation(-way + aside * 0.9f - Up * 0.1f) * AngleAxis(-14, Forward), 3);
    Pose(stage, "Stamps/player_ship", place(20, -6.4f, 4.5f), LookRotation(-way + aside * 0.7f) * AngleAxis(-10, Forward), 3);
    Pose(stage, "Stamps/player_ship", place(38, 7.5f, 7.4f), LookRotation(-way + aside * 0.5f) * AngleAxis(-6, Forward), 3);
    AddLight(stage, "Fill", hero - way * 3.0f - aside * 3.0f + Up * 1.0f, Ice, 3.5f, 12);
}

// ---- The fusion core ------------------------------------------------------------------------------------------------

constexpr Vec3 CoreEye{-15, -7, -25}, CoreTarget{-1.5f, 0.4f, 0};

/// A ring of steel with a line of light in it.
void AddRing(SceneObject& stage, float radius, float thick, Quat turn, Voxels::VoxelType line)
{
    constexpr float Cell = 0.25f;
    const int across = 2 * Ceil((radius + thick) / Cell) + 2, high = 2 * Ceil(thick / Cell) + 2;
    VoxelWorld& ring = NewBody(stage, "Ring", Zero, {across, high, across}, Connectivity::None, Cell);
    ring.EmissionScale = 2.2f;
    ring.AmbientOcclusion = ring.GreedyMeshing = true;
    ring.ShaderJitter = 0.7f;
    ring.Fill([&](ChunkCells& chunk) {
        chunk.Each([&](Int3 c) {
            const Vec3 at = (Vec3(c) + 0.5f - Vec3(across, high, across) * 0.5f) * Cell;
            const float out = std::hypot(at.x, at.z) - radius;
            const float degrees = glm::degrees(std::atan2(at.z, at.x)) + 180;
            const bool notch = std::fmod(degrees, 15.0f) < 2.5f;
            if (std::max(std::abs(out), std::abs(at.y)) > thick - (notch ? Cell : 0))
                return Air;
            return std::min(std::abs(at.y), std::abs(out)) < Cell && !notch ? line
                   : std::fmod(degrees, 30.0f) < 15                         ? CoreSteel
                                                                            : MonolithSteel;
        });
    });
    const Vec3 half = Vec3(across, high, across) * (Cell / 2);
    ring.Object().Pose().SetPose(-(turn * half), turn);
}

void StageCore(SceneObject& stage)
{
    constexpr float HallRadius = 36, Cell = 0.5f, HeartCell = 0.25f, Heart = 7.5f;
    constexpr Int3 Hall{156, 120, 156};
    VoxelWorld& hall = NewBody(stage, "Hall", {0, -30, 0}, Hall, Connectivity::None, Cell);
    hall.AmbientOcclusion = hall.GreedyMeshing = true;
    hall.ShaderJitter = 0.8f;
    hall.EmissionScale = 0.7f;
    hall.Weathering = 0.5f;
    hall.Fill([&](ChunkCells& chunk) {
        chunk.Each([&](Int3 c) {
            const Vec3 at = (Vec3(c) + 0.5f - Vec3(Hall) * 0.5f) * Cell;
            const float degrees = glm::degrees(std::atan2(at.z, at.x)) + 180, bay = std::fmod(degrees, 20.0f);
            const bool pillar = bay < 5;
            const float storey = std::fmod(at.y + 60, 12.0f);
            const float depth = std::hypot(at.x, at.z) - HallRadius + (pillar ? 3.0f : storey < 1.5f ? 1.5f : 0);
            if (depth < 0)
                return Air;
            if (pillar)
                return bay > 2 && bay < 3 && storey > 5 && storey < 9 ? LatticeAmber : MonolithDark;
            return storey < 1.5f ? CoreSteel : storey > 11 && std::fmod(degrees, 10.0f) < 2 ? SlitWhite : PanelDark;
        });
    });

    const int cells = 2 * Ceil(Heart / HeartCell) + 2;
    VoxelWorld& heart =
        NewBody(stage, "Heart", {0, -static_cast<float>(cells) * HeartCell / 2, 0}, Int3{cells}, Connectivity::None, HeartCell);
    heart.EmissionScale = 3.2f;
    heart.AmbientOcclusion = heart.GreedyMeshing = true;
    heart.ShaderJitter = 0.5f;
    heart.Fill([&](ChunkCells& chunk) {
        chunk.Each([&](Int3 c) {
            const Vec3 at = (Vec3(c) + 0.5f - static_cast<float>(cells) * 0.5f) * HeartCell;
            const float out = glm::length(at);
            if (out > Heart)
                return Air;
            if (out < Heart - 1)
                return CoreGlow;
            const float band = std::fmod(at.y + 30, 3.0f), turn = std::fmod(glm::degrees(std::atan2(at.z, at.x)) + 360, 30.0f);
            const bool open = band < 0.5f || turn < 3 || Noise::Simplex(at * 0.22f + 7.0f) > 0.12f;
            return open ? Air : out > Heart - 0.5f ? MonolithSteel : CoreSteel;
        });
    });
    const Vec3 toEye = Normalised(CoreEye); // the rings stand around it like haloes
    AddRing(stage, 11, 0.55f, FromTo(Up, Normalised(toEye + Vec3{0.5f, 0.35f, 0})), SeamGold);
    AddRing(stage, 14, 0.4f, FromTo(Up, Normalised(toEye + Vec3{-0.5f, 0.6f, 0})), TrimCyan);

    for (int i = 0; i < 4; ++i) { // clamps that hold it, from above and below
        const float angle = 45 + 90 * static_cast<float>(i);
        const Vec3 out = Euler(0, angle, 0) * Forward, from = out * 6.0f + Up * 5.0f, to = out * 30.0f + Up * 26.0f;
        const float length = glm::distance(from, to);
        VoxelWorld& arm = NewBody(stage, "Clamp", Zero, {10, 12, Round(length / HeartCell)}, Connectivity::None, HeartCell);
        arm.AmbientOcclusion = arm.GreedyMeshing = true;
        arm.Fill([&](ChunkCells& chunk) {
            chunk.Each([&](Int3 c) {
                const bool rim = c.x < 2 || c.x > 7, joint = c.z % 16 < 3;
                return !rim && !joint && (c.y < 2 || c.y > 9) ? Air
                       : c.z < 12                             ? (c.z + c.y) % 8 < 4 ? HazardYellow : HazardBlack
                       : joint                                ? CoreSteel
                                                              : MonolithSteel;
            });
        });
        arm.Object().Pose().SetPose(from, LookRotation(to - from));
    }
    for (const Vec3 side : {Vec3{-1, 0.2f, -1}, Vec3{1, 0.2f, -1}, Vec3{-1, -0.3f, 1}, Vec3{1, -0.3f, 1}, Vec3{0, 1.3f, 0}})
        AddLight(stage, "Core Light", Normalised(side) * 9.4f, Ice, 90, 48);
    for (int i = 0; i < 6; ++i)
        AddLight(stage, "Ember", Euler(0, 60 * static_cast<float>(i) + 10, 0) * Forward * 31.0f - Up * 12.0f, Amber, 60, 26);
    FX::GodRayVolume::CreateCircular(stage, {0, 29, 0}, 8, 16,
                                     {.length = 50, .spread = 0.4f, .color = Ice, .intensity = 0.35f, .streaks = 1.4f});

    const Vec3 way = Normalised(CoreTarget - CoreEye), aside = Normalised(glm::cross(Up, way));
    const Vec3 hero = CoreEye + way * 10.0f - aside * 5.6f - Up * 1.9f;
    Pose(stage, "Stamps/player_ship", hero, LookRotation(way + aside * 0.55f + Up * 0.15f) * AngleAxis(12, Forward), 2.4f);
}

// ---- The swarm ------------------------------------------------------------------------------------------------------

constexpr Vec3 SwarmEye{0, 0, -16}, SwarmTarget{0, 0.6f, 0};

void AddGrotto(SceneObject& stage, Vec3 half, float rough, Voxels::VoxelType vein)
{
    constexpr float Cell = 0.5f;
    const Int3 size(glm::ceil((half + 5.0f) * (2 / Cell)));
    VoxelWorld& rock = NewTerrain(stage, "Grotto", -Vec3(size) * (Cell / 2), size, Cell);
    rock.Weathering = 0.4f;
    rock.Fill([&](ChunkCells& chunk) {
        chunk.Each([&](Int3 c) {
            const Vec3 at = (Vec3(c) + 0.5f - Vec3(size) * 0.5f) * Cell;
            const float lumps = Noise::Simplex(at * 0.07f) * rough + Noise::Simplex(at * 0.21f) * rough * 0.35f;
            const float out = (glm::length(at / half) - 1) * std::min(half.x, half.y) + lumps;
            return out < 0                                      ? Air
                   : Noise::Simplex(at * 0.11f + 40.0f) > 0.68f ? vein
                   : Noise::Simplex(at * 0.3f) > 0.2f           ? BasaltB
                                                                : DarkRock;
        });
    });
}

void StageSwarm(SceneObject& stage)
{
    Scenes::Around().fogColor = {0.030f, 0.012f, 0.048f, 1};
    Scenes::Around().fogDensity = 0.016f;
    AddGrotto(stage, {26, 14, 34}, 4, BasaltA);
    const struct {
        const char* model;
        Vec3 at;
        float glow;
    } drones[] = {
        {"Stamps/ulmec_t4_archon", {4, 1.4f, -2}, 7},       {"Stamps/ulmec_t3_sentinel", {-4.6f, 2, 1}, 5},
        {"Stamps/ulmec_t2_stalker", {-1.8f, -1.7f, -7}, 3}, {"Stamps/ulmec_t2_stalker", {10, -2, 3}, 5},
        {"Stamps/ulmec_t1_scout", {-6.2f, -1, -5}, 4},      {"Stamps/ulmec_t1_scout", {0.4f, 3.2f, 0}, 5},
        {"Stamps/ulmec_t1_scout", {9.6f, 3.4f, 5}, 6},      {"Stamps/ulmec_t1_scout", {2.3f, -1.4f, -8}, 2},
    };
    const Vec3 prey{-2, -1.5f, -19};
    for (const auto& drone : drones) {
        Pose(stage, drone.model, drone.at, Facing(drone.at, prey) * AngleAxis(drone.at.x * 2.5f, Forward), 2.2f);
        AddLight(stage, "Eye", drone.at + Normalised(prey - drone.at) * 3.2f, Violet, drone.glow, 14);
    }
    AddLight(stage, "Key", {-16, 9, -8}, Amber, 520, 52); // a fire outside the picture
    AddLight(stage, "Rim", {14, 8, 18}, Violet, 170, 44);
    Bolt(stage, {3, 0.6f, -5}, {0.6f, -0.6f, -12}, Violet);
    Bolt(stage, {-4.4f, 1.6f, -1}, {-3.4f, 0.4f, -9}, Violet);
    FxSystem::Explosion({-13, -1, 8}, 1.6f, {1, 0.55f, 0.2f, 1});
}

// ---- A vault is breached --------------------------------------------------------------------------------------------

constexpr Vec3 VaultEye{-10, -1.5f, -21}, VaultTarget{2, 0.8f, 0};

void StageVault(SceneObject& stage)
{
    constexpr float Cell = 0.25f, DoorRadius = 7;
    constexpr Int3 Size{240, 112, 40};
    constexpr Vec3 Hole{1.2f, 0.4f, 0};
    Scenes::Around().fogDensity = 0.014f;
    AddGrotto(stage, {30, 13, 30}, 3, CrystalCyan);
    VoxelWorld& wall = NewBody(stage, "Vault Wall", {0, -14, 5}, Size, Connectivity::None, Cell);
    wall.AmbientOcclusion = wall.GreedyMeshing = true;
    wall.ShaderJitter = 0.9f;
    wall.Weathering = 0.6f;
    wall.EmissionScale = 2;
    wall.Fill([&](ChunkCells& chunk) {
        chunk.Each([&](Int3 c) {
            const Vec3 at = (Vec3(c) + 0.5f - Vec3(Size) * 0.5f) * Cell;
            const float out = std::hypot(at.x, at.y), deep = at.z + 5;
            const float torn = std::hypot(at.x - Hole.x, (at.y - Hole.y) * 1.1f) + 1.3f * Noise::Simplex(at * 0.42f) +
                               0.5f * Noise::Simplex(at * 1.1f);
            if (torn < 3.4f)
                return Air;
            if (torn < 3.9f)
                return deep < 2.5f ? Scorched : LatticeAmber;
            const float degrees = glm::degrees(std::atan2(at.y, at.x)) + 180;
            if (out > DoorRadius + 1.5f) { // the wall around
                if (deep < 2 + (std::fmod(at.x + 60, 6.0f) < 0.5f || std::fmod(at.y + 60, 4.0f) < 0.5f ? 0.5f : 0))
                    return Air;
                return std::fmod(at.y + 60, 8.0f) < 4 ? Concrete : PanelDark;
            }
            if (out > DoorRadius) // its frame
                return deep < 0.5f ? Air : std::fmod(degrees + out * 2, 15.0f) < 7.5f ? HazardYellow : HazardBlack;
            const bool spoke = std::fmod(degrees, 45.0f) < 8 && out > 2.5f;
            if (deep < (spoke ? 1.0f : 1.75f))
                return Air;
            return spoke ? MonolithSteel : std::fmod(out, 2.0f) < 0.25f ? TrimGold : ReinforcedMetal;
        });
    });
    AddLight(stage, "Treasure", {Hole.x, Hole.y, 8}, Gold, 900, 50);
    AddLight(stage, "Spill", {Hole.x, Hole.y, -2}, Gold, 130, 26);
    AddLight(stage, "Cold", {-20, 9, -14}, Ice, 260, 46);
    FX::GodRayVolume::CreateCircular(stage, {Hole.x, Hole.y, 2}, 3.2f, 14,
                                     {.direction = Normalised({-0.35f, -0.3f, -1}),
                                      .length = 24,
                                      .spread = 0.9f,
                                      .color = Gold,
                                      .intensity = 0.8f,
                                      .streaks = 1.6f});

    const Vec3 way = Normalised(VaultTarget - VaultEye), aside = Normalised(glm::cross(Up, way));
    const Vec3 hero = VaultEye + way * 9.0f - aside * 2.8f - Up * 0.5f;
    Pose(stage, "Stamps/player_ship", hero, LookRotation(way + aside * 0.25f) * AngleAxis(10, Forward), 2.6f);
    FxSystem::Sparks({Hole.x + 2.5f, Hole.y + 1, 0}, Back,
                     {.count = 90, .color = {1, 0.6f, 0.2f, 1}, .speed = {8, 30}, .spread = 1.6f, .size = 1.2f, .life = 1.5f});
}

} // namespace

void TakeWelcomeStills(const std::filesystem::path& folder)
{
    constexpr Int2 Splash{1180, 664}, Panel{976, 424};
    Scenes::Register(Studio, OpenStudio);
    const Still stills[] = {
        {.name = "splash",
         .size = Splash,
         .scene = "CampaignHub",
         .eye = SplashEye,
         .target = SplashTarget,
         .fieldOfView = 42,
         .softEdge = 0.3f,
         .stage = StageDeparture},
        {.name = "core",
         .size = Panel,
         .scene = Studio,
         .eye = CoreEye,
         .target = CoreTarget,
         .fieldOfView = 50,
         .stage = StageCore},
        {.name = "swarm",
         .size = Panel,
         .scene = Studio,
         .eye = SwarmEye,
         .target = SwarmTarget,
         .fieldOfView = 40,
         .stage = StageSwarm},
        {.name = "vaults",
         .size = Panel,
         .scene = Studio,
         .eye = VaultEye,
         .target = VaultTarget,
         .fieldOfView = 42,
         .stage = StageVault},
    };
    for (const Still& still : stills)
        Take(still, folder);
}

} // namespace Korvane::Content
