#include "engine/render/Sight.h"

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
    seen.assign(air->Count(), Nothing);
    count = 0;
    corner = view.viewProjection * Vec4(air->Corner(Int3{0}), 1);
    for (int axis = 0; axis < 3; ++axis)
        steps[axis] = view.viewProjection[axis] * AirMap::FineSize;
    for (int octant = 0; octant < 8; ++octant)
        Sweep(view, start, {octant & 1 ? -1 : 1, octant & 2 ? -1 : 1, octant & 4 ? -1 : 1});
}

void Sight::Gaze::Enter(int pocket, const Window& window)
{
    if (entered >> pocket & 1)
        windows[pocket].Add(window);
    else
        windows[pocket] = window;
    entered |= 1 << pocket;
}

/// A block that is entered.
Sight::Gaze& Sight::Layer::At(int x, int y, int width)
{
    rows[y].first = std::min(rows[y].first, x);
    rows[y].last = std::max(rows[y].last, x);
    isEmpty = false;
    return gazes[x + static_cast<size_t>(width) * y];
}

/// Looks into one corner of space: `way` is 1 or −1 along each axis. Places within it are counted from `start`.
void Sight::Sweep(const ViewDescription& view, Int3 start, Int3 way)
{
    const Int3 end = glm::mix(start + 1, air->Blocks() - start, glm::greaterThan(way, Int3{0}));
    for (Layer& layer : layers) {
        layer.gazes.resize(std::max(layer.gazes.size(), static_cast<size_t>(end.x) * end.y));
        layer.rows.resize(std::max(layer.rows.size(), static_cast<size_t>(end.y)));
    }
    const std::array<int, 3> ahead{way.x > 0 ? 0 : 1, way.y > 0 ? 2 : 3, way.z > 0 ? 4 : 5}; // faces

    const int home = air->Number(start);
    for (int pocket = 0; pocket < (*air)[home].count; ++pocket)
        layers[0].At(0, 0, end.x).Enter(pocket, {});
    Mark(home, Air);
    for (int z = 0; z < end.z && !layers[0].isEmpty; ++z, std::swap(layers[0], layers[1])) {
        Layer& layer = layers[0];
        for (int y = 0; y < end.y; ++y) {
            Layer::Row& row = layer.rows[y];
            for (int x = row.first; x <= row.last; ++x) {
                Gaze& gaze = layer.gazes[x + static_cast<size_t>(end.x) * y];
                const uint8_t entered = std::exchange(gaze.entered, uint8_t{0});
                if (!entered)
                    continue;
                const Int3 from{x, y, z}, place = start + from * way;
                const std::span<const AirBlock::Pocket> pockets = (*air)[air->Number(place)].Pockets();
                for (int axis = 0; axis < 3; ++axis) {
                    if (from[axis] + 1 == end[axis])
                        continue;
                    const auto enter = [&](int pocket, const Window& window) {
                        (axis == 2 ? layers[1] : layer).At(x + (axis == 0), y + (axis == 1), end.x).Enter(pocket, window);
                    };
                    for (size_t pocket = 0; pocket < pockets.size(); ++pocket)
                        if (entered >> pocket & 1)
                            LookThrough(view, place, ahead[axis], pockets[pocket].openings[ahead[axis]], gaze.windows[pocket],
                                        enter);
                }
            }
            row = {};
        }
        layer.isEmpty = true;
    }
    for (Layer& layer : layers)
        layer.isEmpty = true;
}

/// Looks from a block through an opening in one of its faces. `enter` gets each pocket behind it that the gaze reaches, and
/// the part of the screen that is left there.
template <class Enter>
void Sight::LookThrough(const ViewDescription& view, Int3 place, int face, const AirBlock::Opening& opening, Window window,
                        Enter&& enter)
{
    if (opening.IsShut() || !Narrow(view, place, face, opening, window))
        return;
    Int3 next = place;
    next[face / 2] += face & 1 ? -1 : 1;
    const int number = air->Number(next);
    Mark(number, Surface);
    const std::span<const AirBlock::Pocket> behind = (*air)[number].Pockets();
    for (size_t pocket = 0; pocket < behind.size(); ++pocket) {
        const AirBlock::Opening shared = opening.Shared(behind[pocket].openings[face ^ 1]);
        Window through = window;
        if (shared.IsShut() || (shared != opening && !Narrow(view, place, face, shared, through)))
            continue;
        Mark(number, Air);
        enter(static_cast<int>(pocket), through);
    }
}

bool Sight::Narrow(const ViewDescription& view, Int3 place, int face, const AirBlock::Opening& opening, Window& window) const
{
    const int axis = face / 2, u = axis == 0 ? 1 : 0, v = axis == 2 ? 1 : 2;
    Int3 first = place * 16;
    first[axis] += face & 1 ? 0 : 16;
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
        // An opening beside the eye has no outline on the screen: all of the window stays, if the block is in view.
        Int3 next = place;
        next[axis] += face & 1 ? -1 : 1;
        const Vec3 at = air->Corner(next);
        return view.Sees({at, at + AirMap::BlockSize});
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
