#pragma once
#include "engine/core/Component.h"
#include "engine/core/Event.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"
#include "game/sectors/ISectorGuard.h"

#include <vector>

namespace Korvane::Gameplay {

/// The brain of an enemy drone, on the object of its voxel body: hears, notices shots, knows where the threat was last.
class VoxelDroneAI : public Component, public Sandbox::ISectorGuard {
public:
    enum class State { Patrol, Combat, Search, Dead };

    static std::vector<Ref<VoxelDroneAI>> Active;                   ///< live and enabled ones; entries may have gone
    static Event<VoxelDroneAI&> Killed;                             ///< its core was shot out
    static constexpr Vec3 DefaultCenterLocal{1.25f, 1.25f, 1.125f}; ///< of the prototype body
    static constexpr float CallHelpSeconds = 2, HelpRadius = 92, HelpRadiusBeforeAlarm = 32;

    Vec3 centerLocal = DefaultCenterLocal;
    float bodyRadius = 1.5f;
    float nearMissRadius = 6, hearingScale = 1, searchSeconds = 6;
    bool holdsAmbush = false; ///< ignores what it cannot see
    bool puppet = false;      ///< moved by another machine of a match

    State Current() const { return state; }
    Vec3 Center() const override;
    bool HoldsFast(Vec3 threat) const;
    void Alert(Vec3 threat, bool callHelp);
    bool HoldsAlarm() const override { return IsActive() && state != State::Dead; }
    void OnSectorAlarm(Vec3 threat) override;
    void SectorSleeps(SceneObject& level) override;

    /// A noise; returns how many drones heard it.
    static int HearSound(Vec3 soundOrigin, float radius, Vec3 investigatePos);
    /// A shot flew from one point to another.
    static void NoticeShot(Vec3 from, Vec3 to, Vec3 shooter);

protected:
    void Started() override;
    void Enabled() override;
    void Disabled() override;
    void FixedUpdate() override;

private:
    bool Sees(Vec3 point) const;
    void LookForPilot();
    void Enter(State next);
    void Die(Vec3 corePos);

    State state = State::Patrol;
    Vec3 lastKnown{0};
    float stateTime = 0, sightTime = 0, nextLook = 0, nextHelpCall = 0;
    bool started = false, alarmRaised = false;
};

} // namespace Korvane::Gameplay
