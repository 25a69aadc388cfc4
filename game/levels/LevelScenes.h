#pragma once
#include <optional>

namespace Korvane::Levels {

/// Tells the engine of all level scenes by name.
void RegisterScenes();

/// The scene a fresh start opens.
inline constexpr const char* FirstScene = "CampaignHub";
/// For those who build the game: levels are entered with this seed in place of their own.
inline std::optional<int> WantedSeed;
/// For them, too: begins a run there. A planet above 3 is the uncharted one of that seed.
void StartAt(int planet, int sector);

} // namespace Korvane::Levels
