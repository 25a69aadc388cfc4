#pragma once
#include "content/sounds/Ingredients.h"
#include "game/audio/SoundId.h"

#include <span>

namespace Korvane::Content {

/// How one sound of the bank is made, and in how many versions.
struct Recipe {
    SoundId id;
    int variants;
    Wave (*make)(Random& dice);
    float louder = 0; ///< decibels above most others: a fight is full of low sounds, so warnings must be higher and louder
};

std::span<const Recipe> WeaponSounds();
std::span<const Recipe> ShipSounds();
std::span<const Recipe> WorldSounds();
std::span<const Recipe> EnemySounds();
std::span<const Recipe> InterfaceSounds();

} // namespace Korvane::Content
