#include "game/levels/LevelTable.h"

#include "game/campaign/Guide.h"
#include "game/finale/FusionCoreGuide.h"
#include "game/levels/LevelBuilders.h"

#include <iterator>

namespace Korvane::Levels {

using namespace Gameplay;

namespace {

constexpr Air Rock{
    {0.030f, 0.036f, 0.052f, 1}, {0.022f, 0.026f, 0.036f, 1}, {0.016f, 0.015f, 0.016f, 1}, {0.010f, 0.013f, 0.020f, 1}, 0.010f};
constexpr Air Hall{
    {0.050f, 0.056f, 0.072f, 1}, {0.036f, 0.040f, 0.052f, 1}, {0.022f, 0.022f, 0.026f, 1}, {0.014f, 0.017f, 0.024f, 1}, 0.005f};
constexpr Air Nest{
    {0.045f, 0.070f, 0.050f, 1}, {0.056f, 0.052f, 0.032f, 1}, {0.070f, 0.042f, 0.018f, 1}, {0.010f, 0.018f, 0.012f, 1}, 0.012f};
constexpr Air Dusk{
    {0.10f, 0.11f, 0.16f, 1}, {0.12f, 0.09f, 0.08f, 1}, {0.04f, 0.035f, 0.035f, 1}, {0.16f, 0.11f, 0.10f, 1}, 0.0022f};

constexpr bool Yes = true, No = false;
constexpr Vec3 Vault{0, 40, -100};

// clang-format off
constexpr Level Levels[] = {
    // layout                      scene                   title                   name            air    start             setting              ambience              camp. sky  light jugger. root                         build                   guide               ahead          farthest fov
    {Layout::BlastSandbox,         "BlastSandbox",         "BLAST RANGE",          "range",        &Rock, {0, 2, -3},       Setting::Open,       SoundId::None,        No,   No,  Yes,  No,     "Sandbox Root",              Build::BlastRange},
    {Layout::TunnelPrototype,      "TunnelPrototype",      "THE CAVE",             "cave",         &Rock, {0, 0, -1.5f},    Setting::Open,       SoundId::CaveBed,     No,   No,  Yes,  No,     "Cave Root",                 Build::Cave},
    {Layout::FacilityPrototype,    "FacilityPrototype",    "FACILITY",             "facility",     &Hall, {0, 0, -1.5f},    Setting::Facility,   SoundId::FacilityHum, No,   No,  Yes,  No,     "Facility Root",             Build::SandboxFacility},
    {Layout::MonumentGarden,       "MonumentGarden",       "MONUMENT GARDEN",      "garden",       &Dusk, {0, 9, -185},     Setting::Open,       SoundId::None,        No,   Yes, No,   No,     "Monument Garden Root",      Build::MonumentGarden,  nullptr,            {0, 26, 185}, 6000},
    {Layout::AncientFusionVault,   "AncientFusionVault",   "ANCIENT FUSION VAULT", "vault",        &Hall, Vault,            Setting::FusionRoom, SoundId::CaveBed,     No,   No,  Yes,  No,     "Ancient Fusion Vault Root", Build::FusionVault,      &VaultGuide},
    {Layout::CampaignHub,          "CampaignHub",          "SURFACE HUB",          "hub",          &Dusk, {0, 0, 0},        Setting::Open,       SoundId::None,        Yes,  Yes, Yes,  No,     "Sandbox Root",              Build::Hub,             &HubGuide,          Forward,       4000},
    {Layout::CampaignFacility,     "CampaignFacility",     "SECTOR FACILITY",      "facility",     &Hall, {0, 3.5f, -3},    Setting::Facility,   SoundId::FacilityHum, Yes,  No,  Yes,  Yes,    "Sandbox Root",              Build::Facility,        &FacilityGuide},
    {Layout::CampaignGauntlet,     "CampaignGauntlet",     "BREACH GAUNTLET",      "gauntlet",     &Hall, {0, 3.5f, -0.5f}, Setting::Facility,   SoundId::FacilityHum, Yes,  No,  Yes,  No,     "Sandbox Root",              Build::Gauntlet,        &GauntletGuide},
    {Layout::CampaignFusionCore,   "CampaignFusionCore",   "FUSION CORE",          "fusion vault", &Hall, Vault,            Setting::FusionRoom, SoundId::CaveBed,     Yes,  No,  Yes,  Yes,    "Sandbox Root",              Build::FusionCore,      &FusionCoreGuide},
    {Layout::CampaignHive,         "CampaignHive",         "THE HIVE",             "hive",         &Nest, {0, 46, -2},      Setting::Open,       SoundId::HiveBed,     Yes,  No,  Yes,  No,     "Sandbox Root",              Build::Hive,            &HiveGuide},
    {Layout::CampaignFloatingCity, "CampaignFloatingCity", "FLOATING CITY",        "cave",         &Dusk, {52, 16, -72},    Setting::Open,       SoundId::None,        Yes,  Yes, No,   No,     "Sandbox Root",              Build::FloatingCity,    &FloatingCityGuide, {-52, 2, 72},  4000,    60},
};
// clang-format on

} // namespace

std::span<const Level> AllLevels() { return Levels; }

const Level& LevelOf(Layout layout)
{
    const Level* found = std::ranges::find(Levels, layout, &Level::layout);
    return found == std::end(Levels) ? Levels[0] : *found;
}

} // namespace Korvane::Levels
