#pragma once
#include "game/fortress/FacilitySite.h"

#include <map>

namespace Korvane::Facility {

/// A hand-made facility while it is furnished, as a whole and room by room.
class HandMadeSite : public Building::Site {
public:
    HandMadeSite(FacilitySite& level, const std::map<int, int>& rooms, int tier)
        : Site(level), tier(tier), level(level), rooms(rooms)
    {
    }

    const int tier; ///< 1 to 9: how far the campaign has come

    Site operator[](int room) const { return level.In(rooms.at(room)); }
    /// The garrison of the objective's room, as long as the objective stands.
    void GuardCpu(int room, std::initializer_list<std::pair<Tier, Vec3>> guards) const
    {
        if (FacilitySite::IsCpuDefeated())
            return;
        level.AddCpuSpawners();
        for (const auto& [kind, at] : guards)
            (*this)[room].AddEnemy(kind, at);
    }

private:
    FacilitySite& level;
    const std::map<int, int>& rooms; ///< where the layout's rooms stand in the plan that is built
};

} // namespace Korvane::Facility
