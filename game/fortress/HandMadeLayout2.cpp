#include "game/fortress/HandMadeLayout.h"
#include "game/fortress/HandMadeSite.h"

// The second sector: cisterns below, a great ring hall above them.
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
    Concourse,
    Cistern,
    BlueVault,
    CisternVault,
    Donut,
    SurgeDome,
    SurgeAnnex,
    RedVault,
    Bridge,
    TrapVault,
    GoldVault,
    UpperArmory,
    Chamber,
    Exit
};

void Furnish(const HandMadeSite& site)
{
    for (const Vec3 at : {Vec3{72, 4, 25}, {-2, 18, 28}, {-30, -6, 24}})
        site.AddShard(at);
    site[Concourse].AddArmory({0, 3, 18}, "fac2_armory_concourse", UpgradeId::Arc);
    site[Donut].AddArmory({31, 3.5f, 25}, "fac2_armory_donut", UpgradeId::Cutter);
    site[Concourse].AddCache({0, -5, 25});
    site[Donut].AddCache({39, 4, 32.5f});
    site[SurgeDome].AddCache({76, 5, 18});

    site[Concourse].AddConduit({-10, 11.2f, 25}, {10, 11.2f, 25});
    site[BlueVault].AddConduit({-35, -1.8f, -8}, {-25, -1.8f, -8});
    site[Donut].AddConduit({28.5f, 11.5f, 22}, {28.5f, 11.5f, 32});
    site[GoldVault].AddConduit({-37, 27.8f, 19.5f}, {-29, 27.8f, 19.5f});
    site[Donut].AddBeam({39, 25.5f, 15.5f}, Right, 44, 2, 0.5f);
    site[RedVault].AddBeam({39, 12, 62}, Forward, 44, 1.9f, 0.9f);
    site[SurgeDome].AddCrusher({66, 7, 25}, {78, 7, 25}, 2.7f, 0.4f);
    if (site.tier >= 4) {
        site.AddShard({0, 17.5f, 4});
        site[TrapVault].AddCache({-7, 16, 2});
        site[TrapVault].AddProtector(site.tier >= 7 ? Archon : Sentinel, {0, 17.5f, 4}, {6, 19, 4});
        site[TrapVault].AddBeam({0, 24.2f, 4}, Right, 44, 2.1f, 0.8f);
    }

    site[Concourse].AddEnemy(Stalker, {-8, 4, 24});
    site[Concourse].AddEnemy(Stalker, {9, 3, 27});
    site[Cistern].AddEnemy(Scout, {-30, -2, 24});
    site[Cistern].AddEnemy(Stalker, {-28, -9, 22});
    site[BlueVault].AddSpawner({-42.5f, -7, -8}, Turned(90), {Scout, Stalker});
    site[BlueVault].AddProtector(Sentinel, {-30, -10.5f, -8}, {-25, -7, -5});
    site[BlueVault].AddEnemy(Stalker, {-34, -8, -12});
    site[Donut].AddEnemy(Stalker, {31, 5, 17});
    site[Donut].AddEnemy(Sentinel, {46, 14, 35});
    site[Donut].AddSpawner({52.5f, 16, 27}, Turned(-90), {Scout, Stalker});
    site[SurgeDome].AddEnemy(Stalker, {67, 5, 20});
    site[SurgeDome].AddEnemy(Sentinel, {76, 6, 30});
    site[RedVault].AddSpawner({39, 5, 72.5f}, Turned(180), {Stalker, Sentinel});
    site[RedVault].AddProtector(Sentinel, {39, 1.5f, 62}, {34, 4, 57});
    site[RedVault].AddProtector(Stalker, {39, 1.5f, 62}, {45, 5, 66});
    site[Bridge].AddEnemy(Stalker, {0, 19, 28});
    site[GoldVault].AddSpawner({-44.5f, 20, 28}, Turned(90), {Stalker, Sentinel});
    site[GoldVault].AddProtector(Sentinel, {-33, 17.5f, 28}, {-28, 19, 23});
    site[GoldVault].AddProtector(site.tier > 2 ? Archon : Sentinel, {-33, 17.5f, 28}, {-37, 20, 34});

    site.AddShard({-60, -9, -8});
    site[CisternVault].AddCache({-63, -10, -12});
    site[CisternVault].AddProtector(Sentinel, {-60, -9, -8}, {-58, -8, -5});
    site.AddShard({72, 5, 53});
    site[SurgeAnnex].AddCache({68, 4, 56});
    site[SurgeAnnex].AddProtector(Sentinel, {72, 5, 53}, {75, 5, 50});
    site.AddShard({-33, 18, 57});
    site[UpperArmory].AddCache({-36, 18, 61});
    site[UpperArmory].AddSpawner({-33, 20, 64.5f}, Turned(180), {Stalker, Sentinel});
    site[UpperArmory].AddProtector(Sentinel, {-33, 18, 57}, {-31, 19, 54});

    site.GuardCpu(Chamber, {{Stalker, {-14, 28, 64}},
                            {Stalker, {14, 28, 82}},
                            {Sentinel, {-14, 20, 84}},
                            {Sentinel, {14, 20, 64}},
                            {Archon, {0, 34, 74}}});
}

} // namespace

