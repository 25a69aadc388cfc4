#include "game/vault/AncientFusionVaultBuilder.h"
#include "game/voxels/VoxelWorld.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Korvane;
using namespace Korvane::Monuments;
using Voxels::VoxelWorld;

/// Whole vaults, built as in the campaign.
TEST(Vault, EachHallIsTightAndCanBeFled)
{
    constexpr float Craft = 0.8f;
    for (int variant = 1; variant <= 3; ++variant) {
        Play play;
        SceneObject& root = SceneObject::Create("Level");
        const LevelOrder order{.seed = 10 * variant, .planet = variant, .sector = 3, .variant = variant};
        const auto report = AncientFusionVaultBuilder::BuildAll(root, order, true);
        EXPECT_TRUE(play.Complaints().empty()) << play.Complaints().front();
        EXPECT_FALSE(report->leaked);
        EXPECT_GT(report->sealedVoxels, 0);
        EXPECT_TRUE(report->core);

        // From the burrow's mouth to the hatch.
        const std::vector<Vec3>& route = report->layout.escapeRoute;
        for (size_t i = 2; i + 2 < route.size(); ++i)
            for (float t = 0; t < 1; t += 0.1f) {
                const Vec3 place = Lerp(route[i - 1], route[i], t);
                EXPECT_FALSE(VoxelWorld::IsSolidStructureAt(place, Craft))
                    << "hall " << variant << ", leg " << i << " of " << route.size() << " at " << t;
            }
        root.DestroyNow();
    }
}
