#include "game/voxels/HollowCoreUtility.h"

#include "engine/jobs/Jobs.h"
#include "game/voxels/VoxelWorld.h"

#include <numeric>

namespace Korvane::Voxels::HollowCoreUtility {

namespace {

constexpr auto Bedrock = static_cast<uint8_t>(VoxelType::Bedrock);
constexpr uint8_t Solid = 1, DeepBehind = 2;

/// Of `width` lines that lie side by side, keeps the cells that have more than `depth` solid ones on both sides
/// (themselves included). `stride` leads from one cell of a line to the next.
void Erode(uint8_t* cells, int width, size_t stride, int length, int depth, bool outsideSolid)
{
    const int outside = outsideSolid ? depth : 0;
    std::vector<int> run(width, outside); // solid cells in a row, up to this one
    for (int i = 0; i < length; ++i) {
        uint8_t* row = cells + i * stride;
        for (int x = 0; x < width; ++x) {
            run[x] = row[x] ? run[x] + 1 : 0;
            row[x] = static_cast<uint8_t>((row[x] ? Solid : 0) | (run[x] > depth ? DeepBehind : 0));
        }
    }
    run.assign(width, outside);
    for (int i = length - 1; i >= 0; --i) {
        uint8_t* row = cells + i * stride;
        for (int x = 0; x < width; ++x) {
            run[x] = row[x] & Solid ? run[x] + 1 : 0;
            row[x] = (row[x] & DeepBehind) && run[x] > depth;
        }
    }
}

} // namespace

bool TryPrepareMask(VoxelWorld& world, int shellDepth, std::vector<uint8_t>& mask, int& count)
{
    count = 0;
    const Int3 dims = world.Dims;
    const bool outside = world.OutsideSolid();
    if (!world.IsInitialized() || shellDepth <= 0 ||
        std::min({dims.x, dims.y, dims.z}) < (outside ? shellDepth : 2 * shellDepth) + 1)
        return false;
    const size_t slice = static_cast<size_t>(dims.x) * dims.y;
    mask.resize(slice * dims.z);
    world.CopyVoxels(mask);
    // A cube of solid cells is found one axis after the other.
    Jobs::For(dims.z, 1, [&](int z) {
        uint8_t* cells = &mask[slice * z];
        for (int y = 0; y < dims.y; ++y)
            Erode(cells + static_cast<size_t>(y) * dims.x, 1, 1, dims.x, shellDepth, outside);
        Erode(cells, dims.x, dims.x, dims.y, shellDepth, outside);
    });
    std::vector<int> found(dims.y);
    Jobs::For(dims.y, 1, [&](int y) {
        uint8_t* cells = &mask[static_cast<size_t>(y) * dims.x];
        Erode(cells, dims.x, slice, dims.z, shellDepth, outside);
        for (int z = 0; z < dims.z; ++z)
            for (int x = 0; x < dims.x; ++x)
                found[y] += cells[slice * z + x] && world.VoxelReader()(x, y, z) != Bedrock;
    });
    count = std::accumulate(found.begin(), found.end(), 0);
    return true;
}

int StampHollowCore(VoxelWorld& world, int shellDepth, bool markDirty)
{
    std::vector<uint8_t> mask;
    int count;
    if (!TryPrepareMask(world, shellDepth, mask, count) || count == 0)
        return 0;
    world.EnsureCanMutate();
    const VoxelStore::Reader& voxels = world.VoxelReader();
    if (!world.IsPaged()) {
        const std::span<uint8_t> cells = world.VoxelData();
        for (size_t i = 0; i < cells.size(); ++i)
            cells[i] = mask[i] ? Bedrock : cells[i];
    } else {
        constexpr int Size = VoxelStore::PageSize;
        std::vector<uint8_t> page(VoxelStore::PageCells);
        const Int3 pages = (world.Dims + Size - 1) / Size;
        for (int i = 0; i < pages.x * pages.y * pages.z; ++i) {
            const Int3 at{i % pages.x, i / pages.x % pages.y, i / pages.x / pages.y};
            const Int3 min = at * Size, end = glm::min(min + Size, world.Dims);
            bool changed = false;
            std::fill(page.begin(), page.end(), 0);
            for (int z = min.z; z < end.z; ++z)
                for (int y = min.y; y < end.y; ++y)
                    for (int x = min.x; x < end.x; ++x) {
                        const uint8_t old = voxels(x, y, z), now = mask[world.Index({x, y, z})] ? Bedrock : old;
                        page[VoxelStore::Within(x, y, z)] = now;
                        changed |= now != old;
                    }
            if (changed)
                world.SetPage(at, page, 0);
        }
    }
    if (markDirty)
        world.MarkAllDirty();
    return count;
}

int SealHollowCore(VoxelWorld& world, int shellDepth)
{
    std::vector<uint8_t> mask;
    int count;
    if (!TryPrepareMask(world, shellDepth, mask, count) || count == 0)
        return 0;
    std::vector<bool>& sealed = world.SealedCells();
    for (size_t i = 0; i < mask.size(); ++i)
        if (mask[i])
            sealed[i] = true;
    return count;
}

} // namespace Korvane::Voxels::HollowCoreUtility
