#include "content/sounds/Recipes.h"

namespace Korvane::Content {
namespace {

/// Not a "pyow": it is spat out, throaty, with a pitch that first climbs.
Wave DroneShot(Random& dice)
{
    const float key = dice.Range(0.9f, 1.1f);
    Wave spit = Bent(0.4f, Line({{0, 190 * key}, {0.035f, 520 * key}, {0.4f, 105 * key}}), 2.02f, Fall(5, 1, 0.07f)).Shape(Strike(0.006f, 0.09f));
    Wave breath = Hiss(0.4f, Fall(1500, 500, 0.08f), 2.5f, Strike(0.004f, 0.07f), dice);
    return (Crack(0.002f, 900, dice) * 0.5f + spit * 0.7f + breath * 0.5f + Boom(130, 60, 0.05f) * 0.4f).In(Hall, 0.3f);
}

/// The core bursts first, then the machine around it.
Wave DroneExplode(Random& dice)
{
    Wave core = Crack(0.003f, 1500, dice) * 0.7f + Bent(0.35f, Fall(1900, 120, 0.05f), 1.37f, Fall(8, 2, 0.1f)).Shape(Strike(0.001f, 0.07f)) * 0.5f;
    Wave blast = Crack(0.008f, 350, dice) * 1.4f + Roar(0.22f, 5200, 220, dice) * 0.5f + Boom(120, 40, 0.2f) * 0.5f;
    core.Mix(blast, dice.Range(0.035f, 0.055f)).Mix(Scrap(1.6f, Fall(80, 4, 0.4f), dice.Range(500.0f, 800.0f), dice), 0.09f, 0.6f);
    return core.Mix(Sparks(1, Fall(70, 4, 0.3f), dice), 0.15f, 0.35f).In(Hall, 0.3f);
}

/// Something alive and much too large moves inside its own wetness.
Wave HiveSquelch(Random& dice)
{
    const float seconds = dice.Range(0.9f, 1.2f);
    const Wave throat = Saw(seconds, Wander(42, 88, 7, seconds, dice));
    Wave low = throat, high = throat;
    Wave mouth = low.BandPass(Wander(260, 950, 9, seconds, dice), 6) + high.BandPass(Wander(900, 2300, 9, seconds, dice), 8) * 0.7f;
    Wave bubbles = Scatter(seconds, 42, dice, [&](float) {
        const float tone = dice.Range(180.0f, 950.0f);
        return Sine(0.07f, Line({{0, tone}, {0.06f, tone * dice.Range(1.5f, 2.6f)}})).Shape(Strike(0.004f, 0.016f)) * dice.Range(0.15f, 1.0f);
    });
    Wave skin = Hiss(seconds, Wander(350, 1500, 14, seconds, dice), 3, Wander(0, 1, 22, seconds, dice), dice);
    return (mouth.Level(0.5f) + bubbles.Level(0.5f) + skin * 0.5f).Shape(Swell(0.03f, seconds * 0.45f, seconds * 0.5f)).In(Hall, 0.25f);
}

/// It has seen you: a growl that turns into a question.
Wave EnemyDetect(Random& dice)
{
    const float key = dice.Range(0.88f, 1.12f);
    Wave growl = Bent(0.85f, Line({{0, 92 * key}, {0.35f, 120 * key}, {0.48f, 260 * key}, {0.62f, 235 * key}, {0.85f, 330 * key}}), 3.01f, Line({{0, 6}, {0.45f, 3}, {0.85f, 1.5f}}));
    growl.Shape(Sway(0.25f, 1, 31 * key)).Shape(Swell(0.05f, 0.5f, 0.3f));
    Wave eye = Sine(0.25f, Line({{0, 1500 * key}, {0.12f, 2500 * key}, {0.25f, 2300 * key}})).Shape(Swell(0.01f, 0.09f, 0.15f));
    return growl.BandPass(900, 0.5f).Mix(eye, 0.5f, 0.18f).In(Hall, 0.5f);
}

constexpr Recipe Recipes[] = {
    {SoundId::DroneShot, 4, DroneShot},
    {SoundId::DroneExplode, 4, DroneExplode},
    {SoundId::HiveSquelch, 4, HiveSquelch},
    {SoundId::EnemyDetect, 4, EnemyDetect},
};

} // namespace

std::span<const Recipe> EnemySounds() { return Recipes; }

} // namespace Korvane::Content
