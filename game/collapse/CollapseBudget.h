#pragma once

namespace Korvane::Gameplay::CollapseBudget {

/// While something huge comes down, blasts and fragments make do with half of what they may spend. So far
/// nothing does.
inline bool IsHeavyCollapseActive() { return false; }

} // namespace Korvane::Gameplay::CollapseBudget
