#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <vector>

namespace Korvane::Gameplay {

/// Where a hit came from, in the craft's own directions.
struct HitMark {
    Vec3 dir{0};
    bool hull = false;
    float time = 0;
    Vec2 front{0}, side{0}; ///< where it sits on the two views of the craft's drawing
};

/// The scars of one craft, oldest first.
namespace HitMarks {

inline constexpr size_t Most = 24;

void Add(std::vector<HitMark>& marks, Vec3 dir, bool hull, float time);
/// Takes away that share of the hull's, the oldest first.
void Repair(std::vector<HitMark>& marks, float share);

} // namespace HitMarks
} // namespace Korvane::Gameplay
