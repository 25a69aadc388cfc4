#pragma once
#include "game/net/HitKind.h"

/// How much a hit hurts in a match.
namespace Korvane::Net::NetRules {

float Damage(HitKind kind);
/// Faster guns hurt less a bolt.
float BoltDamage(int plasmaLevel, bool quad);

} // namespace Korvane::Net::NetRules
