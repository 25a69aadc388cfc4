#pragma once
#include "engine/physics/SolidityGrid.h"
#include "engine/render/Renderer.h"

#include <array>
#include <functional>

namespace Engine {

/// One corner of a face of cells, 20 bytes. The shader "Korvane/VoxelLit" unpacks it.
struct CellVertex {
    uint16_t x = 0, y = 0, z = 0; ///< in cells from the grid's corner
    uint16_t face = 0;            ///< 0..5 for +x −x +y −y +z −z; 8, 16 and 32: at the far end of its face along x, y and z
    uint32_t color = 0;           ///< r, g, b, smoothness, a byte each from the lowest
    uint32_t emission = 0;        ///< 9 bits each r, g, b and a shared exponent (`PackEmission`)
    uint32_t surface = 0;         ///< pattern code, metallic, jitter, weathering, a byte each from the lowest
    bool operator==(const CellVertex&) const = default;
};
static_assert(sizeof(CellVertex) == 20);

uint32_t PackEmission(Vec3 light);
Vec3 UnpackEmission(uint32_t packed);

/// The faces of one chunk: four vertices a quad, drawn as 0 1 2, 0 2 3, grouped by direction.
struct CellFaces {
    std::vector<CellVertex> vertices;
    std::array<uint32_t, 7> starts{}; ///< first vertex of each direction, and the end
    bool operator==(const CellFaces&) const = default;
};

/// Never changed once it is shown: the thread that draws may be reading it. A new picture is a new chunk.
struct CellChunk {
    CellFaces near; ///< with dark corners
    CellFaces far;  ///< merged more coarsely, without them; empty: `near` serves at all distances
};

/// The picture of one grid of cells, chunk by chunk. The object's origin is the grid's corner. Chunks are shared:
/// a copy of a craft or drone costs nothing until it is recoloured.
///
/// Beyond the view itself, the solid cells hide what lies behind them and stop lamplight; the owner hands over the
/// same solidity grid that its collider uses and calls `Renewed` when it changed.
class CellRenderer : public Renderer {
public:
    void Resize(Int3 cells, float cellSize, int chunkSize = 16);
    /// Takes size and chunks of another, which may go afterwards.
    void CopyFrom(const CellRenderer& other);
    /// New colours (r, g, b, smoothness as in `CellVertex::color`) for every corner, in chunks of this renderer's own.
    void Recolour(const std::function<uint32_t(uint32_t)>& change);
    Int3 Cells() const { return cells; }
    float CellSize() const { return cellSize; }
    Int3 Chunks() const { return chunks; }

    void SetChunk(Int3 chunk, std::shared_ptr<const CellChunk> faces); ///< none: nothing to draw
    std::shared_ptr<const CellChunk> Chunk(Int3 chunk) const;
    int ChunksShown() const; ///< chunks that have faces
    int TriangleCount() const;

    /// The grid must live as long as the renderer, or until another (or none) is set.
    void SetSolid(const SolidityGrid* grid) { solid = grid; }
    /// After a carve: openings and lamplight are looked at anew from `minCell` to before `endCell`.
    void Renewed(Int3 minCell, Int3 endCell);

    Bounds WorldBounds() const override;

private:
    friend class CellScene;
    struct CellBox {
        Int3 min, end;
    };

    size_t ChunkIndex(Int3 chunk) const
    {
        return chunk.x + static_cast<size_t>(chunks.x) * (chunk.y + static_cast<size_t>(chunks.y) * chunk.z);
    }
    const std::vector<Int3>& Shown(); ///< the chunks that have faces

    Int3 cells{0}, chunks{0};
    float cellSize = 0.25f;
    int chunkSize = 16;
    std::vector<std::shared_ptr<const CellChunk>> faces;
    std::vector<Int3> shown;
    bool shownIsStale = false;
    const SolidityGrid* solid = nullptr;
    std::vector<CellBox> renewed; ///< since the scene last looked
};

} // namespace Engine
