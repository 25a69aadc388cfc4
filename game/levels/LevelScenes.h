#pragma once
#include <optional>

namespace Korvane::Levels {

/// Registers all level scenes by name.
void RegisterScenes();

/// The scene a fresh start opens.
inline constexpr const char* FirstScene = "CampaignHub";
/// For developers: levels are entered with this seed in place of their own.
inline std::optional<int> WantedSeed;
/// For developers: begins a run there. A planet above 3 is the uncharted one of that seed.
void StartAt(int planet, int sector);

} // namespace Korvane::Levels
