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
#include <string_view>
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
    // What the sector remembers when its levels are built again.
    std::set<std::string> killedEnemies;     ///< `VoxelDroneAI::persistenceId`
    std::set<std::string> destroyedSpawners; ///< position ids
    std::set<std::string> defeatedBosses;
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

    /// Names a thing by its kind, the level and its place, to half a metre: "spawner:CampaignFacility:2,0,-8".
    static std::string MakePositionId(std::string_view prefix, Vec3 worldPos);
    /// Whether such a name is of that level. An enemy's has one field more in front.
    static bool MatchesScene(std::string_view id, std::string_view sceneName);

    void EnsureInitialGeneratedPlanet(); ///< once a program run
    void PrepareSector(int sector);
    void ChartNextPlanet();
    void ForgetLevelKeys();
    void ClearSceneCombatState(const std::string& sceneName); ///< its enemies live again
    void ConsumeDroneLife();

    void SnapshotFromPlayer(SceneObject* player);
    void ApplyToPlayer(SceneObject* player);
    void SaveCheckpoint(const std::string& sceneName, Vec3 pos, Quat rot, const std::string& toast = {});
    void SaveCheckpointHere(SceneObject* player, const std::string& toast);
    void RespawnAtCheckpoint();
    void Notify(const std::string& text, Color color);

private:
    void ClearSectorTransientState();
    void RefillDrone(); ///< the next level is entered with a whole hull
    void ResetAll();
};

} // namespace Korvane::Gameplay
