/*
 * Checks the material tables entry by entry: hardness must be above 0 exactly for the valid
 * materials, a byte past the end yields a default entry, and under backup power a material's
 * emission may dim while its w stays as it is.
 */
#include "game/voxels/VoxelPalette.h"

#include <gtest/gtest.h>

#include <algorithm>

using namespace Korvane::Voxels;
using enum VoxelType;

TEST(VoxelPalette, HasAnEntryForEveryMaterialAndNoneBeyond)
{
    for (int i = 0; i < 256; ++i)
        EXPECT_EQ(VoxelPalette::Hardness[i] > 0, i > 0 && i < VoxelPalette::Count) << i;
    EXPECT_EQ(VoxelPalette::MinHardness, 0.55f);
    EXPECT_EQ(VoxelPalette::Get(static_cast<VoxelType>(200)), VoxelPaletteEntry{});
    EXPECT_EQ(VoxelPalette::Emission(FuelMistCyan), VoxelPalette::Emission(TrimCyan));
}

TEST(VoxelPalette, BackupPowerDimsPanelsAndTrims)
{
    for (int i = 1; i < VoxelPalette::Count; ++i) {
        const auto type = static_cast<VoxelType>(i);
        const auto full = VoxelPalette::Get(type), dim = VoxelPalette::GetBackup(type);
        const float scale = VoxelPalette::BackupScale(type),
                    brightest = std::max({dim.emission.x, dim.emission.y, dim.emission.z});
        EXPECT_EQ(dim.emission.w, full.emission.w);
        // A material keeps its glow, falls to 3 percent, or is scaled until its brightest channel
        // is at BatteryPeak; the last allows for rounding.
        EXPECT_TRUE(scale == 1 || scale == 0.03f || std::abs(brightest - VoxelPalette::BatteryPeak) < 1e-6f) << i;
    }
    EXPECT_FLOAT_EQ(VoxelPalette::GetBackup(LightPanel).emission.z, 0.045f);
    EXPECT_FLOAT_EQ(VoxelPalette::BackupSpill(Conduit), 0.65f);
    EXPECT_FLOAT_EQ(VoxelPalette::BackupSpill(LightPanel), 0.03f);
    EXPECT_FLOAT_EQ(VoxelPalette::BackupSpill(RobotCore), 1);
}
