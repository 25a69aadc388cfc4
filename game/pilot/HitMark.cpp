#include "game/pilot/HitMark.h"

#include "engine/core/Random.h"

namespace Korvane::Gameplay {

void HitMarks::Add(std::vector<HitMark>& marks, Vec3 dir, bool hull, float time)
{
    constexpr float Scatter = 7;
    const Vec3 from = Normalised(dir);
    if (marks.size() >= Most) {
        const auto shield = std::ranges::find(marks, false, &HitMark::hull);
        marks.erase(shield == marks.end() ? marks.begin() : shield);
    }
    marks.push_back({from == Zero ? EffectRandom().OnUnitSphere() : from, hull, time, Scatter * EffectRandom().InUnitCircle(),
                     Scatter * EffectRandom().InUnitCircle()});
}

void HitMarks::Repair(std::vector<HitMark>& marks, float share)
{
    const auto scars = std::ranges::count_if(marks, &HitMark::hull);
    int mended = share < 0.999f ? Round(Clamp01(share) * static_cast<float>(scars)) : static_cast<int>(scars);
    std::erase_if(marks, [&](const HitMark& mark) { return mark.hull && mended-- > 0; });
}

} // namespace Korvane::Gameplay
