#pragma once
#include "engine/physics/SolidityGrid.h"

#include <array>
#include <span>

namespace Engine {

/// What visibility and light need to know of one block of a level: where its faces have air, and which of it is connected.
/// Faces are numbered as in `CellVertex`: +x −x +y −y +z −z.
struct AirBlock {
    /// The part of a face that holds all its air, in sixteenths of the edge; the axes are the other two in their order.
    struct Opening {
        uint8_t fromU = 16, fromV = 16, toU = 0, toV = 0;
        bool IsShut() const { return fromU >= toU || fromV >= toV; }
        Opening Shared(const Opening& o) const
        {
            return {std::max(fromU, o.fromU), std::max(fromV, o.fromV), std::min(toU, o.toU), std::min(toV, o.toV)};
        }
        void Add(const Opening& o)
        {
            fromU = std::min(fromU, o.fromU), fromV = std::min(fromV, o.fromV);
            toU = std::max(toU, o.toU), toV = std::max(toV, o.toV);
        }
        bool operator==(const Opening&) const = default;
    };
    /// Air that hangs together, by its openings in the faces: a wall that stands in a block has one on each side.
    struct Pocket {
        std::array<Opening, 6> openings{};
        bool operator==(const Pocket&) const = default;
    };
    static constexpr int MostPockets = 4; ///< where there are more, the last holds all others

    int count = 0;
    std::array<Pocket, MostPockets> pockets{};
    bool operator==(const AirBlock&) const = default;

    std::span<const Pocket> Pockets() const { return std::span(pockets).first(count); }
    static AirBlock Open();
    static AirBlock Of(const ChunkMask& solid);
};

/// How the air of a whole level hangs together, in blocks of 4 m.
///
/// Every large grid of cells that stands still is a wall here, however the walls overlap and however they are turned.
/// Where a wall's cells don't fit into the map's own, the map leaves out what is in doubt: something hidden may then
/// be drawn, but nothing visible is ever lost.
class AirMap {
public:
    static constexpr float BlockSize = 4;
    static constexpr float FineSize = BlockSize / 16; ///< the map's own cells
    static constexpr int MostBlocks = 4'000'000;      ///< a wall that would stretch the map further isn't wholly on it
    static constexpr int GroupSize = 4;               ///< blocks each way, which are crossed at once where all of them are air

    /// Returns the wall's number.
    int Add(const SolidityGrid& cells, float cellSize, const Mat4& toWorld);
    void Remove(int wall);
    void Changed(int wall, Int3 minCell, Int3 endCell);
    /// Looks anew at the blocks where walls came, went or changed.
    void Refresh();
    /// Blocks whose connections the last `Refresh` changed, so that light that flowed through them can flow again.
    std::span<const int> Altered() const { return altered; }
    /// Raised when blocks have got other numbers.
    uint32_t Layout() const { return layout; }
    /// Raised with any change.
    uint32_t Version() const { return version; }

    Int3 Blocks() const { return size; }
    size_t Count() const { return blocks.size(); }
    const AirBlock& operator[](int number) const { return kinds[blocks[number]]; }
    int Number(Int3 block) const { return block.x + size.x * (block.y + size.y * block.z); }
    Int3 Place(int number) const { return {number % size.x, number / size.x % size.y, number / size.x / size.y}; }
    bool Contains(Int3 block) const
    {
        return static_cast<unsigned>(block.x) < static_cast<unsigned>(size.x) &&
               static_cast<unsigned>(block.y) < static_cast<unsigned>(size.y) &&
               static_cast<unsigned>(block.z) < static_cast<unsigned>(size.z);
    }
    Int3 Groups() const { return (size + GroupSize - 1) / GroupSize; }
    bool IsOpen(Int3 group) const { return walled[GroupNumber(group)] == 0; } ///< all its blocks are air
    Int3 BlockAt(Vec3 position) const { return Int3(glm::floor((position - origin) / BlockSize)); }
    Vec3 Corner(Int3 block) const { return origin + Vec3(block) * BlockSize; }
    /// Whether some wall has a solid cell here.
    bool IsSolid(Vec3 position) const;

private:
    /// One grid of cells and how it lies in the map.
    struct Wall {
        const SolidityGrid* cells = nullptr; ///< none: the number is free
        float cellSize = 0;
        Mat4 toCells{1};
        Bounds bounds;
        int fineCells = 0;  ///< the map's cells in one of the wall's, when they fit; else 0
        Int3 fineCorner{0}; ///< then: where the grid begins
    };

    void BeginAnew();
    void MakeRoom(const Bounds& bounds);
    void Touch(const Bounds& bounds);
    AirBlock Describe(int number) const;
    void Stamp(const Wall& wall, Int3 block, ChunkMask& solid) const;
    void StampTurned(const Wall& wall, Vec3 corner, ChunkMask& solid) const;

    std::vector<Wall> walls;
    // Most blocks are all air or all wall.
    enum Kind : uint32_t { AllAir, AllWall };
    void Store(int number, const AirBlock& block);
    int GroupNumber(Int3 group) const
    {
        const Int3 groups = Groups();
        return group.x + groups.x * (group.y + groups.y * group.z);
    }
    std::vector<uint32_t> blocks; ///< for each its place in `kinds`
    std::vector<AirBlock> kinds{AirBlock::Open(), {}};
    std::vector<uint32_t> freeKinds;
    std::vector<uint8_t> walled; ///< of each group: how many blocks hold any wall
    std::vector<bool> isStale;
    std::vector<int> stale, altered;
    Vec3 origin{0};
    Int3 size{0};
    uint32_t layout = 0, version = 0;
};

} // namespace Engine
