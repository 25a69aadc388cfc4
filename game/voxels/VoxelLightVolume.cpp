#include "game/voxels/VoxelLightVolume.h"

#include <algorithm>
#include <array>

namespace Korvane::Voxels {

namespace {

constexpr float WeakestEmission = 0.15f; ///< a dimmer material lights nothing but itself

} // namespace

void VoxelLightVolume::InvalidateWorldRegion(Vec3, float) {}
void VoxelLightVolume::InvalidateWorldBounds(const Bounds&) {}
void VoxelLightVolume::EnsureCanMutate(const VoxelWorld&) {}

bool VoxelLightVolume::IsGiEmitter(VoxelType type)
{
    static const auto emits = [] {
        std::array<bool, 256> table{};
        for (int i = 1; i < VoxelPalette::Count; ++i) {
            const auto t = static_cast<VoxelType>(i);
            const Vec4 light = VoxelPalette::Get(t).emission;
            const bool onlyGlows = t == VoxelType::ServerWall || t == VoxelType::RootWhite || t == VoxelType::HazardLit;
            table[i] = t == VoxelType::SpireWindows || (!onlyGlows && std::max({light.r, light.g, light.b}) >= WeakestEmission);
        }
        return table;
    }();
    return emits[static_cast<uint8_t>(type)];
}

} // namespace Korvane::Voxels
