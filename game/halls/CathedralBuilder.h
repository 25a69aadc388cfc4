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
inline constexpr float PitDepth = 3, PitHalf = 13;
/// A balcony's stair runs down along the wall, from an end of the balcony: 13 treads, the lowest `StairDrop` below its deck.
inline constexpr float StairTread = 0.75f, StairRise = 0.5f, StairLength = 13 * StairTread, StairDrop = 12 * StairRise,
                       StairWidth = 3;

/// What stands in its middle.
enum class CathedralVariant : int { ServerCore, WaterPump, MasterHvac, FuelCore };
const char* VariantLabel(CathedralVariant variant); ///< the objective's name on screen

struct Parts {
    Gameplay::ReactorCore* core = nullptr; ///< none where it was destroyed before
    AlarmLamps lamps;
};

/// Its pit, skylights and balconies, to be carved with the shell. `room` must have its doors.
void AddLayoutBoxes(FacilityLayout& layout, const Room& room, uint32_t balconySeed);
/// Its balconies and the doors behind them. `AddLayoutBoxes` calls this.
void PlanBalconiesAndDoorways(FacilityLayout& layout, const Room& room, uint32_t seed);
/// Fills it once it is carved.
Parts Build(SceneObject& parent, FacilityLayout& layout, const Room& room, Voxels::VoxelWorld& shell, uint32_t seed,
            bool buildCore, CathedralVariant variant);

} // namespace Korvane::Facility::CathedralBuilder
