/*
 * Builds small blueprint files in memory and checks that the parser reads them, names what is
 * wrong with them and keeps its indices in range when they are damaged. Small() writes a valid
 * file through Bytes, Pack() wraps it in a compressed form, and FaultOf() turns the parser's
 * exception into text. The writers here and the parser must agree byte for byte, so a change of
 * the format has to be made in both.
 */
#include "game/city/FloatingCityBlueprint.h"
#include "game/common/SeededStream.h"

#include <gtest/gtest.h>
#include <zlib.h>

using namespace Korvane;
using Monuments::FloatingCityBlueprint;

namespace {

class Bytes : public std::vector<std::byte> {
public:
    // Appends the raw bytes of each value in the order given, without padding. The argument's type
    // sets the width, so callers spell out uint8_t{3} where a plain 3 would take four bytes.
    template <class... T> Bytes& Put(T... values)
    {
        const auto put = [&](auto value) {
            const auto* from = reinterpret_cast<const std::byte*>(&value);
            insert(end(), from, from + sizeof value);
        };
        (put(values), ...);
        return *this;
    }
    Bytes& PutVertex(Vec3 at, int8_t nx, int8_t ny, int8_t nz, int16_t u = 0)
    {
        return Put(at, nx, ny, nz, uint8_t{200}, uint8_t{100}, uint8_t{50}, u, int16_t{2048});
    }
};

Bytes Head(uint32_t boxes, uint32_t islands, uint32_t panes, uint32_t version = 2)
{
    return Bytes().Put('K', 'C', 'B', 'P', version, boxes, islands, panes);
}

/// A box, two details and a pane.
Bytes Small(uint16_t lastIndex = 2)
{
    // The counts must match the records that follow: one box, two islands, one pane.
    Bytes file = Head(1, 2, 1);
    file.Put(uint8_t{3}, uint8_t{2}, uint8_t{4}, Vec3{1, 2, 3}, Vec3{4, 5, 6});
    file.Put(uint8_t{0}, uint8_t{1}, Vec3{1, 0, 0}, 2.0f, uint16_t{4}, uint32_t{2});
    // The zero normal is deliberate: the reader has to put Up in its place.
    file.PutVertex({0, 0, 0}, 0, 0, 0, -4096).PutVertex({1, 0, 0}, 127, 0, 0).PutVertex({1, 1, 0}, 90, 90, 0);
    file.PutVertex({0, 1, 0}, 0, 0, 127);
    for (const uint16_t i : {0, 1, 2, 0, 2, 3})
        file.Put(i);
    file.Put(uint8_t{200}, uint8_t{0}, Vec3{5, 0, 0}, 1.0f, uint16_t{3}, uint32_t{1});
    file.PutVertex({5, 0, 0}, 0, 127, 0).PutVertex({6, 0, 0}, 0, 127, 0).PutVertex({5, 0, 1}, 0, 127, 0);
    // Indices count from the island's own first vertex. With three vertices 2 is the last valid
    // one, and 3 makes the island faulty.
    file.Put(uint16_t{0}, uint16_t{1}, lastIndex);
    file.Put(Vec3{0, 1, 0}, Vec3{1, 1, 0}, Vec3{1, 0, 0}, Vec3{0, 0, 0}, Vec3{0, 0, 1});
    return file;
}

Bytes Pack(const Bytes& file, int32_t length)
{
    Bytes packed;
    // The length is written as given, even if untrue, so that tests can lie about it. The spare 32
    // bytes leave room for the gzip header and trailer, so a single deflate call can finish.
    packed.Put('K', 'C', 'B', 'Z', length).resize(8 + compressBound(file.size()) + 32);
    z_stream zip{};
    // Adding 16 to the window bits makes zlib write a gzip wrapper instead of its own.
    deflateInit2(&zip, Z_DEFAULT_COMPRESSION, Z_DEFLATED, 16 + MAX_WBITS, 8, Z_DEFAULT_STRATEGY);
    zip.next_in = reinterpret_cast<Bytef*>(const_cast<std::byte*>(file.data()));
    zip.avail_in = static_cast<uInt>(file.size());
    zip.next_out = reinterpret_cast<Bytef*>(packed.data() + 8);
    zip.avail_out = static_cast<uInt>(packed.size() - 8);
    deflate(&zip, Z_FINISH);
    packed.resize(8 + zip.total_out);
    deflateEnd(&zip);
    return packed;
}

// Gives the parser's message, or an empty string if the file was accepted. Exceptions of other
// types pass through and fail the test.
std::string FaultOf(const Bytes& file)
{
    try {
        FloatingCityBlueprint::Parse(file);
        return "";
    } catch (const std::runtime_error& fault) {
        return fault.what();
    }
}

} // namespace

