#include "game/fortress/GeneratedLayout.h"

#include "game/fortress/GeneratedLayoutBuilder.h"

#include <fmt/format.h>
#include <stdexcept>

namespace Korvane::Facility {
namespace {

constexpr int MaxAttempts = 600;
constexpr int SquareHallAttempts = 60; ///< a wide engine hall is hard to place: later attempts do without
constexpr int64_t MaxVoxels = 360'000'000;

/// 0 to 2, another for each sector of a planet.
int OneOfThree(int seed, int sector, uint32_t salt)
{
    return static_cast<int>(((static_cast<uint32_t>(seed) * 0x83B58237u + salt) % 3 + static_cast<uint32_t>(sector)) % 3);
}

} // namespace

LevelTheme GeneratedLayout::ThemeOf(int seed, int sector)
{
    return static_cast<LevelTheme>(OneOfThree(seed, sector, 0x7C3DF006u));
}

LevelIdea GeneratedLayout::IdeaOf(int seed, int sector) { return static_cast<LevelIdea>(OneOfThree(seed, sector, 0xD175A97Eu)); }

BoxStyle GeneratedLayout::HallOf(int seed, int sector)
{
    constexpr BoxStyle Halls[] = {BoxStyle::HallBrain, BoxStyle::HallDrum, BoxStyle::HallFusion, BoxStyle::HallPump};
    return Halls[(static_cast<uint32_t>(sector) - static_cast<uint32_t>(seed)) % 4];
}

bool GeneratedLayout::IsBig(const GenRoom& room) { return room.cellMin != room.cellMax; }

GenLevel GeneratedLayout::Generate(int seed, int sector)
{
    uint32_t mix = static_cast<uint32_t>(sector) * 0x4822A3E9u + static_cast<uint32_t>(seed) * 0x4C7F6DD1u + 0xD21D0945u;
    for (int i = 0; i < MaxAttempts; ++i, mix += 0xAAC3C25Du)
        if (auto plan = Builder(seed, sector, mix, i < SquareHallAttempts).Try()) {
            plan->attempts = i + 1;
            return std::move(*plan);
        }
    throw std::runtime_error(fmt::format("No level for seed {} sector {}", seed, sector));
}

GeneratedLayout::Builder::Builder(int seed, int sector, uint32_t diceSeed, bool squareHall)
    : dice(diceSeed), idea(IdeaOf(seed, sector)), hallStyle(HallOf(seed, sector)), squareHall(squareHall)
{
    plan.seed = seed;
    plan.sector = sector;
    plan.theme = static_cast<int>(ThemeOf(seed, sector));
    plan.idea = static_cast<int>(idea);
}

std::optional<GenLevel> GeneratedLayout::Builder::Try()
{
    const auto failure = [this]() -> std::optional<Setback> {
        if (const auto setback = WalkMainWay())
            return setback;
        if (!PlaceKeys())
            return Setback::NoRoomForKey;
        Bridges();
        PlaceExtras();
        AddLoops();
        SecondWays();
        PlaceBulkhead();
        Measure();
        return plan.VoxelCount() > MaxVoxels ? std::optional(Setback::TooLarge) : std::nullopt;
    }();
    if (!failure)
        return std::move(plan);
    ++Rejected[static_cast<size_t>(*failure)];
    return {};
}

} // namespace Korvane::Facility
