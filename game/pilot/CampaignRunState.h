#pragma once
#include "engine/core/Component.h"
#include "engine/core/Event.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"
#include "game/pilot/Arsenal.h"
#include "game/pilot/PlayerVitals.h"

#include <map>
#include <set>
#include <string>
#include <vector>

namespace Korvane::Gameplay {

/// The one record of a campaign run. It outlives scenes and carries the pilot from one level into the next.
class CampaignRunState : public Component {
public:
    static constexpr int TotalPlanets = 3, SectorsPerPlanet = 3, TotalDropshipDrones = 54, FreshMissiles = 3;

    bool Active = false; ///< a campaign level was entered
    int currentPlanet = 1, activeSector = 1;
    int generatedPlanet = 0; ///< its seed; 0 while the fixed campaign is played
    std::set<int> completedSectors;
    int dronesLost = 0;
    std::map<std::string, int> sceneSeeds;
    Weapons::Arsenal arsenal; ///< what the pilot flies with while the run is active

    std::string pendingSpawnId; ///< where the next level entry puts the pilot
    bool hasCheckpoint = false;
    std::string checkpointScene;
    Vec3 checkpointPos{0};
    Quat checkpointRot{1, 0, 0, 0};

    bool hasVitalsSnapshot = false;
    float hull = 270, shield = 100;
    std::vector<HitMark> hullHits; ///< scars of the hull, which no shield mends
    int missiles = FreshMissiles, weaponMode = 1;

    std::string LastBanner;
    Color LastBannerColor{1};
    float LastBannerTime = -100;

    inline static Event<> Respawning; ///< the level is left after a death: what still flies there must go

    static CampaignRunState* Instance();
    static CampaignRunState& Ensure();
    static void ResetStatics();
    static int PlayingSector(); ///< 1..3
    static void ResetCampaign();

    bool Generated() const { return generatedPlanet != 0; }
    bool OutOfDrones() const { return dronesLost >= TotalDropshipDrones; }
    int DronesRemaining() const { return std::max(0, TotalDropshipDrones - dronesLost); }
    std::string PlanetTag() const;

    void EnsureInitialGeneratedPlanet(); ///< once a program run
    void PrepareSector(int sector);
    void ChartNextPlanet();
    void ForgetLevelKeys();
    void ClearSceneCombatState(const std::string& sceneName);
    void ConsumeDroneLife();

    void SnapshotFromPlayer(SceneObject* player);
    void ApplyToPlayer(SceneObject* player);
    void SaveCheckpoint(const std::string& sceneName, Vec3 pos, Quat rot, const std::string& toast = {});
    void SaveCheckpointHere(SceneObject* player, const std::string& toast);
    void RespawnAtCheckpoint();
    void Notify(const std::string& text, Color color);

private:
    void ClearSectorTransientState();
    void ResetAll();
};

} // namespace Korvane::Gameplay
