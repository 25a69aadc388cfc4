#include "engine/render/Lamplight.h"

#include <utility>

namespace Engine {
namespace {

constexpr int FramesInMemory = 600; ///< frames for which the ways of a dark lamp's light are kept
constexpr int MostFlows = 32;       ///< a frame, once the level stands: a big blast may open the way to very many lamps
constexpr int WorthLooking = 512;   ///< blocks; for something larger distance alone decides

/// How brightly a lamp lights the surfaces in a box, which lie so deep in it.
float Strength(const LampDescription& lamp, const Bounds& box, float squaredDepth)
{
    const Vec3 way = box.Nearest(lamp.position) - lamp.position;
    const float squared = glm::dot(way, way), reach = lamp.range * lamp.range;
    if (squared >= reach)
        return 0;
    if (lamp.kind == LampDescription::Kind::Spot) {
        // Beside the cone, if even the ball about the box is.
        const Vec3 toCentre = box.Centre() - lamp.position;
        const float along = glm::dot(toCentre, lamp.direction), radius = glm::length(box.HalfSize());
        const float aside = std::sqrt(std::max(glm::dot(toCentre, toCentre) - along * along, 0.0f));
        const float sine = std::sqrt(std::max(1 - lamp.cosOuter * lamp.cosOuter, 0.0f));
        if (aside * lamp.cosOuter - along * sine > radius)
            return 0;
    }
    // Most surfaces lie deeper in the box than its nearest point. Without that the order would jump from box to box.
    const float share = squared / reach, fade = 1 - share * share;
    return (lamp.light.x + lamp.light.y + lamp.light.z) * fade * fade / (squared + 4 + squaredDepth / 2);
}

/// What the lamp gives to the surfaces of a box on average, whichever way they look.
Vec3 Even(const LampDescription& lamp, const Bounds& box)
{
    constexpr float Facing = 0.3f;
    const Vec3 way = box.Centre() - lamp.position;
    const float squared = glm::dot(way, way), share = std::min(squared / (lamp.range * lamp.range), 1.0f),
                fade = 1 - share * share;
    return lamp.light * (Facing * fade * fade / (squared + 4));
}

} // namespace

void Lamplight::Update(const AirMap& through, std::span<const LampDescription> now)
{
    air = &through;
    shown = now;
    const bool anew = layout != air->Layout();
    if (anew)
        Forget(*air);
    for (const int block : air->Altered())
        for (uint32_t at = firstOf[block]; at != None; at = entries[at].next)
            lamps[entries[at].lamp].flowed = false;

    loose.clear();
    for (Lamp& lamp : lamps)
        lamp.place = -1;
    shownNumbers.resize(shown.size());
    int flows = 0;
    for (size_t place = 0; place < shown.size(); ++place) {
        const LampDescription& lit = shown[place];
        if (lit.kind == LampDescription::Kind::Sun)
            continue;
        const auto [known, isNew] = numbers.try_emplace(lit.id, 0);
        if (isNew) {
            if (free.empty()) {
                free.push_back(static_cast<uint16_t>(lamps.size()));
                lamps.emplace_back();
            }
            known->second = free.back();
            free.pop_back();
            lamps[known->second] = {lit.position, lit.range};
        }
        const uint16_t number = shownNumbers[place] = known->second;
        Lamp& lamp = lamps[number];
        lamp.place = static_cast<int>(place);
        lamp.darkFrames = 0;

        const bool moved = lamp.position != lit.position || lamp.range != lit.range;
        if (moved) {
            Withdraw(number);
            lamp.position = lit.position;
            lamp.range = lit.range;
        } else if (!lamp.flowed && lamp.range <= FarReach && (anew || isNew || flows < MostFlows)) {
            Flow(*air, number);
            ++flows;
        }
        if (lamp.blocks.empty())
            loose.push_back(static_cast<uint16_t>(place));
    }

    std::erase_if(numbers, [&](auto& entry) {
        Lamp& lamp = lamps[entry.second];
        if (lamp.place >= 0 || ++lamp.darkFrames < FramesInMemory)
            return false;
        Withdraw(entry.second);
        free.push_back(entry.second);
        return true;
    });
}

void Lamplight::Forget(const AirMap& map)
{
    layout = map.Layout();
    firstOf.assign(map.Count(), None);
    entries.clear();
    freeEntry = None;
    for (Lamp& lamp : lamps) {
        lamp.blocks.clear();
        lamp.flowed = false;
    }
}

void Lamplight::Withdraw(uint16_t number)
{
    for (const int block : lamps[number].blocks) {
        uint32_t* at = &firstOf[block];
        while (entries[*at].lamp != number)
            at = &entries[*at].next;
        const uint32_t gone = *at;
        *at = entries[gone].next;
        entries[gone].next = std::exchange(freeEntry, gone);
    }
    lamps[number].blocks.clear();
    lamps[number].flowed = false;
}

void Lamplight::Flow(const AirMap& map, uint16_t number)
{
    Withdraw(number);
    Lamp& lamp = lamps[number];
    lamp.flowed = true;
    const Int3 start = map.BlockAt(lamp.position);
    if (!map.Contains(start) || map[map.Number(start)].count == 0)
        return; // buried deep in a wall that it is meant to shine out of
    flood.Run(map, start, [&](Int3 place) {
        const Vec3 corner = map.Corner(place);
        return Bounds{corner, corner + AirMap::BlockSize}.SquaredDistance(lamp.position) < lamp.range * lamp.range;
    });
    Int3 end = lamp.corner = start;
    for (const auto& found : flood.All())
        lamp.corner = glm::min(lamp.corner, found.place), end = glm::max(end, found.place);
    lamp.size = end + 1 - lamp.corner;
    lamp.reached.assign(static_cast<size_t>(lamp.size.x) * lamp.size.y * lamp.size.z, false);
    for (const auto& found : flood.All()) {
        lamp.reached[lamp.PlaceOf(found.place - lamp.corner)] = true;
        uint32_t entry = freeEntry;
        if (entry == None) {
            entry = static_cast<uint32_t>(entries.size());
            entries.emplace_back();
        } else {
            freeEntry = entries[entry].next;
        }
        entries[entry] = {number, std::exchange(firstOf[found.number], entry)};
        lamp.blocks.push_back(found.number);
    }
}

/// Whether its light flowed into one of these blocks.
bool Lamplight::Lamp::Reaches(Int3 from, Int3 to) const
{
    from = glm::max(from - corner, Int3(0)), to = glm::min(to - corner, size - 1);
    for (int z = from.z; z <= to.z; ++z)
        for (int y = from.y; y <= to.y; ++y)
            for (int x = from.x; x <= to.x; ++x)
                if (reached[PlaceOf({x, y, z})])
                    return true;
    return false;
}

uint32_t Lamplight::BehindWalls(std::span<const uint16_t> places, const Bounds& box) const
{
    const Int3 from = air->BlockAt(box.min), to = air->BlockAt(box.max);
    uint32_t hidden = 0;
    for (size_t i = 0; i < places.size(); ++i) {
        const Lamp& lamp = lamps[shownNumbers[places[i]]];
        if (!lamp.blocks.empty() && box.SquaredDistance(lamp.position) < lamp.range * lamp.range && !lamp.Reaches(from, to))
            hidden |= 1u << i;
    }
    return hidden;
}

Lamplight::Choice Lamplight::Choose(const Bounds& box, int mostPoints, int mostSpots, float deepest) const
{
    const float squaredDepth = std::min(glm::dot(box.HalfSize(), box.HalfSize()), deepest * deepest);
    Choice choice;
    float strongestLeft = 0;
    const auto leave = [&](const Chosen& lamp) {
        strongestLeft = std::max(strongestLeft, lamp.strength);
        choice.even += Even(shown[lamp.place], box);
    };
    const auto offer = [&](uint16_t place) {
        const bool point = shown[place].kind == LampDescription::Kind::Point;
        std::array<Chosen, Choice::Most>& list = point ? choice.points : choice.spots;
        int& count = point ? choice.pointCount : choice.spotCount;
        const int most = point ? mostPoints : mostSpots;
        const Chosen lamp{place, Strength(shown[place], box, squaredDepth), 1};
        if (lamp.strength <= 0)
            return;
        if (count == most) {
            const bool stronger = lamp.strength > list[most - 1].strength;
            if (point)
                leave(stronger ? list[most - 1] : lamp);
            if (!stronger)
                return;
            --count;
        }
        int at = count++;
        for (; at > 0 && list[at - 1].strength < lamp.strength; --at)
            list[at] = list[at - 1];
        list[at] = lamp;
    };

    const Int3 from = glm::max(air->BlockAt(box.min), Int3(0)), to = glm::min(air->BlockAt(box.max), air->Blocks() - 1);
    const Int3 span = glm::max(to - from + 1, Int3(0));
    if (static_cast<int64_t>(span.x) * span.y * span.z > WorthLooking) {
        for (size_t place = 0; place < shown.size(); ++place)
            if (shown[place].kind != LampDescription::Kind::Sun)
                offer(static_cast<uint16_t>(place));
    } else {
        for (const uint16_t place : loose)
            offer(place);
        askedIn.resize(lamps.size());
        ++question;
        for (int z = from.z; z <= to.z; ++z)
            for (int y = from.y; y <= to.y; ++y)
                for (int x = from.x; x <= to.x; ++x)
                    for (uint32_t at = firstOf[air->Number({x, y, z})]; at != None; at = entries[at].next) {
                        const uint16_t number = entries[at].lamp;
                        if (std::exchange(askedIn[number], question) != question && lamps[number].place >= 0)
                            offer(static_cast<uint16_t>(lamps[number].place));
                    }
    }
    if (strongestLeft > 0)
        for (int i = 0; i < choice.pointCount; ++i) {
            Chosen& lamp = choice.points[i];
            lamp.share = std::min(lamp.strength / strongestLeft - 1, 1.0f);
            choice.even += Even(shown[lamp.place], box) * (1 - lamp.share);
        }
    return choice;
}

} // namespace Engine
