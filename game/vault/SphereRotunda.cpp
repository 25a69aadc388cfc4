#include "engine/core/SceneObject.h"
#include "game/finale/VaultPart.h"
#include "game/vault/HallParts.h"
#include "game/vault/VaultStages.h"
#include "game/voxels/VoxelWorld.h"

// The hall of the third kind: machine walls under tall windows, gondolas that hang from a closed ceiling, and a causeway to a
// dais in the middle.
namespace Korvane::Monuments::AncientFusionVaultBuilder {

using namespace Styles;
using Gameplay::VaultPart;
using Voxels::VoxelWorld;

namespace {

constexpr float CladAt = 80;                // its cladding stands before the walls, so far from the axis
constexpr float CladWidth = CladAt * Tan15; // half of it, on one panel
constexpr float CladDepth = 4.5f;           // openings reach through it

void AddWindows(MonumentKit& kit)
{
    for (const float x : {-15.0f, -5.0f, 5.0f, 15.0f})
        kit.Box({x, 120, 2.75f}, {1.5f, 34, 0.25f}, SkyCyanPanel);
    for (const float x : {-20.0f, -10.0f, 0.0f, 10.0f, 20.0f})
        kit.Box({x, 121.5f, 3.6f}, {1.25f, 43.5f, 1.25f}, SteelTrim);
    for (const float y : {98.0f, 120.0f, 142.0f})
        kit.Box({0, y, 3.4f}, {CladWidth, 1, 0.75f}, MonolithRib);
}

void BuildGondola(SceneObject& root, Report& R, const char* name, Vec3 at)
{
    constexpr float HangsAt = 165.5f;
    const float inward = at.x > 0 ? -1 : 1, hangers = at.y + 4.5f, half = (HangsAt - hangers) / 2;
    MonumentKit kit(fmt::format("{} (0.5 m)", name));
    kit.Box(at, {6.5f, 5, 8.5f}, SteelTrim).Box(at + Vec3{0, -1.5f, -8.8f}, {4.5f, 0.5f, 0.35f}, Glow(TrimCyan));
    for (const float z : {-5.5f, 5.5f})
        kit.Box({at.x, hangers + half, at.z + z}, {1.25f, half, 1.25f}, MonolithRib);
    VoxelWorld* world = Make(root, R, kit, Zero, NoTurn, 0.5f, false, VaultPart::Whole);
    Glitching(world);

    const int carriedFrom = static_cast<int>(root.Children().size());
    Beacon(root, R, fmt::format("{} Spawner", name), at + Vec3{7.25f * inward, 0, 0}, LookRotation({inward, 0, 0}));
    Falls(world, root, carriedFrom);
    if (world)
        world->HangFromTop(4);
}

void BuildTerminals(SceneObject& root, Report& R)
{
    MonumentKit kit("Rotunda Holo Terminals (0.5 m)");
    kit.Box({-2.6f, 8.2f, -13.2f}, {2.6f, 1.8f, 0.3f}, ObsidianSolid)
        .Box({-2.6f, 8.2f, -13.5f}, {2.3f, 1.5f, 0.25f}, SkyCyanPanel)
        .Box({2.8f, 7.6f, -12.8f}, {2, 1.4f, 0.3f}, ObsidianSolid)
        .Box({2.8f, 7.6f, -13.1f}, {1.7f, 1.15f, 0.25f}, SkyCyanPanel);
    Glitching(Make(root, R, kit, Zero, NoTurn, 0.5f, false));
}

void BuildShell(SceneObject& root, Report& R)
{
    for (int i = 0; i < HallPanel::Count; ++i) {
        const HallPanel panel(i);
        const float f = panel.longer;
        MonumentKit kit(fmt::format("Rotunda Panel {:02} (0.5 m, piece-aligned)", i));
        kit.Box({0, 22, 0}, {HallPanel::HalfWidth, 30 + f, 4}, ServerRackBay)
            .Box({0, 0, 4.5f}, {CladWidth, 5.5f, 0.75f}, ObsidianSolid)
            .Box({0, 65 + f, -0.25f}, {HallPanel::HalfWidth, 13.5f, 3.75f}, TitaniumCladding)
            .Box({0, 65, 4.75f}, {CladWidth, 13, 1.25f}, TitaniumCladding)
            .Box({0, 52.5f, 6.1f}, {CladWidth, 0.75f, 0.4f}, SteelTrim)
            .Box({0, 77.5f, 6.1f}, {CladWidth, 0.75f, 0.4f}, SteelTrim)
            .Box({0, 122.75f + f, -0.75f}, {HallPanel::HalfWidth, 44.75f, 3.25f}, FriezeConcrete);
        AddWindows(kit);
        if (i % 2 == 0 && i % EntryPanel != 0) // a pier, but not where one enters, nor opposite
            kit.Box({-7, 36, 5}, {3.25f, 38, 1.5f}, SteelTrim).Box({-7, 36, 6.5f}, {2, 34, 0.25f}, SkyCyanPanel);
        ApplyShellOpenings(root, R, kit, panel, CladDepth);
        Make(root, R, kit, panel.pos, panel.rot, 0.5f, true, VaultPart::Wall | VaultPart::Solid | VaultPart::Outer);
    }
}

void BuildCeiling(SceneObject& root, Report& R)
{
    constexpr float ShaftZ = -36; // of the drop-shaft in the south
    MonumentKit kit("Rotunda Solid Dome Ceiling + South Drop-Shaft (0.5 m)");
    kit.Box({0, 168.5f, 0}, {90, 3.5f, 90}, TitaniumCladding)
        .FlatRing({0, 163, 0}, 34, 2.2f, 2, SteelTrim)
        .FlatRing({0, 162.5f, 0}, 52, 2.5f, 2.5f, MonolithRib)
        .FlatRing({0, 162, 0}, 70, 3, 3, ObsidianSolid)
        .Cut({0, 167, ShaftZ}, {10, 9, 7});
    R.waysUp.push_back({{0, 163.5f, ShaftZ}, 10, 7});
    for (const Vec2 at : {Vec2{0, 37}, Vec2{37, 0}, Vec2{-37, 0}})
        CutWayUp(root, R, kit, at.x, at.y, 6, IceDaylightRay);
    kit.Box({0, 163.25f, -43.5f}, {11.5f, 1.75f, 1}, SteelTrim)
        .Box({0, 163.25f, -28.5f}, {11.5f, 1.75f, 1}, SteelTrim)
        .Box({0, 161.75f, -28.5f}, {9.5f, 0.25f, 0.25f}, Glow(TrimCyan))
        .Box({0, 173, -28.25f}, {11, 1, 0.75f}, MonolithRib); // a kerb above, open to the south
    for (const float s : {-1.0f, 1.0f})
        kit.Box({10.5f * s, 163.25f, ShaftZ}, {1, 1.75f, 6.5f}, SteelTrim)
            .Box({10.75f * s, 173, ShaftZ}, {0.75f, 1, 7}, MonolithRib);
    Make(root, R, kit, Zero, NoTurn, 0.5f, false, VaultPart::Ceiling | VaultPart::Solid | VaultPart::Outer);
}

void BuildSump(SceneObject& root, Report& R)
{
    MonumentKit kit("Rotunda Causeway + Reactor Dais Sump (0.5 m)"), lights("Rotunda Causeway Lights (0.5 m)");
    kit.Box({0, -10, 0}, {90, 5, 90}, ObsidianSolid)
        .FlatRing({0, -2.5f, 0}, 71, 18, 2.5f, SteelTrim)
        .Box({0, -2.5f, 0}, {14.5f, 3, 82}, SteelTrim)
        .FlatRing({0, -1.75f, 0}, 10.5f, 10.5f, 3.75f, MonolithRib)
        .FlatRing({0, -0.25f, 0}, 8.5f, 8.5f, 5.25f, TitaniumCladding)
        .Box({0, 2.75f, -22.75f}, NoTurn, {5, 2.5f, 6.25f}, TitaniumCladding,
             MonumentKit::Clip({0, 12.5f, -5}, {0, -2.5f, -6.25f}));
    for (const float x : {-10.5f, 10.5f}) {
        kit.Cut({x, 0.2f, 0}, {1.5f, 0.5f, 78});
        for (float z = -68; z <= 64; z += 12)
            lights.Box({x, 0, z}, {1, 0.25f, 2}, Glow(LatticeAmber));
    }
    for (const float x : {-1.0f, 1.0f})
        for (const float z : {-1.0f, 1.0f})
            kit.Box({24 * x, -1, 24 * z}, {2.5f, 4.5f, 2.5f}, SteelTrim)
                .Tube({24 * x, 3.5f, 24 * z}, {33 * x, -2.5f, 33 * z}, 1.1f, ObsidianSolid);
    Make(root, R, kit, Zero, NoTurn, 0.5f, false, VaultPart::Outer);
    Make(root, R, lights, Zero, NoTurn, 0.5f, false);
    BuildTerminals(root, R);

    AddLight(root, R, "Dais Terminal Glow", {0, 11, -17}, IceDaylightCore, 28, 42);
    AddLight(root, R, "Causeway Reflect", {0, 4, -44}, IceDaylightRay, Fill(22, 0.25f), 48);
    AddLight(root, R, "Causeway North Fill", {0, 4, 44}, IceDaylightRay, Fill(18, 0.25f), 44);
    BuildSumpRamps(root, R);
}

void BuildInterior(SceneObject& root, Report& R)
{
    BuildGondola(root, R, "East Control Gondola", {44, 76, -32});
    BuildGondola(root, R, "West Sensor Gondola", {-46, 82, 22});
    BuildSump(root, R);
}

} // namespace

const Hall SphereRotunda{.name = "SPHERE CRADLE ROTUNDA",
                         .ambient = {{0.15f, 0.2f, 0.27f, 1}, {0.09f, 0.12f, 0.17f, 1}, {0.035f, 0.045f, 0.065f, 1}},
                         .light = LightSphereRotunda,
                         .shell = BuildShell,
                         .ceiling = BuildCeiling,
                         .interior = BuildInterior};

} // namespace Korvane::Monuments::AncientFusionVaultBuilder