// clang-format off
const HandMadeLayout HandMadeLayout2 = {
    .name = "HYDRO-FACILITY",
    .variants = {{WaterPump, FuelCore, ServerCore}},
    .furniture = {2029, 9157, 13}, .doorways = {23, 409}, .balconies = {31, 97},
    .rooms = {
        {Entrance,       Type::Entrance,       Style::Entrance,  Shape::HexTunnel,   2, {-8, 0, -10}, {8, 10, 6},
         {{North, -5.5f, 5.5f, 0, 8.5f}}},
        {Concourse,      Type::FuelStorage,    Style::Fuel,      Shape::SlantedHull, 0, {-18, -8, 16}, {18, 12, 34},
         {{South, -5.5f, 5.5f, 0, 8.5f}, {West, 19, 29, -4, 6}, {East, 20, 30, 0, 9}}},
        {Cistern,        Type::HvacShaft,      Style::Hvac,      Shape::Octagon,     2, {-38, -14, 15}, {-22, 8, 33},
         {{East, 19, 29, -4, 6}, {South, -34, -26, -14, -4}}},
        {BlueVault,      Type::ContainmentLab, Style::Lab,       Shape::Cylinder,    2, {-44, -14, -18}, {-16, -1, 2},
         {{North, -34, -26, -14, -4}, {East, -13, -5, -14, -4}, {West, -13, -5, -13, -5}}},
        {CisternVault,   Type::ContainmentLab, Style::Lab,       Shape::Box,         2, {-68, -14, -16}, {-52, -2, 0},
         {{East, -13, -5, -13, -5}}},
        {Donut,          Type::HvacShaft,      Style::Engine,    Shape::DoubleDonut, 2, {24, -6, 10}, {54, 28, 44},
         {{West, 20, 30, 0, 9}, {South, 20, 28, -6, -4}, {East, 22, 32, 0, 10}, {North, 34, 44, 0, 10},
          {West, 22, 32, 14, 24}}},
        {SurgeDome,      Type::EngineRoom,     Style::Engine,    Shape::Dome,        2, {60, 0, 12}, {84, 14, 38},
         {{West, 22, 32, 0, 10}, {North, 68, 76, 1, 9}}},
        {SurgeAnnex,     Type::EngineRoom,     Style::Engine,    Shape::Box,         2, {62, 0, 44}, {82, 12, 62},
         {{South, 68, 76, 1, 9}}},
        {RedVault,       Type::ContainmentLab, Style::Lab,       Shape::Diamond,     2, {24, -2, 50}, {54, 13, 74},
         {{South, 34, 44, 0, 10}, {West, 58, 66, 2, 9}}},
        {Bridge,         Type::EngineRoom,     Style::Engine,    Shape::Trapezoid,   0, {-16, 14, 20}, {16, 28, 36},
         {{East, 22, 32, 14, 24}, {West, 22, 32, 14, 24}, {North, -6, 6, 14, 24}, {South, -4, 4, 14, 22, 4}}},
        {TrapVault,      Type::EngineRoom,     Style::Engine,    Shape::Octagon,     2, {-12, 14, -4}, {12, 25, 12},
         {{North, -4, 4, 14, 22}}, 4},
        {GoldVault,      Type::EngineRoom,     Style::Engine,    Shape::DonutRing,   2, {-46, 14, 14}, {-20, 29, 42},
         {{East, 22, 32, 14, 24}, {North, -37, -29, 15, 22}}},
        {UpperArmory,    Type::ContainmentLab, Style::Lab,       Shape::Box,         2, {-42, 14, 48}, {-24, 26, 66},
         {{South, -37, -29, 15, 22}}},
        {Chamber,        Type::Reactor,        Style::Cathedral, Shape::Box,         2, {-22, 14, 52}, {22, 52, 96},
         {{South, -6, 6, 14, 24}, {North, -6, 6, 14, 24}}},
        {Exit,           Type::Entrance,       Style::Entrance,  Shape::Box,         2, {-7, 14, 96}, {7, 25, 108},
         {{South, -6, 6, 14, 24}}},
    },
    .corridors = {
        {{-5.5f, 0, 6}, {5.5f, 8.5f, 17}, 2},
        {{-24, -4, 19}, {-17, 6, 29}, 0},
        {{-34, -14, 2}, {-26, -4, 16}, 2},
        {{-17, -14, -13}, {26, -4, -5}, 0, BoxKind::Grate},
        {{20, -14, -6}, {28, -4, 12}, 2},
        {{17, 0, 20}, {26, 9, 30}, 0},
        {{52, 0, 22}, {62, 10, 32}, 0, BoxKind::Bulkhead},
        {{34, 0, 42}, {44, 10, 52}, 2},
        {{15, 14, 22}, {26, 24, 32}, 0},
        {{-4, 14, 12}, {4, 22, 20}, 2, {}, 4},
        {{-22, 14, 22}, {-15, 24, 32}, 0},
        {{-6, 14, 35}, {6, 24, 52}, 2},
    },
    .features = {
        {Pipe({-14, 8.8f, 21}, {14, 8.8f, 21}, 0.85f, 0)},
        {Pipe({-14, 8.8f, 29}, {14, 8.8f, 29}, 0.85f, 2)},
        {Pipe({-35, -12.5f, 19}, {-35, 6.5f, 19}, 0.75f, 1)},
        {Duct({-52.2f, -13, -13}, {-45.5f, -5, -5}, 0)},
        {Seal({-45.6f, -13.5f, -13.5f}, {-43.4f, -4.5f, -4.5f}, 0)},
        {Duct({68, 1, 39.5f}, {76, 9, 44.2f}, 2)},
        {Seal({67.5f, 0.5f, 37.4f}, {76.5f, 9.5f, 39.6f}, 2)},
        {Pipe({39, 9.8f, 54}, {39, 9.8f, 70}, 0.75f, 1)},
        {Duct({12, 2, 58}, {25.2f, 9, 66}, 0)},
        {Duct({12, 2, 34}, {18, 22, 66}, 2)},
        {Duct({12, 15, 34}, {18, 22, 40}, 2)},
        {Grate({22.5f, 2, 58}, {23, 9, 66}, 0)},
        {Grate({12, 15, 36.5f}, {18, 22, 37}, 2)},
        {Pipe({-14, 24.5f, 28}, {14, 24.5f, 28}, 0.7f, 0)},
        {Duct({-37, 15, 42.5f}, {-29, 22, 48.2f}, 2)},
        {Seal({-37.5f, 14.5f, 40.4f}, {-28.5f, 22.5f, 42.6f}, 2)},
        {Duct({-33, 1, 8}, {-27, 7, 16.2f}, 2)},
        {Duct({-33, 1, 8}, {-27, 22, 14}, 2)},
        {Duct({-33, 15, 8}, {-27, 22, 15.2f}, 2)},
        {Grate({-33, 1, 13.5f}, {-27, 7, 14}, 2)},
        {Grate({-33, 15, 12.8f}, {-27, 22, 13.3f}, 2)},
        {Alcove({-38, 14, 23}, {-28, 22, 33})}, // around the caged card
    },
    .locks = {{
        {"fac2_blue_donut", {{21, 4.5f, 25}, 0, 9, 9, KeycardColor::Blue},
         {-30, -10.5f, -8}, "lock_fac2_blue", BlueVault,
         {{-35, -14, -8}, {-25, -14, -8}, {-30, -14, -13}}},
        {"fac2_red_bridge", {{20, 19, 27}, 0, 10, 10, KeycardColor::Red},
         {39, 1.5f, 62}, "lock_fac2_red", RedVault,
         {{34, -2, 58}, {44, -2, 58}, {34, -2, 66}, {44, -2, 66}}},
        {"fac2_gold_pump", {{0, 19, 44}, 2, 12, 10, KeycardColor::Gold},
         {-33, 17.5f, 28}, "lock_fac2_gold", GoldVault,
         {{-35.5f, 14, 25.5f}, {-30.5f, 14, 25.5f}, {-35.5f, 14, 30.5f}, {-30.5f, 14, 30.5f}}},
    }},
    .route = {{0, 3.5f, -3}, {0, 3.5f, 24}, {-29, -8, -8}, {39, 5, 27}, {0, 19, 28}, {0, 19, 52}},
    .pathLength = 165,
    .trail = {{0, 4, 12}, {-14, 2, 24}, {-30, -8, 20}, {18, 4, 25}, {39, 4, 38}, {18, 19, 27}, {0, 19, 42}},
    .secrets = {
        {"SECRET CISTERN VAULT", {-60, -9, -8}},
        {"SECRET SURGE ANNEX", {72, 5, 53}},
        {"SECRET UPPER ARMORY", {-33, 18, 57}},
    },
    .furnish = Furnish,
};
// clang-format on

} // namespace Korvane::Facility
