#include "game/fortress/HandMadeLayout.h"
#include "game/fortress/HandMadeSite.h"

// The third sector: all ways start from a chasm of 52 m.
namespace Korvane::Facility {
namespace {

using namespace FacilityBuilder;
using enum CathedralBuilder::CathedralVariant;
using enum Gameplay::UlmecTier;
using Gameplay::KeycardColor, Weapons::UpgradeId;
using Type = RoomType;
using Style = BoxStyle;
using Shape = BoxShape;

enum RoomId {
    Entrance,
    Chasm,
    LowerShaft,
    AbyssalCache,
    BlueVault,
    SlagRing,
    EastSynthesis,
    RedVault,
    FoundryVault,
    UpperEast,
    GoldVault,
    OverwatchVault,
    Chamber,
    Exit
};

void Furnish(const HandMadeSite& site)
{
    for (const Vec3 at : {Vec3{35, -9.5f, 4}, {37, 4.5f, 25}, {37, 22, 26}})
        site.AddShard(at);
    site[Chasm].AddArmory({-4.5f, 2.5f, 27}, "fac3_armory_chasm", UpgradeId::Rail);
    site[EastSynthesis].AddArmory({32, 3.5f, 25}, "fac3_armory_east", UpgradeId::Arc);
    site[Chasm].AddCache({0, -11, 27});
    site[SlagRing].AddCache({35, -10, -8});
    site[UpperEast].AddCache({42, 20, 26});

    site[EastSynthesis].AddConduit({31, 11.2f, 25}, {43, 11.2f, 25});
    site[RedVault].AddConduit({38, 13.2f, 52}, {38, 13.2f, 64});
    site[UpperEast].AddConduit({31, 29.2f, 26}, {43, 29.2f, 26});
    site[GoldVault].AddConduit({-39, 30.8f, 19.5f}, {-31, 30.8f, 19.5f});
    site[EastSynthesis].AddBeam({37, 11.2f, 25}, Right, 44, 2, 0.4f);
    site[RedVault].AddBeam({38, 13.2f, 58}, Forward, 46, 2.2f, 0.9f);
    site[UpperEast].AddCrusher({32, 23, 26}, {42, 23, 26}, 2.5f, 0.5f);

    site[Chasm].AddEnemy(Stalker, {-8, 5, 26});
    site[Chasm].AddEnemy(Sentinel, {8, 21, 27});
    site[LowerShaft].AddEnemy(Stalker, {-31, -3, 25});
    site[BlueVault].AddSpawner({-44.5f, -7, -6}, Turned(90), {Stalker, Sentinel});
    site[BlueVault].AddProtector(Sentinel, {-32, -10.5f, -6}, {-25, -7, -6});
    site[SlagRing].AddEnemy(Sentinel, {35, -7, -10});
    site[EastSynthesis].AddEnemy(Stalker, {34, 5, 22});
    site[EastSynthesis].AddEnemy(Sentinel, {42, 6, 30});
    site[RedVault].AddSpawner({38, 6, 68.5f}, Turned(180), {Stalker, Sentinel});
    site[RedVault].AddProtector(Sentinel, {38, 3.5f, 58}, {32, 5, 54});
    site[RedVault].AddProtector(site.tier > 5 ? Archon : Sentinel, {38, 3.5f, 58}, {44, 6, 62});
    site[UpperEast].AddEnemy(Sentinel, {36, 23, 26});
    site[GoldVault].AddSpawner({-44.5f, 24, 27}, Turned(90), {Stalker, Sentinel});
    site[GoldVault].AddProtector(Sentinel, {-35, 21.5f, 27}, {-30, 23, 22});
    site[GoldVault].AddProtector(Archon, {-35, 21.5f, 27}, {-39, 24, 32});

    site.AddShard({-35, -9, 48});
    site[AbyssalCache].AddCache({-38, -10, 52});
    site[AbyssalCache].AddProtector(Sentinel, {-35, -9, 48}, {-31, -8, 45});
    site.AddShard({38, 5, 84});
    site[FoundryVault].AddCache({34, 4, 87});
    site[FoundryVault].AddProtector(Sentinel, {38, 5, 84}, {42, 6, 81});
    site.AddShard({-35, 22, 52});
    site[OverwatchVault].AddCache({-38, 22, 56});
    site[OverwatchVault].AddProtector(Archon, {-35, 22, 52}, {-31, 24, 49});

    site.GuardCpu(Chamber, {{Sentinel, {-13, 29, 62}}, {Sentinel, {13, 29, 82}}, {Archon, {0, 34, 72}}});
}

} // namespace

// clang-format off
const HandMadeLayout HandMadeLayout3 = {
    .name = "DEEP FOUNDRY",
    .variants = {{MasterHvac, ServerCore, WaterPump}},
    .furniture = {3001, 12377, 29}, .doorways = {29, 521}, .balconies = {43, 109},
    .rooms = {
        {Entrance,       Type::Entrance,       Style::Entrance,  Shape::HexTunnel,   2, {-8, 0, -10}, {8, 10, 6},
         {{North, -5.5f, 5.5f, 0, 8.5f}}},
        {Chasm,          Type::HvacShaft,      Style::Hvac,      Shape::Octagon,     2, {-16, -14, 14}, {16, 38, 40},
         {{South, -5.5f, 5.5f, 0, 8.5f}, {West, 22, 32, -14, -5}, {West, 22, 32, 0, 9}, {East, 22, 32, 0, 9},
          {East, 22, 32, 18, 27}, {West, 22, 32, 18, 27}, {North, -6, 6, 26, 36}}},
        {LowerShaft,     Type::HvacShaft,      Style::Hvac,      Shape::Octagon,     2, {-38, -14, 16}, {-24, 12, 34},
         {{East, 22, 32, -14, -5}, {East, 22, 32, 0, 9}, {South, -35, -27, -14, -5}, {North, -34, -28, -13, -6}}},
        {AbyssalCache,   Type::ContainmentLab, Style::Lab,       Shape::Box,         2, {-44, -14, 40}, {-26, -3, 56},
         {{South, -34, -28, -13, -6}}},
        {BlueVault,      Type::ContainmentLab, Style::Lab,       Shape::Dome,        2, {-46, -14, -14}, {-18, -2, 3},
         {{North, -35, -27, -14, -5}, {East, -10, -2, -14, -5}}},
        {SlagRing,       Type::EngineRoom,     Style::Engine,    Shape::DoubleDonut, 2, {22, -14, -14}, {48, -2, 10},
         {{West, -10, -2, -14, -5}}},
        {EastSynthesis,  Type::ContainmentLab, Style::Lab,       Shape::SlantedHull, 0, {26, 0, 14}, {48, 12, 36},
         {{West, 22, 32, 0, 9}, {North, 32, 42, 0, 9}}},
        {RedVault,       Type::FuelStorage,    Style::Fuel,      Shape::Diamond,     2, {26, 0, 46}, {50, 14, 70},
         {{South, 32, 42, 0, 9}, {North, 34, 42, 1, 8}}},
        {FoundryVault,   Type::EngineRoom,     Style::Engine,    Shape::Box,         2, {28, 0, 76}, {48, 12, 92},
         {{South, 34, 42, 1, 8}}},
        {UpperEast,      Type::EngineRoom,     Style::Engine,    Shape::Trapezoid,   0, {26, 18, 16}, {48, 30, 36},
         {{West, 22, 32, 18, 27}}},
        {GoldVault,      Type::EngineRoom,     Style::Engine,    Shape::DonutRing,   2, {-46, 18, 16}, {-24, 32, 38},
         {{East, 22, 32, 18, 27}, {North, -39, -31, 19, 26}}},
        {OverwatchVault, Type::ContainmentLab, Style::Lab,       Shape::Box,         2, {-44, 18, 44}, {-26, 30, 60},
         {{South, -39, -31, 19, 26}}},
        {Chamber,        Type::Reactor,        Style::Cathedral, Shape::Box,         2, {-22, 14, 50}, {22, 52, 94},
         {{South, -6, 6, 26, 36}, {North, -6, 6, 14, 24}}},
        {Exit,           Type::Entrance,       Style::Entrance,  Shape::Box,         2, {-7, 14, 94}, {7, 25, 106},
         {{South, -6, 6, 14, 24}}},
    },
    .corridors = {
        {{-5.5f, 0, 6}, {5.5f, 8.5f, 14}, 2},
        {{-24, -14, 22}, {-16, -5, 32}, 0},
        {{-24, 0, 22}, {-16, 9, 32}, 0},
        {{-35, -14, 3}, {-27, -5, 16}, 2},
        {{-18, -14, -10}, {22, -5, -2}, 0, BoxKind::Grate},
        {{16, 0, 22}, {26, 9, 32}, 0},
        {{32, 0, 36}, {42, 9, 46}, 2, BoxKind::Bulkhead},
        {{16, 18, 22}, {26, 27, 32}, 0},
        {{-24, 18, 22}, {-16, 27, 32}, 0},
        {{-6, 26, 40}, {6, 36, 50}, 2},
    },
    .features = {
        {Pipe({-12, -12, 17}, {-12, 35, 17}, 0.8f, 1)},
        {Pipe({12, -12, 17}, {12, 35, 17}, 0.8f, 0)},
        {Duct({-34, -13, 35.5f}, {-28, -6, 40.2f}, 2)},
        {Seal({-34.5f, -13.5f, 33.4f}, {-27.5f, -5.5f, 35.6f}, 2)},
        {Pipe({30, 9.8f, 20}, {44, 9.8f, 20}, 0.7f, 1)},
        {Pipe({38, 10.5f, 50}, {38, 10.5f, 66}, 0.75f, 0)},
        {Duct({34, 1, 71.5f}, {42, 8, 76.2f}, 2)},
        {Seal({33.5f, 0.5f, 69.4f}, {42.5f, 8.5f, 71.6f}, 2)},
        {Duct({49.5f, 2, 48}, {55, 9, 54}, 0)},
        {Duct({49.5f, 2, 26}, {55, 25, 54}, 2)},
        {Duct({47.8f, 19, 26}, {55, 25, 32}, 0)},
        {Grate({50.8f, 2, 48}, {51.3f, 9, 54}, 0)},
        {Grate({49.2f, 19, 26}, {49.7f, 25, 32}, 0)},
        {Pipe({28, 27, 26}, {46, 27, 26}, 0.7f, 0)},
        {Duct({-39, 19, 39.5f}, {-31, 26, 44.2f}, 2)},
        {Seal({-39.5f, 18.5f, 37.4f}, {-30.5f, 26.5f, 39.6f}, 2)},
        {Alcove({-40, 18, 22}, {-30, 26, 32})}, // around the caged card
    },
    .locks = {{
        {"fac3_blue_east", {{19, 4.5f, 27}, 0, 10, 9, KeycardColor::Blue},
         {-32, -10.5f, -6}, "lock_fac3_blue", BlueVault,
         {{-36.5f, -14, -6}, {-27.5f, -14, -6}, {-32, -14, -10.5f}}},
        {"fac3_red_chasm", {{20, 22.5f, 27}, 0, 10, 9, KeycardColor::Red},
         {38, 3.5f, 58}, "lock_fac3_red", RedVault,
         {{33.5f, 0, 53.5f}, {42.5f, 0, 53.5f}, {33.5f, 0, 62.5f}, {42.5f, 0, 62.5f}}},
        {"fac3_gold_cpu", {{0, 31, 44}, 2, 12, 10, KeycardColor::Gold},
         {-35, 21.5f, 27}, "lock_fac3_gold", GoldVault,
         {{-37.5f, 18, 24.5f}, {-32.5f, 18, 24.5f}, {-37.5f, 18, 29.5f}, {-32.5f, 18, 29.5f}}},
    }},
    .route = {{0, 3.5f, -3}, {0, 3.5f, 27}, {-31, -9, 0}, {37, 5, 58}, {0, 21.5f, 27}, {0, 29.5f, 50}},
    .pathLength = 195,
    .trail = {{0, 4, 10}, {-16, -8, 27}, {16, 4, 27}, {37, 5, 41}, {16, 22, 27}, {0, 29, 42}},
    .secrets = {
        {"SECRET ABYSSAL CACHE", {-35, -9, 48}},
        {"SECRET FOUNDRY VAULT", {38, 5, 84}},
        {"SECRET OVERWATCH VAULT", {-35, 22, 52}},
    },
    .furnish = Furnish,
};
// clang-format on

} // namespace Korvane::Facility
