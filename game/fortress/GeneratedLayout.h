#pragma once
#include "game/fortress/GenLevel.h"

#include <array>
#include <atomic>

/// Plans the campaign's facilities: each seed another, and in each every keycard lies before its door.
namespace Korvane::Facility::GeneratedLayout {

/// Throws when no attempt succeeds.
GenLevel Generate(int seed, int sector);

// What `Generate` makes of a seed.
LevelTheme ThemeOf(int seed, int sector);
LevelIdea IdeaOf(int seed, int sector);
BoxStyle HallOf(int seed, int sector); ///< what stands in the giant hall
inline constexpr const char* IdeaNames[] = {"loops", "twin wings", "deepening"};

/// A room of several storeys or cells.
bool IsBig(const GenRoom& room);

/// Why attempts failed, counted since the game started, for tuning the planner.
enum class Setback { NoWayOn, NoGiantHall, NoWayToCpu, NoRoomForKey, TooLarge };
inline std::array<std::atomic<int>, 5> Rejected{};

} // namespace Korvane::Facility::GeneratedLayout
