#include "engine/core/SceneObject.h"
#include "game/finale/VaultPart.h"
#include "game/hazards/ElectricalArcHazard.h"
#include "game/vault/HallParts.h"
#include "game/vault/VaultStages.h"
#include "game/voxels/VoxelWorld.h"

// The hall of the second kind: a nave between two colonnades, under a long fissure in the ceiling, with bridges across.
namespace Korvane::Monuments::AncientFusionVaultBuilder {

using namespace Styles;
using Gameplay::VaultPart;
using Voxels::VoxelWorld;

namespace {

constexpr float HalfAisle = 53; // from the middle of the hall to that of a colonnade

struct Bridge {
    float z, y;
    const char* name;
};
constexpr auto Strut = Style::Make(Solid, MonolithSteel, LatticeAmber, Obsidian, Charcoal);
constexpr Bridge Lower{-40, 42, "South Basilica Bridge"}, Upper{-12, 64, "Mid Chasm Overpass"}, Bridges[]{Lower, Upper};

/// The upper bridge ends in recesses of the walls east and west, before steel plates. The lower one meets slanted walls.
void EndBridge(SceneObject& root, Report& R, MonumentKit& wall, const HallPanel& panel)
{
    constexpr int East = 3, West = 9;
    if (panel.number != East && panel.number != West)
        return;
    const float x = panel.number == East ? Upper.z : -Upper.z, y = Upper.y + 4.5f;
    wall.Cut({x, y, 2.5f}, {4.25f, 5, 2.75f});

    MonumentKit plate(fmt::format("Bridge End {:02} (0.5 m, piece-aligned)", panel.number));
    plate.Box({x, y, 0.25f}, {4.5f, 5.25f, 0.5f}, MonolithRib);
    Make(root, R, plate, panel.pos, panel.rot, 0.5f, true);
}

constexpr float Arches[]{-46, -14, 18}; // in each colonnade, where they are

void BuildColonnade(SceneObject& root, Report& R, const char* side, float s)
{
    constexpr float Pillars[]{-62, -30, 2, 34};
    MonumentKit kit(fmt::format("Basilica {} Colonnade (0.5 m)", side));
    kit.Box({HalfAisle * s, 79, -5}, {6, 86.5f, 63}, CharcoalPlate)
        .Box({43 * s, 124, -3}, {5, 16, 62}, SteelTrim)
        .Box({33 * s, 152.5f, -3}, {6.5f, 13, 60}, Mass);
    for (const float z : Arches)
        kit.Cut({HalfAisle * s, 26.5f, z}, {7, 27.5f, 9.5f}).Cut({HalfAisle * s, 88, z}, {7, 16, 6.5f});
    for (const Bridge& bridge : Bridges)
        kit.Cut({HalfAisle * s, bridge.y + 4.25f, bridge.z}, {7.5f, 5.25f, 4.75f});
    for (const float z : Pillars)
        kit.Box({46 * s, 70, z}, {2, 75, 2.5f}, SteelTrim).Box({44 * s, 84, z}, {0.5f, 52, 0.5f}, Glow(TrimCyan));
    Make(root, R, kit, Zero, NoTurn, 0.5f, false, VaultPart::Wall);
}

void BuildApse(SceneObject& root, Report& R)
{
    MonumentKit kit("Basilica North Sanctuary Apse Wall (0.5 m)");
    kit.Box({0, 79, 59}, {47, 86.5f, 3}, CharcoalPlate)
        .Cut({0, 17.5f, 59}, {16, 18.5f, 4})
        .Cut({-34, 17.5f, 59}, {6.5f, 18.5f, 4})
        .Cut({34, 17.5f, 59}, {6.5f, 18.5f, 4})
        .Box({0, 37, 55.5f}, {18, 1.5f, 1.5f}, MonolithRib)
        .Box({-16.5f, 17.5f, 55.5f}, {0.75f, 18, 0.75f}, Glow(LatticeAmber))
        .Box({16.5f, 17.5f, 55.5f}, {0.75f, 18, 0.75f}, Glow(LatticeAmber));
    Make(root, R, kit, Zero, NoTurn, 0.5f, false, VaultPart::Solid | VaultPart::Outer);
}

void BuildBridge(SceneObject& root, Report& R, const Bridge& bridge)
{
    const auto [z, y, name] = bridge;
    MonumentKit kit(fmt::format("{} (0.5 m)", name));
    kit.Box({0, y, z}, {83.5f, 1.5f, 3.6f}, SteelTrim).Box({0, y - 2.25f, z}, {82.5f, 0.75f, 2.4f}, Mass);
    for (const float s : {-1.0f, 1.0f})
        kit.Box({0, y + 2.25f, z + 3.3f * s}, {83, 0.75f, 0.35f}, CharcoalPlate)
            .Box({0, y + 1.5f, z + 3.4f * s}, {44, 0.25f, 0.25f}, Glow(MistTeal))
            .Box({37.25f * s, y - 7.75f, z}, LookRotation({-18.5f * s, 12.5f, 0}), {1.4f, 1.4f, 11.5f}, Strut)
            .Box({0, y + 4.5f, z + 3.2f * s}, {2.4f, 3, 0.7f}, CharcoalPlate); // a gate in the middle, with the spawner on it
    kit.Box({0, y + 7.25f, z}, {2.6f, 1, 4.1f}, MonolithRib);
    VoxelWorld* world = Make(root, R, kit, Zero, NoTurn, 0.5f, false);

    const int carriedFrom = static_cast<int>(root.Children().size());
    Beacon(root, R, fmt::format("Bridge Spawner ({})", name), {0, y + 7.25f, z - 4.2f}, Euler(0, 180, 0));
    for (const float x : {-22.0f, 22.0f})
        AddLight(root, R, fmt::format("{} Beacon", name), {x, y + 4, z}, CeladonRay, 16, 28);
    for (const float x : {-16.0f, 5.0f})
        Gameplay::ElectricalArcHazard::CreateConduitCable(root, {x, y + 2.6f, z - 2.9f}, {x + 11, y + 2.6f, z - 2.9f});
    Falls(world, root, carriedFrom);
    if (world)
        world->AnchorBothEnds(0, 6);
}

/// What lies in the canal: a strip of light under grates.
void BuildCanalGrates(SceneObject& root, Report& R)
{
    MonumentKit kit("Basilica Canal Grates (0.5 m)");
    kit.Box({0, -6.75f, -24}, {2.25f, 0.25f, 41}, Glow(MistTeal));
    for (float z = -62; z <= 13; z += 2.5f)
        kit.Box({0, -5.25f, z}, {3, 0.25f, 0.35f}, Mass);
    Make(root, R, kit, Zero, NoTurn, 0.5f, false);
}

/// From the nave to a mouth in the outer wall: under the apse, or through an arch of a colonnade. None for the open south.
std::vector<Vec3> WayOutOfNave(Vec3 mouth)
{
    constexpr float Apse = 59, South = -68, Door = 34, Head = 28, Clear = 9;
    if (mouth.z > Apse) {
        const float x = std::abs(mouth.x) < Door / 2 ? 0 : std::copysign(Door, mouth.x), y = std::min(mouth.y, Head);
        return {{x, y, Apse - Clear}, {x, y, Apse + 6}};
    }
    if (mouth.z < South)
        return {};
    const float z = *std::ranges::min_element(Arches, {}, [&](float arch) { return std::abs(arch - mouth.z); });
    const float y = mouth.y < 63 ? std::min(mouth.y, 48.0f) : std::clamp(mouth.y, 78.0f, 98.0f);
    const float side = std::copysign(1.0f, mouth.x), beside = z - 3.5f; // a bridge may pass through it
    return {{side * (HalfAisle - Clear - 4), y, beside}, {side * (HalfAisle + Clear), y, beside}};
}

void BuildShell(SceneObject& root, Report& R)
{
    for (int i = 0; i < HallPanel::Count; ++i) {
        const HallPanel panel(i);
        const float f = panel.longer;
        MonumentKit kit(fmt::format("Basilica Outer Panel {:02} (0.5 m, piece-aligned)", i));
        kit.Box({0, 22.5f, 0}, {HallPanel::HalfWidth, 30.5f + f, 4}, CharcoalPlate)
            .Box({0, 110 + f, 0}, {HallPanel::HalfWidth, 57.5f, 4}, WallBays(5))
            .Box({HallPanel::Corner, 76, 5}, {2.8f, 87, 2.5f}, SteelTrim);
        for (const float x : {-10.0f, 10.0f}) // all that lights the aisles, and shows their depth through the arches
            kit.Box({x, 60, 4.25f}, {0.25f, 42, 0.25f}, Glow(MistTeal));
        ApplyShellOpenings(root, R, kit, panel);
        EndBridge(root, R, kit, panel);
        Make(root, R, kit, panel.pos, panel.rot, 0.5f, true, VaultPart::Wall | VaultPart::Solid | VaultPart::Outer);
    }
}

void BuildCeiling(SceneObject& root, Report& R)
{
    MonumentKit kit("Basilica Linear Fissure Ceiling + Apse Vault (0.5 m)");
    kit.Box({0, 168.5f, 0}, {90, 3.5f, 90}, CharcoalPlate)
        .Cut({0, 168.75f, -9}, {12, 3.85f, 33})
        .Box({0, 158, 40}, {27, 8, 12}, Mass);
    for (const float z : {-48.0f, -24.0f, 0.0f, 24.0f})
        kit.Box({0, 162.5f, z}, {48, 2.5f, 2}, SteelTrim);
    for (const float x : {-19.0f, 19.0f})
        for (const float z : {-12.0f, 12.0f})
            CutWayUp(root, R, kit, x, z, 5, CeladonRay);
    R.waysUp.push_back({{0, 163.5f, -30}, 8, 8}); // through the fissure
    Make(root, R, kit, Zero, NoTurn, 0.5f, false, VaultPart::Ceiling | VaultPart::Solid | VaultPart::Outer);

    for (int i = 0; i < 7; ++i) {
        MonumentKit rib(fmt::format("Fissure Rib {:02} (0.5 m)", i));
        rib.Box({0, 167.5f, -38 + 10 * static_cast<float>(i)}, {12.25f, 1.5f, 0.75f}, Mass);
        Make(root, R, rib, Zero, NoTurn, 0.5f, false, VaultPart::Whole);
    }
}

void BuildSump(SceneObject& root, Report& R)
{
    MonumentKit kit("Basilica Coolant Canal & Sanctuary Basin (0.5 m)");
    kit.Box({0, -10, 0}, {90, 5, 90}, CharcoalPlate)
        .FlatRing({0, -2.5f, 0}, 71, 18, 2.5f, Plate)
        .Cut({0, -5.95f, -24}, {3, 1.05f, 42});
    for (const float x : {-22.0f, 22.0f})
        kit.Box({x, -3.5f, -23}, {5, 1.5f, 41}, SteelTrim)
            .Box({x, -2.5f, -68}, NoTurn, {5, 2.5f, 6}, Plate, MonumentKit::Clip({0, 17, -5}, {0, -2.5f, -6}));
    kit.FlatRing({0, -4.25f, 40}, 30, 2, 0.75f, Mass);
    Make(root, R, kit, Zero, NoTurn, 0.5f, false, VaultPart::Outer);
    BuildCanalGrates(root, R);

    AddLight(root, R, "Sanctuary Arch Backlight", {0, 16, 68}, {1, 0.72f, 0.35f, 1}, 45, 65);
    AddLight(root, R, "Basilica Canal Glow", {0, 4, -20}, CeladonRay, 24, 45);
    BuildSumpRamps(root, R);
}

void BuildInterior(SceneObject& root, Report& R)
{
    BuildColonnade(root, R, "West", -1);
    BuildColonnade(root, R, "East", 1);
    BuildApse(root, R);
    for (const Bridge& bridge : Bridges)
        BuildBridge(root, R, bridge);
    BuildSump(root, R);
}

} // namespace

const Hall TurbineBasilica{.name = "TURBINE BASILICA",
                           .ambient = {{0.08f, 0.13f, 0.14f, 1}, {0.045f, 0.075f, 0.08f, 1}, {0.02f, 0.035f, 0.04f, 1}},
                           .light = LightTurbineBasilica,
                           .shell = BuildShell,
                           .ceiling = BuildCeiling,
                           .interior = BuildInterior};

void LeadOutOfNave(VaultBranches::Layout& layout)
{
    std::vector<Vec3>& route = layout.escapeRoute;
    if (route.size() < 2)
        return;
    const std::vector<Vec3> way = WayOutOfNave(route[1]);
    route.insert(route.begin() + 1, way.begin(), way.end());
}

} // namespace Korvane::Monuments::AncientFusionVaultBuilder
