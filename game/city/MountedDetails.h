#pragma once
#include "game/city/FloatingCityBlueprint.h"

namespace Korvane::Monuments {

/// The blueprint with its details as the built city bears them. Cells make walls a little thicker or thinner than they were
/// drawn: each detail is moved until it sits on its wall, and lies in the plane of no other cells. Those that would hang in an
/// opening, or lie hidden inside something else, are left without corners.
FloatingCityBlueprint MountDetails(FloatingCityBlueprint blueprint);

} // namespace Korvane::Monuments
