#include "game/campaign/WayMap.h"

#include <array>
#include <climits>
#include <utility>

namespace Korvane::Gameplay {

WayMap::WayMap(std::shared_ptr<const CraftRoom> known, Vec3 goal, int throughBarrier)
    : room(std::move(known)), throughBarrier(throughBarrier), away(room->Count(), Unreached)
{
    Spread(Nearest(goal, Close, [&](Int3 place) { return room->Fits(place); })); // the goal may lie inside of something
}

template <class Counts> std::vector<Int3> WayMap::Nearest(Vec3 position, int farthest, Counts&& counts) const
{
    const Int3 middle = room->PlaceAt(position);
    std::vector<Int3> found;
    for (int reach = 0; reach <= farthest && found.empty(); ++reach)
        for (int z = -reach; z <= reach; ++z)
            for (int y = -reach; y <= reach; ++y)
                for (int x = -reach; x <= reach; ++x)
                    if (const Int3 place = middle + Int3{x, y, z}; room->Contains(place) && counts(place))
                        found.push_back(place);
    return found;
}

/// The nearest places first.
void WayMap::Spread(const std::vector<Int3>& from)
{
    constexpr int Rings = CraftRoom::DearestStep + 1;
    std::array<std::vector<int>, Rings> rings; // places by how far away they are, used again in turns
    for (const Int3 place : from) {
        away[room->Number(place)] = 0;
        rings[0].push_back(room->Number(place));
    }
    size_t left = from.size();
    for (int distance = 0; left > 0 && distance < Unreached - Rings; ++distance) {
        const std::vector<int> ring = std::exchange(rings[distance % Rings], {});
        left -= ring.size();
        for (const int number : ring) {
            if (away[number] != distance) // a shorter way led there
                continue;
            room->EachWay(room->Place(number), throughBarrier, [&](Int3 next, int cost) {
                uint16_t& known = away[room->Number(next)];
                if (distance + cost >= known)
                    return;
                known = static_cast<uint16_t>(distance + cost);
                rings[known % Rings].push_back(room->Number(next));
                ++left;
            });
        }
    }
}

std::vector<Int3> WayMap::Near(Vec3 position, const std::function<bool(Int3)>& counts, int farthest) const
{
    return Nearest(position, farthest,
                   [&](Int3 place) { return away[room->Number(place)] != Unreached && (!counts || counts(place)); });
}

std::vector<Int3> WayMap::From(Int3 place) const
{
    std::vector<Int3> way{place};
    for (int left = away[room->Number(place)]; left > 0;) {
        int least = INT_MAX;
        room->EachWay(way.back(), throughBarrier, [&](Int3 next, int cost) {
            if (const int beyond = away[room->Number(next)]; beyond < left && beyond + cost < least) {
                least = beyond + cost;
                place = next;
            }
        });
        if (least == INT_MAX)
            break; // something has closed the way since
        way.push_back(place);
        left = away[room->Number(place)];
    }
    return way;
}

} // namespace Korvane::Gameplay
