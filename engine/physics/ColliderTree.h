#pragma once
#include "engine/physics/Collider.h"

#include <BulletCollision/BroadphaseCollision/btDbvt.h>

#include <array>
#include <atomic>
#include <bit>
#include <mutex>
#include <utility>
#include <vector>

namespace Engine {

/// All active colliders, sorted by place, in a tree for each layer: a shot never comes across debris. Whatever was made or
/// moved since the last question is looked at before the next is answered; answers may be given on many threads at once.
class ColliderTree {
public:
    static ColliderTree& The();

    void LookAgain(Collider& collider); ///< it is new, moved, or changed its shape
    void Leave(Collider& collider);
    void Renew()
    {
        if (anyStale.load(std::memory_order_acquire))
            RenewStale();
    }
    void KeepBalanced();

    /// Something was carved, moved or went away here, so that the next step wakes what leaned on it.
    struct Disturbance {
        Bounds box;
        int layer;
        int64_t number;
    };
    void Disturb(const Bounds& box, int layer) { disturbed.push_back({box, layer, ++disturbances}); }
    int64_t Disturbances() const { return disturbances; } ///< ever, to tell what came after a moment
    /// The disturbances since the last call; they stay readable until the next one.
    const std::vector<Disturbance>& TakeDisturbed()
    {
        Renew();
        taken.clear();
        taken.swap(disturbed); // both keep their memory: moving drones disturb in every step
        return taken;
    }

    /// Calls `visit` for colliders that a moving sphere (or point) may meet, the nearest boxes first. `reach` is the
    /// share of the motion that still counts; `visit` may lower it.
    template <class Visit> void Along(uint32_t layers, Vec3 origin, float radius, Vec3 motion, const float& reach, Visit&& visit)
    {
        Renew();
        const Beam beam(origin, radius, motion);
        for (uint32_t left = layers & used; left; left &= left - 1)
            if (const btDbvtNode* root = trees[std::countr_zero(left)].m_root; root && beam.Enters(root->volume) <= reach)
                Along(*root, beam, reach, visit);
    }
    /// The collider that a moving sphere (or point) meets first, and where. `meets(collider, motion, touch)` answers for
    /// one of them over what is left of the motion.
    template <class Meets>
    Collider* First(uint32_t layers, Vec3 origin, float radius, Vec3 motion, Collider::Touch& first, Meets&& meets)
    {
        Collider* nearest = nullptr;
        first.at = 1;
        Along(layers, origin, radius, motion, first.at, [&](Collider& collider) {
            Collider::Touch touch;
            if (!meets(collider, motion * first.at, touch))
                return;
            touch.at *= first.at;
            first = touch;
            nearest = &collider;
        });
        return nearest;
    }
    /// Calls `visit` for colliders whose boxes touch this one, until it answers false.
    template <class Visit> void Within(uint32_t layers, const Bounds& box, Visit&& visit)
    {
        Renew();
        const btDbvtVolume volume = VolumeOf(box);
        for (uint32_t left = layers & used; left; left &= left - 1)
            if (const btDbvtNode* root = trees[std::countr_zero(left)].m_root; root && !Within(*root, volume, visit))
                return;
    }

private:
    struct Beam {
        Vec3 origin, inverse;
        float radius;

        Beam(Vec3 from, float r, Vec3 motion) : origin(from), radius(r)
        {
            for (int axis = 0; axis < 3; ++axis) // never infinite: a border times infinity would be no number
                inverse[axis] = 1 / (std::abs(motion[axis]) < 1e-12f ? std::copysign(1e-12f, motion[axis]) : motion[axis]);
        }
        /// The share of the motion at which it enters the box, or infinity.
        float Enters(const btDbvtVolume& box) const
        {
            float from = 0, to = INFINITY;
            for (int axis = 0; axis < 3; ++axis) {
                const float a = (box.Mins()[axis] - radius - origin[axis]) * inverse[axis],
                            b = (box.Maxs()[axis] + radius - origin[axis]) * inverse[axis];
                from = std::max(from, std::min(a, b));
                to = std::min(to, std::max(a, b));
            }
            return from <= to ? from : INFINITY;
        }
    };

    template <class Visit> static void Along(const btDbvtNode& node, const Beam& beam, const float& reach, Visit& visit)
    {
        if (node.isleaf()) {
            if (Collider& collider = *static_cast<Collider*>(node.data); !collider.IsCondemned())
                visit(collider);
            return;
        }
        const btDbvtNode *near = node.childs[0], *far = node.childs[1];
        float nearAt = beam.Enters(near->volume), farAt = beam.Enters(far->volume);
        if (farAt < nearAt) {
            std::swap(near, far);
            std::swap(nearAt, farAt);
        }
        if (nearAt <= reach)
            Along(*near, beam, reach, visit);
        if (farAt <= reach)
            Along(*far, beam, reach, visit);
    }
    template <class Visit> static bool Within(const btDbvtNode& node, const btDbvtVolume& box, Visit& visit)
    {
        if (!Intersect(node.volume, box))
            return true;
        if (node.isleaf()) {
            Collider& collider = *static_cast<Collider*>(node.data);
            return collider.IsCondemned() || visit(collider);
        }
        return Within(*node.childs[0], box, visit) && Within(*node.childs[1], box, visit);
    }
    static btDbvtVolume VolumeOf(const Bounds& box)
    {
        return btDbvtVolume::FromMM({box.min.x, box.min.y, box.min.z}, {box.max.x, box.max.y, box.max.z});
    }
    void RenewStale();
    void TakeOut(Collider& collider);
    static bool CarriesSleepers(const Collider& collider);

    std::array<btDbvt, 32> trees;
    uint32_t used = 0; ///< a bit for each tree that ever held something
    std::vector<Collider*> stale;
    std::vector<Disturbance> disturbed, taken;
    int64_t disturbances = 0;
    std::atomic<bool> anyStale = false;
    std::mutex renewing;
};

} // namespace Engine
