#pragma once
#include "engine/physics/SolidityGrid.h"
#include "engine/render/CellRenderer.h"
#include "game/voxels/VoxelPalette.h"
#include "game/voxels/VoxelStore.h"

#include <array>
#include <memory>
#include <span>

namespace Korvane::Voxels {

/// Turns the cells of one chunk into the faces that are drawn. Runs on any thread: it only reads, and what it reads
/// must stand still meanwhile.
///
/// World chunks are cubes of 16 cells; a door leaf or a silhouette may be meshed whole, as one larger chunk.
struct VoxelMeshJob {
    VoxelStore::Reader voxels, heat;
    std::span<const VoxelPaletteEntry> palette;
    Int3 dims{0}; ///< of the world
    Int3 chunkMin{0};
    int chunkSize = 16;
    bool outsideSolid = false;
    Vec3 heatColor = VoxelPalette::HeatColor;
    bool ambientOcclusion = false; ///< dark corners
    bool greedy = false;           ///< merge equal faces; else each cell has a tint and a flicker of its own
    float shaderJitter = 0, weathering = 0;
    float emissionScale = 1; ///< 0 or less means 1
    bool tech = false;
    Int3 roomMin{0}, roomMax{0}; ///< cells in this box are shaded and glow by the two factors
    float roomShade = 1, roomGlow = 1;

    struct Result {
        std::shared_ptr<const CellChunk> faces; ///< none when nothing shows
        ChunkMask solid{};                      ///< of a world chunk
    };
    Result Execute() const;

    /// How the faces of a cell look, packed as the shader reads it.
    struct Look {
        std::array<uint32_t, 4> color{}; ///< by how open the corner is, 0..3
        uint32_t emission = 0, surface = 0;
    };
    Look Colors(uint8_t type, uint8_t heatByte, bool graded, float jitter = 1, float flicker = 1) const;
    static uint32_t Shaded(uint32_t color, float by);
    static constexpr float GlowingFrom = 0.15f; ///< an emission channel above this makes a lamp of a material
    static bool IsGlowing(const VoxelPaletteEntry& entry)
    {
        return entry.emission.x > GlowingFrom || entry.emission.y > GlowingFrom || entry.emission.z > GlowingFrom;
    }
    bool Graded(Int3 cell, uint8_t type) const;

    Int3 End() const { return glm::min(chunkMin + chunkSize, dims); }

private:
    uint32_t Encoded(VoxelType type, const VoxelPaletteEntry& entry, bool graded) const;
    float RoomEmission(VoxelType type, bool glowing) const;
};

} // namespace Korvane::Voxels
