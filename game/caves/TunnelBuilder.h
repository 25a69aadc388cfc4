#pragma once
#include "game/building/BuildingKit.h"
#include "game/building/RockShapes.h"
#include "game/common/SeededStream.h"
#include "game/voxels/VoxelWorld.h"

#include <vector>

namespace Korvane::Sandbox {

/// A tapered capsule that the rock fill carves or fills.
struct TunnelCapsule : Building::TunnelShape {
    enum Kind { Cavity, Rubble, Grate, OreBoost };
    Kind kind;
};

/// The caves: a seed becomes a plan of caverns and squeezes (TunnelLayout.cpp), the plan becomes rock (TunnelRock.cpp), the
/// rock is furnished (TunnelFurnishing.cpp).
namespace TunnelBuilder {

using Building::VoxelSize;
inline constexpr Vec3 SpawnPosition{0, 0, -1.5f}, PortalPosition{0, 0, -3.2f};

enum class Section { Cavern, Squeeze };

struct Node {
    Vec3 pos, dir;
    float r, ys;
    Section kind;
    int section; ///< 0..10

    Vec3 Side() const { return Normalised({dir.z, 0, -dir.x}); }
};

/// The plan of a cave, and what was built of it.
struct CaveLayout {
    int seed = 0;
    std::vector<Node> nodes;
    std::vector<TunnelCapsule> capsules;
    std::vector<int> cavernMid; ///< a node in the middle of each cavern
    float pathLength = 0;
    Vec3 exit{0};
    Vec3 rubbleCenter{0}, rubbleAxis{0}, grateCenter{0}, grateAxis{0};
    bool hasVault = false, hasShortcut = false;
    Vec3 vaultCenter{0}, vaultWallFrom{0}, shortcutFrom{0}, shortcutTo{0};

    Int3 dims{0};                           ///< of the rock, in cells
    std::vector<Voxels::VoxelType> leading; ///< of each cavern the crystal whose colour it has
    std::vector<Vec3> drones, crystals, stalactites;
    std::vector<Vec3> keepClear; ///< nothing is put close to these
    Vec3 reactor{0}, portal{0};
    bool hasReactor = false;
    int guards = 0, beacons = 0, formations = 0;

    const Node& Middle(size_t cavern) const { return nodes[cavernMid[cavern]]; }
};

extern CaveLayout Last; ///< the cave built most recently

CaveLayout BuildAll(SceneObject& root, int seed); ///< all three

CaveLayout Generate(int seed); ///< the plan alone
/// `salt` keeps the dice of a cave's plan, rock and furniture apart.
inline SeededStream CaveDice(int seed, uint32_t salt)
{
    return SeededStream(salt * 6271u + static_cast<uint32_t>(seed) * 9781u + 12345u);
}
bool TooClose(const std::vector<Vec3>& points, Vec3 p, float dist);

Voxels::VoxelWorld& BuildRock(SceneObject& root, CaveLayout& L);
/// Questions to the finished rock; all beyond its grid is solid.
bool Solid(const Voxels::VoxelWorld& w, Vec3 p);
/// Walks from open air to the first wall; `surface` is the last open point before it.
bool March(const Voxels::VoxelWorld& w, Vec3 from, Vec3 dir, float maxDist, Vec3& surface);
bool BoxClear(const Voxels::VoxelWorld& w, Vec3 c, float half);

} // namespace TunnelBuilder
} // namespace Korvane::Sandbox
