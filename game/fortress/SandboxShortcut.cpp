#include "game/fortress/SandboxShortcut.h"

#include "game/facility/DoorPlacement.h"

namespace Korvane::Facility {
namespace {

using namespace FacilityBuilder;
using namespace SandboxFacilityPlan;

class Shortcut {
public:
    explicit Shortcut(FacilityLayout& layout) : layout(layout)
    {
        for (size_t i = 0; i < layout.rooms.size(); ++i) {
            way.push_back(layout.rooms[i].box);
            if (i < layout.corridors.size())
                way.push_back(layout.corridors[i]);
        }
    }

    void Add()
    {
        constexpr size_t LeastSkipped = 3;
        for (size_t i = 0; i < way.size(); ++i)
            for (size_t j = i + LeastSkipped; j + 2 <= way.size(); ++j) // never into the last room
                for (const int along : {0, 2})
                    Consider(i, j, along);
        if (best.score > 0)
            Dig();
    }

private:
    static constexpr float Half = 3, Height = 6, LeastOverlap = 7;

    struct Passage {
        float score = 0;
        int along = 0;
        float from = 0, to = 0, middle = 0, floor = 0;

        float Gap() const { return std::abs(to - from); }
        float Sign() const { return from <= to ? 1.0f : -1.0f; }
        FacilityBox Between(float a, float b, float pad, BoxKind kind) const
        {
            FacilityBox box{.kind = kind, .axis = along};
            box.min[along] = std::min(a, b), box.max[along] = std::max(a, b);
            box.min[2 - along] = middle - Half - pad, box.max[2 - along] = middle + Half + pad;
            box.min.y = floor - pad, box.max.y = floor + Height + pad;
            return box;
        }
    };

    void Consider(size_t i, size_t j, int along)
    {
        constexpr float Shortest = 1.5f, Longest = 45, FromOthers = 2;
        const FacilityBox &a = way[i], &b = way[j];
        const Vec3 low = glm::max(a.min, b.min), high = glm::min(a.max, b.max);
        const int lateral = 2 - along;
        if (high.y - low.y < LeastOverlap || high[lateral] - low[lateral] < LeastOverlap || high[along] >= low[along])
            return;
        const bool forward = a.max[along] < b.min[along];
        Passage passage{.along = along,
                        .from = (forward ? a.max : a.min)[along],
                        .to = (forward ? b.min : b.max)[along],
                        .middle = (low[lateral] + high[lateral]) / 2,
                        .floor = low.y + 0.5f};
        passage.score = 100 * static_cast<float>(j - i) - passage.Gap();
        if (passage.Gap() < Shortest || passage.Gap() > Longest || passage.score <= best.score)
            return;
        const FacilityBox tunnel = passage.Between(passage.from, passage.to, 0, BoxKind::Duct);
        for (size_t k = 0; k < way.size(); ++k)
            if (k != i && k != j && Overlaps(tunnel, way[k], FromOthers))
                return;
        for (const size_t k : {i, j})
            for (const Slab& slab : {Bulkhead, Grate})
                if (k == static_cast<size_t>(2 * slab.corridor + 1) && Near(slab, way[k], tunnel))
                    return;
        best = passage;
    }

    /// Whether it would open beside what bars the corridor.
    static bool Near(const Slab& slab, const FacilityBox& corridor, const FacilityBox& tunnel)
    {
        const int axis = corridor.axis;
        const float middle = corridor.Center()[axis], reach = 3 + slab.thickness / 2;
        return tunnel.min[axis] < middle + reach && tunnel.max[axis] > middle - reach;
    }

    void Dig()
    {
        constexpr float ThinWall = 4.5f, Plug = 1.5f, Overhang = 0.6f, Pad = 0.5f;
        const float s = best.Sign(), from = best.from, to = best.to;
        const auto add = [&](float a, float b, float pad, BoxKind kind) {
            layout.boxes.push_back(best.Between(a, b, pad, kind));
        };
        const auto seal = [&](float a, float b) {
            layout.shortcutSeals.push_back(best.Between(a, b, 0, BoxKind::Shortcut).Center());
        };
        layout.shortcutDuct = best.Gap() > ThinWall;
        if (layout.shortcutDuct) {
            add(from + Plug * s, to - Plug * s, 0, BoxKind::Duct);
            add(from - Overhang * s, from + (Plug + 0.1f) * s, Pad, BoxKind::Shortcut);
            add(to - (Plug + 0.1f) * s, to + Overhang * s, Pad, BoxKind::Shortcut);
            seal(from, from + Plug * s);
            seal(to - Plug * s, to);
        } else {
            add(from - Overhang * s, to + Overhang * s, Pad, BoxKind::Shortcut);
            seal(from, to);
        }
        layout.hasShortcut = true;
        layout.shortcutLength = best.Gap();
        constexpr float Before = 5;
        Vec3 out{0};
        out[best.along] = s * (best.Gap() / 2 + Before);
        const Vec3 middle = best.Between(from, to, 0, BoxKind::Duct).Center();
        layout.shortcutFrom = middle - out;
        layout.shortcutTo = middle + out;
    }

    FacilityLayout& layout;
    std::vector<FacilityBox> way; ///< rooms and corridors as one comes through them
    Passage best;
};

} // namespace

void SandboxFacilityPlan::AddShortcut(FacilityLayout& layout) { Shortcut(layout).Add(); }

} // namespace Korvane::Facility
