#include "game/monuments/MonumentGardenBuilder.h"

#include "engine/render/Light.h"
#include "game/common/SeededStream.h"
#include "game/monuments/DuskAtmosphere.h"
#include "game/monuments/GardenKit.h"

namespace Korvane::Monuments::MonumentGardenBuilder {
namespace {

void BuildAir(SceneObject& root)
{
    SceneObject& object = SceneObject::Create("Sun", root);
    object.Pose().SetRotation(LookRotation(-ToSun));
    auto& sun = object.Add<SunLight>();
    sun.color = {1, 0.6f, 0.4f, 1};
    sun.intensity = 2;
    sun.shadows = true;
    auto& air = root.Add<DuskAtmosphere>();
    air.sun = sun;
    air.Apply();
}

void BuildGround(SceneObject& root, Report& R)
{
    MonumentKit kit("Fractured Plateau (1 m)");
    kit.Box({0, -5, 0}, NoTurn, {248, 5, 236}, Styles::Rock(2.6f));
    SeededStream dice(11);
    for (int i = 0; i < 46; ++i) {
        const float x = 470 * dice.Fraction() - 235, z = 450 * dice.Fraction() - 225;
        if (z < -120 && std::abs(x) < 26)
            continue; // the way to the gate stays clear
        const float halfY = (2.6f * dice.Fraction() + 0.6f) / 2, halfX = 18 * dice.Fraction() + 8,
                    halfZ = 14 * dice.Fraction() + 6;
        const float pitch = 3 * dice.Fraction() - 1.5f, yaw = 90 * dice.Fraction(), roll = 3 * dice.Fraction() - 1.5f;
        kit.Box({x, halfY, z}, Euler(pitch, yaw, roll), {halfX, halfY, halfZ}, Styles::Rock(1.4f));
    }
    for (int i = 0; i < 5; ++i) {
        const auto step = static_cast<float>(i);
        const float halfY = (5.5f * step + 4) / 2;
        kit.Box({-20, halfY, 11 * step + 180}, AngleAxis(4, Up), {200 - 18 * step, halfY, 8}, Styles::Rock(2.2f));
    }
    kit.Box({-150, -4, 10}, AngleAxis(28, Up), {7, 7, 150}, Styles::Rock(2), MonumentKit::NoClip, MonumentKit::Op::Subtract);
    kit.Box({-118, -3, -70}, AngleAxis(-52, Up), {3, 6, 60}, Styles::Rock(2), MonumentKit::NoClip, MonumentKit::Op::Subtract);
    Make(root, R, kit, {8, 0, 0}, NoTurn, 1, false, false);

    constexpr float FarReach = 12000, FarCell = 100;
    MonumentKit far("Far Ground");
    far.Box({0, -FarCell / 2, 0}, NoTurn, {FarReach, FarCell / 2, FarReach}, Styles::Rock(2.6f));
    far.BakeStatic(root, {0, -0.3f, 0}, NoTurn, FarCell);
}

} // namespace

Voxels::VoxelWorld* Make(SceneObject& root, Report& R, const MonumentKit& kit, Vec3 pos, Quat rot, float vs, bool aligned,
                         bool clipGround)
{
    const auto began = Time::Real();
    Voxels::VoxelWorld* world = kit.BuildWorld(root, pos, rot, vs, aligned, clipGround);
    if (world)
        R.worlds.push_back(WorldStat::Of(*world, world->Object().Name(), MsSince(began), aligned, true));
    return world;
}

void SetbackTower(MonumentKit& kit, Vec3 basePos, float halfX, float halfZ, float height, int stages, uint32_t seed,
                  const MonumentKit::Style& body, const MonumentKit::Style& skirt)
{
    SeededStream dice(seed);
    kit.Taper(basePos, NoTurn, 1.45f * halfX, 1.45f * halfZ, 0.14f * height, 0.7f, skirt);
    float used = 0;
    for (int i = 0; i < stages; ++i) {
        float stage = height - used;
        if (i < stages - 1)
            stage *= 0.34f + 0.16f * dice.Fraction();
        kit.Box({basePos.x, basePos.y + used + stage / 2, basePos.z}, NoTurn, {halfX, stage / 2, halfZ}, body);
        const float nextX = halfX * (0.62f + 0.22f * dice.Fraction()), nextZ = halfZ * (0.62f + 0.22f * dice.Fraction());
        basePos.x += (halfX - nextX) * (1.8f * dice.Fraction() - 0.9f);
        basePos.z += (halfZ - nextZ) * (1.8f * dice.Fraction() - 0.9f);
        halfX = nextX;
        halfZ = nextZ;
        used += stage;
    }
}

MonumentKit Blade(const std::string& name, float length, float height, float halfThick, const MonumentKit::Style& style)
{
    MonumentKit kit(name);
    kit.Box({0, height / 2, 0}, NoTurn, {length / 2, height / 2, halfThick}, style,
            MonumentKit::Clip({-height, length, 0}, {-length / 2, -height / 2, 0}));
    return kit;
}

Quat AlongAxis(Vec3 dir)
{
    constexpr float Upright = 1e-4f;
    const Vec3 along = Normalised(dir);
    const Vec3 across = glm::cross(along, Up);
    const Vec3 side = glm::dot(across, across) < Upright ? Right : Normalised(across);
    return LookRotation(glm::cross(side, along), along);
}

Report BuildAll(SceneObject& root)
{
    const auto began = Time::Real();
    Report R;
    BuildAir(root);
    BuildGround(root, R);
    BuildGate(root, R);
    BuildSpireAndBridge(root, R);
    BuildBlades(root, R);
    BuildTwist(root, R);
    BuildCourtyard(root, R);
    BuildComparisonRow(root, R);
    const auto horizonBegan = Time::Real();
    BuildHorizon(root, R);
    R.silhouetteMs = MsSince(horizonBegan);
    R.totalMs = MsSince(began);
    return R;
}

} // namespace Korvane::Monuments::MonumentGardenBuilder
