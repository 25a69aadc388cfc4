#pragma once
#include "engine/core/Routine.h"
#include "game/enemies/UlmecBoss.h"

namespace Korvane::Gameplay {

class ShipTrail;
class UlmecSpawnerBeacon;

/// Hunts the pilot through the whole level: goes wherever anyone fights, along the pilot's own trail where it fits no
/// other way, and steps from beacon to beacon when it is stuck or too far behind.
class UlmecJuggernaut : public UlmecBoss {
public:
    static constexpr Color Violet{0.72f, 0.2f, 1, 1};
    static constexpr float WarpWhenFar = 55, WarpTell = 1.2f, WarpCooldown = 14, StuckSeconds = 4;
    static constexpr float CampRange = 28, CampSeconds = 7; ///< a pilot so near a beacon for so long gets a visit

    static inline std::vector<Ref<UlmecJuggernaut>> Alive;
    /// It shoulders its way through: sliding doors so near to this point open.
    inline static Event<Vec3, float> ForcesDoors;

    std::string defeatKey; ///< under which the run remembers its end

    UlmecJuggernaut();
    bool Warping() const { return warping; }

    /// The first beacon that could be a gate and has the pilot camping before it.
    static UlmecSpawnerBeacon* CampedBeacon(Vec3 pilot);

protected:
    void Enabled() override;
    void Disabled() override;
    void Started() override;
    void Update() override;
    bool HidesBar() const override;
    void CoreDestroyed(Vec3 corePos) override;

private:
    void Think(Vec3 pilot);
    Vec3 RoamGoal(Vec3 c, Vec3 pilot);
    Vec3 NextWaypoint(Vec3 c, Vec3 goal, bool hunting) const;
    bool Clear(Vec3 a, Vec3 b) const;
    void TryWarp(Vec3 goal, bool fight, Vec3 pilot);
    Routine Warp(Ref<UlmecSpawnerBeacon> to);

    Ref<ShipTrail> trail;
    Ref<UlmecSpawnerBeacon> roamTo;
    Vec3 stuckFrom{0};
    float nextThink = 0, nextWarp = 0, stuckSince = 0, nextRoamPick = 0, campSeconds = 0;
    bool warping = false;
};

} // namespace Korvane::Gameplay
