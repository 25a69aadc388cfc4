#include "game/voxels/VoxelStampLoader.h"
#include "tests/JoinedCells.h"

#include <gtest/gtest.h>

using namespace Korvane;
using namespace Korvane::Voxels;

namespace {

struct Body {
    const char* name;
    bool boss;
};

class DroneModel : public testing::TestWithParam<Body> {
protected:
    VoxelStamp stamp = VoxelStampLoader::Load(std::string("Stamps/") + GetParam().name).value();

    int64_t Count(VoxelType type) const { return std::ranges::count(stamp.voxels, static_cast<uint8_t>(type)); }

    /// Cells joined to the core by shared faces: the rest falls off at the first hit.
    int64_t Held() const
    {
        const auto core = [&](Int3 cell) { return stamp.At(cell) == VoxelType::RobotCore; };
        return std::ranges::count(JoinedCells(stamp, core), true);
    }
};

} // namespace

TEST_P(DroneModel, HoldsTogetherAndHasWhatItsBrainNeeds)
{
    EXPECT_EQ(Held(), std::ssize(stamp.voxels) - Count(VoxelType::Air)) << "the rest would fall off at the first hit";
    EXPECT_GT(Count(VoxelType::SpawnerRed), 0);
    for (const char* marker : {"core", "eye", "thruster", "muzzle"})
        EXPECT_FALSE(stamp.Markers(marker).empty()) << marker;
    const Vec3 core = stamp.Markers("core").front();
    EXPECT_LT(stamp.Markers("eye").front().z, core.z) << "drones look towards -z";
    if (GetParam().boss)
        EXPECT_GE(Count(VoxelType::RobotCore), 50) << "its health is told by the share of its core";
    else
        EXPECT_LE(Count(VoxelType::RobotCore), 40) << "it lives until the last core cell is shot out";
}

INSTANTIATE_TEST_SUITE_P(All, DroneModel,
                         testing::Values(Body{"ulmec_t1_scout", false}, Body{"ulmec_t2_stalker", false},
                                         Body{"ulmec_t3_sentinel", false}, Body{"ulmec_t4_archon", true},
                                         Body{"ulmec_fusion_boss", true}, Body{"ulmec_hive_mother", true}),
                         [](const auto& info) { return std::string(info.param.name); });
