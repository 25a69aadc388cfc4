#include "game/run/CampaignRunState.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Scenes.h"
#include "game/common/Colors.h"
#include "game/common/MatchInfo.h"
#include "game/flight/ShipTrail.h"
#include "game/pilot/IArmament.h"
#include "game/run/ShardCount.h"

namespace Korvane::Gameplay {

void CampaignRunState::SnapshotFromPlayer(SceneObject* player)
{
    const auto* vitals = player ? player->Get<PlayerVitals>() : nullptr;
    if (!player || (vitals && vitals->Dead())) // the next drone is ready, and its own
        return;
    if (vitals) {
        hull = vitals->Hull;
        shield = vitals->Shield;
        hullHits.clear();
        std::ranges::copy_if(vitals->Hits, std::back_inserter(hullHits), &HitMark::hull);
    }
    if (const auto* weapon = player->GetInChildren<IArmament>(true)) {
        missiles = weapon->MissileCount();
        weaponMode = weapon->ModeNumber();
    }
    hasVitalsSnapshot = true;
    flown = player;
    shardsCollected = std::max(shardsCollected, ShardCount::Collected);
}

void CampaignRunState::ApplyToPlayer(SceneObject* player)
{
    if (!player)
        return;
    if (auto* vitals = hasVitalsSnapshot ? player->Get<PlayerVitals>() : nullptr) {
        vitals->SetVitals(hull, shield);
        vitals->Hits = hullHits;
    }
    if (auto* weapon = hasVitalsSnapshot ? player->GetInChildren<IArmament>(true) : nullptr)
        weapon->SetMissilesAndMode(missiles, weaponMode);
    flown = player;
    ShardCount::Collected = std::max(0, shardsCollected);
}

void CampaignRunState::SaveCheckpoint(const std::string& sceneName, Vec3 pos, Quat rot, const std::string& toast)
{
    checkpointScene = sceneName;
    checkpointPos = pos;
    checkpointRot = rot;
    hasCheckpoint = true;
    Notify(toast, {0.45f, 0.9f, 1, 0.95f});
}

void CampaignRunState::SaveCheckpointHere(SceneObject* player, const std::string& toast)
{
    if (!player)
        return;
    SnapshotFromPlayer(player);
    SaveCheckpoint(Scenes::Active(), player->Pose().Position(), player->Pose().Rotation(), toast);
}

void CampaignRunState::ConsumeDroneLife()
{
    dronesLost = std::min(dronesLost + 1, TotalDropshipDrones);
    RefillDrone();
    missiles = FreshMissiles; // what the lost one had lies in its wreck
    SaveDestructionProgress();
}

void CampaignRunState::OnDroneLost(PlayerVitals& vitals)
{
    if (!Active || MatchInfo::Current().active) // there one comes back with what one had
        return;
    auto& trail = vitals.Object().GetOrAdd<ShipTrail>();
    trail.Points.push_back(vitals.Pose().Position());
    const auto* weapon = vitals.Object().GetInChildren<IArmament>(true);
    DropWreck(Scenes::Active(), trail.Points, weapon ? weapon->MissileCount() : missiles);
    ConsumeDroneLife();
}

void CampaignRunState::RefillDrone()
{
    const CraftSnapshot fresh;
    hull = fresh.hull;
    shield = fresh.shield;
    hullHits.clear(); // another drone has no scars yet
    hasVitalsSnapshot = true;
    flown = nullptr;
}

void CampaignRunState::RespawnAtCheckpoint()
{
    pendingSpawnId = "__checkpoint__";
    Notify(fmt::format("FRESH DRONE DEPLOYED · {}/{} ON DROPSHIP", DronesRemaining(), TotalDropshipDrones), Colors::Safe);
    EnterLevel(checkpointScene.empty() ? Scenes::Active() : checkpointScene);
}

void CampaignRunState::FinishSectorWithoutPilot(const std::string& scene, Vec3 door)
{
    const bool kept = KeepNewestWreck(scene, door);
    FinishSector();
    Notify(fmt::format("SIGNAL LOST · SECTOR CLEARED · {} · {} DRONES LEFT",
                       kept ? "WEAPONS AT FUSION DOOR" : "NEW DRONE LAUNCHED", DronesRemaining()),
           Colors::Safe);
}

// ---- What lies about ------------------------------------------------------------------------------------------------

std::shared_ptr<WreckRecord> CampaignRunState::DropWreck(const std::string& scene, const std::vector<Vec3>& trail, int concussion)
{
    if (arsenal.IsBasic() && concussion <= FreshMissiles) { // nothing that one would fly back for
        arsenal.Clear();
        return nullptr;
    }
    return wrecks.emplace_back(std::make_shared<WreckRecord>(WreckRecord{Here(scene), trail, arsenal.Drop(), concussion}));
}

int CampaignRunState::RecoverWreck(const std::shared_ptr<WreckRecord>& wreck)
{
    const auto record = wreck; // the caller's may be the very entry that goes
    if (!record || std::erase(wrecks, record) == 0)
        return 0;
    arsenal.Merge(&record->contents);
    return record->concussion;
}

int CampaignRunState::WrecksHere(std::string_view scene) const
{
    return static_cast<int>(std::ranges::count_if(
        wrecks, [&](const auto& wreck) { return IsHere(*wreck) && (scene.empty() || wreck->scene == scene); }));
}

bool CampaignRunState::KeepNewestWreck(std::string_view scene, Vec3 door)
{
    const auto newest =
        std::find_if(wrecks.rbegin(), wrecks.rend(), [&](const auto& wreck) { return IsHere(*wreck) && wreck->scene == scene; });
    if (newest == wrecks.rend())
        return false;
    (*newest)->trail = {door};
    (*newest)->keep = true;
    return true;
}

std::shared_ptr<SparkRecord> CampaignRunState::LeaveSpark(const std::string& scene, Vec3 position)
{
    return sparks.emplace_back(std::make_shared<SparkRecord>(SparkRecord{Here(scene), position}));
}

} // namespace Korvane::Gameplay
