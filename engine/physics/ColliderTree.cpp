#include "engine/physics/ColliderTree.h"

#include "engine/core/SceneObject.h"
#include "engine/physics/MovingBody.h"

namespace Engine {
namespace {

/// Boxes in the tree are a little larger, so that small moves leave it as it is.
constexpr float Slack = 0.1f;

} // namespace

/// Whether bodies may fall asleep on it: not on one that may fall itself.
bool ColliderTree::CarriesSleepers(const Collider& collider) { return !collider.body || collider.body->IsKinematic(); }

ColliderTree& ColliderTree::The()
{
    static ColliderTree* tree = new ColliderTree; // outlives statics that still hold colliders at exit
    return *tree;
}

void ColliderTree::TakeOut(Collider& collider)
{
    btDbvt& tree = trees[collider.layer];
    tree.remove(std::exchange(collider.leaf, nullptr));
    if (tree.empty())
        tree.clear(); // also forgets what it balanced last: the next level's tree grows as if it were the first
}

void ColliderTree::Leave(Collider& collider)
{
    if (collider.leaf) {
        TakeOut(collider);
        Disturb(collider.bounds, collider.layer);
    }
    if (std::exchange(collider.stale, false))
        std::erase(stale, &collider);
}

void ColliderTree::LookAgain(Collider& collider)
{
    if (std::exchange(collider.stale, true))
        return;
    stale.push_back(&collider);
    anyStale.store(true, std::memory_order_release);
}

void ColliderTree::KeepBalanced()
{
    for (btDbvt& tree : trees)
        if (tree.m_root)
            tree.optimizeIncremental(1);
}

void ColliderTree::RenewStale()
{
    const std::lock_guard lock(renewing);
    for (Collider* collider : stale) {
        collider->stale = false;
        const Bounds before = collider->bounds;
        const bool carried = collider->leaf && CarriesSleepers(*collider);
        collider->SettleNow();
        if (carried && (!CarriesSleepers(*collider) || before.min != collider->bounds.min || before.max != collider->bounds.max))
            Disturb(before, collider->layer);
        const int layer = collider->Object().Layer();
        if (collider->leaf && layer != collider->layer)
            TakeOut(*collider);
        collider->layer = layer;
        used |= 1u << layer;

        btDbvtVolume volume = VolumeOf(collider->bounds);
        if (!collider->leaf) {
            collider->leaf = trees[layer].insert(volume, collider);
        } else if (!collider->leaf->volume.Contain(volume)) {
            volume.Expand({Slack, Slack, Slack});
            trees[layer].update(collider->leaf, volume);
        }
    }
    stale.clear();
    anyStale.store(false, std::memory_order_release);
}

} // namespace Engine
