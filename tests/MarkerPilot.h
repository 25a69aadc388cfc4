#pragma once
#include "game/campaign/Guide.h"
#include "tests/ScriptedPilot.h"

#include <string>
#include <vector>

namespace Korvane {

/// Plays through whole levels by the cockpit's marker alone: flies to what it names, or shoots at that, and takes what lies near
/// its way. While enemies can't hurt it, it leaves them alone and shoots at nothing else, so that each place where the marker
/// doesn't lead on shows as a halt.
class MarkerPilot : public ScriptedPilot {
public:
    struct Halt {
        std::string level, marker;
        Vec3 at, leadsTo;
        std::string behind; ///< what hides that place, if anything does
        float seconds;
        std::string busy; ///< its task besides following the marker, if any
    };
    std::vector<Halt> Halts; ///< of more than ten seconds, in which it neither got anywhere nor broke anything

    MarkerPilot(Play& session, Flight::ShipFlightController& craft);
    ~MarkerPilot();

    void Follow(float seconds); ///< until `isOver`
    void TellHalts(size_t from = 0) const;
    std::string Task() const; ///< what it does now, and where

private:
    PadReading Decide();
    PadReading Obey(const Gameplay::Goal& goal, Gameplay::Goal next);
    PadReading Retreat(const Gameplay::VoxelDroneAI* foe);
    PadReading WithMissiles(PadReading hands, const Gameplay::VoxelDroneAI& foe);
    PadReading FlyThrough(Vec3 ring, Vec3 axis);
    PadReading GoTo(Vec3 place);
    PadReading ShootAt(Vec3 place);
    Vec3 Loot() const;
    bool IsWorthIt(Vec3 loot);
    void WatchForHalts();

    Gameplay::Goal marker;
    std::string busy;
    int listener = 0;
    Vec3 restsAt{INFINITY};
    float since = 0; ///< game time at which it last got anywhere
    float nextMissile = 0, seeksUntil = 0;
    size_t lossesSeen = 0;
    Vec3 sought{0}; ///< the last thing it fetched
    float soughtFor = 0;
    std::vector<Vec3> givenUp;
    size_t back = 0; ///< of the trail, where it retreats to
};

} // namespace Korvane
