#pragma once
#include "game/city/FloatingCityBlueprint.h"

#include <span>

namespace Korvane::Content {

/// A box of the city, and how its walls are dressed.
struct CityMass {
    Monuments::FloatingCityBlueprint::Tier1Box box;
    enum Dress { Bare, Machinery, Windows } dress; ///< windows have machinery between them
    int detachGroup = 0;
};

/// A forest under glass, where an arm ends: four large ones first, then eight small ones.
struct CityDome {
    Engine::Vec3 origin;
    float radius;
    Engine::Vec3 along; ///< the way its arm runs
};

std::vector<CityMass> CityMasses();
std::span<const CityDome> CityDomes();

} // namespace Korvane::Content
