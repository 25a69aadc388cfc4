/*
 * Checks the meshes that voxel worlds are turned into. The fixture holds cells, heat and a
 * palette, and its job is either executed or handed to both PlainMesher and BitMesher, whose
 * output must match to the vertex. Other tests count merged quads, or look a cell up through quad,
 * skin and palette entry to see which colour, corner light and heat it shows. The last one carves
 * a hollow body open and compares its partial rebuild with a full one. Faces are numbered by
 * direction: axis times two, plus one for the negative side.
 */
#include "engine/physics/CellCollider.h"
#include "game/voxels/BitMesher.h"
#include "game/voxels/PlainMesher.h"
#include "game/voxels/VoxelWorld.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

#include <random>

using namespace Korvane;
using namespace Korvane::Voxels;

namespace {

/// Cells and heat of a small world, and a mesh job over them.
struct Piece {
    VoxelStore voxels, heat;
    std::vector<VoxelPaletteEntry> palette = VoxelPalette::CreateNative(false);
    VoxelMeshJob job;

    explicit Piece(Int3 dims, bool paged = false)
        : voxels(paged ? VoxelStore::Paged(dims) : VoxelStore::Flat(dims)),
          heat(paged ? VoxelStore::Paged(dims) : VoxelStore::Flat(dims))
    {
        job.dims = dims;
        job.palette = palette;
        job.greedy = job.ambientOcclusion = true;
        job.shaderJitter = 0.3f;
    }
    void Set(Int3 cell, VoxelType type) { voxels.Set(cell, static_cast<uint8_t>(type)); }
    void Box(Int3 min, Int3 max, VoxelType type)
    {
        for (int z = min.z; z < max.z; ++z)
            for (int y = min.y; y < max.y; ++y)
                for (int x = min.x; x < max.x; ++x)
                    Set({x, y, z}, type);
    }
    // The readers are set only here, so take the job from this call once the cells are in place,
    // rather than using the job field directly.
    const VoxelMeshJob& Job()
    {
        job.voxels = voxels.AsReader();
        job.heat = heat.AsReader();
        return job;
    }
};

/// The shader's view of the cell under a face: its palette colour, and the light at its corners.
struct Shown {
    CellPalette::Entry look;
    int corners, heat;
};

// Searches the quads of one kind and direction for the one that covers the cell, then follows its
// skin to the palette entry. If no quad covers the cell, corners and heat are -1.
Shown At(const CellChunk& chunk, CellChunk::Kind kind, int direction, Int3 cell)
{
    const int normal = direction / 2, u = normal == 0 ? 1 : 0, v = normal == 2 ? 1 : 2;
    for (uint32_t quad = chunk.starts[kind][direction]; quad < chunk.starts[kind][direction + 1]; quad += 4) {
        const CellVertex &first = chunk.vertices[quad], &last = chunk.vertices[quad + 2]; // opposite corners
        const Int3 min(first.x, first.y, first.z), end(last.x, last.y, last.z);
        // A positive side lies one further along the axis than its cell: the top of a cell at y 3
        // is a quad at y 4, its underside one at y 3. The far edges of a quad are exclusive.
        if (min[normal] != cell[normal] + (direction % 2 == 0) || cell[u] < min[u] || cell[u] >= end[u] || cell[v] < min[v] ||
            cell[v] >= end[v])
            continue;
        // The cell's own coordinates go in without taking off the quad's corner, so the skin start
        // in the vertex must allow for it. The bits of face from 7 up hold the row length less
        // one: 15 means rows of 16.
        const CellLook look = chunk.skin[first.skin + cell[u] + cell[v] * ((first.face >> 7) + 1)];
        return {chunk.palette->entries[look.number], look.corners, look.heat};
    }
    return {{}, -1, -1};
}

} // namespace

