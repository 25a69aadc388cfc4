#pragma once

namespace Korvane::Gameplay::CollapseBudget {

/// While something huge comes down, blasts and fragments make do with half of what they may spend.
bool IsHeavyCollapseActive();

} // namespace Korvane::Gameplay::CollapseBudget
