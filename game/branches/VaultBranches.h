#pragma once
#include "game/branches/VaultBranchFillJob.h"
#include "game/common/Way.h"
#include "game/enemies/UlmecTier.h"
#include "game/props/PropSpec.h"
#include "game/sectors/SectorManager.h"

#include <optional>
#include <string>
#include <vector>

/// The plan of what lies around a fusion vault: tunnels, caverns and corridors, the ring that joins them, and the way out. Pure
/// data, the same on every machine for one seed and tier; nothing is built here.
namespace Korvane::Monuments::VaultBranches {

inline constexpr float VoxelSize = 0.5f;                              ///< of every branch
inline constexpr int64_t MostCells = 24'000'000;                      ///< of one branch: the largest of any seed has 16
inline constexpr Bounds EntryTunnel{{-7, 34, -106}, {7, 46, -83.5f}}; ///< with its walls; ring tunnels pass behind it
inline constexpr float ShellOuter = 92;                               ///< apothem of the hall's shell, outside
inline constexpr float VaultWallOuter = 48;                           ///< half width of the upper vault, outside
inline constexpr float CaveYMin = 20, CaveYMax = 158, FacilityFloor = 176;
inline constexpr int FacilityGateShards = 3, DeepGateShards = 5;
inline constexpr int RingSteps = 4; ///< points of the ring for each panel of the hall
inline constexpr float RingRadius = 4.5f;
inline constexpr float SealedDim = 0.3f; ///< of an exit's light while it is shut

inline constexpr Color Amber{1, 0.55f, 0.18f, 1}, Gold{1, 0.74f, 0.42f, 1}, BioGreen{0.26f, 0.76f, 0.46f, 1},
    PortalCyan{0.32f, 0.84f, 1, 1}, Crimson{0.68f, 0.14f, 1, 1}, ExitGreen{0.55f, 1, 0.7f, 1}, AlarmRed{1, 0.1f, 0.05f, 1};

/// An opening in one of the hall's twelve panels.
struct Mouth {
    int panel = 0;
    float localX = 0; ///< along the panel
    float y = 0;      ///< of its middle
    float halfW = 0, halfH = 0;
    bool round = false;
};
/// An opening in the upper vault's walls.
struct Opening {
    Vec3 center, half;
};
struct EnemySpot {
    Gameplay::UlmecTier tier;
    Vec3 pos;
};
struct LightSpec {
    Vec3 pos;
    Color color;
    float intensity = 0, range = 0;
    bool pulse = false, flash = false;
    float phase = 0; ///< radians
};
struct MineBraceSpec {
    Vec3 center, dir;
    float radius = 0, ySpan = 0;
};
struct GateSpec {
    Vec3 pos, facing;
    std::string scene, label;
    int shards = 0;
    Vec3 back{0}, wayOut{0}; ///< where one comes back to, before the rubble that closed the way, and what one looks at there
};

/// One world of cells, and all that is to stand in it.
struct Branch {
    std::string name;
    VaultBranchFillJob::Style style = VaultBranchFillJob::StyleCave;
    std::vector<BranchPrim> prims;

    // What belongs to this branch and not to its neighbour: a sector of the circle about the hall's axis, and a band of heights.
    float ownCenterDeg = 0, ownHalfDeg = 0;
    float yMin = 0, yMax = 0;
    float margin = 4; ///< of rock around what is cut out

    std::vector<EnemySpot> enemies;
    std::vector<Vec3> shards, weakWalls, trailCubes, caches, keyPedestals;
    std::vector<LightSpec> lights;
    std::vector<Facility::PropSpec> props;
    std::vector<MineBraceSpec> mineBraces;
    std::optional<Vec3> keySpot;
    std::optional<GateSpec> gate;
    Vec3 viewFrom{0}, viewTo{0}; ///< camera position and target for a view into it
    int panel = -1;              ///< through which it leaves the hall
    std::vector<Vec3> ringPath;  ///< from its mouth to where the ring joins it

    Sandbox::SectorManager::Sector* sector = nullptr; ///< the sector with which it wakes, once it is built

    Bounds Extent() const; ///< of all that is cut out
    struct Grid {
        Vec3 corner;
        Int3 size;
        int64_t Cells() const { return int64_t{size.x} * size.y * size.z; }
    };
    Grid Cells() const;
    VaultBranchFillJob Rock(Vec3 corner, Vec3 seedOffset) const; ///< keeps clear of the hall and of the vault above it
};

struct Layout {
    int seed = 0;
    std::vector<Mouth> mouths;
    std::vector<Opening> vaultOpenings;
    std::vector<Branch> branches;

    Vec3 exitPortal{0}, exitFacing{0};
    Vec3 exitNeck{0}; ///< between ring and portal, where the hatch is
    int exitPanel = -1;
    std::vector<Vec3> ring;        ///< closed
    std::vector<Vec3> escapeRoute; ///< from the hall's floor to the portal

    bool hasArrival = false;
    Vec3 arrival{0}, arrivalFacing{0};
    std::vector<Vec3> wayIn;

    float EscapeSeconds() const { return Way(escapeRoute).Length() / 22 + 10; }
};

Layout Plan(int seed, int difficultyTier);

} // namespace Korvane::Monuments::VaultBranches
