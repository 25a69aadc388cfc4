#pragma once
#include "engine/core/Math.h"
#include "engine/core/Ref.h"
#include "game/common/InOrder.h"
#include "game/pilot/Arsenal.h"
#include "game/pilot/PlayerVitals.h"

#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

namespace Korvane::Gameplay {

namespace LevelScars {
struct Scar;
}

enum class KeycardColor { Blue, Red, Gold };

/// Something that lies about in one level of one sector, and is put there again when the level is built again.
struct LeftBehind {
    int planet = 1, sector = 1;
    std::string scene;
};
struct WreckRecord : LeftBehind {
    std::vector<Vec3> trail; ///< of the craft, up to the crash
    Weapons::Arsenal contents;
    int concussion = 0; ///< plain missiles carried
    bool keep = false;  ///< outlives the end of its sector
};
struct SparkRecord : LeftBehind {
    Vec3 position{0};
};
struct PendingLoot : LeftBehind {
    Vec3 position{0};
    Weapons::Loot loot;
};
template <class Record> using Records = std::vector<std::shared_ptr<Record>>; ///< shared with the objects that stand for them

// The memory of a run, sorted by how long it lasts. Each reset assigns one of these anew and so can forget no field.

/// Until the sector is won.
struct SectorMemory {
    int shardsCollected = 0;
    std::set<std::string> collectedIds; ///< of code shards
    InOrder<KeycardColor> keycards;
    InOrder<int> anchorKeysHeld;
    std::set<int> anchorSocketsLocked, anchorKeysSeated; ///< any key fits any socket, so both are kept
    std::set<std::tuple<int, int, int>> severedClampCells;
    std::set<std::string> unlockedDoors;
    std::set<std::string> defeatedBosses;
    std::set<std::string> deactivatedGates;
    std::set<std::string> destroyedSpawners; ///< position ids
    std::set<std::string> killedEnemies;     ///< `VoxelDroneAI::persistenceId`
    Records<SparkRecord> sparks;
    std::map<std::string, int> sceneSeeds;                                       ///< of levels that were built anew
    std::map<std::string, std::shared_ptr<std::vector<LevelScars::Scar>>> scars; ///< by level
};

/// Until another planet is flown to.
struct PlanetMemory {
    int highestUnlockedSector = 1, activeSector = 1;
    InOrder<int> completedSectors;
    std::map<int, SectorMemory> otherSectors; ///< those that were left for the one that is played
    Records<WreckRecord> wrecks;
    Records<PendingLoot> pendingLoot;
};

/// The loot of each place in a run, decided once.
struct LootLedger {
    std::set<std::string> claimed, secretRolls;
    std::map<std::string, Weapons::Loot> rolledLoot, rolledArmory;
};

/// The pilot's craft: as it flies, and on its way from one scene to the next.
struct CraftSnapshot {
    static constexpr int FreshMissiles = 3;

    Ref<SceneObject> flown; ///< the rest follows it; none on the way
    bool hasVitalsSnapshot = false;
    float hull = 270, shield = 100;
    std::vector<HitMark> hullHits; ///< scars of the hull, which no shield mends
    int missiles = FreshMissiles, weaponMode = 1;
};

/// Where the pilot comes back.
struct Checkpoint {
    std::string pendingSpawnId; ///< where the next level entry puts the pilot
    bool hasCheckpoint = false;
    std::string checkpointScene;
    Vec3 checkpointPos{0};
    Quat checkpointRot{1, 0, 0, 0};
};

/// Until a new campaign begins.
struct CampaignMemory {
    int dronesLost = 0, currentPlanet = 1;
    InOrder<int> completedPlanets;
    int runSeed = 0;          ///< 0: not drawn yet
    Weapons::Arsenal arsenal; ///< what the pilot flies with while the run is active
};

/// A campaign run as one value: it can be set aside, put back and stored.
struct CampaignRun : SectorMemory, PlanetMemory, LootLedger, CraftSnapshot, Checkpoint, CampaignMemory {
    bool Active = false;     ///< a campaign level was entered
    int generatedPlanet = 0; ///< its seed; 0 while the fixed campaign is played
};

} // namespace Korvane::Gameplay
