#pragma once
#include "game/city/FloatingCityBlueprint.h"

namespace Korvane::Content {

/// A box of the city, and how its walls are dressed.
struct CityMass {
    Monuments::FloatingCityBlueprint::Tier1Box box;
    enum Dress { Bare, Machinery, Windows } dress; ///< windows have machinery between them
    int detachGroup = 0;
};

std::vector<CityMass> CityMasses();

} // namespace Korvane::Content