TEST(FloatingCityBlueprint, IsReadPackedAndUnpacked)
{
    const Bytes file = Small();
    for (const Bytes& form : {file, Pack(file, static_cast<int32_t>(file.size()))}) {
        const auto read = FloatingCityBlueprint::Parse(form);
        ASSERT_EQ(read.tier1Boxes.size(), 1u);
        EXPECT_TRUE(read.tier1Boxes[0].isHollowCore);
        EXPECT_EQ(read.tier1Boxes[0].max, Vec3(4, 5, 6));
        ASSERT_EQ(read.tier2Islands.size(), 2u);
        // Offsets run on through the shared arrays: the first island has 4 vertices and 2
        // triangles, so the second starts at vertex 4 and index 6.
        EXPECT_EQ(read.tier2Islands[1].vertOffset, 4);
        EXPECT_EQ(read.tier2Islands[1].triOffset, 6);
        EXPECT_EQ(read.vertices[0].normal, Up); // the file gave none
        // 90 / 127 is 0.7087, too far from 0.7071 for this tolerance, so the normal must be
        // brought to unit length after reading.
        EXPECT_NEAR(read.vertices[2].normal.x, std::sqrt(0.5f), 1e-5f);
        // 4096 stands for 1: -4096 gives -1, and 2048 gives 0.5.
        EXPECT_EQ(read.vertices[0].uv, Vec2(-1, 0.5f));
        ASSERT_EQ(read.suspendedPanes.size(), 1u);
        EXPECT_EQ(read.suspendedPanes[0].normal, Forward);
    }
}

TEST(FloatingCityBlueprint, TellsWhatIsWrongWithIt)
{
    const Bytes file = Small();
    const auto size = static_cast<int32_t>(file.size());
    // Five zeros of four bytes are as long as a header, so the file isn't merely too short.
    EXPECT_EQ(FaultOf(Bytes().Put(0, 0, 0, 0, 0)), "Unexpected blueprint magic 0x00000000");
    EXPECT_EQ(FaultOf(Head(0, 0, 0, 3)), "Unsupported FloatingCityBlueprint version 3");
    EXPECT_EQ(FaultOf(Head(0, 0, 0)), "");
    for (const Bytes& broken : {Head(0xffffffff, 0, 0), Head(0, 0xffffffff, 0), Pack(file, size + 9), Pack(file, size - 9),
                                Pack(file, -1), Pack(file, INT32_MAX), Bytes()})
        EXPECT_NE(FaultOf(broken), "");
    // A bad index costs only its own island; the rest of the file is still read.
    EXPECT_EQ(FloatingCityBlueprint::Parse(Small(3)).tier2Islands.size(), 1u) << "an index beyond its vertices";
}

/// Whatever the file says, indices read from it stay within the data read.
TEST(FloatingCityBlueprint, SurvivesAnyDamage)
{
    const Bytes whole = Small(), packed = Pack(whole, static_cast<int32_t>(whole.size()));
    SeededStream dice(1);
    int read = 0;
    for (int i = 0; i < 20'000; ++i) {
        // Every fourth file is the packed one. One to four bytes are overwritten, and about a
        // quarter of the files are also cut short, possibly to nothing. The fixed seed repeats the
        // same damage in each run.
        Bytes file = i % 4 ? whole : packed;
        for (int hits = 1 + static_cast<int>(dice.Below(4)); hits > 0; --hits)
            file[dice.Below(static_cast<int>(file.size()))] = static_cast<std::byte>(dice.Below(256));
        if (dice.Below(4) == 0)
            file.resize(dice.Below(static_cast<int>(file.size())));
        try {
            const auto made = FloatingCityBlueprint::Parse(file);
            ++read;
            for (const auto& island : made.tier2Islands) {
                ASSERT_LE(static_cast<size_t>(island.vertOffset + island.vertCount), made.vertices.size());
                ASSERT_LE(static_cast<size_t>(island.triOffset + 3 * island.triCount), made.indices.size());
                for (int k = 0; k < 3 * island.triCount; ++k)
                    ASSERT_LT(made.indices[island.triOffset + k], island.vertCount);
            }
        } catch (const std::runtime_error&) {
        }
    }
    // Guards the test itself: if nearly every file were refused, the checks above would hardly
    // run.
    EXPECT_GT(read, 1000);
}
