#pragma once
#include "engine/physics/SolidityGrid.h"
#include "game/voxels/CellSet.h"
#include "game/voxels/Connectivity.h"
#include "game/voxels/VoxelPalette.h"

#include <climits>
#include <span>
#include <vector>

namespace Korvane::Voxels {

/// Finds the pieces of a world that nothing holds any more.
///
/// The solid cells of each chunk form clumps that hang together; clumps of neighbouring chunks are linked where their
/// border cells touch. Only chunks that changed since the last search are looked at cell by cell, so that a crater in
/// ten million cells is answered in a fraction of a millisecond, and the answer is that of a flood through all of them.
class VoxelConnectivity {
public:
    struct Rule {
        Connectivity mode = Connectivity::None;
        VoxelType extraCore = VoxelType::RobotCore; ///< a second material that counts as core
        int coreBreakAt = 0;                        ///< with no more core cells than this, the core is broken
        int axis = 1, low = 0, high = 0;            ///< first and last slice of a span along its axis
        int stub = 0;                               ///< slices at each end that stay when it breaks
        int snap = 0;                               ///< a slice with no more cells than this gives way
    };
    struct Answer {
        bool coreBroken = false;
        /// Each loose piece, by its first cell. The cells of slices that gave way come first, as one piece.
        std::vector<CellSet> loose;
    };

    explicit VoxelConnectivity(Int3 dims);

    /// `changed` names the chunks whose cells changed since the last search. The first one looks at all of them.
    Answer Find(std::span<const uint8_t> cells, std::span<const int> changed, const Rule& rule);
    /// The cells of the largest connected piece, held or not.
    CellSet Largest(std::span<const uint8_t> cells, std::span<const int> changed);

    /// How many solid cells each slice along an axis has.
    static std::vector<int> SliceCounts(std::span<const uint8_t> cells, Int3 dims, int axis);

private:
    using ChunkMask = Engine::ChunkMask;
    enum Side { XLow, XHigh, YLow, YHigh, ZLow, ZHigh };
    using Face = std::array<uint16_t, 16>; ///< one bit for each border cell

    /// Cells of one chunk that hang together.
    struct Clump {
        int first = 0, size = 0;     ///< lowest flat index, number of cells
        int ends = 0;                ///< what holds it: 1, or 1 and 2 for the two ends of a span
        std::array<Face, 6> faces{}; ///< where it touches the chunk's sides
    };
    struct Piece {
        int clump, first = INT_MAX, size = 0, ends = 0;
    };

    void Look(std::span<const uint8_t> cells, std::span<const int> changed, const Rule& rule);
    void LookAt(int chunk, std::span<const uint8_t> cells);
    ChunkMask SolidCells(Int3 min, std::span<const uint8_t> cells) const;
    void Link();
    void LinkChunks(int low, int high, Side side);
    int Leader(int clump);
    std::vector<Piece> Pieces();
    CellSet CellsOf(const Piece& piece, std::span<const uint8_t> cells) const;
    Answer FindInSpan(std::span<const uint8_t> cells, const Rule& rule);
    Int3 ChunkMin(int chunk) const
    {
        return 16 * Int3{chunk % chunks.x, chunk / chunks.x % chunks.y, chunk / chunks.x / chunks.y};
    }
    Int3 Cell(int index) const { return {index % dims.x, index / dims.x % dims.y, index / dims.x / dims.y}; }
    int Index(Int3 min, int row, int x) const
    {
        return min.x + x + dims.x * (min.y + (row & 15) + dims.y * (min.z + (row >> 4)));
    }

    Int3 dims, chunks;
    Rule held;                              ///< the rule by which clumps know what holds them
    std::vector<bool> leftOut;              ///< slices of a span that are passed over
    std::vector<std::vector<Clump>> clumps; ///< by chunk; empty before the first search
    std::vector<int> coreCells;             ///< by chunk

    // All clumps in one row, while they are linked.
    std::vector<const Clump*> all;
    std::vector<int> firstOf; ///< number of each chunk's first clump
    std::vector<int> leader;  ///< a clump of the same piece with a lower number, or itself
    std::vector<int> next;    ///< the piece's clumps in a ring
};

} // namespace Korvane::Voxels
