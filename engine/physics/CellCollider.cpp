/*
 * Answers the physics queries for a grid of cells by taking each one from the world into cell
 * space, where a cell is one unit wide, and the answer back out. `place` carries both ways: points
 * go through its origin, turn and unit, normals are only turned, and a hit's `at` is a fraction of
 * the motion and stays as it is. `Describe` goes the other way round and turns the solid cells
 * into balls, volume and spread for a loose piece, in parallel jobs whose results are merged in
 * order.
 */
#include "engine/physics/CellCollider.h"

#include "engine/core/SceneObject.h"
#include "engine/jobs/Jobs.h"
#include "engine/physics/CellCasts.h"
#include "engine/physics/CellContacts.h"
#include "engine/physics/CellsNearby.h"
#include "engine/physics/ColliderTree.h"
#include "engine/physics/MovingBody.h"
#include "engine/physics/PieceShape.h"

#include <bit>

namespace Engine {

void CellCollider::Resize(Int3 cells, float size)
{
    // Both are stored before `ShapeChanged`, because `Settle` derives the unit, the middle and the
    // half size from them.
    grid.Resize(cells);
    cellSize = size;
    ShapeChanged();
}

// The grid keeps its outer size here, so the collider's own bounds stay valid; only the carrying
// body and whatever lies near the changed box have to hear of it.
void CellCollider::Renewed(Int3 minCell, Int3 maxCell)
{
    if (!IsActive())
        return;
    if (MovingBody* body = Body())
        body->ShapeChanged();
    Bounds changed;
    // The bits of `corner` choose the low or high end on each axis: 5 takes the high x, low y and
    // high z. The high end adds 1 because cell 3 reaches from 3 to 4. All eight corners are
    // needed, as the grid may be turned.
    for (int corner = 0; corner < 8; ++corner)
        changed.Add(place.PointOut(Vec3{corner & 1 ? maxCell.x + 1 : minCell.x, corner & 2 ? maxCell.y + 1 : minCell.y,
                                        corner & 4 ? maxCell.z + 1 : minCell.z}));
    ColliderTree::The().Disturb(changed, Object().Layer());
}

// `SettleNow` sets `place.turn` before it calls this, and `middle` depends on that.
void CellCollider::Settle(Vec3 position, Vec3 scale)
{
    place.origin = position;
    // Only the x scale counts. The lower limit keeps the divisions by `unit` finite when the scale
    // is 0.
    place.unit = std::max(cellSize * scale.x, 1e-6f); // cells stay cubes
    const Vec3 cells = Vec3{grid.Cells()} * 0.5f;
    middle = place.PointOut(cells);
    half = cells * place.unit;
}

bool CellCollider::Line(Vec3 origin, Vec3 motion, bool backFaces, Touch& touch) const
{
    CellCasts::Face face;
    if (!CellCasts::Line(grid, place.PointIn(origin), place.VectorIn(motion), backFaces, face))
        return false;
    touch = {face.at, place.turn * face.Normal(), face.cell, face.back};
    return true;
}

void CellCollider::Lines(Vec3 origin, Vec3 motion, bool backFaces, std::vector<Touch>& touches) const
{
    // Kept from call to call to save allocations, hence the clearing. `touches` is only added to,
    // so earlier hits of the caller remain.
    thread_local std::vector<CellCasts::Face> faces;
    faces.clear();
    CellCasts::LineThroughChunks(grid, place.PointIn(origin), place.VectorIn(motion), backFaces, faces);
    for (const CellCasts::Face& face : faces)
        touches.push_back({face.at, place.turn * face.Normal(), face.cell, face.back});
}

bool CellCollider::Sweep(Vec3 centre, float radius, Vec3 motion, bool overlapsToo, Touch& touch) const
{
    CellCasts::Touch found;
    if (!CellCasts::Sweep(grid, place.PointIn(centre), radius / place.unit, place.VectorIn(motion), overlapsToo, found))
        return false;
    touch = {found.at, place.turn * found.normal, found.cell, false};
    return true;
}

bool CellCollider::Overlaps(Vec3 centre, float radius) const
{
    return CellCasts::Overlaps(grid, place.PointIn(centre), radius / place.unit);
}

float CellCollider::WayOut(Vec3 centre, float radius, Vec3& direction) const
{
    // Starts at zero, so that `direction` has a defined value even if no way is written.
    Vec3 local{0};
    const float depth = CellCasts::WayOut(grid, place.PointIn(centre), radius / place.unit, local);
    direction = place.turn * local;
    return depth * place.unit;
}

/// Away from the middle of the solid cells in a ball. It lies about a cell's centre, so that a flat wall has no slope.
Vec3 CellCollider::Slope(Vec3 centre, float reach) const
{
    // A row is at most 15 cells long and starts at bit 15 of its chunk at the latest, so it ends
    // by bit 29 of the two joined rows.
    constexpr int Most = 7; // a row of the ball fits into two chunks
    const Int3 middle = Floor(place.PointIn(centre));
    const float radius = std::min(reach / place.unit, Most + 0.5f);
    const int rows = static_cast<int>(radius);
    Int3 sum{0};
    for (int z = -rows; z <= rows; ++z)
        for (int y = -rows; y <= rows; ++y) {
            // What y and z leave of the squared radius gives the half length of this row.
            const float left = radius * radius - static_cast<float>(y * y + z * z);
            if (left < 0)
                continue;
            const int half = static_cast<int>(std::sqrt(left)), first = middle.x - half, chunk = first >> 4;
            const uint32_t two = grid.Row(chunk, middle.y + y, middle.z + z) |
                                 static_cast<uint32_t>(grid.Row(chunk + 1, middle.y + y, middle.z + z)) << 16;
            // The row's first cell moves to bit 0 and the mask keeps 2 * half + 1 cells: with half
            // 3 it is 127, seven bits.
            uint32_t solid = two >> (first & 15) & ((2u << 2 * half) - 1);
            const int count = std::popcount(solid);
            // Bit i stands for x offset i - half. The -half parts are added here at once, the bit
            // places in the loop below: with half 2, bits 3 and 4 give -4 + 7 = 3, which is 1 + 2.
            sum += Int3{-half * count, y * count, z * count};
            for (; solid; solid &= solid - 1)
                sum.x += std::countr_zero(solid);
        }
    return place.turn * -Normalised(Vec3{sum});
}

int CellCollider::PartAt(Vec3 point) const
{
    // Clamped, since a point on the far face of the grid or slightly outside it would otherwise
    // name a chunk that doesn't exist.
    const Int3 chunk = glm::clamp(Floor(place.PointIn(point)) >> 4, Int3{0}, grid.Chunks() - 1);
    return chunk.x + grid.Chunks().x * (chunk.y + grid.Chunks().y * chunk.z);
}

// Takes all balls into cell space first and asks `CellsNearby` about their common box, so that
// slow balls in open air cost one lookup each. Only the others go through `CellContacts`.
void CellCollider::Hold(const BallFlight& piece, std::vector<BallContact>& contacts) const
{
    // The transpose undoes the grid's turn. Dividing by the unit lets this one matrix take ball
    // centres from lengths into cells as well.
    const Mat3 turn = glm::transpose(place.turn) * piece.turn / place.unit;
    const Vec3 origin = place.PointIn(piece.origin), pivot = place.PointIn(piece.pivot);
    // A vector times a matrix is the transpose times the vector, so this undoes the turn for
    // `spin`. It is not divided by the unit, because angles don't depend on the size of cells.
    const Vec3 motion = place.VectorIn(piece.motion), spin = piece.spin * place.turn;
    thread_local std::vector<Vec3> places;
    places.clear();
    Bounds around;
    for (const PieceShape::Ball& ball : piece.balls)
        around.Add(places.emplace_back(origin + turn * ball.centre));
    const CellsNearby nearby(grid, Floor(around.min), Floor(around.max));

    for (size_t i = 0; i < places.size(); ++i) {
        const PieceShape::Ball& ball = piece.balls[i];
        const Vec3 at = places[i], way = motion + glm::cross(spin, at - pivot);
        const bool fast = CellContacts::IsFast(way); // then it matters what lies ahead, too
        if (!fast && !nearby.At(Floor(at)))
            continue;
        CellContacts touches(grid, ball.radius / place.unit, BallContact::Margin / place.unit);
        touches.Find(at, way);
        for (const auto& [normal, distance] : touches) {
            // The normal points from the cells to the ball, so the point lies on the solid
            // surface: a radius of 0.4 and a gap of 0.1 put it 0.5 from the centre. A negative
            // distance means overlap.
            const Vec3 point = at - normal * (ball.radius / place.unit + distance);
            contacts.push_back({&ball, this, place.PointOut(point), place.turn * normal, distance * place.unit});
        }
    }
}

namespace {

/// The sum of the places of all set bits in a byte, and the sum of their squares.
struct BitSums {
    // A full byte gives 28 and 140, so both fit into eight bits.
    uint8_t sum = 0, squares = 0;
};
constexpr auto SumsOfByte = [] {
    std::array<BitSums, 256> sums{};
    for (int byte = 0; byte < 256; ++byte)
        for (int bit = 0; bit < 8; ++bit)
            if (byte >> bit & 1) {
                sums[byte].sum += static_cast<uint8_t>(bit);
                sums[byte].squares += static_cast<uint8_t>(bit * bit);
            }
    return sums;
}();

} // namespace

/// Sums over cells, from which their centre and inertia follow. A row of eight is taken in at once.
struct CellCollider::Heap {
    int64_t count = 0;
    glm::i64vec3 sum{0}, squares{0}, products{0}; ///< products of y and z, z and x, x and y

