#pragma once
#include "game/pilot/HitKind.h"

/// How much a hit hurts in a match.
namespace Korvane::Weapons::MatchHarm {

float Of(Gameplay::HitKind kind);
/// Faster guns hurt less a bolt.
float OfBolt(int plasmaLevel, bool quad);

} // namespace Korvane::Weapons::MatchHarm
