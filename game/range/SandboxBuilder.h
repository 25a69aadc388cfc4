#pragma once
#include "game/common/Korvane.h"

namespace Engine {
class SceneObject;
}

/// The blast range: a rock cavern with things to shoot at, and a wall that hides something.
namespace Korvane::Sandbox::SandboxBuilder {

void BuildAll(SceneObject& root);

} // namespace Korvane::Sandbox::SandboxBuilder
