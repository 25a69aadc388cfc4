#pragma once
#include "engine/core/Listed.h"
#include "game/campaign/FloatingPickup.h"
#include "game/run/RunRecords.h"

namespace Korvane::Gameplay {

class ScanTarget;

/// A weapon, upgrade or rack of missiles that lies in a level. How it looks is in WeaponPickupIcon.cpp.
class WeaponPickup : public Listed<WeaponPickup, FloatingPickup> {
public:
    static constexpr Color GunColor{0.25f, 0.8f, 1, 1}, UpgradeColor{1, 0.74f, 0.28f, 1}, MissileColor{1, 0.42f, 0.1f, 1};
    static constexpr float AttractRange = 10.5f, CollectRange = 1.9f;
    static constexpr float Radius = 0.7f, Apart = 1.8f; ///< free space that it is given, metres

    Weapons::Loot loot;
    std::string key;                      ///< claimed in the run when it is taken
    std::shared_ptr<PendingLoot> pending; ///< the boss's reward that it stands for

    static Color ColorOf(Weapons::Loot loot);
    static WeaponPickup& Spawn(SceneObject& parent, Vec3 position, Weapons::Loot loot, std::string key,
                               std::shared_ptr<PendingLoot> pending);
    static void GiveBossReward(const std::string& bossId, SceneObject* parent, Vec3 position);
    /// Marks a place that yields a secret's loot.
    static bool IsSecret(const ScanTarget& target);
    /// Lays out what the run has left in this level, and what one may find in it.
    static void PlaceCampaignLoot(SceneObject& root, Vec3 entrance);

protected:
    void Update() override;

private:
    void BuildIcon();
    void Look(float distance);
    void Collect();

    Ref<SceneObject> icon, halo;
    Ref<ScanTarget> scan;
    Color color{1};
    float nextLook = 0;
    bool inSight = false;
};

} // namespace Korvane::Gameplay
