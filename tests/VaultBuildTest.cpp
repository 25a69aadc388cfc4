#include "engine/physics/Queries.h"
#include "game/campaign/AnchorKey.h"
#include "game/campaign/CampaignSpawnPoint.h"
#include "game/campaign/CodeShard.h"
#include "game/campaign/ExitPortal.h"
#include "game/campaign/SectorGate.h"
#include "game/common/KorvaneLayers.h"
#include "game/vault/AncientFusionVaultBuilder.h"
#include "game/voxels/VoxelWorld.h"
#include "tests/Play.h"

#include <gtest/gtest.h>
#include <map>

using namespace Korvane;
using namespace Korvane::Gameplay;
namespace Vault = Korvane::Monuments::AncientFusionVaultBuilder;

namespace {

template <class T> void ExpectFree(const SceneObject& root, float room)
{
    for (const T* thing : root.AllInChildren<T>(true)) {
        const Vec3 at = thing->Pose().Position();
        EXPECT_FALSE(Physics::Overlaps(at, room, KorvaneLayers::WallMask))
            << thing->Object().Name() << " at " << at.x << " " << at.y << " " << at.z;
    }
}

size_t HashOfCells(const SceneObject& root)
{
    size_t hash = 0;
    std::string cells;
    for (const Voxels::VoxelWorld* world : root.AllInChildren<Voxels::VoxelWorld>(true)) {
        cells.resize(world->VoxelReader().Length());
        world->CopyVoxels({reinterpret_cast<uint8_t*>(cells.data()), cells.size()});
        hash = hash * 31 + std::hash<std::string>()(cells);
    }
    return hash;
}

} // namespace

/// Three halls, each with a seed and tier of its own; the last one twice.
TEST(VaultBuild, EachHallIsTightAndWholeAndTheSameAgain)
{
    std::map<int, size_t> built;
    for (const int variant : {1, 2, 3, 3}) {
        SCOPED_TRACE(fmt::format("hall {}", variant));
        const Play play;
        SceneObject& root = SceneObject::Create("Vault");
        const auto R = Vault::BuildAll(root, {.seed = variant, .planet = variant, .sector = variant, .variant = variant}, true);
        EXPECT_FALSE(R->leaked);
        for (const auto& branch : R->layout.branches)
            EXPECT_TRUE(branch.sector && FindObject(branch.name)) << branch.name;
        ExpectFree<AnchorKey>(root, 1);
        ExpectFree<CodeShard>(root, 0.5f);
        ExpectFree<SectorGate>(root, 1.2f);
        ExpectFree<CampaignSpawnPoint>(root, 1);
        ExpectFree<ExitPortal>(root, 1.5f);

        // From the burrow's mouth; the hatch before the portal opens only when the escape begins.
        const std::vector<Vec3>& route = R->layout.escapeRoute;
        for (size_t i = route.size() - 3; i > 0 && glm::length(Vec2{route[i - 1].x, route[i - 1].z}) > 80; --i)
            EXPECT_FALSE(Physics::SphereCast(route[i - 1], 1, route[i] - route[i - 1], glm::distance(route[i], route[i - 1]),
                                             KorvaneLayers::WallMask))
                << "leg " << i;
        const size_t cells = HashOfCells(root);
        EXPECT_EQ(built.emplace(variant, cells).first->second, cells);
        EXPECT_TRUE(play.Complaints().empty()) << play.Complaints().front();
    }
}
