#pragma once
#include "engine/core/Math.h"

namespace Engine {

/// A sphere that moves against a box is a point that moves against the box with rounded edges.
namespace RoundedBox {

inline constexpr float Miss = 2;

/// Where along the motion the sphere first touches the box, 0..1, or `Miss`. An overlap at the start is a touch at 0.
float FirstTouch(Vec3 centre, float radius, Vec3 motion, Vec3 min, Vec3 max);

} // namespace RoundedBox
} // namespace Engine
