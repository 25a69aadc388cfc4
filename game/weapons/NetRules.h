#pragma once
#include "game/pilot/HitKind.h"

/// How much a hit hurts in a match.
namespace Korvane::Weapons::NetRules {

float Damage(Gameplay::HitKind kind);
/// Faster guns hurt less a bolt.
float BoltDamage(int plasmaLevel, bool quad);

} // namespace Korvane::Weapons::NetRules
