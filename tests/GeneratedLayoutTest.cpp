#include "game/fortress/GeneratedLayout.h"
#include "game/common/SeededStream.h"
#include "game/facility/SpaceShape.h"
#include "game/fortress/LevelPieces.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

using namespace Korvane;
using namespace Korvane::Facility;

namespace {

constexpr int Sectors = 3;

/// The levels of 200 planets.
const std::vector<GenLevel>& Levels()
{
    static const std::vector<GenLevel> levels = [] {
        std::vector<GenLevel> all;
        for (int planet = 0; planet < 200; ++planet)
            for (int sector = 1; sector <= Sectors; ++sector)
                all.push_back(GeneratedLayout::Generate(1 + planet * 7'156'931, sector));
        return all;
    }();
    return levels;
}

std::string Name(const GenLevel& level)
{
    return fmt::format("seed {} sector {} ({})", level.seed, level.sector, GeneratedLayout::IdeaNames[level.idea]);
}

enum class Ducts { Sealed, Broken };

/// The rooms that a pilot with the first `cards` keycards can reach.
std::vector<bool> Reached(const GenLevel& level, int cards, Ducts ducts)
{
    std::vector<bool> reached(level.rooms.size());
    reached[0] = true;
    for (bool further = true; further;) {
        further = false;
        for (const GenLink& link : level.links)
            if (reached[link.a] != reached[link.b] && link.lockColour < cards && (!link.secret || ducts == Ducts::Broken))
                reached[link.a] = reached[link.b] = further = true;
    }
    return reached;
}

/// A text that differs between any two ground plans.
uint32_t GroundPlan(const GenLevel& level)
{
    uint32_t hash = 0;
    const auto add = [&](int word) { hash = PairHash(hash, static_cast<uint32_t>(word)); };
    for (const GenRoom& room : level.rooms)
        for (const int word : {room.cellMin.x, room.cellMin.y, room.cellMin.z, room.cellMax.x, room.cellMax.y, room.cellMax.z,
                               static_cast<int>(room.role), static_cast<int>(room.box.shape), room.piece, room.segment})
            add(word);
    for (const GenLink& link : level.links)
        for (const int word : {link.a, link.b, link.lockColour, static_cast<int>(link.corridor.Size()[link.Axis()] * 2)})
            add(word);
    return hash;
}

} // namespace

TEST(GeneratedLayout, EveryKeycardLiesBeforeItsLockAndTheLocksHold)
{
    for (const GenLevel& level : Levels()) {
        SCOPED_TRACE(Name(level));
        for (int cards = 0; cards <= 3; ++cards) {
            const std::vector<bool> onFoot = Reached(level, cards, Ducts::Sealed), digging = Reached(level, cards, Ducts::Broken);
            int keys = 0;
            for (size_t i = 0; i < level.rooms.size(); ++i) {
                const GenRoom& room = level.rooms[i];
                EXPECT_EQ(digging[i], room.segment <= cards) << "room " << i << " with " << cards << " cards";
                EXPECT_EQ(onFoot[i], digging[i] && room.role != GenRole::Secret) << "room " << i << " with " << cards << " cards";
                keys += room.role == GenRole::Key && room.key == cards && onFoot[i];
            }
            EXPECT_EQ(keys, cards < 3) << "the next card, with " << cards << " cards";
            EXPECT_EQ(onFoot[level.cpu] && onFoot[level.exit], cards == 3);
        }
    }
}

