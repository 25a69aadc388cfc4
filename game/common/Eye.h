#pragma once
#include "engine/core/Ref.h"
#include "engine/render/Camera.h"
#include "game/common/Korvane.h"

/// What the pilot looks through: the craft's camera, or a guest's that stands in for it, as a guided missile's does.
namespace Korvane::Eye {

inline Ref<Camera> guest;

inline Camera* Now() { return guest ? guest.Get() : Camera::Main(); }

} // namespace Korvane::Eye
