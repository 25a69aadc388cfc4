#pragma once
#include "engine/core/Math.h"

#include <cstdint>

namespace Engine {

/// A small generator whose numbers are the same on every machine.
class Random {
public:
    explicit Random(uint64_t seed = 1) { Seed(seed); }
    void Seed(uint64_t seed);

    uint32_t Bits();
    float Value();                     ///< 0..1, both ends possible
    float Range(float from, float to); ///< both ends possible
    int Range(int from, int below);    ///< `below` itself never comes; an empty range gives `from`
    bool Chance(float probability) { return Value() < probability; }
    Vec3 InUnitSphere();
    Vec3 OnUnitSphere();
    Vec2 InUnitCircle();
    Quat Rotation();

private:
    uint64_t state = 0;
};

/// The game's own dice. Seeded before each level build and drawn from by builders on the main thread only, in the
/// order in which they are written: one seed must build one level.
Random& GameRandom();
/// For effects, sound and debris, whose draws must not shift the level's.
Random& EffectRandom();

} // namespace Engine
