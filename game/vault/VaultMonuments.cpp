#include "game/vault/VaultKit.h"
#include "game/vault/VaultStages.h"

// What hangs in the hall when there is no model of a spire.
namespace Korvane::Monuments::AncientFusionVaultBuilder {

using namespace Styles;
using Op = MonumentKit::Op;

namespace {

void BuildPlanet2TurbineMonument(SceneObject& root, Report& R)
{
    MonumentKit kit("Fusion Core 2 Turbine Monument (0.5 m)");
    kit.Ring({0, 108, 36}, NoTurn, 26, 4.5f, 4.5f, Plate)
        .Ring({0, 108, 34.5f}, NoTurn, 17.5f, 2.8f, 5.5f, Hull)
        .Ring({0, 108, 33}, NoTurn, 10, 1.8f, 6, Mass);
    for (const float a : {45.0f, 135.0f, 225.0f, 315.0f})
        kit.Box(44.0f * Dir(a) + 72.0f * Up, AngleAxis(a, Up), {4.5f, 62, 4.5f}, Hull);
    Make(root, R, kit, Zero, NoTurn, 0.5f, false);
    AddLight(root, R, "Turbine Ring Glow", {0, 108, 24}, IceBlue, 45, 55);
}

void BuildPlanet3SphereMonument(SceneObject& root, Report& R)
{
    constexpr Vec3 Middle{3, 94, 1.5f};
    MonumentKit kit("Final Fusion Core Sphere Cradle (0.5 m)");
    kit.Sphere(Middle, 15.5f, Plate)
        .Box(Middle, NoTurn, {9.5f, 22, 9.5f}, Plate, MonumentKit::NoClip, Op::Subtract)
        .Ring(Middle, AngleAxis(90, Right), 17.5f, 2.2f, 2, Mass);
    for (const float a : {45.0f, 135.0f, 225.0f, 315.0f}) {
        const auto at = [&](float out, float y) { return Vec3{Middle.x, y, Middle.z} + out * Dir(a); };
        kit.Tube(at(12, 102), at(24, 138), 2, Hull).Tube(at(12, 86), at(28, 20), 2.2f, Plate);
    }
    Make(root, R, kit, Zero, NoTurn, 0.5f, false);
    AddLight(root, R, "Sphere Core Fill", {3, 78, -14.5f}, IceBlue, 40, 50);
}

void AddDecks(MonumentKit& kit)
{
    const auto box = [&](Vec3 at, Vec3 half, const MonumentKit::Style& style) { kit.Box(at, NoTurn, half, style); };
    box({23, 140.75f, 0}, {9, 0.75f, 6}, DeckSlits);
    box({31.75f, 142, 0}, {0.25f, 0.5f, 6}, Plate);
    box({28, 137.5f, 0}, {2.5f, 2.5f, 3}, Plate);
    box({4, 116.75f, -16}, {6.5f, 0.75f, 7.5f}, DeckSlits);
    box({4, 113.5f, -20}, {2.5f, 2.5f, 2.5f}, Plate);
    box({-12.5f, 92.75f, 1}, {8, 0.75f, 5.5f}, DeckSlits);
    box({-16, 89.5f, 1}, {2.5f, 2.5f, 2.5f}, Plate);
    box({1, 128.75f, 18.5f}, {7, 0.75f, 8}, DeckSlits);

    for (const float y : {102.0f, 110.0f, 118.0f}) { // galleries
        kit.Frame({15.5f, y, -1}, AngleAxis(90, Up), {10.5f, 4, 0.4f}, {9.6f, 3.2f}, Plate);
        box({14.5f, y, -9}, {1.2f, 0.4f, 0.4f}, Plate);
        box({14.5f, y, 7}, {1.2f, 0.4f, 0.4f}, Plate);
    }
    for (const float y : {102.0f, 110.0f}) {
        kit.Frame({3.5f, y, -12.5f}, NoTurn, {11, 4, 0.4f}, {10.1f, 3.2f}, Plate);
        box({-6, y, -11.5f}, {0.4f, 0.4f, 1.2f}, Plate);
        box({13, y, -11.5f}, {0.4f, 0.4f, 1.2f}, Plate);
    }
}

} // namespace

void BuildProceduralSpire(SceneObject& root, Report& R)
{
    if (R.variant == 2)
        BuildPlanet2TurbineMonument(root, R);
    else if (R.variant == 3)
        BuildPlanet3SphereMonument(root, R);

    MonumentKit kit("Hanging Dive Spire (0.5 m)");
    const auto box = [&](Vec3 at, Vec3 half, const MonumentKit::Style& style) { kit.Box(at, NoTurn, half, style); };
    box({0, 197, 0}, {4.5f, 25.5f, 4.5f}, Mass);
    box({0, 219.5f, 0}, {8, 2.5f, 8}, Mass);
    box({0, 186, 0}, {6.5f, 1.5f, 6.5f}, Plate);
    box({0, 169.5f, 0}, {21, 1.5f, 21}, Plate);
    box({0, 159, 0}, {18, 11, 18}, Hull);
    box({2, 135, -1.5f}, {14, 13, 12.5f}, Hull);
    box({3.5f, 110, -1}, {10, 12, 9.5f}, Hull);
    box({2.5f, 87, 1}, {7.5f, 11, 6.5f}, Hull);
    kit.Taper({2, 76, 1.5f}, AngleAxis(180, Right), 5.5f, 5.5f, 18, 0.27f, Hull);
    AddDecks(kit);
    kit.Tube({17.5f, 147, 9.5f}, {13, 100, 7.5f}, 0.9f, Mass)
        .Tube({-13.5f, 147, -8}, {-7.5f, 99, -6}, 0.8f, Mass)
        .Tube({9, 168, 19.5f}, {9, 130, 19.5f}, 0.9f, Mass);
    box({30, 134, -4.5f}, {14, 0.6f, 0.6f}, Plate); // cranes
    kit.Tube({16, 146, -4.5f}, {42, 134.6f, -4.5f}, 0.3f, Plate);
    box({-6, 131, -29}, {0.6f, 0.6f, 15}, Plate);
    kit.Tube({-6, 144, -14}, {-6, 131.6f, -42}, 0.3f, Plate);
    Make(root, R, kit, Zero, NoTurn, 0.5f, false);

    Beacon(root, R, "Spawner Beacon (deck 1)", {28, 134.25f, 0}, Euler(90, 0, 0));
    Beacon(root, R, "Spawner Beacon (deck 2)", {4, 110.25f, -20}, Euler(90, 0, 0));
    Beacon(root, R, "Spawner Beacon (deck 3)", {-16, 86.25f, 1}, Euler(90, 0, 0));
    RimFloods(root, R);
    for (const Vec3 tip : {Vec3{44, 133, -4.5f}, Vec3{-6, 130, -44}})
        AddSpot(root, R, "Crane Tip Flood", tip, Down, IceBlue, 1500, 150, 22, false, true);
}

} // namespace Korvane::Monuments::AncientFusionVaultBuilder
