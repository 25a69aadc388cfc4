#pragma once
#include "game/common/SeededStream.h"
#include "game/fortress/GenLevel.h"
#include "game/fortress/WeakWalls.h"

/// Turns the graph of a generated facility into the boxes that its shell is carved from.
namespace Korvane::Facility::FortressPlan {

/// Seeds the cathedral's balconies.
constexpr uint32_t BalconySeed(int seed, int sector)
{
    return static_cast<uint32_t>(seed) * 91 + static_cast<uint32_t>(sector) * 31;
}

/// Rooms keep the places that they have in `plan`. `dice` also furnish the level later on.
FacilityBuilder::FacilityLayout Make(const GenLevel& plan, SeededStream& dice, WeakWalls& weakWalls);

/// Where a passage opens into a hall.
Vec3 Mouth(const FacilityBox& hall, const GenLink& link);

} // namespace Korvane::Facility::FortressPlan
