#pragma once
#include "engine/core/Component.h"
#include "engine/core/Event.h"
#include "engine/core/Math.h"
#include "engine/core/Scenes.h"
#include "game/common/Korvane.h"

#include <string>
#include <vector>

namespace Engine {
class AudioSource;
class Light;
} // namespace Engine

namespace Korvane::Gameplay {

class ExitPortal;
class PlayerVitals;
class ReactorCore;

/// The objective of one level: break in, destroy the reactor, leave through the portal before the time is up.
class MissionController : public Component {
public:
    enum class Phase { Breach, Escape, Complete, Failed };

    Phase CurrentPhase = Phase::Breach;
    std::string FailReason, SectorName = "CAVE";
    int DronesTotal = 0, DronesDestroyed = 0;
    bool WakingAtHub = false; ///< the pilot was lost with the level and is on the way back to the hub
    Event<> EscapeBegan;

    /// The enabled controller of the level, or none.
    static MissionController* Current();

    /// Any of reactor and portal may be missing; an escape time of 0 means no deadline.
    void Init(ReactorCore* reactorCore, ExitPortal* exitPortal, const std::vector<Ref<Light>>& lamps, int drones,
              float escapeTime, std::string sectorName);

    void AddDrones(int n) { DronesTotal += n; } ///< they came in later

    bool IsOver() const { return CurrentPhase == Phase::Complete || CurrentPhase == Phase::Failed; }
    float EscapeSeconds() const { return escapeSeconds; }
    float EscapeTimeLeft() const;
    float RunTime() const;
    Vec3 ObjectivePosition() const;
    std::string ObjectiveName() const;
    std::string ObjectiveLabel() const;

protected:
    void Enabled() override;
    void Disabled() override;
    void Started() override;
    void Update() override;

private:
    void OnReactorDestroyed();
    void OnPlayerDied();
    void PulseAlarm();
    void Rumble();
    void Shake(float amount);
    void Finish(Phase phase, const std::string& reason);
    void StopKlaxon();
    void RestoreAmbient();

    Ref<ReactorCore> reactor;
    Ref<ExitPortal> portal;
    Ref<PlayerVitals> vitals;
    Ref<AudioSource> klaxon;
    std::vector<Ref<Light>> alarmLights;
    float startTime = 0, endTime = 0, escapeSeconds = 0, escapeDeadline = 0, nextRumble = 0;
    bool ambientSaved = false;
    Surroundings ambient;
};

} // namespace Korvane::Gameplay
