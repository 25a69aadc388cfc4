#include "engine/render/AirMap.h"

#include "engine/jobs/Jobs.h"

#include <utility>

namespace Engine {
namespace {

constexpr float Fitting = 0.01f; ///< metres by which a wall may miss the map's cells and still count as fitting
constexpr int MostFineCells = 16;
constexpr int WorthSharing = 16; ///< blocks; below, waking other threads costs more than it saves

int FloorDivide(int a, int b) { return a >= 0 ? a / b : -((b - 1 - a) / b); }
bool IsWhole(float x, float within) { return std::abs(x - std::nearbyint(x)) <= within; }

/// `Open` or `Full` if all chunks that a box of cells touches are, else neither.
int KindOf(const SolidityGrid& cells, const Bounds& box)
{
    const Int3 from = Int3(glm::floor(box.min)) >> 4, to = Int3(glm::floor(box.max)) >> 4;
    const int kind = cells.ChunkAt(from.x, from.y, from.z);
    for (int z = from.z; z <= to.z; ++z)
        for (int y = from.y; y <= to.y; ++y)
            for (int x = from.x; x <= to.x; ++x)
                if (cells.ChunkAt(x, y, z) != kind)
                    return 0;
    return std::min(kind, 0);
}

} // namespace

int AirMap::Add(const SolidityGrid& cells, float cellSize, const Mat4& toWorld)
{
    if (std::ranges::none_of(walls, [](const Wall& wall) { return wall.cells != nullptr; }))
        BeginAnew();
    Wall wall;
    wall.cells = &cells;
    wall.cellSize = cellSize;
    wall.bounds = Bounds{Zero, Vec3(cells.Cells()) * cellSize}.Transformed(toWorld);
    MakeRoom(wall.bounds);
    wall.toCells = glm::scale(Mat4(1), Vec3(1 / cellSize)) * glm::inverse(toWorld);

    const Vec3 corner = (Vec3(toWorld[3]) - origin) / FineSize;
    const float perCell = cellSize / FineSize;
    const bool straight = glm::all(glm::lessThan(glm::abs(Vec3(toWorld[0]) - Right), Vec3(1e-4f))) &&
                          glm::all(glm::lessThan(glm::abs(Vec3(toWorld[1]) - Up), Vec3(1e-4f)));
    constexpr float Within = Fitting / FineSize;
    if (straight && perCell > 0.5f && perCell < MostFineCells && IsWhole(perCell, 1e-3f) && IsWhole(corner.x, Within) &&
        IsWhole(corner.y, Within) && IsWhole(corner.z, Within)) {
        wall.fineCells = Round(perCell);
        wall.fineCorner = Int3(Round(corner.x), Round(corner.y), Round(corner.z));
    }

    const auto free = std::find_if(walls.begin(), walls.end(), [](const Wall& w) { return !w.cells; });
    const int number = static_cast<int>(free - walls.begin());
    if (free == walls.end())
        walls.push_back(wall);
    else
        *free = wall;
    Touch(wall.bounds);
    return number;
}

void AirMap::Remove(int wall)
{
    Touch(walls[wall].bounds);
    walls[wall].cells = nullptr;
}

void AirMap::Changed(int number, Int3 minCell, Int3 endCell)
{
    Touch(Bounds{Vec3(minCell), Vec3(endCell)}.Transformed(glm::inverse(walls[number].toCells)));
}

/// Forgets where the level before lay: its corner would cut the next one's chunks apart, and its room is crossed for nothing.
void AirMap::BeginAnew()
{
    AirMap anew;
    anew.layout = layout + 1;
    anew.version = version + 1;
    *this = std::move(anew);
}

void AirMap::MakeRoom(const Bounds& bounds)
{
    if (blocks.empty())
        origin = bounds.min; // so that the first wall's chunks are the blocks
    const Int3 from = glm::min(BlockAt(bounds.min + Fitting), Int3(0));
    const Int3 to = glm::max(BlockAt(bounds.max - Fitting) + 1, size);
    const Int3 needed = to - from;
    if (needed == size || static_cast<double>(needed.x) * needed.y * needed.z > MostBlocks)
        return;

    const std::vector<uint32_t> old = std::exchange(blocks, {});
    const std::vector<bool> wasStale = std::exchange(isStale, {});
    const Int3 oldSize = std::exchange(size, needed);
    blocks.assign(static_cast<size_t>(size.x) * size.y * size.z, AllAir);
    isStale.assign(blocks.size(), false);
    stale.clear();
    size_t at = 0;
    for (int z = 0; z < oldSize.z; ++z)
        for (int y = 0; y < oldSize.y; ++y)
            for (int x = 0; x < oldSize.x; ++x, ++at) {
                const int number = Number(Int3(x, y, z) - from);
                blocks[number] = old[at];
                if (wasStale[at]) {
                    isStale[number] = true;
                    stale.push_back(number);
                }
            }
    const Int3 groups = Groups();
    walled.assign(static_cast<size_t>(groups.x) * groups.y * groups.z, 0);
    for (size_t i = 0; i < blocks.size(); ++i)
        walled[GroupNumber(Place(static_cast<int>(i)) / GroupSize)] += blocks[i] != AllAir;
    origin += Vec3(from) * BlockSize;
    for (Wall& wall : walls)
        wall.fineCorner -= from * 16;
    ++layout;
    ++version;
}

void AirMap::Touch(const Bounds& bounds)
{
    const Int3 from = glm::max(BlockAt(bounds.min + Fitting), Int3(0));
    const Int3 to = glm::min(BlockAt(bounds.max - Fitting), size - 1);
    for (int z = from.z; z <= to.z; ++z)
        for (int y = from.y; y <= to.y; ++y)
            for (int x = from.x; x <= to.x; ++x) {
                const int number = Number({x, y, z});
                if (isStale[number])
                    continue;
                isStale[number] = true;
                stale.push_back(number);
            }
}

void AirMap::Refresh()
{
    altered.clear();
    if (stale.empty())
        return;
    std::vector<AirBlock> found(stale.size());
    const auto look = [&](int i) { found[i] = Describe(stale[i]); };
    if (stale.size() < WorthSharing)
        for (size_t i = 0; i < stale.size(); ++i)
            look(static_cast<int>(i));
    else
        Jobs::For(static_cast<int>(stale.size()), 4, look);

    for (size_t i = 0; i < stale.size(); ++i) {
        isStale[stale[i]] = false;
        if (found[i] == (*this)[stale[i]])
            continue;
        Store(stale[i], found[i]);
        altered.push_back(stale[i]);
    }
    stale.clear();
    version += !altered.empty();
}

void AirMap::Store(int number, const AirBlock& block)
{
    uint32_t& kind = blocks[number];
    const bool wasAir = kind == AllAir;
    if (kind > AllWall)
        freeKinds.push_back(kind);
    if (block == kinds[AllAir] || block == kinds[AllWall]) {
        kind = block.count ? AllAir : AllWall;
    } else if (freeKinds.empty()) {
        kind = static_cast<uint32_t>(kinds.size());
        kinds.push_back(block);
    } else {
        kind = freeKinds.back();
        freeKinds.pop_back();
        kinds[kind] = block;
    }
    walled[GroupNumber(Place(number) / GroupSize)] += wasAir - (kind == AllAir);
}

AirBlock AirMap::Describe(int number) const
{
    const Int3 block = Place(number);
    const Vec3 corner = Corner(block);
    const Bounds inside{corner + Fitting, corner + BlockSize - Fitting};
    ChunkMask solid{};
    bool open = true;
    for (const Wall& wall : walls) {
        if (!wall.cells || !wall.bounds.Touches(inside))
            continue;
        const int kind = KindOf(*wall.cells, inside.Transformed(wall.toCells));
        if (kind == SolidityGrid::Full)
            return {};
        if (kind == SolidityGrid::Open)
            continue;
        open = false;
        wall.fineCells ? Stamp(wall, block, solid) : StampTurned(wall, corner, solid);
    }
    return open ? AirBlock::Open() : AirBlock::Of(solid);
}

void AirMap::Stamp(const Wall& wall, Int3 block, ChunkMask& solid) const
{
    const SolidityGrid& cells = *wall.cells;
    const int wide = wall.fineCells;
    const Int3 from = block * 16 - wall.fineCorner;

    // Sixteen cells of the wall from where the block begins, each as wide as `wide` of the map's.
    const int firstX = FloorDivide(from.x, wide), phase = from.x - firstX * wide;
    const auto rowAt = [&](int y, int z) {
        const uint32_t pair = cells.Row(firstX >> 4, y, z) | static_cast<uint32_t>(cells.Row((firstX >> 4) + 1, y, z)) << 16;
        const uint32_t row = pair >> (firstX & 15);
        if (wide == 1)
            return static_cast<uint16_t>(row);
        uint32_t widened = 0;
        for (int x = 0; x < 16; ++x)
            widened |= (row >> ((phase + x) / wide) & 1) << x;
        return static_cast<uint16_t>(widened);
    };
    std::array<uint16_t, 16> layer{};
    for (int z = 0, lastZ = INT_MIN; z < 16; ++z) {
        const int cellZ = FloorDivide(from.z + z, wide);
        if (cellZ != lastZ)
            for (int y = 0, lastY = INT_MIN; y < 16; ++y) {
                const int cellY = FloorDivide(from.y + y, wide);
                layer[y] = cellY == lastY ? layer[y - 1] : rowAt(cellY, cellZ);
                lastY = cellY;
            }
        lastZ = cellZ;
        for (int y = 0; y < 16; ++y)
            solid[z * 16 + y] |= layer[y];
    }
}

/// A cell of the map counts as solid if all its eight corners lie in solid cells of the wall.
void AirMap::StampTurned(const Wall& wall, Vec3 corner, ChunkMask& solid) const
{
    constexpr int Points = 17;
    const SolidityGrid& cells = *wall.cells;
    const Vec3 first = Vec3(wall.toCells * Vec4(corner, 1));
    const Vec3 stepX = Vec3(wall.toCells[0]) * FineSize, stepY = Vec3(wall.toCells[1]) * FineSize,
               stepZ = Vec3(wall.toCells[2]) * FineSize;

    const auto rowFrom = [&](Vec3 at) {
        uint32_t row = 0;
        for (int x = 0; x < Points; ++x, at += stepX)
            if (at.x >= 0 && at.y >= 0 && at.z >= 0)
                row |=
                    static_cast<uint32_t>(cells.IsSolid(static_cast<int>(at.x), static_cast<int>(at.y), static_cast<int>(at.z)))
                    << x;
        return row;
    };
    // Most such walls are only shifted: then the points of a row lie in the same few cells everywhere.
    const bool shifted = std::abs(stepX.y) + std::abs(stepX.z) < 1e-5f && stepX.x > 0 && stepX.x <= 2;
    const int firstX = Floor(first.x);
    std::array<uint8_t, Points> ahead{};
    for (int x = 0; x < Points && shifted; ++x)
        ahead[x] = static_cast<uint8_t>(Floor(first.x + stepX.x * static_cast<float>(x)) - firstX);
    const auto rowAlong = [&](int y, int z) {
        uint64_t near = 0;
        for (int chunk = 0; chunk < 3; ++chunk)
            near |= static_cast<uint64_t>(cells.Row((firstX >> 4) + chunk, y, z)) << chunk * 16;
        near >>= firstX & 15;
        uint32_t row = 0;
        for (int x = 0; x < Points; ++x)
            row |= static_cast<uint32_t>(near >> ahead[x] & 1) << x;
        return row;
    };

    std::array<std::array<uint32_t, Points>, 2> layers; // of points, this one and the one before
    for (int z = 0; z < Points; ++z) {
        std::array<uint32_t, Points>& layer = layers[z & 1];
        for (int y = 0; y < Points; ++y) {
            const Vec3 at = first + stepY * static_cast<float>(y) + stepZ * static_cast<float>(z);
            const uint32_t row = shifted ? rowAlong(Floor(at.y), Floor(at.z)) : rowFrom(at);
            layer[y] = row & row >> 1;
        }
        for (int y = 0; y < 16 && z > 0; ++y)
            solid[(z - 1) * 16 + y] |= static_cast<uint16_t>(layers[0][y] & layers[0][y + 1] & layers[1][y] & layers[1][y + 1]);
    }
}

bool AirMap::IsSolid(Vec3 position) const
{
    for (const Wall& wall : walls)
        if (wall.cells && wall.bounds.Contains(position) &&
            wall.cells->IsSolid(Int3(glm::floor(Vec3(wall.toCells * Vec4(position, 1))))))
            return true;
    return false;
}

} // namespace Engine
