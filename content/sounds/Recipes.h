#pragma once
#include "content/sounds/Wave.h"
#include "game/audio/SoundId.h"

#include <span>

namespace Korvane::Content {

/// How one sound of the bank is made, and in how many versions.
struct Recipe {
    SoundId id;
    int variants;
    Wave (*make)(Random& dice);
};

std::span<const Recipe> WeaponSounds();
std::span<const Recipe> ShipSounds();
std::span<const Recipe> WorldSounds();
std::span<const Recipe> EnemySounds();
std::span<const Recipe> InterfaceSounds();

/// Something of a certain pitch or strength that happens at a moment.
struct Cue {
    float at, value;
};

// What several sounds are built from. Each peaks at 1.
Wave Crack(float seconds, float lowest, Random& dice); ///< the first instant of anything violent
Wave Boom(float from, float to, float seconds);        ///< a falling low tone: the mass behind a blow
Wave Roar(float seconds, float from, float to, Random& dice); ///< fire and dust: noise that darkens as it dies
Wave Hiss(Length length, const Course& hertz, float sharpness, const Course& envelope, Random& dice); ///< air, steam, gas
Wave Rubble(Length length, const Course& perSecond, float size, Random& dice);  ///< stones that fall
Wave Scrap(Length length, const Course& perSecond, float hertz, Random& dice);  ///< bits of metal that fall
Wave Sparks(Length length, const Course& perSecond, Random& dice);              ///< electric snaps

} // namespace Korvane::Content
