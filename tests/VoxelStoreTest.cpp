#include "game/voxels/VoxelStore.h"

#include <gtest/gtest.h>

#include <random>

using namespace Korvane;
using namespace Korvane::Voxels;

namespace {

std::string Failure(const std::function<void()>& run)
{
    try {
        run();
    } catch (const std::exception& e) {
        return e.what();
    }
    return "";
}

} // namespace

TEST(VoxelStore, APagedStoreBehavesAsAFlatOne)
{
    const Int3 dims{40, 20, 33};
    VoxelStore flat = VoxelStore::Flat(dims), paged = VoxelStore::Paged(dims);
    EXPECT_EQ(paged.Pages(), Int3(3, 2, 3));
    EXPECT_EQ(paged.Count(0), static_cast<int64_t>(paged.Length()));
    EXPECT_EQ(paged.BlockCount(), 0);

    std::mt19937 dice(7);
    for (int i = 0; i < 5000; ++i) {
        const Int3 cell{dice() % dims.x, dice() % dims.y, dice() % 16}; // leaves whole pages untouched
        const uint8_t value = dice() % 4;
        flat.Set(cell, value);
        paged.Set(cell, value);
    }
    EXPECT_EQ(paged.BlockCount(), 6);
    std::vector<uint8_t> a(flat.Length()), b(flat.Length());
    flat.CopyTo(a);
    paged.CopyTo(b);
    EXPECT_EQ(a, b);
    for (int value = 0; value < 5; ++value)
        EXPECT_EQ(flat.Count(value), paged.Count(value)) << value;
    for (const int64_t index : {0, 39, 40, 26399})
        EXPECT_EQ(flat.At(index), paged.At(index));

    for (int round = 0; round < 3; ++round) { // the same bytes read as heat
        bool flatChanged, pagedChanged;
        EXPECT_EQ(flat.CoolChunk({32, 16, 0}, 1, flatChanged), paged.CoolChunk({32, 16, 0}, 1, pagedChanged));
        EXPECT_EQ(flatChanged, pagedChanged);
        EXPECT_EQ(flatChanged, round == 0); // only heat level 1 occurs, and scorch marks stay
    }
    EXPECT_EQ(flat.Count(1), paged.Count(1));
}

TEST(VoxelStore, ItsPoolGrowsByAnEighthAndShrinksOnRequest)
{
    VoxelStore store = VoxelStore::Paged({16 * 300, 16, 16});
    const auto use = [&](int blocks) {
        for (int i = store.BlockCount(); i < blocks; ++i)
            store.Set(i * 16, 0, 0, 1);
        return store.Capacity();
    };
    store.Set(5, 5, 5, 0);
    EXPECT_EQ(store.BlockCount(), 0) << "the value that a page holds already costs nothing";
    for (const auto& [blocks, capacity] : {std::pair{1, 1}, {2, 17}, {18, 33}, {34, 49}})
        EXPECT_EQ(use(blocks), capacity);
    use(40);
    store.SetPages(100, 60, std::vector<uint8_t>(60 * VoxelStore::PageCells), 0); // reserves room for the worst case
    EXPECT_EQ(store.Capacity(), 100);
    store.Compact();
    EXPECT_EQ(store.Capacity(), 56);
    EXPECT_EQ(store.Get(39 * 16, 0, 0), 1);
    EXPECT_EQ(store.Get(39 * 16, 0, 1), 0);
}

TEST(VoxelStore, ImportsPagesAndKeepsUniformOnesAsANumber)
{
    VoxelStore store = VoxelStore::Paged({20, 16, 16}); // the second page has 4 columns of cells
    std::vector<uint8_t> bytes(2 * VoxelStore::PageCells, 7);
    for (int i = 0; i < VoxelStore::PageCells; ++i)
        if (i % 16 >= 4)
            bytes[VoxelStore::PageCells + i] = 9; // outside the grid: no difference
    store.SetPages(0, 2, bytes, 0);
    EXPECT_EQ(store.BlockCount(), 0);
    EXPECT_EQ(store.Count(7), 20 * 16 * 16);

    store.Set(3, 3, 3, 1);
    store.SetPage({0, 0, 0}, bytes, 0); // a page that owns a block keeps it
    EXPECT_EQ(store.BlockCount(), 1);
    EXPECT_EQ(store.Get(3, 3, 3), 7);

    EXPECT_EQ(Failure([&] { store.SetPages(1, 2, bytes, 0); }), "firstPage");
    EXPECT_EQ(Failure([&] { store.SetPages(0, 2, bytes, 1); }), "offset");
    EXPECT_EQ(Failure([&] {
                  VoxelStore::Flat({4, 4, 4}).SetPage({0, 0, 0}, bytes, 0);
              }),
              "Only a paged store is set page by page.");
}

TEST(VoxelStore, SaysWhatIsOutside)
{
    const VoxelStore flat = VoxelStore::Flat({4, 4, 4}), paged = VoxelStore::Paged({4, 4, 4});
    EXPECT_EQ(Failure([&] { flat.At(64); }), "Voxel 64 is outside a grid of (4, 4, 4).");
    EXPECT_EQ(Failure([&] { paged.At(64); }), "Voxel (0, 0, 4) is outside a grid of (4, 4, 4).");
    EXPECT_EQ(Failure([&] { flat.At(Int3{-1, 0, 0}); }), "Voxel (-1, 0, 0) is outside a grid of (4, 4, 4).");
    EXPECT_NE(Failure([&] { VoxelStore().At(0); }), "");
    EXPECT_EQ(Failure([&] {
                  VoxelStore::Paged({4, 4, 4}).FlatArray();
              }),
              "A paged voxel store has no flat array; read it by cell.");
}
