#pragma once
#include "engine/core/SceneObject.h"
#include "game/enemies/UlmecTier.h"
#include "game/facility/FacilityLayout.h"
#include "game/power/AlarmLamps.h"

namespace Korvane::Facility {

/// A room of a generated facility while it is furnished: knows where there is air in it, and puts there what it is told to.
class RoomSite {
public:
    using Tier = Gameplay::UlmecTier;

    RoomSite(FacilityBuilder::FacilityLayout& layout, const FacilityBuilder::Room& room, const AlarmLamps& lamps)
        : layout(layout), room(room), lamps(lamps)
    {
    }

    const FacilityBox& Box() const { return room.box; }
    SceneObject& Content() const { return *room.sector->contentRoot; }
    Vec3 Floor(float height = 0) const; ///< in its middle, that high above it

    /// A free place about its middle; `turn`: which way first, in eighths of a circle.
    Vec3 OpenPoint(int turn, float height) const;
    /// Lifts a place above the furniture below it. False where the ceiling leaves no room for that.
    bool LiftOverProps(Vec3& at) const;

    void AddEnemy(Tier tier, Vec3 at) const;
    void AddProtector(Tier tier, Vec3 guarded, Vec3 at) const;
    void AddSpawner(std::vector<Tier> tiers) const; ///< on a wall without a door
    void AddCache(Vec3 at) const;                   ///< of energy
    void AddConduit(Vec3 below) const;              ///< under the ceiling
    bool IsFreeOfEnemies(const Bounds& volume) const;

private:
    Vec3 Settle(Vec3 at) const;

    FacilityBuilder::FacilityLayout& layout;
    const FacilityBuilder::Room& room;
    const AlarmLamps& lamps;
};

/// Moves enemies that the pilot would see from the start to the next place out of sight. Answers with their number.
int HideFromStart(SceneObject& root, FacilityBuilder::FacilityLayout& layout, Vec3 start);

} // namespace Korvane::Facility
