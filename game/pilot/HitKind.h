#pragma once

namespace Korvane::Gameplay {

/// The weapons that hurt pilots in a match, for its rules of damage.
enum class HitKind { Bolt, Missile, Blast, Mega, Rail, Cutter, Arc };

} // namespace Korvane::Gameplay
