#pragma once
#include "game/city/FloatingCityBlueprint.h"

#include <vector>

namespace Korvane::Content {

/// A box of the city, and how its walls are dressed.
struct CityMass {
    Monuments::FloatingCityBlueprint::Tier1Box box;
    enum Dress { Bare, Machinery, Windows } dress; ///< windows have machinery between them
    int detachGroup = 0;
};

/// A forest under glass, where an arm ends.
struct CityDome {
    static constexpr float Underside = 0.179f, Rim = 0.945f; ///< of its deck; shares of the radius

    Vec3 origin;
    float radius;
    Vec3 along; ///< the way its arm runs
};

std::vector<CityMass> CityMasses();
std::vector<CityDome> CityDomes(); ///< four large ones first, then eight small ones

} // namespace Korvane::Content
