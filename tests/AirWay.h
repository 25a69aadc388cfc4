#pragma once
#include "game/facility/SpaceShape.h"

#include <map>
#include <queue>
#include <tuple>
#include <vector>

/// The way of a craft from one place to another through the spaces of a plan, metre by metre; empty when there is none. Doors,
/// bulkheads and grates don't count: they open, or can be shot.
inline std::vector<Engine::Vec3> AirWay(const std::vector<Korvane::Facility::FacilityBox>& boxes, Engine::Vec3 from,
                                        Engine::Vec3 to, float craft = 0.9f)
{
    using namespace Korvane::Facility;
    using Engine::Int3, Engine::Vec3;
    std::vector<const FacilityBox*> spaces;
    for (const FacilityBox& box : boxes)
        if (box.IsSpace())
            spaces.push_back(&box);
    const auto open = [&](Vec3 p) {
        return std::ranges::any_of(spaces, [&](const FacilityBox* box) { return Inside(p, *box) && SpaceSdf(p, *box) < 0; });
    };
    const auto fits = [&](Int3 place) {
        for (int axis = 0; axis < 3; ++axis)
            for (const float side : {-craft, craft}) {
                Vec3 p(place);
                p[axis] += side;
                if (!open(p))
                    return false;
            }
        return true;
    };
    const Int3 start(glm::round(from)), goal(glm::round(to));
    const auto key = [](Int3 p) { return std::tuple(p.x, p.y, p.z); };
    std::map<std::tuple<int, int, int>, Int3> cameFrom{{key(goal), goal}}; // searched backwards, so that it can be read forwards
    std::queue<Int3> next({goal});
    for (; !next.empty() && !cameFrom.contains(key(start)); next.pop())
        for (const Int3 step : {Int3{1, 0, 0}, Int3{-1, 0, 0}, Int3{0, 1, 0}, Int3{0, -1, 0}, Int3{0, 0, 1}, Int3{0, 0, -1}})
            if (const Int3 place = next.front() + step; !cameFrom.contains(key(place)) && fits(place)) {
                cameFrom.emplace(key(place), next.front());
                next.push(place);
            }
    std::vector<Vec3> way;
    if (cameFrom.contains(key(start)))
        for (Int3 place = start; place != goal; place = cameFrom.at(key(place)))
            way.push_back(Vec3(place));
    return way;
}

inline bool HasAirWay(const std::vector<Korvane::Facility::FacilityBox>& boxes, Engine::Vec3 from, Engine::Vec3 to)
{
    return !AirWay(boxes, from, to).empty();
}
