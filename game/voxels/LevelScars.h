#pragma once
#include "engine/core/SceneObject.h"
#include "game/common/Korvane.h"

#include <string>

namespace Korvane::Gameplay::LevelScars {

/// Cuts again what was cut in this level before and goes on recording; returns how many carves that were. Nothing is
/// recorded yet.
inline int Begin(const std::string& /*level*/, SceneObject& /*root*/) { return 0; }
inline void End() {}

} // namespace Korvane::Gameplay::LevelScars
