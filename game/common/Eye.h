#pragma once
#include "engine/core/Ref.h"
#include "engine/render/Camera.h"
#include "game/common/Korvane.h"

/// The camera through which the pilot looks: the craft's, or a guest's that stands in for it, as a guided missile's does.
namespace Korvane::Eye {

inline Ref<Camera> guest;

inline Camera* Now() { return guest ? guest.Get() : Camera::Main(); }

} // namespace Korvane::Eye
