#include "game/building/BuildingKit.h"
#include "game/monuments/GardenKit.h"

// The monuments that one flies through.
namespace Korvane::Monuments::MonumentGardenBuilder {

void BuildGate(SceneObject& root, Report& R)
{
    constexpr Vec3 Place{0, 0, -120};
    MonumentKit kit("Resonance Gate (0.5 m)");
    float z = 0;
    for (int i = 0; i < 6; ++i) { // rings that recede, each with a gap on another side
        const float s = std::pow(0.8f, static_cast<float>(i)), radius = 30 * s;
        const float angle = glm::radians(210.0f + 32 * static_cast<float>(i));
        const Vec3 gap{std::cos(angle), std::sin(angle), 0};
        const Vec4 clip = MonumentKit::Clip(gap, 0.38f * radius * gap);
        kit.Ring({0, 0.42f * radius, z}, NoTurn, radius, 3.4f * s, 2.6f * s, Styles::Mass, clip);
        kit.Ring({0, 0.42f * radius, z + 3.4f * s}, NoTurn, radius - 4.6f * s, 1.6f * s, 1.4f * s, Styles::Plate, clip);
        for (const float side : {-1.0f, 1.0f})
            kit.Taper({side * 0.9f * radius, 0, z}, NoTurn, 5.5f * s, 4.5f * s, 11 * s, 0.55f, Styles::Plate);
        z += 15 * std::pow(0.82f, static_cast<float>(i));
    }
    kit.Sphere({0, 6, z + 4}, 1.6f, Styles::Glow(Voxels::VoxelType::SlitWhite));
    Make(root, R, kit, Place, NoTurn, 0.5f, false);
    R.gateAxisStart = Place + Vec3{0, 6, -20};
    R.gateAxisEnd = Place + Vec3{0, 6, z};
}

void BuildSpireAndBridge(SceneObject& root, Report& R)
{
    constexpr Vec3 Base{70, 0, 140}, Foot{-30, 0.5f, 38};
    MonumentKit spire("Emitter Spire (0.5 m, grid leans with it)");
    SetbackTower(spire, Zero, 9, 9, 118, 4, 21, Styles::Bays(9));
    spire.Taper({-2, 0, 2}, NoTurn, 2.2f, 2.2f, 168, 0.12f, Styles::Mass);
    for (const float yaw : {30.0f, 150.0f, 270.0f}) { // buttresses
        const Quat turn = AngleAxis(yaw, Up);
        spire.Box(turn * Vec3{23, 23, 0}, turn, {15, 23, 2.2f}, Styles::Mass, MonumentKit::Clip({46, 30, 0}, {15, -23, 0}));
    }
    spire.Box({-1, 96, 1}, NoTurn, {5.5f, 2.5f, 5.5f}, Styles::Slits(2.5f));
    const Quat lean = AngleAxis(25, Up) * AngleAxis(-6, Right) * AngleAxis(5, Forward);
    Make(root, R, spire, Base, lean, 0.5f, true);
    R.spireBase = Base;
    R.spireTop = Base + lean * Vec3{0, 150, 0};

    const Vec3 top = Base + lean * Vec3{0, 80, 0}, way = top - Foot;
    const float half = glm::length(way) / 2;
    MonumentKit bridge("Conduit Bridge (0.5 m, grid along the beam)");
    bridge.Box({0, half, 0}, NoTurn, {2.6f, half, 1.8f}, Styles::Slits(7))
        .Box({0, half, -2.4f}, NoTurn, {1.4f, half - 3, 0.8f}, Styles::Plate);
    Make(root, R, bridge, Foot, AlongAxis(way), 0.5f, true);

    MonumentKit anchor("Bridge Anchor (0.5 m)");
    anchor.Taper(Zero, NoTurn, 9, 9, 7, 0.6f, Styles::Mass);
    Make(root, R, anchor, Foot, AngleAxis(18, Up), 0.5f, false);
    R.tubeFrom = Foot;
    R.tubeTo = top;
}

void BuildBlades(SceneObject& root, Report& R)
{
    Make(root, R, Blade("Reflector Blade A (0.5 m, grid tilts with it)", 100, 38, 2.2f, Styles::Mass), {-100, 0, 66},
         AngleAxis(62, Up) * AngleAxis(-52, Right), 0.5f, true);
    Make(root, R, Blade("Reflector Blade B (0.5 m, grid tilts with it)", 84, 30, 1.8f, Styles::Mass), {-74, 0, 40},
         AngleAxis(238, Up) * AngleAxis(-44, Right), 0.5f, true);
    R.bladesCenter = {-86, 18, 54};
}

void BuildTwist(SceneObject& root, Report& R)
{
    constexpr Vec3 Place{70, 0, -70};
    MonumentKit kit("Quenrik Twist (0.5 m)");
    float x = 0;
    for (int i = 0; i < 9; ++i) { // slabs, each turned a little further than the last
        const float s = std::pow(0.9f, static_cast<float>(i));
        kit.Box({x, 12, 0}, AngleAxis(90, Up) * AngleAxis(9 * static_cast<float>(i), Forward), {11 * s, 11 * s, 1.8f * s},
                i % 2 ? Styles::Mass : Styles::Bays(7 * s));
        x += 9.5f * s;
    }
    Make(root, R, kit, Place, NoTurn, 0.5f, false);
    R.twistStart = Place + Vec3{-22, 12, 0};
    R.twistEnd = Place + Vec3{x, 12, 0};
}

void BuildCourtyard(SceneObject& root, Report& R)
{
    constexpr Vec3 Place{170, 0, 40};
    const auto block = [&](const char* name, float x, uint32_t seed) {
        MonumentKit kit(name);
        SetbackTower(kit, Zero, 9, 11, 46, 3, seed, Styles::Bays(5.5f));
        Make(root, R, kit, Place + Vec3{x, 0, 0}, NoTurn, 0.25f, false);
    };
    block("Setback Block West (0.25 m)", -22, 3);
    block("Setback Block East (0.25 m)", 22, 8);

    MonumentKit plaza("Courtyard Plaza (0.5 m)");
    plaza.Box(Zero, NoTurn, {40, 0.5f, 24}, Styles::Plate);
    Make(root, R, plaza, Place + Vec3{0, 0.5f, 0}, NoTurn, 0.5f, false);

    constexpr auto Light = Styles::Glow(Voxels::VoxelType::CoreGlow);
    MonumentKit core("Floating Axial Core (0.25 m)");
    core.Tube({0, 14, 0}, {0, 49, 0}, 0.35f, Light);
    for (const Vec2 ball : {Vec2{26, 4.5f}, {36, 2.8f}, {43.5f, 1.6f}, {18.5f, 1.8f}}) // its height and radius
        core.Sphere({0, ball.x, 0}, ball.y, Light);
    Make(root, R, core, Place, NoTurn, 0.25f, false);
    Building::AddLight(root, "Light", Place + Vec3{0, 26, 0}, {0.85f, 0.92f, 1, 1}, 40, 48);
    R.courtyardCenter = Place;
    R.coreCenter = Place + Vec3{0, 26, 0};
}

void BuildComparisonRow(SceneObject& root, Report& R)
{
    R.columns = {{"0.25 m world grid", 0.25f, false},
                 {"0.5 m world grid", 0.5f, false},
                 {"1.0 m world grid", 1, false},
                 {"0.5 m piece-aligned grids", 0.5f, true}};
    float x = -176;
    for (Column& column : R.columns) {
        const auto build = [&](const MonumentKit& kit, Vec3 at, Quat turn) {
            return Make(root, R, kit, at, turn, column.voxelSize, column.aligned);
        };
        column.basePosition = {x, 0, -112};

        const Vec3 bladeAt{x - 9, 0, -106};
        const Quat bladeTurn = AngleAxis(25, Up) * AngleAxis(-30, Right);
        column.blade = build(Blade("Study Blade [" + column.label + "]", 13, 14, 1.2f, Styles::Mass), bladeAt, bladeTurn);
        column.bladeCenter = bladeAt + bladeTurn * Vec3{2, 4.5f, 0};
        column.bladeNormal = bladeTurn * Back;

        MonumentKit tower("Study Tower [" + column.label + "]");
        SetbackTower(tower, Zero, 2.4f, 2.4f, 20, 3, 4, Styles::Bays(3.2f));
        column.tower = build(tower, {x + 9, 0, -103}, Euler(-8, 0, 6));

        MonumentKit arc("Study Arc [" + column.label + "]");
        arc.Ring(Zero, NoTurn, 6, 1.3f, 1, Styles::Mass, MonumentKit::Clip({0.3f, -1, 0}, {0, -2.4f, 0}));
        column.arc = build(arc, {x + 2, 2.2f, -121}, AngleAxis(30, Up));

        constexpr Vec3 Way{11, 8.7f, -6};
        const float half = glm::length(Way) / 2;
        MonumentKit beam("Study Beam [" + column.label + "]");
        beam.Box({0, half, 0}, NoTurn, {1.1f, half, 0.8f}, Styles::Slits(2.5f));
        column.tube = build(beam, {x - 13, 0.3f, -126}, AlongAxis(Way));
        x += 30;
    }
}

} // namespace Korvane::Monuments::MonumentGardenBuilder
