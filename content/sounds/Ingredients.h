#pragma once
#include "content/sounds/Wave.h"

namespace Korvane::Content {

/// A grain of a sound: a pitch or strength at a moment.
struct Cue {
    float at, value;
};

// Building blocks of many sounds. Each peaks at 1.

Wave Crack(float seconds, float lowest, Random& dice);        ///< the first instant of anything violent
Wave Boom(float from, float to, float seconds);               ///< a falling low tone: the mass behind a blow
Wave Roar(float seconds, float from, float to, Random& dice); ///< an explosion's dense noise, darker as it dies
Wave Fire(Length length, const Course& hertz, const Course& envelope, Random& dice); ///< dense noise up to a pitch
Wave Hiss(Length length, const Course& hertz, float sharpness, const Course& envelope, Random& dice); ///< air, steam, gas

Wave Clang(float hertz, float decay, Random& dice); ///< a plate of metal, struck
/// A body under more load than it was built for.
Wave Groan(Length length, const Course& strain, float hertz, const Course& envelope, Random& dice);

Wave Rubble(Length length, const Course& perSecond, float size, Random& dice); ///< stones that fall
Wave Scrap(Length length, const Course& perSecond, float hertz, Random& dice); ///< bits of metal that fall
Wave Sparks(Length length, const Course& perSecond, Random& dice);             ///< electric snaps

} // namespace Korvane::Content
