#include "game/hive/HiveMaterials.h"

namespace Korvane::Monuments {

std::span<const Voxels::VoxelPaletteEntry> HiveMaterials()
{
    static const auto materials = [] {
        using enum Voxels::VoxelType;
        auto all = Voxels::VoxelPalette::CreateNative(false);
        // The last of each is its smoothness, and how metallic it is.
        const auto grow = [&](Voxels::VoxelType type, Vec4 color, Vec4 light = Vec4{0}) {
            all[static_cast<size_t>(type)].albedo = color;
            all[static_cast<size_t>(type)].emission = light;
        };
        grow(Obsidian, {0.5f, 0.4f, 0.2f, 0.92f}, {0, 0, 0, 0.6f});    // ribs
        grow(Charcoal, {0.17f, 0.22f, 0.12f, 0.88f}, {0, 0, 0, 0.3f}); // resin
        grow(Graphite, {0.09f, 0.08f, 0.05f, 0.5f});                   // what lies under it
        grow(DarkRock, {0.14f, 0.1f, 0.06f, 0.4f});
        grow(CrackedConcrete, {0.34f, 0.2f, 0.08f, 0.7f}, {0.1f, 0.045f, 0.008f, 0}); // seals, with light behind them
        grow(Scorched, {0.4f, 0.2f, 0.04f, 0.85f}, {1.1f, 0.42f, 0.05f, 0});
        grow(CrystalViolet, {0.6f, 0.3f, 0.05f, 0.9f}, {1.75f, 0.72f, 0.08f, 0}); // honey
        return all;
    }();
    return materials;
}

} // namespace Korvane::Monuments
