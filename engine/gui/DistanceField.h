#pragma once
#include "engine/core/Math.h"

#include <cstdint>
#include <span>
#include <vector>

namespace Engine {

/// How far each pixel of a smoothed shape lies from its edge: 128 on it, 255 and 0 `reach` pixels within and beyond. The
/// result is larger by that reach on each side.
std::vector<uint8_t> DistanceField(std::span<const uint8_t> coverage, Int2 size, int reach);

} // namespace Engine
