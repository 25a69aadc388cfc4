/*
 * Feeds the stamp loader with files built in memory, both sound and broken. A small builder
 * appends header, runs and markers, and the tests parse the bytes and look at the resulting stamp
 * or at the text of the exception. The last test cuts and scrambles a good file to see that it is
 * refused or comes out consistent.
 */
#include "game/voxels/VoxelStampLoader.h"

#include <gtest/gtest.h>

#include <random>

using namespace Korvane;
using namespace Korvane::Voxels;

namespace {

struct File {
    std::vector<std::byte> bytes;

    // Appends the raw bytes of the value, so its type sets the width in the file: Put(3) writes a
    // whole int, not one byte.
    template <class T> File& Put(T value)
    {
        const auto raw = std::as_bytes(std::span(&value, 1));
        bytes.insert(bytes.end(), raw.begin(), raw.end());
        return *this;
    }
    File& Text(std::string_view text)
    {
        for (const char c : text)
            Put(c);
        return *this;
    }
    File& Header(Int3 dims, float size = 0.25f, uint16_t version = 1, std::string_view magic = "KVN1")
    {
        Text(magic).Put(version).Put<uint16_t>(99);
        return Put(dims.x).Put(dims.y).Put(dims.z).Put(size).Put(1.0f).Put(2.0f).Put(3.0f);
    }
    File& Runs(std::initializer_list<std::pair<int, int>> runs)
    {
        Put(static_cast<int32_t>(runs.size()));
        for (const auto& [length, type] : runs)
            Put(static_cast<uint16_t>(length)).Put(static_cast<uint8_t>(type));
        return *this;
    }
    File& Marker(std::string_view name, Vec3 at)
    {
        return Put(static_cast<uint8_t>(name.size())).Text(name).Put(at.x).Put(at.y).Put(at.z);
    }
};

// Returns the message of the exception, or an empty string if the file was accepted.
std::string Fault(const File& file)
{
    try {
        VoxelStampLoader::Parse(file.bytes);
    } catch (const std::exception& e) {
        return e.what();
    }
    return "";
}

File Good()
{
    // The runs add up to 10 + 0 + 54 = 64 cells, just what 4 × 4 × 4 needs, and the run of length
    // 0 must change nothing. The 3 is the number of markers.
    return File()
        .Header({4, 4, 4})
        .Runs({{10, 0}, {0, 1}, {54, 11}})
        .Put(3)
        .Marker("eye", {1, 2, 3})
        .Marker("core", {4, 5, 6})
        .Marker("eye", {7, 8, 9});
}

} // namespace

TEST(VoxelStamp, ReadsCellsAndMarkers)
{
    const VoxelStamp stamp = VoxelStampLoader::Parse(Good().bytes);
    EXPECT_EQ(stamp.dims, Int3(4));
    EXPECT_EQ(stamp.origin, Vec3(1, 2, 3));
    EXPECT_EQ(std::ranges::count(stamp.voxels, 0), 10);
    EXPECT_EQ(stamp.voxels[10], 11);
    std::vector<Vec3> eyes;
    for (const Vec3 eye : stamp.Markers("eye"))
        eyes.push_back(eye);
    EXPECT_EQ(eyes, (std::vector<Vec3>{{1, 2, 3}, {7, 8, 9}}));
    EXPECT_TRUE(stamp.Markers("Eye").empty());
}

TEST(VoxelStamp, NamesEveryFault)
{
    const Int3 cube{4, 4, 4};
    // One of these files has two faults: after 64 cells comes one more of the unknown type 200,
    // and the overflow is the one that must be named.
    const std::pair<File, const char*> cases[] = {
        {File().Header(cube, 1, 1, "KVN2"), "not a KVN1 stamp"},
        {File().Header(cube, 1, 2), "unsupported version 2"},
        {File().Header({4, 0, 4}), "bad header"},
        {File().Header(cube, 0), "bad header"},
        {File().Header(cube, NAN), "bad header"},
        {File().Header({1 << 30, 1 << 30, 16}), "bad header"}, // the product wraps to 0
        {File().Header(cube).Runs({{64, 11}, {1, 200}}), "runs overflow the grid"},
        {File().Header(cube).Runs({{64, 66}}), "unknown VoxelType 66"},
        {File().Header(cube).Runs({{63, 1}}), "runs cover 63 of 64 voxels"},
        {File().Header({1000, 1000, 1000}).Runs({}), "runs cover 0 of 1000000000 voxels"},
        {File().Header(cube).Put(INT32_MAX), "the data ends early"},
    };
    for (const auto& [file, fault] : cases)
        EXPECT_EQ(Fault(file), fault);
}

TEST(VoxelStamp, BrokenFilesAreRefusedOrWhole)
{
    const File good = Good();
    // No part of the file is optional: any cut, even of the last byte alone, must raise a fault.
    for (size_t length = 0; length < good.bytes.size(); ++length) {
        File cut = good;
        cut.bytes.resize(length);
        EXPECT_NE(Fault(cut), "") << length;
    }
    std::mt19937 dice(3);
    for (int i = 0; i < 20000; ++i) {
        File broken = good;
        for (int flips = 1 + dice() % 4; flips > 0; --flips)
            broken.bytes[dice() % broken.bytes.size()] = static_cast<std::byte>(dice());
        // A file with changed bytes may still parse, as long as its size and types agree. Only
        // runtime_error is caught, so any other exception fails the test.
        try {
            const VoxelStamp stamp = VoxelStampLoader::Parse(broken.bytes);
            ASSERT_EQ(stamp.voxels.size(), static_cast<size_t>(stamp.dims.x) * stamp.dims.y * stamp.dims.z);
            ASSERT_LT(std::ranges::max(stamp.voxels), VoxelPalette::Count);
        } catch (const std::runtime_error&) {
        }
    }
}
