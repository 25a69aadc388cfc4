#pragma once
#include "engine/core/SceneObject.h"
#include "game/common/Korvane.h"

namespace Korvane::Monuments::FloatingCityBuilder {

void BuildAll(SceneObject& root, int seed);

} // namespace Korvane::Monuments::FloatingCityBuilder
