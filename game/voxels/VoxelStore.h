#pragma once
#include "engine/core/Math.h"
#include "game/Korvane.h"

#include <cstdint>
#include <span>
#include <vector>

namespace Korvane::Voxels {

/// One byte a cell, x fastest, then y, then z.
///
/// A flat store is one array and serves what moves or changes often. A paged store cuts the grid into 16³ pages and
/// keeps a page of one value as a single number; it serves a level's large static terrain.
class VoxelStore {
public:
    static constexpr int PageSize = 16, PageCells = 4096;
    static constexpr int MinGrowPages = 16; ///< the pool grows by an eighth, but by no fewer blocks than this

    /// A view for jobs: no bounds checks, valid while the store neither changes nor grows.
    class Reader {
    public:
        Reader() = default;
        uint8_t operator()(int x, int y, int z) const
        {
            if (!paged)
                return flat[x + (y + static_cast<size_t>(z) * dims.y) * dims.x];
            const int32_t slot = slots[(static_cast<size_t>(pages.y) * (z >> 4) + (y >> 4)) * pages.x + (x >> 4)];
            return slot < 0 ? static_cast<uint8_t>(~slot) : blocks[static_cast<size_t>(slot) << 12 | Within(x, y, z)];
        }
        uint8_t operator()(Int3 c) const { return (*this)(c.x, c.y, c.z); }
        Int3 Dims() const { return dims; }
        size_t Length() const { return static_cast<size_t>(dims.x) * dims.y * dims.z; }
        bool IsPaged() const { return paged; }
        bool IsUniform(Int3 page, uint8_t& value) const;
        /// The 4,096 bytes of a page that owns a block, or none.
        const uint8_t* Block(Int3 page) const;

    private:
        friend class VoxelStore;
        const uint8_t* flat = nullptr;
        const int32_t* slots = nullptr;
        const uint8_t* blocks = nullptr;
        Int3 dims{0}, pages{0};
        bool paged = false;
    };

    VoxelStore() = default;
    static VoxelStore Flat(Int3 dims);
    static VoxelStore Paged(Int3 dims);
    void Dispose() { *this = {}; }

    bool IsCreated() const { return created; }
    bool IsPaged() const { return paged; }
    Int3 Dims() const { return dims; }
    Int3 Pages() const { return pages; }
    size_t Length() const { return static_cast<size_t>(dims.x) * dims.y * dims.z; }
    int BlockCount() const { return paged ? used : 0; }
    int Capacity() const { return paged ? static_cast<int>(blocks.size() / PageCells) : 0; }
    size_t Bytes() const;

    /// Checked: throws std::out_of_range outside the grid.
    uint8_t At(Int3 cell) const;
    uint8_t At(int64_t index) const;
    /// Unchecked; the caller has looked.
    uint8_t Get(int x, int y, int z) const { return view(x, y, z); }
    void Set(int x, int y, int z, uint8_t value);
    void Set(Int3 c, uint8_t value) { Set(c.x, c.y, c.z, value); }
    void Set(int64_t index, uint8_t value);

    Int3 Cell(int64_t index) const;
    size_t PageOf(Int3 cell) const { return (static_cast<size_t>(pages.y) * (cell.z >> 4) + (cell.y >> 4)) * pages.x + (cell.x >> 4); }
    static size_t Within(int x, int y, int z) { return static_cast<size_t>((z & 15) << 8 | (y & 15) << 4 | (x & 15)); }
    bool IsUniform(Int3 page, uint8_t& value) const { return view.IsUniform(page, value); }
    bool IsUniformAt(int x, int y, int z, uint8_t& value) const { return IsUniform({x >> 4, y >> 4, z >> 4}, value); }

    std::span<uint8_t> FlatArray(); ///< throws std::logic_error on a paged store
    std::span<const uint8_t> FlatArray() const;
    const Reader& AsReader() const { return view; }

    /// Whole pages, each 4,096 bytes of `cells` from `offset` on. Pages of one value take no memory.
    void SetPages(int firstPage, int count, std::span<const uint8_t> cells, int64_t offset);
    void SetPage(Int3 page, std::span<const uint8_t> cells, int64_t offset);
    int NewBlock(uint8_t fill);
    void Compact();
    void CopyTo(std::span<uint8_t> into) const;
    int64_t Count(uint8_t value) const;
    /// Lowers the heat levels of one chunk by `dec`; true if some cell is still hot.
    bool CoolChunk(Int3 chunkMin, int dec, bool& changed);

    VoxelStore(VoxelStore&& other) noexcept;
    VoxelStore& operator=(VoxelStore&& other) noexcept;

private:
    void Resize(size_t bytes);
    void Point(); ///< after a buffer moved

    std::vector<uint8_t> flat, blocks;
    std::vector<int32_t> slots; ///< a negative slot s: the whole page holds ~s; else the page's block
    int used = 0;
    Int3 dims{0}, pages{0};
    bool paged = false, created = false;
    Reader view;
};

} // namespace Korvane::Voxels
