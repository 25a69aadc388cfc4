#include "game/fx/LightningPath.h"

#include "engine/core/Random.h"

namespace Korvane::FX::LightningPath {

namespace {

constexpr float JagEachMetre = 0.22f, WidestJag = 1.4f;
constexpr float FinerBy = 0.6f; ///< from one halving to the next

/// Moves the points between two others across the bolt: one large bend in the middle, finer jitter toward the ends.
void Kink(Vec3* leg, int a, int b, Vec3 axis, float jag)
{
    Random& dice = EffectRandom();
    while (b - a > 1) {
        const Vec3 way = dice.OnUnitSphere();
        const Vec3 off = way * (jag * dice.Range(0.45f, 1.0f));
        const int middle = (a + b) / 2;
        const float share = static_cast<float>(middle - a) / static_cast<float>(b - a);
        leg[middle] = Lerp(leg[a], leg[b], share) + off - axis * glm::dot(off, axis);
        jag *= FinerBy;
        Kink(leg, a, middle, axis, jag);
        a = middle;
    }
}

} // namespace

void Add(std::vector<Vec3>& path, Vec3 to)
{
    const Vec3 from = path.back();
    const float length = glm::distance(from, to);
    Vec3 leg[PointsPerLeg + 1];
    leg[0] = from;
    leg[PointsPerLeg] = to;
    Kink(leg, 0, PointsPerLeg, length > 1e-4f ? (to - from) / length : Forward, std::min(JagEachMetre * length, WidestJag));
    path.insert(path.end(), leg + 1, leg + PointsPerLeg + 1);
}

} // namespace Korvane::FX::LightningPath
