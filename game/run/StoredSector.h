#pragma once
#include "game/run/RunText.h"

/// The part of a stored run that tells what the pilot has done in a sector. It leaves out the holes in the walls, which would
/// take a hundred times the room.
namespace Korvane::Gameplay::StoredSector {

void Write(const SectorMemory& sector, RunText::Writer& out);
void ReadLine(std::string_view what, RunText::Reader& line, SectorMemory& sector);
void Mend(SectorMemory& sector); ///< once all of its lines are read, of which some may be damaged

} // namespace Korvane::Gameplay::StoredSector