TEST(GeneratedLayout, RoomsStandApartAndPassagesOpenIntoTheTwoTheyJoin)
{
    const auto opensInto = [](const GenLink& link, const GenRoom& room) {
        const int axis = link.Axis();
        Vec3 end = link.corridor.Center();
        end.y = link.corridor.min.y + 4;
        end[axis] = room.box.Center()[axis] > end[axis] ? link.corridor.max[axis] : link.corridor.min[axis];
        return SpaceSdf(end, room.box) < 0;
    };
    for (const GenLevel& level : Levels()) {
        SCOPED_TRACE(Name(level));
        const Vec3 low = level.origin + 2.5f, high = level.origin + Vec3(level.dims) * FacilityBuilder::VoxelSize - 2.5f;
        EXPECT_LE(level.VoxelCount(), 360'000'000);
        for (size_t i = 0; i < level.rooms.size(); ++i) {
            const GenRoom& room = level.rooms[i];
            EXPECT_TRUE(Inside(low, {.min = low, .max = room.box.min}) && Inside(high, {.min = room.box.max, .max = high}));
            for (size_t j = 0; j < i; ++j)
                EXPECT_FALSE(FacilityBuilder::Overlaps(room.box, level.rooms[j].box, 1)) << i << " and " << j;
        }
        std::vector<size_t> doors(level.rooms.size());
        for (const GenLink& link : level.links) {
            SCOPED_TRACE(fmt::format("from {} to {}", link.a, link.b));
            const GenRoom &a = level.rooms[link.a], &b = level.rooms[link.b];
            EXPECT_EQ(a.doors.at(doors[link.a]++).side, FacilityBuilder::Opposite(b.doors.at(doors[link.b]++).side));
            EXPECT_TRUE(opensInto(link, b));
            EXPECT_NE(opensInto(link, a), link.secret) << "a duct ends behind its seal";
            EXPECT_TRUE(!link.secret || (FacilityBuilder::Overlaps(link.seal, a.box, 0) &&
                                         FacilityBuilder::Overlaps(link.seal, link.corridor, 0)));
            for (const GenRoom& room : level.rooms)
                EXPECT_TRUE(&room == &a || &room == &b || !FacilityBuilder::Overlaps(link.corridor, room.box, 1))
                    << "comes too near to " << &room - level.rooms.data();
        }
        for (size_t i = 0; i < doors.size(); ++i)
            EXPECT_EQ(doors[i], level.rooms[i].doors.size());
    }
}

TEST(GeneratedLayout, ASeedAlwaysGivesTheSameLevelAndNoOtherDoes)
{
    std::set<uint32_t> plans;
    for (const GenLevel& level : Levels())
        plans.insert(GroundPlan(level));
    EXPECT_EQ(plans.size(), Levels().size());
    EXPECT_EQ(GroundPlan(GeneratedLayout::Generate(Levels()[7].seed, Levels()[7].sector)), GroundPlan(Levels()[7]));
    // Matches and saved runs depend on these levels: a change here gives every pilot other ones.
    EXPECT_EQ(GroundPlan(GeneratedLayout::Generate(20261214, 1)), 2295067061u);
}

TEST(LevelPieces, ComeAgainOnlyOnceAllWereUsed)
{
    using enum LevelPieces::Fit;
    const auto count = [](LevelPieces::Fit fit, bool secret) {
        return std::ranges::count_if(LevelPieces::All, [&](auto& piece) { return piece.Fit() == fit && piece.secret == secret; });
    };
    EXPECT_EQ(count(Single, true), 10);
    EXPECT_EQ(count(Single, false), 20);
    EXPECT_EQ(count(Tall, false), 4);
    EXPECT_EQ(count(Wide, false), 13);

    SeededStream dice(1);
    std::set<int> used;
    EXPECT_EQ(LevelPieces::Pick(Tall, true, dice, used), -1);
    for (size_t i = 1; i <= 13; ++i) {
        LevelPieces::Pick(Wide, false, dice, used);
        EXPECT_EQ(used.size(), i);
    }
    EXPECT_TRUE(used.contains(LevelPieces::Pick(Wide, false, dice, used)));
}

TEST(LevelPieces, SpotsLieInTheOpenWhereverTheRoomHasAir)
{
    const FacilityBox room{.min = {0, 0, 0}, .max = {20, 12, 20}}, low{.min = {0, 0, 0}, .max = {20, 5, 20}},
        duct{.min = {0, 0, 0}, .max = {3, 12, 20}};
    const auto place = [](const FacilityBox& box, Vec3 at) { return LevelPieces::Place(box, {.at = at}); };
    EXPECT_EQ(place(room, {0, 0, 0}), Vec3(10, 2.5f, 10));
    EXPECT_EQ(place(room, {0, 1, 0}), Vec3(10, 9, 10));
    EXPECT_EQ(place(low, {0, 1, 0}), Vec3(10, 2.5f, 10));
    EXPECT_EQ(place(room, {1, 0.5f, 0}), Vec3(16.5f, 6, 10)) << "too near to the wall at first";
    EXPECT_EQ(place(duct, {0, 0.5f, 0}), std::nullopt);
}
