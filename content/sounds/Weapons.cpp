#include "content/sounds/Recipes.h"

namespace Korvane::Content {
namespace {

/// A coil takes its charge, and the beam catches.
Wave CutterStart(Random& dice)
{
    Wave coil = Bent(0.42f, Line({{0, 160}, {0.15f, 1150}, {0.42f, 880}}), 0.5f, 2.5f).Shape(Swell(0.05f, 0.15f, 0.22f));
    return (coil * 0.5f + Crack(0.006f, 1200, dice) + Sparks(0.25f, Fall(150, 10, 0.08f), dice) * 0.6f).In(Cockpit, 0.4f);
}

/// Two hums that beat against each other, and metal that boils in their rhythm.
Wave CutterLoop(Random& dice)
{
    const Length loop = Endless(2.4f);
    Wave hum = (Saw(loop, 110) + Saw(loop, 110.84f)).LowPass(Wander(500, 1100, 3, loop, dice), 1.5f);
    Wave edge = Bent(loop, 880, 0.25f, Wander(2, 4, 5, loop, dice));
    Wave boil = Hiss(loop, 4200, 0.6f, Sway(0.15f, 1, 110), dice).Shape(Wander(0.4f, 1, 12, loop, dice));
    return (hum * 0.35f + edge * 0.16f + boil * 0.8f).Drive(1.3f);
}

/// Stone that melts, spits and pops.
Wave CutterCrackle(Random& dice)
{
    Wave spit = Hiss(0.3f, Fall(5200, 1800, 0.1f), 1.2f, Strike(0.006f, 0.06f), dice);
    return (spit * 0.35f + Sparks(0.3f, Fall(130, 15, 0.1f), dice) * 0.6f + Rubble(0.25f, 50, 0.3f, dice)).In(Hall, 0.2f);
}

/// Plasma: hot gas whose pitch falls as it leaves, "pyow", with a wet hiss behind it.
Wave HeavyFire(Random& dice)
{
    const float key = dice.Range(0.93f, 1.07f);
    Wave bolt = Bent(0.7f, Fall(1600 * key, 140 * key, 0.09f), 0.5f, Fall(4, 0.6f, 0.12f)).Shape(Strike(0.003f, 0.13f));
    Wave gas = Hiss(0.8f, Fall(6500 * key, 450, 0.13f), 1.8f, Strike(0.005f, 0.15f), dice);
    return (Crack(0.003f, 2000, dice) + bolt * 0.5f + gas * 0.5f + Boom(170, 52, 0.07f) * 0.5f).In(Hall, 0.3f);
}

/// The bolt bursts on stone: a wet splash, a blow, and what it broke loose.
Wave HeavyImpact(Random& dice)
{
    Wave splash = Hiss(0.6f, Fall(4200, 350, dice.Range(0.05f, 0.09f)), 1.2f, Strike(0.002f, 0.09f), dice);
    Wave burst = Crack(0.005f, 500, dice) + Roar(0.12f, 5000, 250, dice) * 0.4f + splash * 0.5f + Boom(dice.Range(130.0f, 165.0f), 42, 0.12f) * 0.5f;
    return burst.Mix(Rubble(1.1f, Fall(75, 3, 0.35f), 1, dice), 0.06f, 0.5f).In(Hall, 0.3f);
}

Wave HeavyThump(Random& dice)
{
    return Boom(dice.Range(90.0f, 105.0f), 38, 0.17f) + Roar(0.08f, 500, 90, dice) * 0.4f;
}

/// A slug faster than sound: one hard crack, rails that ring, and the crack again from every far wall. Nothing slides.
Wave RailFire(Random& dice)
{
    Wave rails = Ring(1.2f, Bar(dice.Range(1180.0f, 1240.0f), 0.22f, dice)) + Ring(1.2f, Bar(1730, 0.14f, dice)) * 0.5f;
    Wave shot = Crack(0.007f, 300, dice) * 1.6f + rails * 0.14f + Boom(240, 62, 0.04f) * 0.6f;
    for (const auto [at, level] : {Cue{0.14f, 0.5f}, {0.23f, 0.3f}, {0.39f, 0.24f}, {0.63f, 0.13f}})
        shot.Mix(Crack(0.012f, 250, dice).LowPass(2400), at * dice.Range(0.93f, 1.07f), level);
    return shot.In(Shaft, 0.35f);
}

/// A chained arc: torn air that buzzes with the coil and snaps as it jumps.
Wave ArcLoop(Random& dice)
{
    const Length loop = Endless(2.5f);
    Wave coil = Saw(loop, 100).HighPass(500).Shape(Wander(0.2f, 1, 14, loop, dice));
    Wave torn = Hiss(loop, Wander(1400, 3600, 9, loop, dice), 1.2f, Sway(0, 1, 100), dice).Shape(Wander(0.2f, 1, 10, loop, dice));
    return (coil * 0.4f + torn * 0.7f + Sparks(loop, Wander(20, 130, 4, loop, dice), dice) * 0.8f).In(Cockpit, 0.2f);
}

/// The tube lets go, then the motor catches and runs away.
Wave MissileLaunch(Random& dice)
{
    Wave tube = Crack(0.004f, 500, dice) * 0.8f + Ring(0.3f, Plate(190, 0.05f, dice)).Level(0.5f) + Boom(130, 50, 0.08f) * 0.6f;
    Wave motor = Hiss(1.5f, Line({{0, 350}, {0.12f, 2300}, {1.5f, 420}}), 0.8f, Swell(0.09f, 0.12f, 1.25f), dice);
    Wave fire = Noise(1.5f, dice).LowPass(Fall(1200, 220, 0.5f)).Drive(3).Shape(Swell(0.05f, 0.1f, 1.3f));
    return tube.Mix(motor, 0.05f, 0.8f).Mix(fire, 0.05f, 0.4f).In(Hall, 0.25f);
}

Wave MissileLoop(Random& dice)
{
    const Length loop = Endless(2.6f);
    Wave fire = Noise(loop, dice).LowPass(700).Drive(4).Shape(Wander(0.55f, 1, 28, loop, dice));
    Wave jet = Hiss(loop, 2100, 0.9f, Wander(0.5f, 1, 16, loop, dice), dice);
    return fire * 0.8f + jet + Saw(loop, 74).LowPass(400) * 0.25f;
}

/// A warhead in a hall of stone.
Wave MissileBlast(Random& dice)
{
    Wave blast = Crack(0.009f, 250, dice) * 1.5f + Roar(0.36f, 5500, 160, dice) * 0.55f + Boom(110, 33, 0.3f) * 0.5f;
    blast.Mix(Roar(0.3f, 1600, 140, dice), dice.Range(0.08f, 0.13f), 0.4f); // the fireball, a moment after the charge
    return blast.Mix(Rubble(2.2f, Fall(80, 4, 0.6f), 1, dice), 0.18f, 0.5f).In(Shaft, 0.3f);
}

Wave MissileThump(Random& dice)
{
    return Boom(dice.Range(70.0f, 80.0f), 27, 0.36f) + Roar(0.2f, 260, 60, dice) * 0.5f;
}

/// A mortar the size of a fist, and the fuse that it lights.
Wave FlareLaunch(Random& dice)
{
    Wave pop = Boom(dice.Range(390.0f, 440.0f), 130, 0.045f) + Hiss(0.2f, 700, 3, Strike(0.002f, 0.03f), dice) * 0.6f;
    Wave fuse = Noise(0.9f, dice).HighPass(2800).Shape(Swell(0.06f, 0.08f, 0.7f)).Shape(Wander(0.2f, 1, 40, 0.9f, dice)).Level(1);
    return pop.Mix(fuse, 0.05f, 0.4f).In(Hall, 0.25f);
}

/// Armour that doesn't care: hard, bright, and nothing falls.
Wave IndestructibleHit(Random& dice)
{
    Wave clang = Ring(0.7f, Plate(dice.Range(520.0f, 680.0f), 0.09f, dice)) + Ring(0.7f, Bar(dice.Range(1900.0f, 2500.0f), 0.13f, dice)) * 0.5f;
    return (clang.Level(0.6f) + Crack(0.002f, 1500, dice)).In(Hall, 0.2f);
}

/// Fuel in thin steel: the skin bursts, then the fire finds air.
Wave CanisterBlast(Random& dice)
{
    Wave skin = Ring(0.6f, Plate(dice.Range(150.0f, 190.0f), 0.12f, dice)).Drive(2.5f).Level(0.6f) + Crack(0.006f, 600, dice) * 1.3f;
    Wave fire = Noise(1.9f, dice).LowPass(Line({{0, 300}, {0.14f, 2600}, {0.6f, 700}, {1.9f, 160}})).Drive(3).Shape(Swell(0.12f, 0.08f, 1.6f)).Level(1);
    return skin.Mix(fire, 0.03f, 0.7f).Mix(Boom(85, 35, 0.3f), 0.06f, 0.5f).Mix(Scrap(1.5f, Fall(30, 3, 0.5f), 700, dice), 0.35f, 0.35f).In(Hall, 0.35f);
}

constexpr Recipe Recipes[] = {
    {SoundId::CutterStart, 2, CutterStart},
    {SoundId::CutterLoop, 1, CutterLoop},
    {SoundId::CutterCrackle, 4, CutterCrackle},
    {SoundId::HeavyFire, 3, HeavyFire},
    {SoundId::HeavyImpact, 4, HeavyImpact},
    {SoundId::HeavyThump, 3, HeavyThump},
    {SoundId::RailFire, 2, RailFire},
    {SoundId::ArcLoop, 1, ArcLoop},
    {SoundId::MissileLaunch, 2, MissileLaunch},
    {SoundId::MissileLoop, 1, MissileLoop},
    {SoundId::MissileBlast, 3, MissileBlast},
    {SoundId::MissileThump, 2, MissileThump},
    {SoundId::FlareLaunch, 2, FlareLaunch},
    {SoundId::IndestructibleHit, 4, IndestructibleHit},
    {SoundId::CanisterBlast, 2, CanisterBlast},
};

} // namespace

std::span<const Recipe> WeaponSounds() { return Recipes; }

} // namespace Korvane::Content
