#pragma once
#include "engine/render/CellChunk.h"
#include "game/voxels/VoxelPalette.h"

#include <memory>
#include <span>

namespace Korvane::Voxels {

/// What a world's settings make of the materials, as the table from which the shader reads.
struct VoxelColors {
    struct Settings {
        std::span<const VoxelPaletteEntry> palette;
        float emissionScale = 1; ///< 0 or less means 1
        bool tech = false;
        float roomShade = 1, roomGlow = 1;
        bool allInRoom = false; ///< every cell is graded
    };

    // A cell's number in the table is its type, plus one of these. Where a room ends within a chunk, soot doesn't show in it.
    static constexpr int Scorched = VoxelPalette::Count, InRoom = 2 * VoxelPalette::Count;
    static constexpr int None = 255; ///< of bytes that are no material: black

    CellPalette table;
    std::array<uint8_t, 256> numbers{}; ///< by type
    std::array<bool, 256> special{};    ///< by type: it has a light or a pattern of its own

    /// Equal settings share one. Safe on any thread.
    static std::shared_ptr<const VoxelColors> For(const Settings& settings);

    static constexpr float GlowingFrom = 0.15f; ///< an emission channel above this makes a lamp of a material
    static bool IsGlowing(const VoxelPaletteEntry& entry)
    {
        return entry.emission.x > GlowingFrom || entry.emission.y > GlowingFrom || entry.emission.z > GlowingFrom;
    }
    /// What the picture shows of a surface's colour. Lamps on the darkest walls would float in a void: all dark colours come up
    /// a little, the darkest most, but no more than sixfold, so that a black seam stays black.
    static Vec3 Shown(Vec3 albedo);
};

} // namespace Korvane::Voxels
