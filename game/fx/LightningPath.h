#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <vector>

namespace Korvane::FX {

/// Jagged paths of lightning. For the main thread only.
namespace LightningPath {

inline constexpr int PointsPerLeg = 24;

/// Adds a leg from the path's last point, which the caller gives it, to exactly `to`.
void Add(std::vector<Vec3>& path, Vec3 to);

} // namespace LightningPath
} // namespace Korvane::FX