TEST(VoxelMesher, BytesThatNameNoMaterialAreDarkAndHarmless)
{
    Piece piece({16, 16, 16});
    // Lays each byte value on its own cell of the floor: 200 goes to x 8, z 12.
    for (int i = 0; i < 256; ++i)
        piece.voxels.Set(i & 15, 0, i >> 4, static_cast<uint8_t>(i));
    for (const bool greedy : {true, false}) {
        piece.job.greedy = greedy;
        const auto result = piece.Job().Execute();
        ASSERT_TRUE(result.faces);
        for (int i = VoxelPalette::Count; i < 256; ++i) {
            const Shown top = At(*result.faces, CellChunk::Plain, 2, {i & 15, 0, i >> 4});
            EXPECT_TRUE((top.look.color & 0xFFFFFF) == 0 && top.look.emission == 0) << i;
        }
    }
}

TEST(VoxelMesher, BitsYieldWhatThePlainRuleYields)
{
    using enum VoxelType;
    constexpr VoxelType Rock[] = {DarkRock}, Mixed[] = {Concrete, PanelLight, LightPanel, RobotCore, CrackedConcrete, SpawnerRed};
    const struct {
        const char* name;
        std::span<const VoxelType> types;
        int holes;  ///< percent of cells removed
        int blocks; ///< edge length of removed blocks, and of blocks of one material
        int heat, scorch;
        bool room, paged, greedy = true;
    } cases[] = {
        {"rock", Rock, 10, 5, 0, 0, false, true},           {"noise", Mixed, 25, 1, 0, 0, false, false},
        {"materials", Mixed, 30, 4, 0, 0, true, true},      {"craters", Mixed, 30, 6, 3, 10, true, false},
        {"embers", Rock, 50, 3, 50, 50, true, true, false},
    };
    std::mt19937 dice(11);
    for (const auto& c : cases)
        for (const bool outsideSolid : {false, true}) {
            // Neither 40 nor 37 is a multiple of 16, so the last chunks in x and y are cut short,
            // to 8 and 5 cells.
            Piece piece({40, 37, 48}, c.paged);
            piece.job.outsideSolid = outsideSolid;
            piece.job.greedy = c.greedy;
            // Over all cases, this pairs both values of the flag with both of outsideSolid: paged
            // cases get the opposite value, the others the same.
            piece.job.endsWhereHidden = outsideSolid != c.paged;
            const Int3 dims = piece.job.dims;
            for (int z = 0; z < dims.z; z += c.blocks)
                for (int y = 0; y < dims.y; y += c.blocks)
                    for (int x = 0; x < dims.x; x += c.blocks) {
                        const VoxelType type = static_cast<int>(dice() % 100) < c.holes ? Air : c.types[dice() % c.types.size()];
                        piece.Box({x, y, z}, glm::min(Int3{x, y, z} + c.blocks, dims), type);
                    }
            for (int i = 0; i < static_cast<int>(piece.voxels.Length()); ++i) {
                // One roll decides: with heat 3 and scorch 10, rolls 0 to 2 give random heat, 3 to
                // 12 give 1, and the rest leave the cell as it was.
                const int roll = dice() % 100;
                if (roll < c.heat + c.scorch)
                    piece.heat.Set(i, roll < c.heat ? dice() % 256 : 1);
            }
            if (c.room)
                piece.job.roomMin = {3, 0, 17}, piece.job.roomMax = {21, 33, 40}, piece.job.roomShade = 0.5f,
                piece.job.roomGlow = 2;

            // Built once over the whole grid, after the last cell is set, and shared by the chunks
            // below.
            const HiddenAir hidden(piece.Job().voxels);
            for (int z = 0; z < dims.z; z += 16)
                for (int y = 0; y < dims.y; y += 16)
                    for (int x = 0; x < dims.x; x += 16) {
                        piece.job.chunkMin = {x, y, z};
                        piece.job.hidden = outsideSolid ? nullptr : &hidden;
                        PlainMesher plain(piece.Job());
                        BitMesher bits(piece.Job());
                        SCOPED_TRACE(fmt::format("{} at {} {} {}", c.name, x, y, z));
                        ASSERT_EQ(plain.Solid(), bits.Solid());
                        for (const bool dark : {true, false}) {
                            piece.job.ambientOcclusion = dark;
                            const CellChunk rule = plain.Mesh(), fast = bits.Mesh();
                            // Order counts as well: both meshers must merge the cells into the
                            // same quads and write them in the same sequence.
                            ASSERT_EQ(rule.starts, fast.starts);
                            ASSERT_EQ(rule.vertices, fast.vertices) << "corners " << dark;
                            ASSERT_EQ(rule.skin, fast.skin) << "corners " << dark;
                        }
                    }
        }
}

