#include "engine/physics/Queries.h"

#include "engine/core/SceneObject.h"
#include "engine/physics/ColliderTree.h"

namespace Engine::Physics {
namespace {

/// The longest ray: beyond it, numbers of 32 bits no longer tell cells apart.
constexpr float LongestWay = 20'000;

bool IsFinite(Vec3 v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }

/// Whether a filter lets a collider of its layers be seen at all; `accepts` is asked only when it was met.
bool Sees(const QueryFilter& filter, const Collider& collider)
{
    return (!collider.trigger || filter.triggers) && !(filter.ignore && collider.Object().IsUnder(*filter.ignore));
}
bool Accepts(const QueryFilter& filter, const Collider& collider) { return !filter.accepts || filter.accepts(collider); }

/// The whole motion of a query, or zero where there is nothing to ask.
Vec3 Motion(Vec3 origin, Vec3 direction, float range)
{
    const Vec3 unit = Normalised(direction);
    return IsFinite(origin) && IsFinite(unit) && range > 0 ? unit * std::min(range, LongestWay) : Zero;
}

Hit MakeHit(Collider& collider, const Collider::Touch& touch, Vec3 origin, Vec3 motion, float radius)
{
    const Vec3 at = origin + motion * touch.at;
    return {collider, at - touch.normal * radius, touch.normal, glm::length(motion) * touch.at, touch.cell, touch.back};
}

} // namespace

Hit Ray(Vec3 origin, Vec3 direction, float range, const QueryFilter& filter)
{
    const Vec3 motion = Motion(origin, direction, range);
    if (motion == Zero)
        return {};
    const auto meets = [&](Collider& collider, Vec3 way, Collider::Touch& touch) {
        return Sees(filter, collider) && collider.Line(origin, way, filter.backFaces, touch) && Accepts(filter, collider);
    };
    Collider::Touch first;
    Collider* nearest = ColliderTree::The().First(filter.mask, origin, 0, motion, first, meets);
    return nearest ? MakeHit(*nearest, first, origin, motion, 0) : Hit{};
}

bool Line(Vec3 from, Vec3 to, const QueryFilter& filter)
{
    const Vec3 motion = Motion(from, to - from, glm::distance(from, to));
    if (motion == Zero)
        return false;
    float reach = 1;
    ColliderTree::The().Along(filter.mask, from, 0, motion, reach, [&](Collider& collider) {
        Collider::Touch touch;
        if (reach > 0 && Sees(filter, collider) && collider.Line(from, motion, filter.backFaces, touch) &&
            Accepts(filter, collider))
            reach = -1;
    });
    return reach < 0;
}

void RayAll(Vec3 origin, Vec3 direction, float range, std::vector<Hit>& hits, const QueryFilter& filter)
{
    hits.clear();
    const Vec3 motion = Motion(origin, direction, range);
    if (motion == Zero)
        return;
    const float reach = 1;
    std::vector<Collider::Touch> touches;
    ColliderTree::The().Along(filter.mask, origin, 0, motion, reach, [&](Collider& collider) {
        if (!Sees(filter, collider))
            return;
        touches.clear();
        collider.Lines(origin, motion, filter.backFaces, touches);
        if (touches.empty() || !Accepts(filter, collider))
            return;
        for (const Collider::Touch& touch : touches)
            hits.push_back(MakeHit(collider, touch, origin, motion, 0));
    });
    std::stable_sort(hits.begin(), hits.end(), [](const Hit& a, const Hit& b) { return a.distance < b.distance; });
}

Hit SphereCast(Vec3 origin, float radius, Vec3 direction, float range, const QueryFilter& filter)
{
    const Vec3 motion = Motion(origin, direction, range);
    if (motion == Zero || !(radius >= 0))
        return {};
    const auto meets = [&](Collider& collider, Vec3 way, Collider::Touch& touch) {
        return Sees(filter, collider) && collider.Sweep(origin, radius, way, false, touch) && Accepts(filter, collider);
    };
    Collider::Touch first;
    Collider* nearest = ColliderTree::The().First(filter.mask, origin, radius, motion, first, meets);
    return nearest ? MakeHit(*nearest, first, origin, motion, radius) : Hit{};
}

bool Overlaps(Vec3 centre, float radius, const QueryFilter& filter)
{
    bool found = false;
    if (IsFinite(centre) && radius >= 0)
        ColliderTree::The().Within(filter.mask, Bounds::Around(centre, Vec3{radius}), [&](Collider& collider) {
            found = Sees(filter, collider) && collider.Overlaps(centre, radius) && Accepts(filter, collider);
            return !found;
        });
    return found;
}

void OverlapAll(Vec3 centre, float radius, std::vector<Collider*>& found, const QueryFilter& filter)
{
    found.clear();
    if (IsFinite(centre) && radius >= 0)
        ColliderTree::The().Within(filter.mask, Bounds::Around(centre, Vec3{radius}), [&](Collider& collider) {
            if (Sees(filter, collider) && collider.Overlaps(centre, radius) && Accepts(filter, collider))
                found.push_back(&collider);
            return true;
        });
}

float Penetration(Vec3 centre, float radius, const Collider& collider, Vec3& direction)
{
    direction = Zero;
    if (!collider.IsActive() || !IsFinite(centre) || !(radius >= 0))
        return 0;
    ColliderTree::The().Renew();
    return collider.WayOut(centre, radius, direction);
}

} // namespace Engine::Physics
