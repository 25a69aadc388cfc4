#include "game/levels/LevelScenes.h"

#include "engine/app/App.h"
#include "engine/core/Scenes.h"
#include "engine/gui/Gui.h"
#include "game/cockpit/SandboxHud.h"
#include "game/fx/FxSystem.h"
#include "game/fx/VoxelDebrisPool.h"
#include "game/levels/Craft.h"
#include "game/levels/SandboxBootstrap.h"
#include "game/sectors/TrailBeacon.h"
#include "game/weapons/LaserWeapon.h"

namespace Korvane::Levels {
namespace {

using Layout = Sandbox::SandboxBootstrap::Layout;

/// How the air looks: ambient light from above, the side and below, and what distance fades into.
struct Air {
    Color sky, horizon, ground, fog;
    float fogDensity;
};

constexpr Air Rock{
    {0.030f, 0.036f, 0.052f, 1}, {0.022f, 0.026f, 0.036f, 1}, {0.016f, 0.015f, 0.016f, 1}, {0.010f, 0.013f, 0.020f, 1}, 0.010f};
constexpr Air Hall{
    {0.050f, 0.056f, 0.072f, 1}, {0.036f, 0.040f, 0.052f, 1}, {0.022f, 0.022f, 0.026f, 1}, {0.014f, 0.017f, 0.024f, 1}, 0.005f};
constexpr Air Hive{
    {0.036f, 0.024f, 0.050f, 1}, {0.026f, 0.018f, 0.036f, 1}, {0.022f, 0.012f, 0.020f, 1}, {0.018f, 0.008f, 0.024f, 1}, 0.012f};
constexpr Air Dusk{
    {0.10f, 0.11f, 0.16f, 1}, {0.12f, 0.09f, 0.08f, 1}, {0.04f, 0.035f, 0.035f, 1}, {0.16f, 0.11f, 0.10f, 1}, 0.0022f};

struct Level {
    const char *scene, *title;
    Layout layout;
    Vec3 start; ///< of the craft, looking along +z; what has spawn points moves it on
    const Air& air;
    bool openSky = false;
};

constexpr Level Levels[] = {
    {"BlastSandbox", "BLAST RANGE", Layout::BlastSandbox, {0, 2, -3}, Rock},
    {"TunnelPrototype", "THE CAVE", Layout::TunnelPrototype, {0, 0, -1.5f}, Rock},
    {"FacilityPrototype", "FACILITY", Layout::FacilityPrototype, {0, 0, -1.5f}, Hall},
    {"MonumentGarden", "MONUMENT GARDEN", Layout::MonumentGarden, {0, 0, 0}, Dusk, true},
    {"AncientFusionVault", "ANCIENT FUSION VAULT", Layout::AncientFusionVault, {0, 40, -100}, Hall},
    {"CampaignHub", "SURFACE HUB", Layout::CampaignHub, {0, 0, 0}, Dusk, true},
    {"CampaignFacility", "SECTOR FACILITY", Layout::CampaignFacility, {0, 3.5f, -3}, Hall},
    {"CampaignGauntlet", "BREACH GAUNTLET", Layout::CampaignGauntlet, {0, 3.5f, -0.5f}, Hall},
    {"CampaignFusionCore", "FUSION CORE", Layout::CampaignFusionCore, {0, 40, -100}, Hall},
    {"CampaignHive", "THE HIVE", Layout::CampaignHive, {0, 0, 0}, Hive},
    {"CampaignFloatingCity", "FLOATING CITY", Layout::CampaignFloatingCity, {0, 0, 0}, Dusk, true},
};

bool FliesFreely() { return std::ranges::find(App::Arguments(), "-freecamera") != App::Arguments().end(); }

void Place(const Level& level)
{
    Surroundings& around = Scenes::Around();
    around.sky = level.air.sky;
    around.horizon = level.air.horizon;
    around.ground = level.air.ground;
    around.fogColor = level.air.fog;
    around.fogDensity = level.air.fogDensity;

    SceneObject::Create("Effects").Add<FX::FxSystem>();
    SceneObject::Create("Debris Pool").Add<FX::VoxelDebrisPool>();
    SceneObject& player = (FliesFreely() ? PlaceFreeCamera : PlaceCraft)(level.start, NoTurn, level.openSky);
    if (auto* weapon = player.GetInChildren<Weapons::LaserWeapon>(); weapon && level.layout == Layout::BlastSandbox)
        weapon->Object().Add<Sandbox::SandboxHud>();
    SceneObject::Create("Level").Add<Sandbox::SandboxBootstrap>().layout = level.layout;
}

/// Shown while a level is built.
void DrawLoading(const std::string& scene)
{
    const auto level = std::find_if(std::begin(Levels), std::end(Levels), [&](const Level& l) { return l.scene == scene; });
    if (level == std::end(Levels))
        return;
    const float width = Gui::Width(), middle = Gui::Height() / 2;
    Gui::Box({0, 0, width, Gui::Height()}, {0.004f, 0.006f, 0.010f, 1});
    Gui::Label({0, middle - 40, width, 40}, level->title,
               {.size = 28, .bold = true, .anchor = Anchor::Top, .color = {0.86f, 0.94f, 1, 0.95f}});
    Gui::Box({width / 2 - 60, middle + 10, 120, 2}, Sandbox::TrailBeacon::Amber);
}

} // namespace

void RegisterScenes()
{
    App::Loading.Add(DrawLoading);
    for (const Level& level : Levels)
        Scenes::Register(level.scene, [&level] { Place(level); });
}

} // namespace Korvane::Levels
