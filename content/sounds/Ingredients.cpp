#include "content/sounds/Ingredients.h"

namespace Korvane::Content {

Wave Crack(float seconds, float lowest, Random& dice)
{
    return Noise(6 * seconds, dice).HighPass(lowest).Shape(Strike(0.0003f, seconds)).Level(1);
}

Wave Boom(float from, float to, float seconds)
{
    return Sine(7 * seconds, Fall(from, to, seconds / 3)).Shape(Strike(0.004f, seconds)).Drive(1.6f).Level(1);
}

Wave Roar(float seconds, float from, float to, Random& dice)
{
    return Fire(4.5f * seconds, Fall(from, to, seconds * 0.7f), Strike(0.012f, seconds), dice);
}

Wave Fire(Length length, const Course& hertz, const Course& envelope, Random& dice)
{
    return Noise(length, dice).LowPass(hertz).Drive(3).Shape(envelope).Level(1);
}

Wave Hiss(Length length, const Course& hertz, float sharpness, const Course& envelope, Random& dice)
{
    return Noise(length, dice).BandPass(hertz, sharpness).Shape(envelope).Level(1);
}

Wave Clang(float hertz, float decay, Random& dice) { return Ring(7 * decay, Plate(hertz, decay, dice)).Level(1); }

Wave Groan(Length length, const Course& strain, float hertz, const Course& envelope, Random& dice)
{
    return Saw(length, strain).Through(Plate(hertz, 0.06f, dice)).Shape(envelope).Level(1);
}

Wave Rubble(Length length, const Course& perSecond, float size, Random& dice)
{
    return Scatter(length, perSecond, dice,
                   [&](float) {
                       const float mass = std::pow(dice.Value(), 3.0f) * size; // few are big
                       const float tone = dice.Range(900.0f, 3200.0f) / (1 + 6 * mass);
                       Wave stone =
                           Noise(0.06f + 0.3f * mass, dice).Shape(Strike(0.0006f, 0.003f + 0.02f * mass)).BandPass(tone, 3);
                       return stone.Level(dice.Range(0.1f, 0.35f) + 0.65f * mass);
                   })
        .Level(1);
}

Wave Scrap(Length length, const Course& perSecond, float hertz, Random& dice)
{
    return Scatter(length, perSecond, dice,
                   [&](float) {
                       const float weight = dice.Value(), strength = weight * weight;
                       const float tone = hertz * dice.Range(1.0f, 2.4f) / (0.6f + weight);
                       return Clang(tone, 0.012f + 0.05f * strength, dice) * (0.1f + 0.9f * strength);
                   })
        .Level(1);
}

Wave Sparks(Length length, const Course& perSecond, Random& dice)
{
    return Scatter(length, perSecond, dice,
                   [&](float) {
                       const float strength = std::pow(dice.Value(), 3.0f);
                       return Crack(0.0006f + 0.004f * strength, dice.Range(700.0f, 4000.0f), dice) * (0.15f + 0.85f * strength);
                   })
        .Level(1);
}

} // namespace Korvane::Content
