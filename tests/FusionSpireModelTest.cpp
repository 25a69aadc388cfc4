#include "game/finale/FusionCoreSever.h"
#include "game/voxels/VoxelStampLoader.h"
#include "tests/JoinedCells.h"

#include <gtest/gtest.h>

using namespace Engine;
using namespace Korvane::Voxels;
using Korvane::Gameplay::FusionCoreSever;

namespace {

/// A spire in its vault's position: counted from its top row of cells.
class FusionSpireModel : public testing::TestWithParam<const char*> {
protected:
    /// The number of core cells that hang from the roof by cells that may carry weight.
    template <class Carries> int64_t CoreHeldBy(Carries&& carries) const
    {
        const std::vector<bool> held = JoinedCells(stamp, IsTop, carries);
        int64_t cells = 0;
        for (size_t i = 0; i < held.size(); ++i)
            cells += held[i] && stamp.voxels[i] == static_cast<uint8_t>(VoxelType::DataCore);
        return cells;
    }
    /// Whether a pilot can cut that cell of a clamp; `but` names a clamp to leave out.
    bool InClamp(Int3 cell, int but = -1) const
    {
        const Vec3 at = stamp.origin + (Vec3(cell) + 0.5f) * stamp.voxelSize;
        for (int i = 0; i < std::ssize(anchors); ++i)
            if (i != but && glm::distance(at, anchors[i]) < FusionCoreSever::ClampReach)
                return true;
        return false;
    }

    VoxelStamp stamp = VoxelStampLoader::Load(std::string("Stamps/") + GetParam()).value();
    std::vector<Vec3> anchors = [&] {
        std::vector<Vec3> found;
        for (const Vec3 at : stamp.Markers("anchor"))
            found.push_back(at);
        return found;
    }();
    std::function<bool(Int3)> IsTop = [this](Int3 cell) { return cell.y == stamp.dims.y - 1; };
    int64_t core = std::ranges::count(stamp.voxels, static_cast<uint8_t>(VoxelType::DataCore));
};

} // namespace

TEST_P(FusionSpireModel, HangsByFourClampsEachOfWhichCarriesTheCore)
{
    ASSERT_EQ(anchors.size(), 4u);
    const auto solid = std::ssize(stamp.voxels) - std::ranges::count(stamp.voxels, 0);
    EXPECT_EQ(std::ranges::count(JoinedCells(stamp, IsTop), true), solid) << "the rest would fall off at the first hit";

    const std::vector<bool> above = JoinedCells(stamp, IsTop, [&](Int3 cell) { return !InClamp(cell); });
    EXPECT_EQ(CoreHeldBy([&](Int3 cell) { return !InClamp(cell); }), 0) << "something else carries it";
    EXPECT_GT(solid - std::ranges::count(above, true), 50'000) << "what falls is most of it";

    // The cells that locks protect are enough to hold the core.
    for (int clamp = 0; clamp < 4; ++clamp)
        EXPECT_EQ(CoreHeldBy([&](Int3 cell) {
                      const VoxelType type = stamp.At(cell);
                      return !InClamp(cell, clamp) &&
                             (type == VoxelType::AnchorClamp || type == VoxelType::DataCore || InClamp(cell));
                  }),
                  core)
            << clamp;
}

TEST_P(FusionSpireModel, HasItsCoreInOneMassAndItsMarksWhereTheHallWantsThem)
{
    ASSERT_EQ(std::ranges::distance(stamp.Markers("fusion_core")), 1);
    const Vec3 middle = *stamp.Markers("fusion_core").begin();
    const Int3 inCore((middle - stamp.origin) / stamp.voxelSize);
    const auto mass = JoinedCells(
        stamp, [&](Int3 cell) { return cell == inCore; }, [&](Int3 cell) { return stamp.At(cell) == VoxelType::DataCore; });
    EXPECT_EQ(std::ranges::count(mass, true), core);
    EXPECT_GE(core, FusionCoreSever::LeastFragment);

    EXPECT_FALSE(stamp.Markers("beacon").empty());
    EXPECT_FALSE(stamp.Markers("crane_tip").empty());
    for (const VoxelStamp::Marker& marker : stamp.markers)
        EXPECT_TRUE((Bounds{stamp.origin, stamp.origin + Vec3(stamp.dims) * stamp.voxelSize}).Contains(marker.position))
            << marker.name;
    constexpr float Roof = 222;
    EXPECT_EQ(stamp.origin.y + static_cast<float>(stamp.dims.y) * stamp.voxelSize, Roof);
}

INSTANTIATE_TEST_SUITE_P(All, FusionSpireModel, testing::Values("fusion_spire", "fusion_core_2", "fusion_core_final"),
                         [](const auto& info) { return std::string(info.param); });
