#pragma once
#include "game/voxels/BitRows.h"
#include "game/voxels/VoxelMeshJob.h"

#include <bitset>

namespace Korvane::Voxels {

/// Meshes a world chunk of merged faces as `PlainMesher` does, vertex for vertex, but looks at 16 cells at a time: what
/// is solid, alike or shaded is a bit in a row, and faces, corners and merges come out of a few operations on rows.
class BitMesher {
public:
    static bool Serves(const VoxelMeshJob& job) { return job.greedy && job.chunkSize == Size; }
    explicit BitMesher(const VoxelMeshJob& job);

    ChunkMask Solid() const;
    CellFaces Mesh(bool darkCorners);

private:
    static constexpr int Size = 16, Padded = Size + 2;
    using Square = BitRows::Square;
    using Cube = BitRows::Cube;

    /// The chunk with one axis along the bits of its rows, which stand in places `a` and `b` on the other two axes.
    struct View {
        uint32_t solid[Padded][Padded]; ///< with a border of one cell on all sides
        Cube sameU, sameA, sameB;       ///< looks like the next cell along the bits, along `a`, along `b`
        Cube hot;                       ///< glows by itself, so it shares a face with no other
    };
    /// A layer of faces that look the same way.
    struct Slice {
        int direction, layer;
        Square faces, sameU, sameV;
        Square single;             ///< faces that merge with no other
        uint16_t front[3][Padded]; ///< what is solid before them, at u − 1, u and u + 1
        Square open[4][2];         ///< how open each corner is, 0..3: low and high bits
    };

    void Gather();
    void FindFaces();
    void Compare();
    void GatherHeat();
    void GradeRoom();
    void TellApart(const Cube& marked);
    void Turn();

    void Cut(Slice& slice) const;
    void ShadeCorners(Slice& slice) const;
    void LightLamps(Slice& slice) const;
    void AddFaces(Slice& slice);
    void AddQuad(const Slice& slice, int u, int v, int width, int height);
    const VoxelMeshJob::Look& LookOf(int offset);

    const VoxelMeshJob& job;
    const Int3 extent;                       ///< cells of the chunk that lie in the world
    uint8_t cells[Size + 1][Size + 1][Size]; ///< types, with the rows that follow on the next chunks
    uint8_t heat[Size + 1][Size + 1][Size];  ///< in the same order, unless `cold`
    bool cold = true, inRoom = false;
    View views[3];                    ///< bits along x by z and y; along y by z and x; along z by x and y
    std::array<uint16_t, 6> layers{}; ///< for each direction, a bit for each layer that may have faces

    VoxelMeshJob::Look looks[VoxelPalette::Count][2][2]; ///< by type, scorched and in the graded room, as they come up
    std::bitset<VoxelPalette::Count * 4> known;
    VoxelMeshJob::Look hotLook;
    CellVertex* next = nullptr; ///< where the next quad goes
};

} // namespace Korvane::Voxels
