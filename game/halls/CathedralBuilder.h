#pragma once
#include "engine/core/SceneObject.h"
#include "game/facility/FacilityLayout.h"
#include "game/power/AlarmLamps.h"

namespace Korvane::Gameplay {
class ReactorCore;
}
namespace Korvane::Voxels {
class VoxelWorld;
}

/// The server cathedral, where every facility ends: a core over a terraced pit, under shafts of light.
namespace Korvane::Facility::CathedralBuilder {

using FacilityBuilder::FacilityLayout, FacilityBuilder::Room;

inline constexpr Vec3 Size{44, 38, 44};

/// What stands in its middle.
enum class CathedralVariant : int { ServerCore, WaterPump, MasterHvac, FuelCore };
const char* VariantLabel(CathedralVariant variant); ///< the objective's name on screen

struct Parts {
    Gameplay::ReactorCore* core = nullptr; ///< none where it was destroyed before
    AlarmLamps lamps;
};

/// Its pit, skylights and balconies, to be carved with the shell. `room` must have its doors.
void AddLayoutBoxes(FacilityLayout& layout, const Room& room, uint32_t balconySeed);
/// Fills it once it is carved.
Parts Build(SceneObject& parent, FacilityLayout& layout, const Room& room, Voxels::VoxelWorld& shell, uint32_t seed,
            bool buildCore, CathedralVariant variant);

} // namespace Korvane::Facility::CathedralBuilder
