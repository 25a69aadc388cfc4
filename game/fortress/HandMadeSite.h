#pragma once
#include "game/enemies/UlmecTier.h"
#include "game/fortress/FacilitySite.h"
#include "game/pilot/Loot.h"

#include <map>

namespace Korvane::Facility {

/// Puts into the rooms of a hand-made facility what its layout says, at the very place.
class HandMadeSite {
public:
    using Tier = Gameplay::UlmecTier;

    HandMadeSite(FacilitySite& site, const std::map<int, int>& rooms, int tier) : tier(tier), site(site), rooms(rooms) {}

    const int tier; ///< 1 to 9: how far the campaign has come

    void AddEnemy(int room, Tier kind, Vec3 at) const;
    void AddProtector(int room, Tier kind, Vec3 guarded, Vec3 at) const;
    /// The garrison of the objective's room, as long as the objective stands.
    void GuardCpu(int room, std::initializer_list<std::pair<Tier, Vec3>> guards) const;
    void AddSpawner(int room, Vec3 at, float degrees, std::vector<Tier> kinds) const;
    void AddJumpScare(int room, Vec3 at) const;
    void AddBeam(int room, Vec3 at, Vec3 axis, float degrees, float speed, float phase) const; ///< downward
    void AddCrusher(int room, Vec3 retracted, Vec3 extended, float cycleSeconds, float phase) const;
    void AddConduit(int room, Vec3 start, Vec3 end) const;
    void AddCache(int room, Vec3 at) const; ///< of energy
    void AddArmory(int room, Vec3 at, const char* key, Weapons::UpgradeId preferred) const;
    void AddShard(Vec3 at) const;
    void MarkVault(Vec3 at, const std::string& label) const;

private:
    SceneObject& Content(int room) const { return site.Content(rooms.at(room)); }

    FacilitySite& site;
    const std::map<int, int>& rooms; ///< where the layout's rooms stand in the plan that is built
};

} // namespace Korvane::Facility
