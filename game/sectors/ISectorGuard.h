#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Engine {
class SceneObject;
}

namespace Korvane::Sandbox {

/// Anything that guards a sector: drones and spawner beacons. Alarms and sleeping sectors know them by this interface alone.
class ISectorGuard {
public:
    virtual ~ISectorGuard() = default;
    virtual Vec3 Center() const = 0;
    virtual bool IsAlerted() const { return false; }     ///< hunts the pilot, or looks for him
    virtual bool HoldsAlarm() const = 0;                 ///< while it is there, the alarm isn't lifted
    virtual bool KeepsItsLamps() const { return false; } ///< they don't turn red with the alarm
    virtual void OnSectorAlarm(Vec3 /*threat*/) {}
    /// Its sector falls asleep. A drone that hunts the pilot moves below `level` and hunts on.
    virtual void SectorSleeps(SceneObject& /*level*/) {}
};

} // namespace Korvane::Sandbox
