#pragma once
#include "engine/core/Component.h"
#include "engine/core/Event.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"
#include "game/sectors/ISectorGuard.h"

#include <string>
#include <vector>

namespace Korvane::Gameplay {

/// The brain of an enemy drone, on the object of its voxel body: what it perceives, what state that puts it in, how it
/// flies and fires, and how it dies. Whoever builds the drone sets the fields before its first step; bosses beside it go
/// on writing them.
class VoxelDroneAI : public Component, public Sandbox::ISectorGuard {
public:
    enum class State { Patrol, Combat, Search, Dead };
    enum class CombatStyle { Aggressive, Sneaky, Ambush, Juggernaut };

    static constexpr Vec3 DefaultCenterLocal{1.25f, 1.25f, 1.125f}; ///< of the prototype body
    static constexpr Color UlmecPurple{0.68f, 0.14f, 1, 1};         ///< of their alarms, flashes and lamps

    // ---- Body -------------------------------------------------------------------------------------------------------
    Vec3 centerLocal = DefaultCenterLocal;
    float bodyRadius = 1.5f;
    std::string persistenceId; ///< under which the run remembers its death; empty: it doesn't

    // ---- Senses -----------------------------------------------------------------------------------------------------
    float detectRange = 20, loseRange = 42; ///< how far it sees on patrol, and once alerted
    float searchSeconds = 6;
    float helpRadius = 92; ///< of its calls for help, once the sector's alarm is up
    float nearMissRadius = 6, hearingScale = 1;
    float alarmRaiseDelay = 1.5f; ///< seconds of sight before it raises the sector's alarm
    bool holdsAmbush = false;     ///< ignores what it cannot see

    // ---- Flight -----------------------------------------------------------------------------------------------------
    CombatStyle style = CombatStyle::Aggressive;
    float preferredDistance = 12; ///< from the pilot it fights
    float maxSpeed = 6, acceleration = 11;
    float turnRate = 125; ///< degrees a second
    float patrolRadius = 3.5f, strafeScale = 1;

    bool guardOrbit = false; ///< circles `guardCenter`, whatever it is about
    Vec3 guardCenter{0};
    float guardRadius = 20, guardHeight = 0;
    float orbitSpeed = 0.14f;     ///< radians a second
    bool hasProtectPoint = false; ///< fights near `protectPoint`
    Vec3 protectPoint{0};
    bool hasRoute = false; ///< makes for `routeTarget` while it doesn't fight
    Vec3 routeTarget{0};

    // ---- Weapons ----------------------------------------------------------------------------------------------------
    float fireRange = 34;
    int burstCount = 3;
    float burstInterval = 0.22f;    ///< seconds at the full rate of fire, see `FireRateScale`
    Vec2 burstCooldown{1.4f, 2.5f}; ///< least and most
    float boltSpeed = 36, damage = 7;
    float spread = 1.6f; ///< degrees
    float lead = 0.6f;   ///< share of the pilot's motion it allows for
    float firstShotDelay = 0.55f;
    float laserFerocity = -1;       ///< 0..1.15: power and look of its bolts; below 0 its size decides
    std::vector<Vec3> localMuzzles; ///< from the centre
    int volleyBarrels = 1;

    bool puppet = false; ///< moved by another machine of a match

    // ---- What others know of drones ---------------------------------------------------------------------------------
    inline static std::vector<Ref<VoxelDroneAI>> Active; ///< live and enabled ones; entries may have gone
    inline static Event<VoxelDroneAI&> Killed;           ///< its core was shot out
    inline static float LastAlertTime = -100;            ///< of the last call for help
    inline static int LastAlertCount = 0;                ///< how many it reached
    static bool AnyInCombat();                           ///< or searching
    static void ResetStatics();

    State Current() const { return state; }
    bool IsAlerted() const { return state == State::Combat || state == State::Search; }
    bool AlarmRaised() const { return alarmRaised; }
    Vec3 Center() const override;
    /// Lies in wait and cannot see the threat: no call and no noise moves it.
    bool HoldsFast(Vec3 threat) const;

    // ---- What it is told --------------------------------------------------------------------------------------------
    void Alert(Vec3 threat, bool callHelp);
    bool HoldsAlarm() const override { return IsActive() && state != State::Dead; }
    void OnSectorAlarm(Vec3 threat) override;
    void SectorSleeps(SceneObject& level) override;
    void MarkAlarmRaised() { alarmRaised = true; }
    void NetState(State sent); ///< by the machine that thinks for it
    void Teleport(Vec3 center);

    /// A noise; returns how many drones heard it.
    static int HearSound(Vec3 soundOrigin, float radius, Vec3 investigatePos);
    /// A shot flew from one point to another.
    static void NoticeShot(Vec3 from, Vec3 to, Vec3 shooter);

    // ---- Rate of fire: shots lie on the grid of fixed steps ---------------------------------------------------------
    static constexpr float FireRateScale = 0.46666667f;
    static float SectorFireRate(int sector);
    static bool ShotDue(float due, float now) { return now >= due - 0.001f; }
    static float NextShotDue(float due, float now, float wait, float rate, float step);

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
