#pragma once
#include "engine/core/SceneObject.h"
#include "game/common/Korvane.h"

namespace Engine {
class Material;
}

namespace Korvane::Monuments {

/// A small box that was broken off, tumbles away and counts as wreckage.
void ThrowLooseCube(const char* name, Vec3 at, Vec3 size, const std::shared_ptr<Material>& material, float mass, Vec3 velocity,
                    Vec3 spin);

} // namespace Korvane::Monuments
