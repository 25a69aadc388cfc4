#pragma once
#include "engine/physics/SolidityGrid.h"
#include "game/voxels/HiddenAir.h"
#include "game/voxels/VoxelColors.h"
#include "game/voxels/VoxelStore.h"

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
    const HiddenAir* hidden = nullptr; ///< air that needs no faces, if that is known
    bool outsideSolid = false;
    bool ambientOcclusion = false; ///< dark corners
    bool greedy = false;           ///< else each cell has a tint of its own, and soot burns its edges
    bool endsWhereHidden = false;  ///< else faces may reach under what hides them, see `CellPatch`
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

    Int3 End() const { return glm::min(chunkMin + chunkSize, dims); }
};

} // namespace Korvane::Voxels