TEST(VoxelMesher, MergesByShapeAlone)
{
    using enum VoxelType;
    const struct {
        const char* name;
        std::function<void(Piece&)> change;
        std::array<size_t, 3> upward; ///< plain, hot and special quads of a floor of 16 × 16 cells that face up
    } cases[] = {
        {"a plain floor", [](Piece&) {}, {1, 0, 0}},
        {"two materials",
         [](Piece& p) {
             p.Box({0, 0, 0}, {4, 1, 16}, CoreSteel);
         },
         {1, 0, 0}},
        {"a post hides what lies under it",
         [](Piece& p) {
             // The quad runs on under the post, over 1 hidden cell of 256. Cut out, that cell
             // leaves four quads, as in the next case.
             p.Set({8, 1, 8}, Concrete);
         },
         {1, 0, 0}},
        {"unless a sun might shine under it",
         [](Piece& p) {
             p.Set({8, 1, 8}, Concrete);
             p.job.endsWhereHidden = true;
         },
         {4, 0, 0}},
        {"but a block hides too much",
         [](Piece& p) {
             // Here 12 × 12 = 144 of the 256 cells are covered, and the floor is cut into four
             // quads around them.
             p.Box({2, 1, 2}, {14, 2, 14}, Concrete);
         },
         {4, 0, 0}},
        {"lamps lie over the floor",
         [](Piece& p) {
             // The plain quad isn't cut for the lamps. Their two rows touch and are equally long,
             // yet remain two special quads.
             p.Box({2, 0, 2}, {6, 1, 3}, LightPanel);
             p.Box({2, 0, 3}, {6, 1, 4}, GlowingOre);
         },
         {1, 0, 2}},
        {"hot cells share a face", [](Piece& p) { p.heat.Set(7, 0, 8, 200), p.heat.Set(8, 0, 8, 2); }, {4, 1, 0}},
        {"scorched cells are plain", [](Piece& p) { p.heat.Set(7, 0, 8, 1); }, {1, 0, 0}},
        {"a graded room ends",
         [](Piece& p) {
             p.job.roomMax = {16, 4, 8}, p.job.roomShade = 0.5f;
         },
         {1, 0, 0}},
        {"each cell its own tint", [](Piece& p) { p.job.greedy = false; }, {1, 0, 0}},
    };
    for (const auto& c : cases) {
        Piece piece({16, 4, 16});
        piece.Box({0, 0, 0}, {16, 1, 16}, Concrete);
        c.change(piece);
        const auto result = piece.Job().Execute();
        for (int kind = 0; kind < CellChunk::Kinds; ++kind) {
            size_t floor = 0;
            // This range holds the faces that look up, four vertices each. Those at y 1 are the
            // floor; the top of a post or block is at y 2 and doesn't count.
            for (size_t i = result.faces->starts[kind][2]; i < result.faces->starts[kind][3]; i += 4)
                floor += result.faces->vertices[i].y == 1;
            EXPECT_EQ(floor, c.upward[kind]) << c.name << ", kind " << kind;
        }
    }
}

