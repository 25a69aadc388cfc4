#include "game/voxels/BitMesher.h"
#include "game/voxels/PlainMesher.h"

#include <gtest/gtest.h>

#include <random>

using namespace Korvane;
using namespace Korvane::Voxels;

namespace {

/// Cells and heat of a small world with a job over them.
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
    const VoxelMeshJob& Job()
    {
        job.voxels = voxels.AsReader();
        job.heat = heat.AsReader();
        return job;
    }
};

} // namespace

TEST(VoxelMesher, BytesThatNameNoMaterialAreDarkAndHarmless)
{
    Piece piece({16, 16, 16});
    for (int i = 0; i < 256; ++i)
        piece.voxels.Set(i & 15, 0, i >> 4, static_cast<uint8_t>(i));
    for (const bool greedy : {true, false}) {
        piece.job.greedy = greedy;
        const auto result = piece.Job().Execute();
        ASSERT_TRUE(result.faces);
        int dark = 0;
        for (const auto& vertex : result.faces->near.vertices)
            dark += (vertex.color & 0xFFFFFF) == 0 && vertex.emission == 0;
        EXPECT_GE(dark, 4 * (256 - VoxelPalette::Count)) << "at least their tops";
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
        int blocks; ///< edge of what is removed or made of one material
        int heat, scorch;
        bool room, paged;
    } cases[] = {
        {"rock", Rock, 10, 5, 0, 0, false, true},      {"noise", Mixed, 25, 1, 0, 0, false, false},
        {"materials", Mixed, 30, 4, 0, 0, true, true}, {"craters", Mixed, 30, 6, 3, 10, true, false},
        {"embers", Rock, 50, 3, 50, 50, true, true},
    };
    std::mt19937 dice(11);
    for (const auto& c : cases)
        for (const bool outsideSolid : {false, true}) {
            Piece piece({40, 37, 48}, c.paged);
            piece.job.outsideSolid = outsideSolid;
            const Int3 dims = piece.job.dims;
            for (int z = 0; z < dims.z; z += c.blocks)
                for (int y = 0; y < dims.y; y += c.blocks)
                    for (int x = 0; x < dims.x; x += c.blocks) {
                        const VoxelType type = static_cast<int>(dice() % 100) < c.holes ? Air : c.types[dice() % c.types.size()];
                        piece.Box({x, y, z}, glm::min(Int3{x, y, z} + c.blocks, dims), type);
                    }
            for (int i = 0; i < static_cast<int>(piece.voxels.Length()); ++i) {
                const int roll = dice() % 100;
                if (roll < c.heat + c.scorch)
                    piece.heat.Set(i, roll < c.heat ? dice() % 256 : 1);
            }
            if (c.room)
                piece.job.roomMin = {3, 0, 17}, piece.job.roomMax = {21, 33, 40}, piece.job.roomShade = 0.5f,
                piece.job.roomGlow = 2;

            for (int z = 0; z < dims.z; z += 16)
                for (int y = 0; y < dims.y; y += 16)
                    for (int x = 0; x < dims.x; x += 16) {
                        piece.job.chunkMin = {x, y, z};
                        PlainMesher plain(piece.Job());
                        BitMesher bits(piece.Job());
                        SCOPED_TRACE(fmt::format("{} at {} {} {}", c.name, x, y, z));
                        ASSERT_EQ(plain.Solid(), bits.Solid());
                        for (const bool dark : {true, false}) {
                            const CellFaces rule = plain.Mesh(dark), fast = bits.Mesh(dark);
                            ASSERT_EQ(rule.starts, fast.starts);
                            ASSERT_TRUE(rule == fast)
                                << "corners " << dark << ", first difference at "
                                << std::mismatch(rule.vertices.begin(), rule.vertices.end(), fast.vertices.begin()).first -
                                       rule.vertices.begin();
                        }
                    }
        }
}

TEST(VoxelMesher, MergesWhatLooksAlikeAndNothingElse)
{
    using enum VoxelType;
    const struct {
        const char* name;
        std::function<void(Piece&)> change;
        size_t upward; ///< quads of a floor of 16 × 16 cells that face up
    } cases[] = {
        {"a plain floor", [](Piece&) {}, 1},
        {"two materials",
         [](Piece& p) {
             p.Box({0, 0, 0}, {4, 1, 16}, CoreSteel);
         },
         2},
        {"a post darkens the cells around it",
         [](Piece& p) {
             p.Set({8, 1, 8}, Concrete);
         },
         12},
        {"lamps have no dark corners",
         [](Piece& p) {
             p.Box({0, 0, 0}, {16, 1, 16}, LightPanel), p.Set({8, 1, 8}, Concrete);
         },
         4},
        {"a hot cell glows alone", [](Piece& p) { p.heat.Set(8, 0, 8, 2); }, 5},
        {"scorched cells share", [](Piece& p) { p.heat.Set(7, 0, 8, 1), p.heat.Set(8, 0, 8, 1); }, 5},
        {"a graded room ends",
         [](Piece& p) {
             p.job.roomMax = {16, 4, 8}, p.job.roomShade = 0.5f;
         },
         2},
        {"each cell its own tint", [](Piece& p) { p.job.greedy = false; }, 256},
    };
    for (const auto& c : cases) {
        Piece piece({16, 4, 16});
        piece.job.roomShade = 1;
        piece.Box({0, 0, 0}, {16, 1, 16}, Concrete);
        c.change(piece);
        const auto result = piece.Job().Execute();
        const CellFaces& near = result.faces->near;
        size_t floor = 0;
        for (size_t i = near.starts[2]; i < near.starts[3]; i += 4)
            floor += near.vertices[i].y == 1;
        EXPECT_EQ(floor, c.upward) << c.name;
    }
}

TEST(VoxelMesher, PacksWhatTheShaderReads)
{
    Piece piece({20, 20, 20});
    piece.job.tech = true;
    piece.job.weathering = 1;
    piece.job.chunkMin = {16, 0, 0}; // a chunk of 4 × 16 × 16 cells
    piece.Set({19, 15, 0}, VoxelType::LightPanel);
    const CellFaces faces = piece.Job().Execute().faces->near;
    ASSERT_EQ(faces.vertices.size(), 24u);
    const CellVertex& top = faces.vertices[faces.starts[2]]; // its first corner
    EXPECT_EQ(Int3(top.x, top.y, top.z), Int3(19, 16, 0));
    EXPECT_EQ(top.face, 2) << "the near end along all axes";
    EXPECT_EQ(faces.vertices[faces.starts[2] + 2].face, 2 | 8 | 32) << "across from it";
    EXPECT_EQ(top.color, 229u | 234u << 8 | 244u << 16 | 216u << 24);
    EXPECT_NEAR(UnpackEmission(top.emission).x, 1.32f, 0.01f);
    EXPECT_EQ(top.surface, 52u | 0u << 8 | 77u << 16 | 255u << 24) << "pattern 4, glowing, glitching";

    // The first three corners run clockwise as seen from outside.
    for (int direction = 0; direction < 6; ++direction) {
        const auto at = [&](int i) {
            const CellVertex& v = faces.vertices[faces.starts[direction] + i];
            return Vec3(v.x, v.y, v.z);
        };
        Vec3 normal{0};
        normal[direction / 2] = direction % 2 ? -1 : 1;
        EXPECT_EQ(glm::cross(at(1) - at(0), at(2) - at(0)), normal);
    }
}
