#pragma once
#include "game/voxels/VoxelMeshJob.h"

namespace Korvane::Voxels {

/// What both meshers write their faces with: corners by kind and direction, and the looks of the cells between them.
class FaceWriter {
public:
    explicit FaceWriter(const VoxelMeshJob& job);

    /// Faces are added direction by direction, 0..5 for +x −x +y −y +z −z, from the far end of the axis to the near one.
    void Begin(int direction);
    /// A face of this kind over `across` × `up` cells from `cell` on, along the two other axes in their order. Returns
    /// where its cells' looks go, row after row. Those that nobody sees need none.
    CellLook* Add(CellChunk::Kind kind, Int3 cell, int across, int up);
    CellChunk Finish();

    CellLook Look(Int3 cell, uint8_t type, uint8_t heat, uint8_t corners) const
    {
        int number = colors->numbers[type];
        if (number != VoxelColors::None) {
            if (roomEnds && glm::all(glm::lessThanEqual(job.roomMin, cell)) && glm::all(glm::lessThan(cell, job.roomMax)))
                number += VoxelColors::InRoom;
            else if (heat & 1)
                number += VoxelColors::Scorched;
        }
        return {static_cast<uint8_t>(number), corners, heat};
    }
    CellChunk::Kind KindOf(uint8_t type, uint8_t heat) const
    {
        return colors->special[type] ? CellChunk::Special : heat > 1 ? CellChunk::Hot : CellChunk::Plain;
    }

    static constexpr uint8_t Open = 0xFF; ///< all corners
    /// Soot burns a cell's corners, except where solid cells go on both ways: before and behind it along the first axis,
    /// below and above it along the second.
    static uint8_t Burnt(uint8_t corners, bool before, bool behind, bool below, bool above);

    static constexpr auto &Across = Engine::CellQuad::Across, &Up = Engine::CellQuad::Up; ///< the other two axes

    const VoxelColors& Colors() const { return *colors; }
    bool RoomEnds() const { return roomEnds; } ///< in this chunk, so that only some of its cells are graded

private:
    struct Faces {
        std::vector<CellVertex> vertices;
        CellChunk::Starts starts;
    };

    const VoxelMeshJob& job;
    std::shared_ptr<const VoxelColors> colors;
    bool roomEnds;
    uint32_t wear;
    int direction = 0;
    std::array<Faces, CellChunk::Kinds>& kinds; ///< this thread's, as large as its busiest chunk
    std::vector<CellLook>& skin;
};

} // namespace Korvane::Voxels
