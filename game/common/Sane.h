#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Korvane {

/// Whether a point or length can belong to a level. What is no number or absurdly far away would break the arithmetic.
inline bool IsSane(Vec3 v) { return glm::all(glm::lessThan(glm::abs(v), Vec3{1e9f})); }
inline bool IsSane(float length) { return std::abs(length) < 1e9f; }

} // namespace Korvane
