#pragma once
#include "game/fortress/FacilityBuilder.h"

#include <vector>

/// A gauntlet of its own for every sector: straight legs full of hazards, joined by halls.
namespace Korvane::Facility::GeneratedGauntletBuilder {

inline constexpr float HallHalf = 14; ///< half the side of a hall

enum class GauntletHazard : int { Crushers, Beams, Presses, Nest };

struct Leg {
    Vec3 from, to, dir; ///< `dir`: along x or z
    GauntletHazard hazard;

    float Length() const { return glm::distance(from, to); }
    int Axis() const { return std::abs(dir.x) > 0.5f ? 0 : 2; }
    Vec3 Side() const { return {dir.z, 0, -dir.x}; } ///< to the right
    /// A place by its share of the way, metres to the right and metres up.
    Vec3 At(float share, float aside, float up) const { return from + dir * (Length() * share) + Side() * aside + Up * up; }
};

struct Hall {
    Vec3 center;
    bool chasm; ///< it has no floor, but a deep pit
};

struct Plan {
    std::vector<Leg> legs;
    std::vector<Hall> halls; ///< each behind the leg of the same number
    Vec3 exit{0};
};

Plan Make(int seed, int tier);
FacilityBuilder::FacilityLayout BuildAll(SceneObject& root, int seed, int tier);

} // namespace Korvane::Facility::GeneratedGauntletBuilder
