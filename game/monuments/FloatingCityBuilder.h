#pragma once
#include "engine/core/SceneObject.h"
#include "game/common/LevelOrder.h"

namespace Korvane::Monuments::FloatingCityBuilder {

void BuildAll(SceneObject& root, const LevelOrder& order);

} // namespace Korvane::Monuments::FloatingCityBuilder
