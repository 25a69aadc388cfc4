#include "engine/core/Noise.h"

#include <glm/gtc/noise.hpp>

namespace Engine::Noise {

float Simplex(Vec3 p) { return glm::simplex(p); }
float Perlin(float x, float y) { return Clamp01(0.5f + 0.5f * glm::perlin(Vec2{x, y})); }
float SignedPerlin(Vec2 p) { return glm::perlin(p); }
float SignedPerlin(Vec3 p) { return glm::perlin(p); }

} // namespace Engine::Noise
