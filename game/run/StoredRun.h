#pragma once
#include "game/run/RunRecords.h"

/// The part of a run that outlives the program, as text: the planet, what the pilot carries, what lies about, which loot is
/// taken, and how far its sectors have come. The next start begins at the hub all the same.
namespace Korvane::Gameplay::StoredRun {

std::string Write(const CampaignRun& run);
/// Lines that can't be understood are passed over: what they stood for stays as it is.
void Read(const std::string& text, CampaignRun& run);

} // namespace Korvane::Gameplay::StoredRun