TEST(VoxelMesher, TellsTheShaderWhatEachCellLooksLike)
{
    using enum VoxelType;
    Piece piece({20, 20, 20});
    piece.job.tech = true;
    piece.job.weathering = 1;
    piece.job.roomMin = {18, 0, 0}, piece.job.roomMax = {20, 20, 20}, piece.job.roomShade = 0.5f;
    piece.job.chunkMin = {16, 0, 0}; // a chunk of 4 × 16 × 16 cells
    piece.Box({16, 0, 0}, {20, 4, 16}, Concrete);
    piece.Set({17, 4, 5}, Concrete);
    piece.Set({16, 3, 9}, LightPanel);
    piece.heat.Set(16, 3, 1, 1);
    piece.heat.Set(17, 3, 1, 255);
    const auto chunk = piece.Job().Execute().faces;
    const auto up = [&](CellChunk::Kind kind, Int3 cell) { return At(*chunk, kind, 2, cell); };
    const auto red = [&](CellChunk::Kind kind, Int3 cell) { return up(kind, cell).look.color & 255; };
    const uint32_t concrete = red(CellChunk::Plain, {16, 3, 3});
    EXPECT_NEAR(red(CellChunk::Plain, {19, 3, 3}), concrete * 0.5f, 1) << "in the room";
    EXPECT_NEAR(red(CellChunk::Plain, {16, 3, 1}), concrete * 0.62f, 1) << "scorched";
    EXPECT_EQ(up(CellChunk::Hot, {17, 3, 1}).heat, 255);
    EXPECT_EQ(up(CellChunk::Plain, {16, 3, 3}).corners, 255);
    // Each corner has two bits, and 255 means 3 in all four. The post stands on the side of higher
    // z, so just the two corners there drop to 2, which gives 3 + 12 + 32 + 128 = 175.
    EXPECT_EQ(up(CellChunk::Plain, {17, 3, 4}).corners, 3 | 3 << 2 | 2 << 4 | 2 << 6) << "before the post";
    const Shown lamp = up(CellChunk::Special, {16, 3, 9});
    EXPECT_EQ(lamp.look.color, 229u | 234u << 8 | 244u << 16 | 216u << 24);
    EXPECT_NEAR(UnpackEmission(lamp.look.emission).x, 1.32f, 0.01f);
    EXPECT_EQ(lamp.look.code, 52) << "pattern 4, glowing, glitching";
    EXPECT_EQ(chunk->vertices[0].wear, 77u | 255u << 8);

    // The first three corners run clockwise as seen from outside, and carry their position on the face.
    for (int direction = 0; direction < 6; ++direction) {
        const CellVertex* corners = &chunk->vertices[chunk->starts[CellChunk::Plain][direction]];
        const auto at = [&](int i) { return Vec3(corners[i].x, corners[i].y, corners[i].z); };
        Vec3 normal{0};
        normal[direction / 2] = direction % 2 ? -1 : 1;
        EXPECT_EQ(Normalised(glm::cross(at(1) - at(0), at(2) - at(0))), normal);
        EXPECT_EQ(corners[0].face & 63, direction);
        // Bits 3 to 5 stand for x, y and z. The third corner has them set for both axes of the
        // face but not for the normal: for direction 2 that is 2 | 40 = 42.
        EXPECT_EQ(corners[2].face & 63, direction | (56 & ~(8 << direction / 2)));
    }
}

TEST(VoxelMesher, BodiesHaveNoFacesInsideUntilTheyAreOpened)
{
    Play play;
    auto& body = SceneObject::Create("Body").Add<VoxelWorld>();
    body.Init({30, 20, 20}, Connectivity::None, false, false, 0.125f);
    body.GreedyMeshing = true;
    // A closed box with walls two cells thick: the cells from 4 to 25 in x and from 4 to 15 in y
    // and z stay empty.
    for (int z = 2; z < 18; ++z)
        for (int y = 2; y < 18; ++y)
            for (int x = 2; x < 28; ++x)
                if (x < 4 || y < 4 || z < 4 || x > 25 || y > 15 || z > 15)
                    body.SetRaw(x, y, z, VoxelType::RobotArmor);
    body.MarkAllDirty();
    body.RebuildDirtyNow();
    const int closed = body.TriangleCount();
    // The radius of 0.3 m is 2.4 cells, enough to break through a wall of two.
    body.CarveSphere(Vec3{2, 10, 10} * 0.125f, 0.3f, {}); // into the first chunks; the others must get their faces, too
    body.RebuildDirtyNow();
    const int opened = body.TriangleCount();
    // A full rebuild must give the same count, or the partial one missed chunks whose inner faces
    // came into view.
    body.MarkAllDirty();
    body.RebuildDirtyNow();
    EXPECT_EQ(body.TriangleCount(), opened);
    EXPECT_GT(opened, closed * 3 / 2);
    EXPECT_FALSE(body.Solid()->Grid().IsSolid({10, 10, 10})) << "hidden air is air to all that flies";
}
