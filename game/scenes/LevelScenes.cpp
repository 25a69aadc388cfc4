#include "game/scenes/LevelScenes.h"

#include "engine/core/Scenes.h"
#include "game/fx/VoxelDebrisPool.h"
#include "game/sandbox/SandboxBootstrap.h"
#include "game/scenes/Craft.h"

namespace Korvane::Levels {
namespace {

using Layout = Sandbox::SandboxBootstrap::Layout;

/// How the air looks: ambient light from above, the side and below, and what distance fades into.
struct Air {
    Color sky, horizon, ground, fog;
    float fogDensity;
};

constexpr Air Rock{{0.030f, 0.036f, 0.052f, 1}, {0.022f, 0.026f, 0.036f, 1}, {0.016f, 0.015f, 0.016f, 1}, {0.010f, 0.013f, 0.020f, 1}, 0.010f};
constexpr Air Hall{{0.050f, 0.056f, 0.072f, 1}, {0.036f, 0.040f, 0.052f, 1}, {0.022f, 0.022f, 0.026f, 1}, {0.014f, 0.017f, 0.024f, 1}, 0.005f};
constexpr Air Hive{{0.036f, 0.024f, 0.050f, 1}, {0.026f, 0.018f, 0.036f, 1}, {0.022f, 0.012f, 0.020f, 1}, {0.018f, 0.008f, 0.024f, 1}, 0.012f};
constexpr Air Dusk{{0.10f, 0.11f, 0.16f, 1}, {0.12f, 0.09f, 0.08f, 1}, {0.04f, 0.035f, 0.035f, 1}, {0.16f, 0.11f, 0.10f, 1}, 0.0022f};

struct Level {
    const char* scene;
    Layout layout;
    Vec3 start; ///< of the craft, looking along +z; what has spawn points moves it on
    const Air& air;
    bool openSky = false;
};

constexpr Level Levels[] = {
    {"BlastSandbox", Layout::BlastSandbox, {0, 2, -3}, Rock},
    {"TunnelPrototype", Layout::TunnelPrototype, {0, 0, -1.5f}, Rock},
    {"FacilityPrototype", Layout::FacilityPrototype, {0, 0, -1.5f}, Hall},
    {"MonumentGarden", Layout::MonumentGarden, {0, 0, 0}, Dusk, true},
    {"AncientFusionVault", Layout::AncientFusionVault, {0, 40, -100}, Hall},
    {"CampaignHub", Layout::CampaignHub, {0, 0, 0}, Dusk, true},
    {"CampaignFacility", Layout::CampaignFacility, {0, 3.5f, -3}, Hall},
    {"CampaignGauntlet", Layout::CampaignGauntlet, {0, 3.5f, -0.5f}, Hall},
    {"CampaignFusionCore", Layout::CampaignFusionCore, {0, 40, -100}, Hall},
    {"CampaignHive", Layout::CampaignHive, {0, 0, 0}, Hive},
    {"CampaignFloatingCity", Layout::CampaignFloatingCity, {0, 0, 0}, Dusk, true},
};

void Place(const Level& level)
{
    Surroundings& around = Scenes::Around();
    around.sky = level.air.sky;
    around.horizon = level.air.horizon;
    around.ground = level.air.ground;
    around.fogColor = level.air.fog;
    around.fogDensity = level.air.fogDensity;

    SceneObject::Create("Debris Pool").Add<FX::VoxelDebrisPool>();
    PlaceCraft(level.start, NoTurn, level.openSky);
    SceneObject::Create("Level").Add<Sandbox::SandboxBootstrap>().layout = level.layout;
}

} // namespace

void RegisterScenes()
{
    for (const Level& level : Levels)
        Scenes::Register(level.scene, [&level] { Place(level); });
}

} // namespace Korvane::Levels
