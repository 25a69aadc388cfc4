#pragma once

namespace Korvane::Gameplay {

/// What hurts a pilot in a match, for the rules of damage.
enum class HitKind { Bolt, Missile, Blast, Mega, Rail, Cutter, Arc };

} // namespace Korvane::Gameplay