    // Bit i of `row` is the cell at first.x + i, and the sums are expanded from that. Bits 0 and 2
    // at x = 8 give 18 along x and 2 * 64 + 2 * 8 * 2 + 4 = 164 for the squares, the same as 64 +
    // 100.
    void Add(uint8_t row, Int3 first)
    {
        const int64_t x = first.x, y = first.y, z = first.z, cells = std::popcount(row);
        const auto [places, places2] = SumsOfByte[row];
        const int64_t along = cells * x + places;
        count += cells;
        sum += glm::i64vec3{along, cells * y, cells * z};
        squares += glm::i64vec3{cells * x * x + 2 * x * places + places2, cells * y * y, cells * z * z};
        products += glm::i64vec3{cells * y * z, along * z, along * y};
    }
    void Add(const Heap& other)
    {
        count += other.count;
        sum += other.sum;
        squares += other.squares;
        products += other.products;
    }

    // Needs a count above 0, which `Describe` checks first. The result is in cell indices, half a
    // cell short of the true centre.
    glm::dvec3 Middle() const { return glm::dvec3{sum} / static_cast<double>(count); }
    glm::dmat3 Spread() const
    {
        // Mean of the squares less the square of the mean. The 1/12 is the spread of a cell one
        // unit wide about its own centre; without it a single cell would have none.
        const glm::dvec3 middle = Middle(), own = glm::dvec3{squares} / static_cast<double>(count) - middle * middle + 1.0 / 12,
                         mixed = glm::dvec3{products} / static_cast<double>(count) -
                                 glm::dvec3{middle.y * middle.z, middle.z * middle.x, middle.x * middle.y};
        return {own.x, mixed.z, mixed.y, mixed.z, own.y, mixed.x, mixed.y, mixed.x, own.z};
    }
};

void CellCollider::Describe(PieceBuilder& piece) const
{
    constexpr int BlocksAtOnce = 64; // of 8³ cells
    const Int3 blocks = (grid.Cells() + 7) / 8;
    if (glm::any(glm::equal(blocks, Int3{0})))
        return; // its owner hasn't said yet how large it is
    // Whole layers of blocks go to one job until it has about 64 blocks: 4 x 4 x 8 blocks make
    // layers of 16, four layers a job and two jobs.
    const int slab = blocks.x * blocks.y, slabs = std::max(1, BlocksAtOnce / slab), parts = (blocks.z + slabs - 1) / slabs;
    // Each job writes only to its own builder and heap, so no lock is needed, and appending them
    // by number makes the order of balls independent of which job ends first.
    std::vector<PieceBuilder> described(parts, piece.Part());
    std::vector<Heap> heaps(parts);
    Jobs::For(parts, 1, [&](int part) {
        const int end = std::min((part + 1) * slabs, blocks.z);
        for (int z = part * slabs; z < end; ++z)
            for (int y = 0; y < blocks.y; ++y)
                for (int x = 0; x < blocks.x; ++x)
                    DescribeBlock(described[part], heaps[part], Int3{x, y, z} * 8);
    });
    Heap heap;
    for (int part = 0; part < parts; ++part) {
        piece.Append(described[part]);
        heap.Add(heaps[part]);
    }
    if (heap.count == 0)
        return;
    const double unit = place.unit;
    const glm::dmat3 turn{place.turn};
    // The count times the cube of the unit is the solid volume. Adding 0.5 moves from cell indices
    // to cell centres, and the spread is turned from both sides and scaled by the squared unit,
    // being a squared length.
    piece.Mass(static_cast<double>(heap.count) * unit * unit * unit, glm::dvec3{place.PointOut(Vec3{heap.Middle() + 0.5})},
               turn * heap.Spread() * glm::transpose(turn) * (unit * unit));
}

// `first` must be a multiple of 8, so that the block's rows lie within one chunk, at bit 0 or bit
// 8. Every solid cell enters the heap, but only those with an open side get balls.
void CellCollider::DescribeBlock(PieceBuilder& piece, Heap& heap, Int3 first) const
{
    const int chunk = first.x >> 4, shift = first.x & 15;
    if (grid.ChunkAt(chunk, first.y >> 4, first.z >> 4) == SolidityGrid::Open)
        return;
    // A little smaller than the cells, so that a piece can leave the hole that it broke from. The coarse cells of halls get one
    // each, too: a heap of their rubble takes half a frame as it is.
    constexpr float Shrunk = 0.92f, LargestBall = 0.25f;
    // Splits large cells until a ball's radius is at most 0.25: a unit of 1 gives two parts along
    // each axis and a radius of 0.23. The 0.01 keeps rounding from adding a part when the division
    // comes out even.
    const int parts = std::max(1, static_cast<int>(std::ceil(place.unit * 0.5f / LargestBall - 0.01f)));
    const float radius = 0.5f * Shrunk * place.unit / parts;
    for (int z = first.z; z < first.z + 8; ++z)
        for (int y = first.y; y < first.y + 8; ++y) {
            const uint32_t row = grid.Row(chunk, y, z), here = row & 255u << shift;
            if (!here)
                continue;
            heap.Add(static_cast<uint8_t>(here >> shift), {first.x, y, z});
            // The row moves up by one bit to make room for the last cell of the chunk before and
            // the first of the one after. Bit x then holds the left neighbour of cell x, and bit x
            // + 2 the right one.
            const uint32_t wide =
                row << 1 | grid.IsSolid(chunk * 16 - 1, y, z) | static_cast<uint32_t>(grid.IsSolid(chunk * 16 + 16, y, z)) << 17;
            const uint32_t covered = wide & wide >> 2 & grid.Row(chunk, y - 1, z) & grid.Row(chunk, y + 1, z) &
                                     grid.Row(chunk, y, z - 1) & grid.Row(chunk, y, z + 1);
            for (uint32_t left = here & ~covered; left; left &= left - 1) {
                const int x = chunk * 16 + std::countr_zero(left);
                for (int part = 0; part < parts * parts * parts; ++part) {
                    // Reads `part` as three digits to the base `parts`: with 2 parts, number 5 is
                    // (1, 0, 1).
                    const Vec3 within{part % parts, part / parts % parts, part / parts / parts};
                    // The number packs nine bits for each coordinate above three bits for the
                    // part.
                    piece.Ball(place.PointOut(Vec3{x, y, z} + (within + 0.5f) / static_cast<float>(parts)), radius,
                               (x | y << 9 | z << 18) * 8 + part % 8);
                }
            }
        }
    piece.EndCluster();
}

} // namespace Engine
