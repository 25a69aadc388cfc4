#include "game/pilot/CampaignRunState.h"

#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Scenes.h"
#include "engine/core/Time.h"
#include "game/audio/KorvaneAudio.h"
#include "game/common/Colors.h"
#include "game/pilot/IArmament.h"
#include "game/pilot/PlayerVitals.h"
#include "game/voxels/LevelScars.h"

namespace Korvane::Gameplay {
namespace {

Ref<CampaignRunState> instance;
bool hasRolledInitialPlanet = false;

int NewPlanetSeed() { return EffectRandom().Range(1, 2147483647); }

} // namespace

CampaignRunState* CampaignRunState::Instance() { return instance.Get(); }

CampaignRunState& CampaignRunState::Ensure()
{
    if (!instance) {
        SceneObject& object = SceneObject::Create("Campaign Run State");
        object.KeepAcrossScenes();
        instance = object.Add<CampaignRunState>();
    }
    return *instance;
}

void CampaignRunState::ResetStatics()
{
    instance = nullptr;
    hasRolledInitialPlanet = false;
}

int CampaignRunState::PlayingSector()
{
    return instance && instance->Active ? std::clamp(instance->activeSector, 1, SectorsPerPlanet) : 1;
}

std::string CampaignRunState::PlanetTag() const { return fmt::format("X-{:03}", generatedPlanet % 1000); }

// ---- Planets and sectors --------------------------------------------------------------------------------------------

void CampaignRunState::EnsureInitialGeneratedPlanet()
{
    if (std::exchange(hasRolledInitialPlanet, true) || Generated())
        return;
    generatedPlanet = NewPlanetSeed();
    activeSector = 1;
    completedSectors.clear();
}

void CampaignRunState::PrepareSector(int sector)
{
    sector = std::clamp(sector, 1, SectorsPerPlanet);
    if (sector != activeSector)
        ClearSectorTransientState();
    activeSector = sector;
    Active = true;
}

void CampaignRunState::ClearSectorTransientState()
{
    sceneSeeds.clear();
    killedEnemies.clear();
    destroyedSpawners.clear();
    defeatedBosses.clear();
}

void CampaignRunState::ChartNextPlanet()
{
    const int last = generatedPlanet;
    while (generatedPlanet == last)
        generatedPlanet = NewPlanetSeed();
    activeSector = 1;
    completedSectors.clear();
    dronesLost = 0;
    arsenal.ClearGuns();
    ClearSectorTransientState();
    RefillDrone();
    pendingSpawnId = "from_victory";
    hasCheckpoint = false;
    checkpointScene.clear();
    Notify("ORBITAL DROP COMPLETE · UNCHARTED PLANET " + PlanetTag(), Colors::Safe);
}

void CampaignRunState::ResetAll()
{
    ClearSectorTransientState();
    currentPlanet = activeSector = 1;
    completedSectors.clear();
    dronesLost = 0;
    arsenal.Clear();
    hullHits.clear();
    generatedPlanet = 0;
    pendingSpawnId.clear();
    hasCheckpoint = hasVitalsSnapshot = false;
    checkpointScene.clear();
}

void CampaignRunState::ResetCampaign()
{
    if (!instance)
        return;
    const bool generated = instance->Generated();
    instance->ResetAll();
    if (generated)
        instance->generatedPlanet = NewPlanetSeed();
}

void CampaignRunState::ForgetLevelKeys() { defeatedBosses.erase("FACILITY_CPU"); }

void CampaignRunState::ClearSceneCombatState(const std::string& sceneName)
{
    const auto isHere = [&](const std::string& id) { return MatchesScene(id, sceneName); };
    std::erase_if(killedEnemies, isHere);
    std::erase_if(destroyedSpawners, isHere);
}

std::string CampaignRunState::MakePositionId(std::string_view prefix, Vec3 worldPos)
{
    const Vec3 twice = worldPos + worldPos;
    return fmt::format("{}:{}:{},{},{}", prefix, Scenes::Active(), Round(twice.x), Round(twice.y), Round(twice.z));
}

bool CampaignRunState::MatchesScene(std::string_view id, std::string_view sceneName)
{
    const size_t first = id.find(':'), second = first < id.size() ? id.find(':', first + 1) : id.npos;
    if (second == id.npos || sceneName.empty())
        return false;
    const size_t third = id.find(':', second + 1);
    return id.substr(first + 1, second - first - 1) == sceneName ||
           (third != id.npos && id.substr(second + 1, third - second - 1) == sceneName);
}

// ---- The pilot between two lives and two scenes ---------------------------------------------------------------------

void CampaignRunState::SnapshotFromPlayer(SceneObject* player)
{
    if (!player)
        return;
    if (const auto* vitals = player->Get<PlayerVitals>()) {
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
}

void CampaignRunState::ApplyToPlayer(SceneObject* player)
{
    if (!player || !hasVitalsSnapshot)
        return;
    if (auto* vitals = player->Get<PlayerVitals>()) {
        vitals->SetVitals(hull, shield);
        vitals->Hits = hullHits;
    }
    if (auto* weapon = player->GetInChildren<IArmament>(true))
        weapon->SetMissilesAndMode(missiles, weaponMode);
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

void CampaignRunState::ConsumeDroneLife() { dronesLost = std::min(dronesLost + 1, TotalDropshipDrones); }

void CampaignRunState::RefillDrone()
{
    hull = 270;
    shield = 100;
    hullHits.clear();
    hasVitalsSnapshot = true;
}

void CampaignRunState::RespawnAtCheckpoint()
{
    missiles = FreshMissiles;
    RefillDrone();
    pendingSpawnId = "__checkpoint__";
    Notify(fmt::format("FRESH DRONE DEPLOYED · {}/{} ON DROPSHIP", DronesRemaining(), TotalDropshipDrones), Colors::Safe);
    KorvaneAudio::StopAll();
    Respawning();
    Scenes::Load(checkpointScene.empty() ? Scenes::Active() : checkpointScene);
}

void CampaignRunState::Notify(const std::string& text, Color color)
{
    if (text.empty())
        return;
    LastBanner = text;
    LastBannerColor = color;
    LastBannerTime = Time::Now();
}

} // namespace Korvane::Gameplay
