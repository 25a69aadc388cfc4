/*
 * Checks network messages against fixed hex strings, so that a change in field order, width or
 * rounding shows up as a failure. The test passes sample messages to Expect, which writes, reads
 * and writes again; shots go through ExpectFire, which also ties each type to its kind. Numbers
 * are stored low byte first, so 258 appears as 0201.
 */
#include "game/match/Messages.h"
#include "game/match/SectorWarp.h"
#include "game/weapons/Shot.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

// Two versions with different messages would let pilots fly through walls that their partners still see.
namespace Korvane::Net {
namespace {

// Compares bytes and not fields, because writing can round a value: what was read may differ from
// the message, but must give the same bytes again. Unread bytes at the end also fail.
template <class Message> void Expect(const Message& message, const char* bytes)
{
    const auto hex = [](const ByteWriter& writer) {
        std::string all;
        for (const std::byte one : writer.Bytes())
            all += fmt::format("{:02x}", one);
        return all;
    };
    const ByteWriter written = ByteWriter().Put(message);
    EXPECT_EQ(hex(written), bytes);
    NetReader reader(written.Bytes());
    EXPECT_EQ(hex(ByteWriter().Put(reader.Get<Message>())), bytes) << "what was read says the same";
    EXPECT_EQ(reader.Remaining(), 0);
}

// The value of a FireKind must equal the index of its type in Weapons::Shot, so reordering only
// one of them fails here.
template <class Shot> void ExpectFire(FireKind kind, const Shot& shot, const char* bytes)
{
    EXPECT_EQ(Weapons::Shot(shot).index(), static_cast<size_t>(kind));
    Expect(shot, bytes);
}

TEST(Messages, KeepTheirBytes)
{
    const Vec3 a{1, 2, 3}, b{0, 0, 1}, c{-4, 0.5f, 8};
    const Quat turn{0.5f, 0.5f, -0.5f, 0.5f};
    // Each part of the turn takes two bytes, 0.5 as 0x4000 and -0.5 as 0xc000. The fractions near
    // the end take one byte each, scaled by 255 and rounded: 0.998 gives 254 (fe), 0.5 gives 128
    // (80).
    Expect(PilotSnapshot{258, a, turn, c, 0.998f, 0.5f, true},
           "02010000803f0000004000004040004000c000400040000080c00000003f00000041fe8001");
    ExpectFire(FireKind::Bolt, Weapons::BoltShot{a, b, 0.5f, true, 4},
               "0000803f000000400000404000000000000000000000803f0000003f0104");
    // The null pointer leaves no bytes; the vectors follow straight after 7 and 5.
    ExpectFire(FireKind::Missile, Weapons::MissileShot{7, 5, nullptr, a, b, c},
               "0700050000803f000000400000404000000000000000000000803f000080c00000003f00000041");
    ExpectFire(FireKind::Boom, Weapons::MissileBurst{7, a, b, c},
               "07000000803f000000400000404000000000000000000000803f000080c00000003f00000041");
    ExpectFire(FireKind::Steer, Weapons::MissileSteered{7, a, b}, "07000000803f000000400000404000000000000000000000803f");
    ExpectFire(FireKind::Rail, Weapons::RailShot{a, b}, "0000803f000000400000404000000000000000000000803f");
    ExpectFire(
        FireKind::Cut, Weapons::CutShot{a, a, b, 9, 1, 0.25f, c},
        "0000803f00000040000040400000803f000000400000404000000000000000000000803f000010410000803f0000803e000080c00000003f00000041");
    // The second vector is not sent: the first is followed by the number of points, 02.
    ExpectFire(FireKind::Arc, Weapons::ArcShot{a, Zero, {b, c}},
               "0000803f00000040000040400200000000000000000000803f000080c00000003f00000041");
    // INFINITY goes out as the finite 10000, bytes 00401c46.
    Expect(Carve{{{513, a, b, 0.5f, 2, INFINITY, Voxels::ShotKind::Rail}}},
           "0101020000803f000000400000404000000000000000000000803f0000003f0000004000401c4603");
    Expect(EnemyState{{{513, a, turn, Gameplay::VoxelDroneAI::State::Search}}},
           "0101020000803f0000004000004040004000c00040004002");
    // A name is led by its length in bytes, not letters: JÖRG has 05, as its Ö takes two bytes in
    // UTF-8.
    Expect(Roster{{.arena = Arena::TurbineBasilica, .fullArsenal = false},
                  {{.name = "ACE", .side = Side::Cyan, .kills = 3, .deaths = 258},
                   {.slot = 2, .name = "JÖRG", .side = Side::Neutral, .deaths = 1}}},
           "00020100020003414345010300020102054ac39652470300000100");
    // 70000 is too big for 16 bits, so its four bytes 70110100 prove the full width.
    Expect(SectorWarp{3, "CampaignHive", "from_hub", 70000, 2, 2, {{SharedFacts::Kind::Door, 0, "a"}}},
           "03000c43616d706169676e486976650866726f6d5f687562701101000202010003000161");
}

} // namespace
} // namespace Korvane::Net
