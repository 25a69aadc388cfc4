#pragma once
#include "engine/render/Light.h"
#include "game/common/Korvane.h"

#include <memory>
#include <vector>

namespace Korvane::Facility {

/// The lamps of a level that pulse red in an escape. One list for all who add to it: rooms are furnished long after the
/// mission began.
using AlarmLamps = std::shared_ptr<std::vector<Ref<Light>>>;

} // namespace Korvane::Facility
