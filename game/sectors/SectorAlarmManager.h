#pragma once
#include "engine/core/Component.h"
#include "engine/core/Event.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"
#include "game/sectors/SectorManager.h"

#include <vector>

namespace Engine {
class Light;
}

namespace Korvane::Sandbox {

/// Turns a drone's alarm into alert zones: red pulsing light and warned drones, until no guard keeps the alarm up.
class SectorAlarmManager : public Component {
public:
    static constexpr int MaxZones = 16; ///< as many as the shaders' arrays hold
    static constexpr float LeastAlertSeconds = 3;
    static constexpr Color AlarmRed{1, 0.1f, 0.08f, 1};

    inline static Event<Vec3> Raised;    ///< an alarm at that place made a new zone
    static std::vector<Vec3> Standing(); ///< where the alarms were raised that still hold, a place for each zone

    /// True when it made a new zone.
    static bool RaiseAlarm(Vec3 originPos, Vec3 threatPos);
    static bool IsPositionAlerted(Vec3 pos);
    static bool IsSectorAlerted(const SectorManager::Sector* sector);
    static bool AnyAlerted();
    static void ResetStatics();

protected:
    void Enabled() override;
    void Disabled() override;
    void Update() override;

private:
    struct AlertZoneEntry {
        const SectorManager::Sector* sector = nullptr; ///< none for a box made without sectors
        Bounds bounds;
        Vec3 origin{0}; ///< of the alarm
        float raisedAt = 0;
        std::vector<Ref<Light>> lights;
    };

    bool TriggerAlarm(Vec3 originPos, Vec3 threatPos);
    bool RaiseSectors(SectorManager& manager, Vec3 originPos);
    AlertZoneEntry* AddZone(const SectorManager::Sector* sector, const Bounds& bounds, Vec3 originPos);
    void TrackLight(AlertZoneEntry& entry, Light& light);
    void WarnDrones(Vec3 threatPos) const;
    void Pulse();
    void LiftQuietZones();
    void UploadShaderZones() const;

    std::vector<AlertZoneEntry> zones; ///< oldest first
    float nextClearCheck = 0;
};

} // namespace Korvane::Sandbox
