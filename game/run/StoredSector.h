#pragma once
#include "game/run/RunText.h"

/// The part of a stored run that tells what the pilot has done in a sector. The holes in its walls aren't in it: they would be a
/// hundred times the rest.
namespace Korvane::Gameplay::StoredSector {

void Write(const SectorMemory& sector, RunText::Writer& out);
void ReadLine(std::string_view what, RunText::Reader& line, SectorMemory& sector);
void Mend(SectorMemory& sector); ///< once all of its lines are read, of which some may be damaged

} // namespace Korvane::Gameplay::StoredSector
