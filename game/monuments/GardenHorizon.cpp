#include "engine/core/Angles.h"
#include "game/common/SeededStream.h"
#include "game/monuments/GardenKit.h"

// What stands on the horizon, most of it where the sun goes down: too far off to be reached, and drawn as pictures alone.
namespace Korvane::Monuments::MonumentGardenBuilder {
namespace {

struct Silhouette {
    MonumentKit kit;
    float size;
    Quat turn;
    float height = 0;
};

Silhouette FarSpire(int number, uint32_t seed, SeededStream& dice)
{
    const float b = 320 + 580 * dice.Fraction();
    MonumentKit kit(fmt::format("Far Spire {}", number));
    SetbackTower(kit, Zero, 0.07f * b, 0.05f * b, 0.8f * b, 4, seed, Styles::Mass);
    kit.Taper({0.02f * b, 0, -0.01f * b}, NoTurn, 0.014f * b, 0.014f * b, 1.15f * b, 0.08f, Styles::Mass);
    const float pitch = 10 * dice.Fraction() - 5, yaw = 360 * dice.Fraction(), roll = 10 * dice.Fraction() - 5;
    return {kit, b, Euler(pitch, yaw, roll)};
}

Silhouette FarMonolith(int number, SeededStream& dice)
{
    const float b = 380 + 440 * dice.Fraction();
    const float width = b * (0.22f + 0.14f * dice.Fraction()), depth = b * (0.06f + 0.04f * dice.Fraction());
    float lean = 0.5f + 0.6f * dice.Fraction();
    if (dice.Fraction() < 0.5f)
        lean = -lean;
    const float tilt = 0.4f * dice.Fraction() - 0.2f, cut = b * (0.25f + 0.15f * dice.Fraction());
    MonumentKit kit(fmt::format("Far Monolith {}", number));
    kit.Box({0, b / 2, 0}, NoTurn, {width, b / 2, depth}, Styles::Mass, MonumentKit::Clip({lean, 1, tilt}, {0, cut, 0}))
        .Box({1.1f * width, 0.2f * b, 0.6f * depth}, NoTurn, {0.35f * width, 0.2f * b, 0.8f * depth}, Styles::Mass);
    const float yaw = 360 * dice.Fraction(), pitch = 10 * dice.Fraction() - 16, roll = 12 * dice.Fraction() - 6;
    return {kit, b, AngleAxis(yaw, Up) * Euler(pitch, 0, roll)};
}

Silhouette FarArc(int number, SeededStream& dice)
{
    const float radius = 220 + 240 * dice.Fraction(), angle = glm::radians(200 + 140 * dice.Fraction());
    const Vec3 gap{std::cos(angle), std::sin(angle), 0};
    MonumentKit kit(fmt::format("Far Arc {}", number));
    kit.Ring(Zero, NoTurn, radius, 0.09f * radius, 0.07f * radius, Styles::Mass, MonumentKit::Clip(gap, 0.3f * radius * gap));
    return {kit, 2 * radius, AngleAxis(360 * dice.Fraction(), Up), 0.35f * radius};
}

} // namespace

void BuildHorizon(SceneObject& root, Report& R)
{
    constexpr int Count = 14, TowardSun = 9;
    SceneObject& horizon = SceneObject::Create("Horizon Silhouettes (static meshes)", root);
    const float sunset = glm::degrees(Atan2(ToSun.x, ToSun.z));
    SeededStream dice(5);
    for (int i = 0; i < Count; ++i) {
        const float yaw = i < TowardSun ? sunset + 140 * dice.Fraction() - 70 : 360 * dice.Fraction();
        const float distance = 1800 + 2800 * dice.Fraction();
        const Silhouette far = i % 3 == 0   ? FarSpire(i, 7 + 31 * static_cast<uint32_t>(i), dice)
                               : i % 3 == 1 ? FarMonolith(i, dice)
                                            : FarArc(i, dice);
        const Vec3 at = AngleAxis(yaw, Up) * Vec3{0, 0, distance} + far.height * Up;
        R.silhouettes += far.kit.BakeStatic(horizon, at, far.turn, std::max(far.size / 110, 4.0f)) != nullptr;
    }
}

} // namespace Korvane::Monuments::MonumentGardenBuilder
