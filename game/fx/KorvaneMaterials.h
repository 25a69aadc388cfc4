#pragma once
#include "engine/core/Math.h"
#include "engine/render/Material.h"
#include "engine/render/Mesh.h"
#include "game/common/Korvane.h"

#include <memory>

namespace Korvane::FX {

/// Materials made at run time. What is drawn in large numbers shares one; a look of its own goes into the renderer's
/// overrides. The others are new at each call and belong to the caller.
namespace KorvaneMaterials {

inline constexpr float OwnFireGlow = 0.85f;
inline constexpr float OwnFireThin = 3; ///< metres from the eye within which its beams get thinner

using Shared = std::shared_ptr<Material>;

const Shared& Voxel();
const Shared& Particle();
const Shared& Smoke();
const Shared& Explosion();

Shared SoftParticle(Color color, float intensity);
Shared Beam(Color color, float intensity, float falloff, float flicker);
Shared Glow(Color color, float intensity);
Shared ScanPulse(Color color);
Shared GodRay(Color color, float intensity, float streaks);
/// Dims and thins the pilot's own fire, which is always close to the eye.
Shared OwnFire(Shared material);

// What such materials are shown on: edge or diameter 1 m, scaled by who needs it.
inline std::shared_ptr<Mesh> UnitCube() { return Mesh::Cube(); }
inline std::shared_ptr<Mesh> UnitSphere() { return Mesh::Sphere(); }

/// Makes the shaders of every fight known, so that no first shot waits for one.
void GetReady();
void ResetStatics();

} // namespace KorvaneMaterials
} // namespace Korvane::FX
