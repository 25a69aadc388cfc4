#pragma once
#include "engine/core/Math.h"

/// Coherent noise, equal on every machine and safe on any thread.
namespace Engine::Noise {

float Simplex(Vec3 p);          ///< about −1..1, 0.5 % above 0.8
float Perlin(float x, float y); ///< 0..1
float SignedPerlin(Vec2 p);     ///< about −1..1

} // namespace Engine::Noise
