#include "engine/render/Sight.h"

#include <algorithm>
#include <utility>

namespace Engine {
namespace {

constexpr float Margin = 0.002f;  ///< of the screen: an opening seen from its edge is still one
constexpr float Before = 0.03f;   ///< metres; surely in the air before a face, however its wall lies in the map
constexpr int WorthLooking = 512; ///< blocks; something larger is taken as seen

} // namespace

void Sight::Look(const AirMap& through, const ViewDescription& view)
{
    if (air == &through && version == through.Version() && viewProjection == view.viewProjection)
        return;
    air = &through;
    version = through.Version();
    viewProjection = view.viewProjection;
    const Int3 start = air->BlockAt(view.position);
    all = !air->Contains(start) || air->IsSolid(view.position);
    if (all)
        return;
    // A view that draws only a part of a shadow map now may draw another one next, and needn't look again for that.
    ViewDescription whole = view;
    const Mat4 rows = glm::transpose(view.viewProjection);
    for (int side = 0; side < 4; ++side)
        whole.planes[side] = rows[3] + rows[side / 2] * (side % 2 ? -1.0f : 1.0f);
    seen.assign(air->Count(), Nothing);
    corner = view.viewProjection * Vec4(air->Corner(Int3{0}), 1);
    for (int axis = 0; axis < 3; ++axis)
        steps[axis] = view.viewProjection[axis] * AirMap::FineSize;
    Mark(air->Number(start), Air);
    for (int i = 0; i < 8; ++i)
        Sweep(whole, start, {i & 1 ? -1 : 1, i & 2 ? -1 : 1, i & 4 ? -1 : 1});
}

int Sight::BlocksSeen() const
{
    return all ? -1 : static_cast<int>(seen.size()) - static_cast<int>(std::ranges::count(seen, uint8_t{Nothing}));
}

void Sight::Gaze::Enter(int pocket, const Window& window)
{
    if (entered >> pocket & 1)
        windows[pocket].Add(window);
    else
        windows[pocket] = window;
    entered |= 1 << pocket;
}

/// A group that is entered.
Sight::Gaze& Sight::Layer::At(int x, int y, int width)
{
    rows[y].first = std::min(rows[y].first, x);
    rows[y].last = std::max(rows[y].last, x);
    isEmpty = false;
    return gazes[x + static_cast<size_t>(width) * y];
}

/// Looks into one corner of space.
void Sight::Sweep(const ViewDescription& view, Int3 start, Int3 way)
{
    const auto ahead = glm::greaterThan(way, Int3{0});
    const Int3 home = start / GroupSize;
    Octant octant;
    octant.way = way;
    octant.first = home * GroupSize + glm::mix(Int3{GroupSize - 1}, Int3{0}, ahead);
    octant.groups = glm::mix(home + 1, air->Groups() - home, ahead);
    const Int3 blocks = octant.groups * GroupSize;
    for (Layer& layer : layers) {
        layer.gazes.resize(std::max(layer.gazes.size(), static_cast<size_t>(octant.groups.x) * octant.groups.y));
        layer.rows.resize(std::max(layer.rows.size(), static_cast<size_t>(octant.groups.y)));
    }
    for (std::vector<Gaze>& layer : gazes)
        layer.resize(std::max(layer.size(), static_cast<size_t>(blocks.x) * blocks.y));

    for (int pocket = 0; pocket < (*air)[air->Number(start)].count; ++pocket)
        Enter(octant, (start - octant.first) * way, pocket, {});
    while (!layers[0].isEmpty) {
        Layer& layer = layers[0];
        for (int y = 0; y < octant.groups.y; ++y) {
            Layer::Row& row = layer.rows[y];
            for (int x = row.first; x <= row.last; ++x) {
                Gaze& gaze = layer.gazes[x + static_cast<size_t>(octant.groups.x) * y];
                const Int3 group{x, y, octant.layer};
                if (!std::exchange(gaze.entered, uint8_t{0}))
                    continue;
                if (air->IsOpen(octant.Group(group)))
                    CrossGroup(view, octant, group, gaze.windows[0]);
                else
                    CrossBlocks(view, octant, group * GroupSize);
            }
            row = {};
        }
        layer.isEmpty = true;
        ++octant.layer;
        std::swap(layers[0], layers[1]);
        std::swap(gazes.front(), gazes.back());
    }
}

void Sight::Enter(const Octant& octant, Int3 block, int pocket, const Window& window)
{
    const Int3 group = block / GroupSize;
    Gaze& gaze = layers[group.z - octant.layer].At(group.x, group.y, octant.groups.x);
    if (air->IsOpen(octant.Group(group)))
        return gaze.Enter(0, window);
    gaze.entered = 1;
    gazes[block.z - octant.layer * GroupSize][block.x + static_cast<size_t>(octant.groups.x) * GroupSize * block.y].Enter(pocket,
                                                                                                                          window);
}

/// Looks through a group that is all air.
void Sight::CrossGroup(const ViewDescription& view, const Octant& octant, Int3 group, const Window& window)
{
    constexpr uint8_t Edge = 16 * GroupSize;
    const Int3 from = octant.Group(group) * GroupSize, end = glm::min(from + GroupSize, air->Blocks());
    for (int z = from.z; z < end.z; ++z)
        for (int y = from.y; y < end.y; ++y)
            std::fill_n(&seen[air->Number({from.x, y, z})], end.x - from.x, uint8_t{Air});
    for (int axis = 0; axis < 3; ++axis) {
        Int3 next = group;
        Window through = window;
        if (++next[axis] == octant.groups[axis] ||
            !Narrow(view, from, octant.Ahead(axis), {0, 0, Edge, Edge}, through, GroupSize))
            continue;
        if (air->IsOpen(octant.Group(next))) {
            layers[next.z - octant.layer].At(next.x, next.y, octant.groups.x).Enter(0, through);
            continue;
        }
        for (int i = 0; i < GroupSize * GroupSize; ++i) {
            Int3 block = group * GroupSize;
            block[axis] += GroupSize - 1;
            block[axis == 0 ? 1 : 0] += i % GroupSize;
            block[axis == 2 ? 1 : 2] += i / GroupSize;
            if (air->Contains(octant.Place(block)))
                LookThrough(view, octant, block, axis, {0, 0, 16, 16}, through);
        }
    }
}

/// Looks through a group block by block, from this one on.
void Sight::CrossBlocks(const ViewDescription& view, const Octant& octant, Int3 first)
{
    for (int z = 0; z < GroupSize; ++z)
        for (int y = first.y; y < first.y + GroupSize; ++y)
            for (int x = first.x; x < first.x + GroupSize; ++x) {
                Gaze& gaze = gazes[z][x + static_cast<size_t>(octant.groups.x) * GroupSize * y];
                const uint8_t entered = std::exchange(gaze.entered, uint8_t{0});
                if (!entered)
                    continue;
                const Int3 block{x, y, first.z + z};
                const std::span<const AirBlock::Pocket> pockets = (*air)[air->Number(octant.Place(block))].Pockets();
                for (int axis = 0; axis < 3; ++axis)
                    for (size_t pocket = 0; pocket < pockets.size(); ++pocket)
                        if (entered >> pocket & 1)
                            LookThrough(view, octant, block, axis, pockets[pocket].openings[octant.Ahead(axis)],
                                        gaze.windows[pocket]);
            }
}

/// Looks from a block through an opening in one of its faces, into each pocket behind it that the gaze reaches with the part of
/// the screen that is left there.
void Sight::LookThrough(const ViewDescription& view, const Octant& octant, Int3 block, int axis, const AirBlock::Opening& opening,
                        Window window)
{
    const int face = octant.Ahead(axis);
    const Int3 place = octant.Place(block);
    ++block[axis];
    const Int3 next = octant.Place(block);
    if (opening.IsShut() || !air->Contains(next) || !Narrow(view, place, face, opening, window))
        return;
    const int number = air->Number(next);
    Mark(number, Surface);
    const std::span<const AirBlock::Pocket> behind = (*air)[number].Pockets();
    for (size_t pocket = 0; pocket < behind.size(); ++pocket) {
        const AirBlock::Opening shared = opening.Shared(behind[pocket].openings[face ^ 1]);
        Window through = window;
        if (shared.IsShut() || (shared != opening && !Narrow(view, place, face, shared, through)))
            continue;
        Mark(number, Air);
        Enter(octant, block, static_cast<int>(pocket), through);
    }
}

bool Sight::Narrow(const ViewDescription& view, Int3 place, int face, const AirBlock::Opening& opening, Window& window,
                   int blocks) const
{
    const int axis = face / 2, u = axis == 0 ? 1 : 0, v = axis == 2 ? 1 : 2;
    Int3 first = place * 16;
    first[axis] += face & 1 ? 0 : 16 * blocks;
    first[u] += opening.fromU;
    first[v] += opening.fromV;
    const Vec4 from = corner + steps[0] * static_cast<float>(first.x) + steps[1] * static_cast<float>(first.y) +
                      steps[2] * static_cast<float>(first.z);
    const Vec4 alongU = steps[u] * static_cast<float>(opening.toU - opening.fromU),
               alongV = steps[v] * static_cast<float>(opening.toV - opening.fromV);
    // Corner by corner, each number of all four together.
    const auto corners = [&](int of) {
        return Vec4{from[of], from[of] + alongU[of], from[of] + alongV[of], from[of] + alongU[of] + alongV[of]};
    };
    const Vec4 depth = corners(3);
    if (std::min(std::min(depth.x, depth.y), std::min(depth.z, depth.w)) < view.nearest) {
        // An opening beside the eye has no outline on the screen: all of the window stays, if what lies behind it is in view.
        Int3 next = place;
        next[axis] += face & 1 ? -blocks : blocks;
        return view.Sees({air->Corner(next), air->Corner(next + blocks)});
    }
    const Vec4 x = corners(0) / depth, y = corners(1) / depth;
    const auto least = [](const Vec4& of) { return std::min(std::min(of.x, of.y), std::min(of.z, of.w)); };
    const auto most = [](const Vec4& of) { return std::max(std::max(of.x, of.y), std::max(of.z, of.w)); };
    window = {std::max(window.left, least(x) - Margin), std::max(window.bottom, least(y) - Margin),
              std::min(window.right, most(x) + Margin), std::min(window.top, most(y) + Margin)};
    return window.left < window.right && window.bottom < window.top;
}

template <class Counts> bool Sight::Touches(const Bounds& box, Seen least, Counts&& counts) const
{
    if (all)
        return true;
    const Int3 from = air->BlockAt(box.min), to = air->BlockAt(box.max), span = to - from + 1;
    if (!air->Contains(from) || !air->Contains(to) || static_cast<int64_t>(span.x) * span.y * span.z > WorthLooking)
        return true;
    for (int z = from.z; z <= to.z; ++z)
        for (int y = from.y; y <= to.y; ++y)
            for (int x = from.x; x <= to.x; ++x)
                if (seen[air->Number({x, y, z})] >= least && counts(Int3{x, y, z}))
                    return true;
    return false;
}

bool Sight::Sees(const Bounds& box) const
{
    return Touches(box, Surface, [](Int3) { return true; });
}

bool Sight::Sees(const Bounds& faces, Vec3 normal, float low, float high) const
{
    const Vec3 ahead = normal * Before, spread = glm::abs(normal);
    const float half = (spread.x + spread.y + spread.z) * (AirMap::BlockSize / 2);
    return Touches({faces.min + ahead, faces.max + ahead}, Air, [&](Int3 block) {
        const float middle = glm::dot(air->Corner(block) + AirMap::BlockSize / 2, normal);
        return middle + half > low && middle - half < high + Before; // the box of a turned wall is thicker than the wall
    });
}

} // namespace Engine
