#include "game/fortress/HandMadeLayout.h"
#include "game/fortress/HandMadeSite.h"
#include "game/pilot/ScanTarget.h"

// The first sector: three storeys around a lift shaft.
namespace Korvane::Facility {
namespace {

using namespace FacilityBuilder;
using enum CathedralBuilder::CathedralVariant;
using enum Gameplay::UlmecTier;
using Gameplay::KeycardColor, Gameplay::ScanKind, Gameplay::ScanTarget, Weapons::UpgradeId;
using Type = RoomType;
using Style = BoxStyle;
using Shape = BoxShape;

enum RoomId {
    Entrance,
    Lift,
    EastGuard,
    Fuel,
    NorthPump,
    Substation,
    WestFilter,
    WestJunction,
    MunitionsCache,
    WestHub,
    WestLab,
    UpperHall,
    Cryo,
    CryoVault,
    Turbine,
    Auxiliary,
    EastEngine,
    HeavyArmory,
    CommandDeck,
    TrapVault,
    UpperVault,
    CommandVault,
    Chamber,
    Exit
};

/// From the second planet on.
void SetTraps(const HandMadeSite& site)
{
    site[Fuel].AddBeam({29, 11.2f, 24}, Right, 44, 1.8f, 0.3f);
    site[UpperHall].AddCrusher({-8, 18.5f, -1}, {0, 18.5f, -1}, 2.8f, 0.5f);
    site[EastEngine].AddBeam({35, 25, 52}, Forward, 46, 2, 1.1f);

    site.AddShard({53.5f, 17.5f, 28});
    site[TrapVault].AddCache({51, 16.5f, 24});
    site[TrapVault].AddCache({56, 16.5f, 32});
    site[TrapVault].AddProtector(Sentinel, {53.5f, 17.5f, 28}, {53.5f, 20, 28});
    site[TrapVault].AddBeam({53.5f, 24.2f, 28}, Right, 44, 1.9f, 0.7f);
    ScanTarget::Create(site.root, {53.5f, 17.5f, 28}, ScanKind::Vault, fmt::format("SECTOR {:02} TRAP VAULT", site.tier));

    site[NorthPump].AddBeam({30, 9.2f, 47}, Right, 44, 2.1f, 0.4f);
    site[WestLab].AddBeam({-31, 25, -1}, Forward, 48, 2.2f, 1.5f);
}

void FurnishUpperVault(const HandMadeSite& site)
{
    site.AddShard({26, 32, 25});
    site[UpperVault].AddCache({22, 30, 21});
    site[UpperVault].AddProtector(Archon, {26, 32, 25}, {29, 33, 29});
    site[UpperVault].AddBeam({26, 38.2f, 25}, Right, 44, 2.2f, 0.6f);
}

void Furnish(const HandMadeSite& site)
{
    for (const Vec3 at : {Vec3{2, 4, 45}, {-34, 18, 49}, {30, 18, -1}})
        site.AddShard(at);
    site[Lift].AddArmory({0, 3, 22}, "fac1_armory_lift", UpgradeId::Rail);
    site[WestHub].AddArmory({-26, 17.5f, 24}, "fac1_armory_west", UpgradeId::Arc);
    site[EastGuard].AddCache({47.5f, 11, -1});
    site[WestLab].AddCache({-46, 18.5f, 22});
    site[UpperHall].AddCache({5, 25, -13.5f});

    site[EastGuard].AddEnemy(site.tier >= 2 ? Stalker : Scout, {23, 4.5f, -1});
    site[EastGuard].AddEnemy(Stalker, {31, 5.5f, 2});
    if (site.tier >= 2)
        SetTraps(site);
    if (site.tier >= 7)
        FurnishUpperVault(site);

    site[Fuel].AddSpawner({38.6f, 5.5f, 24}, Turned(-90), {Scout, Stalker});
    site[Fuel].AddProtector(Sentinel, {31, 3.5f, 24}, {27.5f, 6, 24});
    site[Fuel].AddEnemy(Stalker, {23, 5, 18});
    site[NorthPump].AddEnemy(Stalker, {30, 5, 47});
    site[NorthPump].AddJumpScare({28, 7, 49});
    site[Substation].AddEnemy(Scout, {-3, 4.5f, 45});
    site[Substation].AddEnemy(Stalker, {6, 5, 46});
    site[WestFilter].AddEnemy(Scout, {-25, 5, -1});
    site[WestJunction].AddEnemy(Scout, {-27, 5.5f, 16.5f});
    site[WestJunction].AddEnemy(Stalker, {-27, 5.5f, 27.5f});

    site.AddShard({-29, 3.5f, 52});
    site[MunitionsCache].AddCache({-32, 3, 49});
    site[MunitionsCache].AddCache({-26, 3, 49});
    site[MunitionsCache].AddProtector(Sentinel, {-29, 3.5f, 52}, {-29, 5.5f, 48});
    site[MunitionsCache].AddEnemy(Stalker, {-24, 5, 53});

    site[WestHub].AddEnemy(Scout, {-24, 18.5f, 22});
    site[WestHub].AddEnemy(Stalker, {-29, 19.5f, 27});
    site[WestLab].AddSpawner({-40.6f, 19.5f, -1}, Turned(90), {Scout, Stalker});
    site[WestLab].AddProtector(Sentinel, {-32, 17.5f, -1}, {-28, 19.5f, -1});
    site[WestLab].AddProtector(Stalker, {-32, 17.5f, -1}, {-34, 20.5f, 4});
    site[UpperHall].AddEnemy(Stalker, {0, 19, -1});
    site[Cryo].AddEnemy(Stalker, {-34, 19, 45});
    site[Cryo].AddEnemy(Sentinel, {-34, 19.5f, 53});

    site.AddShard({-34, 17.5f, 76});
    site[CryoVault].AddCache({-37, 17, 74});
    site[CryoVault].AddCache({-31, 17, 74});
    site[CryoVault].AddSpawner({-34, 19.5f, 81.6f}, Turned(180), {Scout, Stalker});
    site[CryoVault].AddProtector(Sentinel, {-34, 17.5f, 76}, {-34, 19.5f, 71});
    site[CryoVault].AddEnemy(Stalker, {-30, 18.5f, 78});

    site[Turbine].AddEnemy(Scout, {21, 19, 21});
    site[Turbine].AddEnemy(Stalker, {28, 20, 28});
    site[Auxiliary].AddEnemy(Stalker, {25, 19, 0});
    site[Auxiliary].AddEnemy(Stalker, {36, 19.5f, -2});
    site[EastEngine].AddSpawner({41.8f, 16.5f, 52}, Turned(-90), {Stalker, Sentinel});
    site[EastEngine].AddProtector(Sentinel, {35, 17.5f, 52}, {30, 19.5f, 47});
    site[EastEngine].AddProtector(Sentinel, {35, 17.5f, 52}, {32, 20.5f, 57});
    site[EastEngine].AddEnemy(Stalker, {38, 20, 46});

    site.AddShard({35, 17.5f, 82});
    site[HeavyArmory].AddCache({31, 17, 80});
    site[HeavyArmory].AddCache({39, 17, 80});
    site[HeavyArmory].AddCache({35, 21, 84});
    site[HeavyArmory].AddProtector(Sentinel, {35, 17.5f, 82}, {35, 19.5f, 77});
    site[HeavyArmory].AddEnemy(Stalker, {30, 19, 84});
    site[HeavyArmory].AddEnemy(Stalker, {40, 19, 84});

    site[CommandDeck].AddEnemy(Stalker, {5, 33, 2});
    site[CommandDeck].AddEnemy(Sentinel, {-6, 33.5f, 1});
    site.AddShard({-30, 31.5f, 2});
    site[CommandVault].AddCache({-33, 31, -2});
    site[CommandVault].AddCache({-33, 31, 6});
    site[CommandVault].AddSpawner({-36.6f, 33, 2}, Turned(90), {Stalker, Sentinel});
    site[CommandVault].AddProtector(Sentinel, {-30, 31.5f, 2}, {-27, 33, 2});
    site[CommandVault].AddEnemy(Stalker, {-31, 34, 6});

    site.GuardCpu(Chamber, {{Stalker, {-13, 30, 62}},
                            {Stalker, {13, 30, 74}},
                            {Sentinel, {-12, 21, 78}},
                            {Sentinel, {12, 21, 58}},
                            {Archon, {0, 31, 68}}});
}

} // namespace

// clang-format off
const HandMadeLayout HandMadeLayout1 = {
    .name = "FACILITY",
    .variants = {{ServerCore, MasterHvac, FuelCore}},
    .furniture = {1009, 7331, 41}, .doorways = {17, 313}, .balconies = {0, 91, 17},
    .wakesLater = 2,
    .rooms = {
        {Entrance,       Type::Entrance,       Style::Entrance,  Shape::HexTunnel,   2, {-9, 0, -10}, {9, 11, 6},
         {{North, -5.5f, 5.5f, 0, 9}, {East, -5, 3, 0, 8}, {West, -5, 3, 0, 8}}},
        {Lift,           Type::HvacShaft,      Style::Hvac,      Shape::Octagon,     2, {-10, 0, 14}, {10, 39, 34},
         {{South, -5.5f, 5.5f, 0, 9}, {East, 19, 29, 0, 9}, {West, 19, 29, 0, 9}, {North, -4.5f, 4.5f, 0, 8},
          {West, 19, 29, 14, 23}, {East, 19, 29, 14, 23}, {South, -4.5f, 4.5f, 14, 22}, {North, -6, 6, 28, 38},
          {South, -5, 5, 28, 36}, {East, 20, 28, 28, 36, 7}}},
        {EastGuard,      Type::ContainmentLab, Style::Lab,       Shape::Cylinder,    2, {16, 0, -9}, {36, 11, 7},
         {{West, -5, 3, 0, 8}, {North, 22, 30, 0, 8}}, 1, Shape::Diamond},
        {Fuel,           Type::FuelStorage,    Style::Fuel,      Shape::Cylinder,    2, {18, 0, 13}, {40, 12, 35},
         {{West, 19, 29, 0, 9}, {South, 22, 30, 0, 8}, {North, 25, 33, 0, 8}}},
        {NorthPump,      Type::FuelStorage,    Style::Fuel,      Shape::HexTunnel,   0, {20, 0, 40}, {40, 10, 54},
         {{South, 25, 33, 0, 8}, {West, 42, 49, 0, 8}}},
        {Substation,     Type::ContainmentLab, Style::Lab,       Shape::Octagon,     2, {-10, 0, 39}, {12, 10, 51},
         {{South, -4.5f, 4.5f, 0, 8}, {East, 42, 49, 0, 8}}},
        {WestFilter,     Type::FuelStorage,    Style::Fuel,      Shape::SlantedHull, 2, {-34, 0, -9}, {-16, 11, 7},
         {{East, -5, 3, 0, 8}, {North, -29, -21, 0, 8}}},
        {WestJunction,   Type::EngineRoom,     Style::Engine,    Shape::DoubleDonut, 2, {-36, 0, 14}, {-18, 11, 34},
         {{East, 19, 29, 0, 9}, {South, -29, -21, 0, 8}, {North, -30, -24, 1, 7}}},
        {MunitionsCache, Type::ContainmentLab, Style::Lab,       Shape::Box,         2, {-38, 0, 42}, {-20, 11, 58},
         {{South, -30, -24, 1, 7}}},
        {WestHub,        Type::ContainmentLab, Style::Lab,       Shape::Octagon,     2, {-34, 14, 16}, {-18, 25, 32},
         {{East, 19, 29, 14, 23}, {South, -30, -22, 14, 22}, {North, -33, -25, 14, 22}}},
        {WestLab,        Type::ContainmentLab, Style::Lab,       Shape::Dome,        2, {-42, 14, -10}, {-20, 26, 9},
         {{North, -30, -22, 14, 22}, {East, -5, 3, 14, 22}}},
        {UpperHall,      Type::Entrance,       Style::Entrance,  Shape::Diamond,     0, {-10, 14, -9}, {10, 24, 7},
         {{West, -5, 3, 14, 22}, {North, -4.5f, 4.5f, 14, 22}}, 1, Shape::HexTunnel},
        {Cryo,           Type::ContainmentLab, Style::Lab,       Shape::Cylinder,    2, {-42, 14, 40}, {-26, 25, 58},
         {{South, -33, -25, 14, 22}, {North, -37, -31, 15, 21}}},
        {CryoVault,      Type::ContainmentLab, Style::Lab,       Shape::Box,         2, {-42, 14, 65}, {-26, 25, 83},
         {{South, -37, -31, 15, 21}}},
        {Turbine,        Type::EngineRoom,     Style::Engine,    Shape::DonutRing,   2, {18, 14, 16}, {33, 25, 32},
         {{West, 19, 29, 14, 23}, {South, 22, 30, 14, 22}, {North, 25, 32, 14, 23}}},
        {Auxiliary,      Type::FuelStorage,    Style::Fuel,      Shape::Diamond,     2, {18, 14, -9}, {43, 25, 8},
         {{North, 22, 30, 14, 22}, {North, 37, 43, 14, 21}}},
        {EastEngine,     Type::EngineRoom,     Style::Engine,    Shape::Trapezoid,   2, {26, 14, 40}, {44, 26, 64},
         {{South, 25, 32, 14, 23}, {South, 37, 43, 14, 21}, {North, 32, 38, 15, 21}}},
        {HeavyArmory,    Type::EngineRoom,     Style::Engine,    Shape::Box,         2, {26, 14, 71}, {44, 25, 89},
         {{South, 32, 38, 15, 21}}},
        {CommandDeck,    Type::ContainmentLab, Style::Lab,       Shape::Octagon,     2, {-14, 28, -6}, {14, 39, 9},
         {{North, -5, 5, 28, 36}, {West, -1, 5, 29, 35}}, 1, Shape::SlantedHull},
        {TrapVault,      Type::EngineRoom,     Style::Engine,    Shape::Diamond,     2, {47, 14, 20}, {60, 25, 36},
         {{West, 22, 28, 16, 22}, {North, 50, 56, 16, 22}}, 2},
        {UpperVault,     Type::EngineRoom,     Style::Engine,    Shape::Octagon,     2, {18, 28, 16}, {34, 39, 34},
         {{West, 20, 28, 28, 36}}, 7},
        {CommandVault,   Type::ContainmentLab, Style::Lab,       Shape::Box,         2, {-38, 28, -6}, {-21, 39, 10},
         {{East, -1, 5, 29, 35}}},
        {Chamber,        Type::Reactor,        Style::Cathedral, Shape::Box,         2, {-22, 14, 46}, {22, 52, 90},
         {{South, -6, 6, 28, 38}, {North, -6, 6, 14, 24}}},
        {Exit,           Type::Entrance,       Style::Entrance,  Shape::Box,         2, {-7, 14, 90}, {7, 25, 102},
         {{South, -6, 6, 14, 24}}},
    },
    .corridors = {
        {{-5.5f, 0, 6}, {5.5f, 9, 14}, 2},
        {{9, 0, -5}, {16, 8, 3}, 0},
        {{22, 0, 7}, {30, 8, 13}, 2, BoxKind::Bulkhead},
        {{10, 0, 19}, {18, 9, 29}, 0},
        {{25, 0, 35}, {33, 8, 40}, 2},
        {{-4.5f, 0, 34}, {4.5f, 8, 39}, 2},
        {{12, 0, 42}, {20, 8, 49}, 0},
        {{-16, 0, -5}, {-9, 8, 3}, 0, BoxKind::Grate},
        {{-29, 0, 7}, {-21, 8, 14}, 2},
        {{-18, 0, 19}, {-10, 9, 29}, 0},
        {{-18, 14, 19}, {-10, 23, 29}, 0},
        {{-30, 14, 9}, {-22, 22, 16}, 2, BoxKind::Bulkhead},
        {{-20, 14, -5}, {-10, 22, 3}, 0},
        {{-4.5f, 14, 7}, {4.5f, 22, 14}, 2, BoxKind::Grate},
        {{-33, 14, 32}, {-25, 22, 40}, 2},
        {{10, 14, 19}, {18, 23, 29}, 0},
        {{22, 14, 8}, {30, 22, 16}, 2},
        {{25, 14, 32}, {32, 23, 40}, 2},
        {{37, 14, 8}, {43, 21, 40}, 2, BoxKind::Bulkhead},
        {{-5, 28, 9}, {5, 36, 14}, 2},
        {{10, 28, 20}, {18, 36, 28}, 0, {}, 7},
        {{-6, 28, 34}, {6, 38, 46}, 2},
    },
    .features = {
        {Pipe({-7, 1.5f, 17}, {-7, 36.5f, 17}, 0.7f, 1), 2},
        {Pipe({18, 8.8f, -4.5f}, {34, 8.8f, -4.5f}, 0.75f, 0)},
        {Pipe({18, 8.8f, 2.5f}, {34, 8.8f, 2.5f}, 0.75f, 1)},
        {Pipe({19, 8.8f, 17}, {39, 8.8f, 17}, 0.85f, 2)},
        {Pipe({19, 8.8f, 31}, {39, 8.8f, 31}, 0.85f, 2)},
        {Pipe({22, 7.8f, 44}, {38, 7.8f, 44}, 0.75f, 1)},
        {Pipe({-8, 7.8f, 45}, {10, 7.8f, 45}, 0.75f, 1)},
        {Duct({-30, 1, 35.5f}, {-24, 7, 42.2f}, 2)},
        {Seal({-30.5f, 0.5f, 33.4f}, {-23.5f, 7.5f, 35.6f}, 2)},
        {Pipe({-32, 22.8f, 21}, {-20, 22.8f, 21}, 0.75f, 1)},
        {Pipe({-38, 21.5f, -1}, {-24, 21.5f, -1}, 0.8f, 1)},
        {Duct({-37, 15, 59.5f}, {-31, 21, 65.2f}, 2)},
        {Seal({-37.5f, 14.5f, 57.4f}, {-30.5f, 21.5f, 59.6f}, 2)},
        {Duct({35.8f, 2, -4}, {50.5f, 8, 2}, 0)},
        {Duct({44.5f, 2, -4}, {50.5f, 20, 2}, 0)},
        {Duct({42.8f, 14, -4}, {50.5f, 20, 2}, 0)},
        {Grate({36.75f, 2, -4}, {37.25f, 8, 2}, 0)},
        {Grate({43.5f, 14, -4}, {44, 20, 2}, 0)},
        {Duct({-49, 16, -2}, {-41.8f, 22, 4}, 0)},
        {Duct({-49, 16, -2}, {-43, 22, 46}, 2)},
        {Duct({-49, 16, 40}, {-41.8f, 22, 46}, 0)},
        {Grate({-42.75f, 16, -2}, {-42.25f, 22, 4}, 0)},
        {Grate({-42.75f, 16, 40}, {-42.25f, 22, 46}, 0)},
        {Duct({2, 15, -16}, {8, 21, -8.8f}, 2)},
        {Duct({2, 15, -16}, {8, 35, -11}, 2)},
        {Duct({2, 29, -16}, {8, 35, -5.8f}, 2)},
        {Grate({2, 15, -10.25f}, {8, 21, -9.75f}, 2)},
        {Grate({2, 29, -7.25f}, {8, 35, -6.75f}, 2)},
        {Pipe({31, 23, 42}, {31, 23, 62}, 0.85f, 0)},
        {Pipe({39, 23, 42}, {39, 23, 62}, 0.85f, 1)},
        {Duct({32, 15, 65.5f}, {38, 21, 71.2f}, 2)},
        {Seal({31.5f, 14.5f, 63.4f}, {38.5f, 21.5f, 65.6f}, 2)},
        {Duct({42.8f, 15, 22}, {47.2f, 20.5f, 28}, 0), 2},
        {Grate({44.2f, 15, 22}, {44.7f, 20.5f, 28}, 0), 2},
        {Duct({50, 16, 35.8f}, {56, 22, 52}, 2), 2},
        {Duct({43.8f, 16, 46}, {56, 22, 52}, 0), 2},
        {Grate({45.2f, 16, 46}, {45.7f, 22, 52}, 0), 2},
        {Pipe({49, 22.5f, 28}, {58, 22.5f, 28}, 0.65f, 1), 2},
        {Duct({-21.2f, 29, -1}, {-15.5f, 35, 5}, 0)},
        {Seal({-15.6f, 28.5f, -1.5f}, {-13.4f, 35.5f, 5.5f}, 0)},
    },
    .locks = {{
        {"fac_blue_s2_lab", {{-14, 18.5f, 24}, 0, 10, 9, KeycardColor::Blue},
         {31, 3.5f, 24}, "lock_fac_blue", Fuel,
         {{31, 0, 19.2f}, {35.2f, 0, 26.8f}, {26.8f, 0, 26.8f}}},
        {"fac_red_s2_eng", {{14, 18.5f, 24}, 0, 10, 9, KeycardColor::Red},
         {-32, 17.5f, -1}, "lock_fac_red", WestLab,
         {{-32, 14, -5.5f}, {-32, 14, 3.5f}, {-36.8f, 14, -1}, {-27.2f, 14, -1}}},
        {"fac_gold_s3_cpu", {{0, 33, 40}, 2, 12, 10, KeycardColor::Gold},
         {35, 17.5f, 52}, "lock_fac_gold", EastEngine,
         {{35, 14, 47.2f}, {35, 14, 56.8f}, {30.5f, 14, 52}, {39.5f, 14, 52}}},
    }},
    .route = {{0, 3.5f, -3}, {0, 3.5f, 24}, {0, 31, 24}, {0, 31, 46}},
    .pathLength = 120,
    .trail = {{0, 5, 10}, {0, 7, 24}, {0, 18, 24}, {0, 31, 24}, {0, 33, 37}, {14, 4.5f, 24}, {-14, 18.5f, 24}, {14, 18.5f, 24}},
    .secrets = {
        {"SECRET MUNITIONS CACHE", {-29, 5, 50}},
        {"SECRET CRYO VAULT", {-34, 19, 74}},
        {"SECRET HEAVY ARMORY", {35, 19, 80}},
        {"SECRET COMMAND VAULT", {-30, 33, 2}},
    },
    .furnish = Furnish,
};
// clang-format on

} // namespace Korvane::Facility
