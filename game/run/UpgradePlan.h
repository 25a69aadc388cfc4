#pragma once
#include "game/pilot/Loot.h"

#include <functional>

/// Which rewards a campaign hands out, and when.
namespace Korvane::Gameplay::UpgradePlan {

using Weapons::Loot;
using Has = std::function<bool(Loot)>; ///< whether the pilot needs no more of it

inline constexpr int Tiers = 9, Slots = 3;

Loot Slot(int tier, int slot);                              ///< tiers from 1, slots from 0
constexpr int PlanetOf(int tier) { return (tier - 1) / 3; } ///< from 0

/// For the `kill`th boss of a sector, counted from 0: first what was missed on the way, then what this one carries.
Loot BossReward(const Has& has, int tier, int kill, int completedTiers, bool claimed);
/// `allowUpgrade`: it may be more than missiles.
Loot SecretLoot(const Has& has, int tier, int seed, bool allowUpgrade);
Loot KeycardLoot(int seed);

} // namespace Korvane::Gameplay::UpgradePlan
