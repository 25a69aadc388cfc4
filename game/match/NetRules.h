#pragma once
#include "game/match/MatchProtocol.h"

/// Which pilots may hurt one another in a match, and how sides are told apart.
namespace Korvane::Net::NetRules {

inline constexpr int MaxPilots = 4, Protocol = 1;
inline constexpr float RespawnSeconds = 3, KillCreditSeconds = 8, MostDamage = 250;

bool CanDamage(Side shooter, Side target);
bool SameTeam(Side a, Side b);
bool HearsTeamChannel(Side speaker, Side listener);
float Falloff(float distance, float radius);

const char* Label(Side side);
const char* Explain(Side side);
Color Colour(Side side, int slot);

} // namespace Korvane::Net::NetRules
