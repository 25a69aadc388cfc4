#include "engine/render/Sight.h"

namespace Engine {
namespace {

constexpr float Margin = 0.002f;   ///< of the screen: an opening seen from its edge is still one
constexpr int MostBlocks = 12'000; ///< that it looks through: about 2 ms. Only open country has more, where walls hide little
constexpr int RestAfter = 30;      ///< frames, when there were more
constexpr int WorthLooking = 512;  ///< blocks; something larger is taken as seen

} // namespace

void Sight::Look(const AirMap& through, const ViewDescription& view)
{
    air = &through;
    const Int3 start = air->BlockAt(view.position);
    rest = std::max(rest - 1, 0);
    all = rest > 0 || !air->Contains(start) || air->IsSolid(view.position);
    if (all)
        return;
    all = !flood.Run(*air, start, Window{}, MostBlocks,
                     [&](Int3 place, int face, const AirBlock::Opening& opening, Window& window) {
                         return Narrow(view, place, face, opening, window);
                     });
    rest = all ? RestAfter : 0;
}

bool Sight::Narrow(const ViewDescription& view, Int3 place, int face, const AirBlock::Opening& opening, Window& window) const
{
    const int axis = face / 2, u = axis == 0 ? 1 : 0, v = axis == 2 ? 1 : 2;
    const Vec3 corner = air->Corner(place);
    Window seen{INFINITY, INFINITY, -INFINITY, -INFINITY};
    for (int i = 0; i < 4; ++i) {
        Vec3 point = corner;
        point[axis] += face & 1 ? 0 : AirMap::BlockSize;
        point[u] += AirMap::FineSize * static_cast<float>(i & 1 ? opening.toU : opening.fromU);
        point[v] += AirMap::FineSize * static_cast<float>(i & 2 ? opening.toV : opening.fromV);
        const Vec4 clip = view.viewProjection * Vec4(point, 1);
        if (clip.w < view.nearest) {
            // An opening beside the eye has no outline on the screen: all of the window stays, if the block is in view.
            Int3 next = place;
            next[axis] += face & 1 ? -1 : 1;
            const Vec3 from = air->Corner(next);
            return view.Sees({from, from + AirMap::BlockSize});
        }
        const Vec2 at = Vec2(clip) / clip.w;
        seen.Add({at.x, at.y, at.x, at.y});
    }
    window = {std::max(window.left, seen.left - Margin), std::max(window.bottom, seen.bottom - Margin),
              std::min(window.right, seen.right + Margin), std::min(window.top, seen.top + Margin)};
    return window.left < window.right && window.bottom < window.top;
}

bool Sight::Sees(const Bounds& box) const
{
    if (all)
        return true;
    const Int3 from = air->BlockAt(box.min), to = air->BlockAt(box.max), span = to - from + 1;
    if (!air->Contains(from) || !air->Contains(to) || static_cast<int64_t>(span.x) * span.y * span.z > WorthLooking)
        return true;
    for (int z = from.z; z <= to.z; ++z)
        for (int y = from.y; y <= to.y; ++y)
            for (int x = from.x; x <= to.x; ++x)
                if (flood.Reached(air->Number({x, y, z})))
                    return true;
    return false;
}

} // namespace Engine
