#pragma once
#include "game/fortress/GenLevel.h"

/// Plans the campaign's facilities: each seed another, and in each every keycard lies before its door.
namespace Korvane::Facility::GeneratedLayout {

/// Throws when no attempt succeeds.
GenLevel Generate(int seed, int sector);

/// A room of several storeys or cells.
bool IsBig(const GenRoom& room);

} // namespace Korvane::Facility::GeneratedLayout
