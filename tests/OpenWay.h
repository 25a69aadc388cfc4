#pragma once
#include "engine/physics/Queries.h"
#include "game/common/KorvaneLayers.h"
#include "game/voxels/VoxelWorld.h"

#include <functional>
#include <queue>
#include <tuple>
#include <unordered_map>
#include <vector>

/// The way of a craft from one place to another through a level as it stands; empty when there is none. `shootable` says which
/// obstacles the craft may shoot its way through.
inline std::vector<Engine::Vec3> OpenWay(Engine::Vec3 from, Engine::Vec3 to,
                                         const std::function<bool(Engine::Vec3)>& shootable = {})
{
    using namespace Engine;
    constexpr float Step = 2, Craft = 0.9f, Farthest = 260; // metres, the last from the level's middle
    constexpr int Walls = Korvane::KorvaneLayers::WallMask;
    const auto key = [](Int3 p) {
        const auto part = [](int v) { return static_cast<uint64_t>(v + 512); };
        return part(p.x) << 20 | part(p.y) << 10 | part(p.z);
    };
    struct Place {
        bool fits;
        int steps = INT_MAX;
        Int3 before{0};
    };
    std::unordered_map<uint64_t, Place> places;
    struct Entry {
        int length; ///< the shortest possible length of a way over this place
        int left;   ///< the shortest possible rest of that way
        Int3 at;
        bool operator<(const Entry& other) const { return std::tie(length, left) > std::tie(other.length, other.left); }
    };
    const Int3 start(glm::round(from / Step)), goal(glm::round(to / Step));
    std::priority_queue<Entry> open({}, {{0, 0, start}});
    places[key(start)] = {true, 0, start};
    while (!open.empty() && open.top().at != goal) {
        const Int3 at = open.top().at;
        open.pop();
        const int steps = places.at(key(at)).steps + 1;
        for (const Int3 side : Korvane::Voxels::VoxelWorld::SixNeighborSteps) {
            const Int3 next = at + side;
            const Vec3 place = Vec3(next) * Step;
            if (glm::length(place) > Farthest)
                continue;
            auto [known, fresh] = places.try_emplace(key(next));
            if (fresh)
                known->second.fits = next == goal || (shootable && shootable(place)) || !Physics::Overlaps(place, Craft, Walls);
            if (!known->second.fits || known->second.steps <= steps)
                continue;
            known->second.steps = steps;
            known->second.before = at;
            const Int3 away = glm::abs(goal - next);
            const int left = away.x + away.y + away.z;
            open.push({steps + left, left, next});
        }
    }
    std::vector<Vec3> way;
    if (!open.empty())
        for (Int3 at = goal; at != start; at = places.at(key(at)).before)
            way.insert(way.begin(), Vec3(at) * Step);
    return way;
}
