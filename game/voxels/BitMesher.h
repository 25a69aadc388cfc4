#pragma once
#include "engine/render/CellPatch.h"
#include "game/voxels/BitRows.h"
#include "game/voxels/FaceWriter.h"

namespace Korvane::Voxels {

/// Meshes a world chunk as `PlainMesher` does, face for face, but looks at 16 cells at a time: what is solid is a bit in a
/// row, and faces, corners and merges come out of a few operations on rows.
class BitMesher {
public:
    static bool Serves(const VoxelMeshJob& job) { return job.chunkSize == Size; }
    explicit BitMesher(const VoxelMeshJob& job);

    ChunkMask Solid() const;
    CellChunk Mesh();

private:
    static constexpr int Size = 16, Padded = Size + 2;
    using Square = BitRows::Square;
    using Cube = BitRows::Cube;

    /// A layer of faces that look the same way. Its rows follow the second of the other two axes.
    struct Slice {
        int direction, layer;
        std::array<Square, CellChunk::Kinds> faces; ///< still to be made
        Square plain;                               ///< all plain ones
        uint16_t here[3][Padded], front[3][Padded]; ///< what is solid among and before them, at u − 1, u and u + 1
        uint8_t corners[Size][Size];                ///< how open they are
    };

    void Gather();
    void FindLayers();
    void GatherHeat();
    void Turn();

    void Cut(Slice& slice) const;
    void TakeHot(Slice& slice, const FaceWriter& to) const;
    void ShadeCorners(Slice& slice) const;
    void BurnCorners(Slice& slice) const;
    void AddSpecial(Slice& slice, FaceWriter& to) const;
    void Dress(Slice& slice, CellChunk::Kind kind, const Engine::CellPatch& patch, const FaceWriter& from, CellLook* looks) const;
    void AddFaces(Slice& slice, CellChunk::Kind kind, FaceWriter& to) const;

    const VoxelMeshJob& job;
    const Int3 extent;               ///< cells of the chunk that lie in the world
    uint8_t cells[Size][Size][Size]; ///< types by z, y and x
    uint8_t heat[Size][Size][Size];  ///< in the same order, unless `cold`
    bool cold = true;
    uint32_t alongX[Padded][Padded];  ///< what is solid, with a border of one: rows by z and y
    uint32_t alongY[Padded][Padded];  ///< rows by z and x
    std::array<uint16_t, 6> layers{}; ///< for each direction, a bit for each layer that may have faces
};

} // namespace Korvane::Voxels
