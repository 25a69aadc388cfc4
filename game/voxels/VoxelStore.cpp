#include "game/voxels/VoxelStore.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstring>
#include <new>
#include <stdexcept>

namespace Korvane::Voxels {

namespace {

std::string Text(Int3 v) { return fmt::format("({}, {}, {})", v.x, v.y, v.z); }

int64_t CountIn(const uint8_t* bytes, size_t length, uint8_t value)
{
    // Sixteen sums of a byte each, emptied before they overflow: the compiler makes one vector of them.
    constexpr size_t Lanes = 16, Rounds = 255;
    int64_t count = 0;
    size_t i = 0;
    while (length - i >= Lanes) {
        uint8_t sums[Lanes]{};
        for (size_t end = i + std::min((length - i) / Lanes, Rounds) * Lanes; i < end; i += Lanes)
            for (size_t lane = 0; lane < Lanes; ++lane)
                sums[lane] += bytes[i + lane] == value;
        for (const uint8_t sum : sums)
            count += sum;
    }
    for (; i < length; ++i)
        count += bytes[i] == value;
    return count;
}

/// Lowers 16 heat levels, keeping the scorch marks. Returns what is left of them, or'ed.
int CoolRow(uint8_t* row, uint8_t by, int cells, bool& changed)
{
    int left = 0, before = 0;
    for (int i = 0; i < cells; ++i) {
        const uint8_t heat = row[i] & 0xFE;
        const uint8_t cooler = heat > by ? heat - by : 0;
        row[i] = cooler | (row[i] & 1);
        left |= cooler;
        before |= heat;
    }
    changed |= before != 0;
    return left;
}

/// A row of 16 cells for every value: all rows of a uniform page are this one.
constexpr auto UniformRows = [] {
    std::array<std::array<uint8_t, VoxelStore::PageSize>, 256> rows{};
    for (size_t value = 0; value < rows.size(); ++value)
        rows[value].fill(static_cast<uint8_t>(value));
    return rows;
}();

} // namespace

VoxelStore::Reader::Cells VoxelStore::Reader::CellsOf(Int3 page) const
{
    if (!paged) {
        const size_t row = dims.x, layer = row * dims.y;
        return {flat + page.x * PageSize + page.y * PageSize * row + page.z * PageSize * layer, row, layer};
    }
    const int32_t slot = slots[PageAt(page)];
    if (slot < 0)
        return Uniform(static_cast<uint8_t>(~slot));
    return {blocks + static_cast<size_t>(slot) * PageCells, PageSize, PageSize * PageSize};
}

VoxelStore::Reader::Cells VoxelStore::Reader::Uniform(uint8_t value) { return {UniformRows[value].data(), 0, 0}; }

bool VoxelStore::IsUniformRow(int x, int y, int z, uint8_t& value) const
{
    if ((x | 15) >= Dims().x)
        return false;
    const Reader::Cells cells = view.CellsOf({x >> 4, y >> 4, z >> 4});
    const uint8_t* row = cells.first + (y & 15) * cells.row + (z & 15) * cells.layer;
    value = row[0];
    return std::memcmp(row, row + 1, PageSize - 1) == 0;
}

VoxelStore VoxelStore::Flat(Int3 dims)
{
    VoxelStore store;
    store.view.dims = dims;
    store.view.pages = (dims + (PageSize - 1)) / PageSize;
    store.flat.reset(static_cast<uint8_t*>(std::calloc(store.Length(), 1)));
    if (!store.flat)
        throw std::bad_alloc();
    store.view.flat = store.flat.get();
    return store;
}

VoxelStore VoxelStore::Paged(Int3 dims)
{
    VoxelStore store;
    store.view.dims = dims;
    store.view.pages = (dims + (PageSize - 1)) / PageSize;
    store.view.paged = true;
    store.slots.assign(static_cast<size_t>(store.view.pages.x) * store.view.pages.y * store.view.pages.z, -1);
    store.view.slots = store.slots.data();
    store.Resize(PageCells);
    return store;
}

size_t VoxelStore::Bytes() const { return slots.size() * sizeof(int32_t) + poolBytes + (flat ? Length() : 0); }

void VoxelStore::CheckCell(Int3 cell) const
{
    if (!IsCreated())
        throw std::logic_error("This VoxelStore was never created or is disposed.");
    if (glm::any(glm::lessThan(cell, Int3{0})) || glm::any(glm::greaterThanEqual(cell, Dims())))
        throw std::out_of_range(fmt::format("Voxel {} is outside a grid of {}.", Text(cell), Text(Dims())));
}

uint8_t VoxelStore::At(Int3 cell) const
{
    CheckCell(cell);
    return view(cell.x, cell.y, cell.z);
}

uint8_t VoxelStore::At(int64_t index) const
{
    if (flat && (index < 0 || index >= static_cast<int64_t>(Length())))
        throw std::out_of_range(fmt::format("Voxel {} is outside a grid of {}.", index, Text(Dims())));
    return At(IsCreated() ? Cell(index) : Int3{0});
}

void VoxelStore::Set(int x, int y, int z, uint8_t value)
{
    if (flat) {
        flat[x + (y + static_cast<size_t>(z) * view.dims.y) * view.dims.x] = value;
        return;
    }
    int32_t& slot = slots[PageOf({x, y, z})];
    if (slot < 0) {
        const auto held = static_cast<uint8_t>(~slot);
        if (held == value)
            return;
        slot = NewBlock(held);
    }
    Block(slot)[Within(x, y, z)] = value;
}

Int3 VoxelStore::Cell(int64_t index) const
{
    const int64_t row = view.dims.x, layer = row * view.dims.y;
    return {static_cast<int>(index % row), static_cast<int>(index % layer / row), static_cast<int>(index / layer)};
}

std::span<uint8_t> VoxelStore::FlatArray()
{
    if (IsPaged())
        throw std::logic_error("A paged voxel store has no flat array; read it by cell.");
    return {flat.get(), flat ? Length() : 0};
}

void VoxelStore::SetPages(int firstPage, int count, std::span<const uint8_t> cells, int64_t offset)
{
    if (!IsPaged())
        throw std::logic_error("Only a paged store is set page by page.");
    if (firstPage < 0 || count < 0 || static_cast<size_t>(firstPage) + count > slots.size())
        throw std::out_of_range("firstPage");
    const size_t bytes = static_cast<size_t>(count) * PageCells;
    if (offset < 0 || bytes > cells.size() || static_cast<size_t>(offset) > cells.size() - bytes)
        throw std::out_of_range("offset");
    if (const size_t need = static_cast<size_t>(used) * PageCells + bytes; poolBytes < need)
        Resize(std::max(poolBytes * 2, need));

    const Int3 pages = view.pages;
    for (int p = firstPage; p < firstPage + count; ++p, offset += PageCells)
        StorePage({p % pages.x, p / pages.x % pages.y, p / pages.x / pages.y}, cells.subspan(offset).first<PageCells>());
}

void VoxelStore::Reserve(int pages)
{
    const size_t need = (static_cast<size_t>(used) + pages) * PageCells;
    if (IsPaged() && poolBytes < need)
        Resize(need);
}

void VoxelStore::StorePage(Int3 page, std::span<const uint8_t, PageCells> cells)
{
    const Int3 extent = PageExtent(page);
    const auto eachRow = [&](auto&& visit) { // each row of cells that lies in the grid
        for (int z = 0; z < extent.z; ++z)
            for (int y = 0; y < extent.y; ++y)
                if (!visit(y, z, &cells[Within(0, y, z)]))
                    return false;
        return true;
    };
    if (!IsPaged()) {
        const Reader::Cells to = view.CellsOf(page);
        eachRow([&](int y, int z, const uint8_t* row) {
            return std::memcpy(const_cast<uint8_t*>(to.first) + y * to.row + z * to.layer, row, extent.x);
        });
        return;
    }
    int32_t& slot = slots[view.PageAt(page)];
    if (slot < 0) {
        const uint8_t* held = UniformRows[cells[0]].data();
        if (std::memcmp(&cells[0], &cells[1], PageCells - 1) == 0 ||
            (extent != Int3{PageSize} &&
             eachRow([&](int, int, const uint8_t* row) { return std::memcmp(row, held, extent.x) == 0; }))) {
            slot = ~static_cast<int32_t>(cells[0]);
            return;
        }
        slot = std::atomic_ref(used).fetch_add(1, std::memory_order_relaxed);
    }
    std::memcpy(Block(slot), cells.data(), PageCells);
}

void VoxelStore::CopyPage(Int3 page, std::span<uint8_t, PageCells> into) const
{
    const Int3 extent = PageExtent(page);
    const Reader::Cells cells = view.CellsOf(page);
    for (int z = 0; z < extent.z; ++z)
        for (int y = 0; y < extent.y; ++y)
            std::memcpy(&into[Within(0, y, z)], cells.first + y * cells.row + z * cells.layer, extent.x);
}

void VoxelStore::FillInPage(Int3 min, Int3 end, uint8_t value)
{
    const Int3 page = min / PageSize;
    if (IsPaged())
        if (int32_t& slot = slots[view.PageAt(page)]; slot < 0) {
            const auto held = static_cast<uint8_t>(~slot);
            if (held == value)
                return;
            if (end - min == PageExtent(page)) {
                slot = ~static_cast<int32_t>(value);
                return;
            }
            slot = NewBlock(held);
        }
    const Reader::Cells cells = view.CellsOf(page);
    min -= page * PageSize;
    end -= page * PageSize;
    for (int z = min.z; z < end.z; ++z)
        for (int y = min.y; y < end.y; ++y)
            std::memset(const_cast<uint8_t*>(cells.first) + min.x + y * cells.row + z * cells.layer, value, end.x - min.x);
}

int VoxelStore::NewBlock(uint8_t fill)
{
    if (poolBytes < (static_cast<size_t>(used) + 1) * PageCells)
        Resize((static_cast<size_t>(used) + std::max(MinGrowPages, used / 8)) * PageCells);
    std::memset(Block(used), fill, PageCells);
    return used++;
}

void VoxelStore::Resize(size_t bytes)
{
    auto* moved = static_cast<uint8_t*>(std::realloc(pool.get(), bytes));
    if (!moved)
        throw std::bad_alloc();
    static_cast<void>(pool.release());
    pool.reset(moved);
    poolBytes = bytes;
    view.blocks = moved;
}

void VoxelStore::Compact()
{
    const size_t target = (static_cast<size_t>(used) + std::max(MinGrowPages, used / 16)) * PageCells;
    if (IsPaged() && target < poolBytes)
        Resize(target);
}

void VoxelStore::CopyTo(std::span<uint8_t> into) const
{
    if (into.size() < Length())
        throw std::invalid_argument("Too small for the grid. (into)");
    if (!IsPaged()) {
        std::copy_n(flat.get(), Length(), into.data());
        return;
    }
    uint8_t* row = into.data();
    const Int3 dims = Dims();
    for (int z = 0; z < dims.z; ++z)
        for (int y = 0; y < dims.y; ++y, row += dims.x)
            for (int x = 0; x < dims.x; x += PageSize) {
                const Reader::Cells cells = view.CellsOf({x >> 4, y >> 4, z >> 4});
                std::memcpy(row + x, cells.first + (y & 15) * cells.row + (z & 15) * cells.layer, std::min(PageSize, dims.x - x));
            }
}

int64_t VoxelStore::Count(uint8_t value) const
{
    if (flat)
        return CountIn(flat.get(), Length(), value);
    int64_t count = 0;
    const Int3 pages = view.pages;
    for (int pz = 0; pz < pages.z; ++pz)
        for (int py = 0; py < pages.y; ++py)
            for (int px = 0; px < pages.x; ++px) {
                const Int3 page{px, py, pz}, extent = PageExtent(page);
                const Reader::Cells cells = view.CellsOf(page);
                if (uint8_t held; view.IsUniform(page, held)) {
                    count += held == value ? static_cast<int64_t>(extent.x) * extent.y * extent.z : 0;
                } else if (extent == Int3{PageSize}) {
                    count += CountIn(cells.first, PageCells, value);
                } else {
                    for (int z = 0; z < extent.z; ++z)
                        for (int y = 0; y < extent.y; ++y)
                            count += CountIn(cells.first + y * cells.row + z * cells.layer, extent.x, value);
                }
            }
    return count;
}

bool VoxelStore::CoolChunk(Int3 chunkMin, int dec, bool& changed)
{
    changed = false;
    const Int3 page = chunkMin / PageSize, extent = PageExtent(page);
    if (glm::any(glm::lessThan(extent, Int3{1})))
        return false;
    const auto by = static_cast<uint8_t>(std::clamp(dec, 0, 127) * 2); // a level's lowest bit is the byte's second
    if (uint8_t heat; view.IsUniform(page, heat)) {
        const int left = CoolRow(&heat, by, 1, changed);
        slots[view.PageAt(page)] = ~static_cast<int32_t>(heat);
        return left != 0;
    }
    const Reader::Cells cells = view.CellsOf(page);
    int left = 0;
    for (int z = 0; z < extent.z; ++z)
        for (int y = 0; y < extent.y; ++y) {
            uint8_t* row = const_cast<uint8_t*>(cells.first) + y * cells.row + z * cells.layer;
            left |= extent.x == PageSize ? CoolRow(row, by, PageSize, changed) : CoolRow(row, by, extent.x, changed);
        }
    return left != 0;
}

} // namespace Korvane::Voxels
