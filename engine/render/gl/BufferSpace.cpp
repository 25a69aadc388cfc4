#include "engine/render/gl/BufferSpace.h"

#include <utility>

namespace Engine {

uint32_t BufferSpace::Take(uint32_t count)
{
    for (auto hole = holes.begin(); hole != holes.end(); ++hole) {
        const auto [first, room] = *hole;
        if (room < count)
            continue;
        holes.erase(hole);
        if (room > count)
            holes.emplace(first + count, room - count);
        return first;
    }
    return None;
}

void BufferSpace::GiveBack(uint32_t first, uint32_t count)
{
    if (count == 0)
        return;
    auto next = holes.lower_bound(first);
    if (next != holes.end() && next->first == first + count) {
        count += next->second;
        next = holes.erase(next);
    }
    if (next != holes.begin())
        if (auto before = std::prev(next); before->first + before->second == first) {
            before->second += count;
            return;
        }
    holes.emplace_hint(next, first, count);
}

void BufferSpace::Grow(uint32_t toSize)
{
    const uint32_t from = std::exchange(size, toSize);
    GiveBack(from, toSize - from);
}

void BufferSpace::Clear()
{
    holes.clear();
    size = 0;
}

} // namespace Engine
