#pragma once
#include "game/facility/SpaceShape.h"

#include <queue>
#include <set>
#include <tuple>
#include <vector>

/// Whether a craft gets from one place to another through the spaces of a plan. Doors, bulkheads and grates don't count: they
/// open, or can be shot.
inline bool HasAirWay(const std::vector<Korvane::Facility::FacilityBox>& boxes, Engine::Vec3 from, Engine::Vec3 to)
{
    using namespace Korvane::Facility;
    using Engine::Int3, Engine::Vec3;
    constexpr float Craft = 0.9f;
    std::vector<const FacilityBox*> spaces;
    for (const FacilityBox& box : boxes)
        if (box.IsSpace())
            spaces.push_back(&box);
    const auto open = [&](Vec3 p) {
        return std::ranges::any_of(spaces, [&](const FacilityBox* box) { return Inside(p, *box) && SpaceSdf(p, *box) < 0; });
    };
    const auto fits = [&](Int3 place) {
        for (int axis = 0; axis < 3; ++axis)
            for (const float side : {-Craft, Craft}) {
                Vec3 p(place);
                p[axis] += side;
                if (!open(p))
                    return false;
            }
        return true;
    };
    const Int3 goal(glm::round(to));
    std::queue<Int3> next({Int3(glm::round(from))});
    std::set<std::tuple<int, int, int>> seen;
    while (!next.empty()) {
        const Int3 place = next.front();
        next.pop();
        if (!seen.emplace(place.x, place.y, place.z).second || !fits(place))
            continue;
        if (place == goal)
            return true;
        for (const Int3 step : {Int3{1, 0, 0}, Int3{-1, 0, 0}, Int3{0, 1, 0}, Int3{0, -1, 0}, Int3{0, 0, 1}, Int3{0, 0, -1}})
            next.push(place + step);
    }
    return false;
}
