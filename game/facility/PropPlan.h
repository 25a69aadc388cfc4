#pragma once
#include "game/common/SeededStream.h"
#include "game/facility/FacilityLayout.h"
#include "game/power/AlarmLamps.h"

#include <span>

/// Which props furnish which room, and where: decided before the facility is carved.
namespace Korvane::Facility::FacilityProps {

void PlanRoomProps(FacilityBuilder::FacilityLayout& layout, SeededStream& dice);
/// Makes room for a caged key and the pedestals that feed its cage.
void ClearForLock(FacilityBuilder::Room& room, Vec3 key, std::span<const Vec3> pedestalFloors);
/// Builds what was planned for a room, once somebody comes near it.
void PopulateRoom(SceneObject& parent, const FacilityBuilder::Room& room, const AlarmLamps& lamps);

} // namespace Korvane::Facility::FacilityProps
