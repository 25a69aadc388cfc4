#include "engine/physics/LooseContacts.h"

#include "engine/core/SceneObject.h"
#include "engine/jobs/Jobs.h"
#include "engine/physics/ColliderTree.h"
#include "engine/physics/LooseBody.h"
#include "engine/physics/LooseSolver.h"

#include <utility>

namespace Engine {
namespace {

/// Metres a second at which pieces that overlap are pushed apart: born in a tight hole, they don't explode.
constexpr float GentlePush = 2.5f;

btVector3 ToBullet(Vec3 v) { return {v.x, v.y, v.z}; }

LooseBody* BodyOf(const btCollisionObject& object) { return static_cast<LooseBody*>(object.getUserPointer()); }

/// Of all contacts on one side, the four that hold the piece best: far apart, but deep before all.
struct Holding {
    std::array<const BallContact*, 5> best{}; ///< toward four corners, and the deepest
    std::array<float, 4> score;

    void Consider(const BallContact& contact, float u, float v)
    {
        if (!best[4] || contact.distance < best[4]->distance)
            best[4] = &contact;
        const float depth = -8 * contact.distance;
        const std::array<float, 4> scores{u + v + depth, u - v + depth, -u + v + depth, -u - v + depth};
        for (int corner = 0; corner < 4; ++corner)
            if (!best[corner] || scores[corner] > score[corner]) {
                best[corner] = &contact;
                score[corner] = scores[corner];
            }
    }
    int Choose(std::array<const BallContact*, 4>& chosen) const
    {
        constexpr float AsDeep = 0.002f;
        int count = 0;
        for (int corner = 0; corner < 4; ++corner)
            if (std::find(chosen.begin(), chosen.begin() + count, best[corner]) == chosen.begin() + count)
                chosen[count++] = best[corner];
        if (std::all_of(chosen.begin(), chosen.begin() + count,
                        [&](auto* contact) { return contact->distance > best[4]->distance + AsDeep; }))
            chosen[count < 4 ? count++ : 3] = best[4];
        return count;
    }
};

btManifoldPoint MakePoint(const BallContact& contact, const Collider& own, const btCollisionObject& first,
                          const btCollisionObject& second, bool swapped, float deepest)
{
    const float distance = std::max(contact.distance, -deepest);
    const btVector3 onPiece = ToBullet(contact.point + contact.normal * distance), onOther = ToBullet(contact.point);
    const btVector3 &onFirst = swapped ? onOther : onPiece, &onSecond = swapped ? onPiece : onOther;
    btManifoldPoint point(first.getWorldTransform().invXform(onFirst), second.getWorldTransform().invXform(onSecond),
                          ToBullet(swapped ? -contact.normal : contact.normal), distance);
    point.m_positionWorldOnA = onFirst;
    point.m_positionWorldOnB = onSecond;
    point.m_combinedFriction = (own.friction + contact.with->friction) * 0.5f;
    point.m_combinedRestitution = std::max(own.bounce, contact.with->bounce);
    point.m_index0 = contact.ball->id;
    point.m_index1 = static_cast<int>(contact.with->Ticket().slot);
    return point;
}

} // namespace

LooseContacts::LooseContacts(const btCollisionAlgorithmConstructionInfo& info, const btCollisionObjectWrapper* a,
                             const btCollisionObjectWrapper* b)
    : btActivatingCollisionAlgorithm(info, a, b), first(*a->getCollisionObject()), second(*b->getCollisionObject())
{
}

LooseContacts::~LooseContacts()
{
    for (btPersistentManifold* manifold : manifolds)
        if (manifold)
            m_dispatcher->releaseManifold(manifold);
}

btCollisionAlgorithm* LooseContacts::Maker::CreateCollisionAlgorithm(btCollisionAlgorithmConstructionInfo& info,
                                                                     const btCollisionObjectWrapper* a,
                                                                     const btCollisionObjectWrapper* b)
{
    return new (info.m_dispatcher1->allocateCollisionAlgorithm(sizeof(LooseContacts))) LooseContacts(info, a, b);
}

void LooseContacts::getAllContactManifolds(btManifoldArray& all)
{
    for (btPersistentManifold* manifold : manifolds)
        if (manifold)
            all.push_back(manifold);
}

void LooseContacts::processCollision(const btCollisionObjectWrapper*, const btCollisionObjectWrapper*,
                                     const btDispatcherInfo& info, btManifoldResult*)
{
    GetReady();
    Find(info.m_timeStep);
    HandOver(info.m_timeStep);
}

/// A kinematic body's colliders hold others. Its own shape would take 30 ms for a falling tower, and tells no more than about
/// which point it turns.
static bool NeedsShape(const LooseBody& body) { return !body.IsKinematic() || body.Spin() != Zero; }

void LooseContacts::GetReady()
{
    for (const btCollisionObject* object : {&first, &second})
        if (const LooseBody* body = BodyOf(*object); body && NeedsShape(*body))
            body->Piece();
}

void LooseContacts::Find(float seconds)
{
    piece = BodyOf(first);
    LooseBody* other = BodyOf(second);
    // The balls of the smaller piece are held by the shape of the larger one, or of whatever moves by itself.
    const auto isSmaller = [](LooseBody& a, LooseBody& b) { return a.Piece().shape.balls.size() < b.Piece().shape.balls.size(); };
    swapped = !piece || piece->IsKinematic() || (other && !other->IsKinematic() && isSmaller(*other, *piece));
    if (swapped)
        std::swap(piece, other);

    thread_local std::vector<BallContact> contacts;
    contacts.clear();
    held.clear();
    touches.clear();
    piece->FindContacts(other, seconds, contacts, touches);
    if (contacts.empty())
        return;

    // Sides are told apart along the axes of what is touched, where most contacts are square to one of them.
    const Mat3& frame = contacts[0].with->Turn();
    std::array<Holding, Sides> sides;
    for (const BallContact& contact : contacts) {
        const Vec3 normal = contact.normal * frame, size = glm::abs(normal), point = contact.point * frame;
        const int axis = size.x >= size.y ? (size.x >= size.z ? 0 : 2) : (size.y >= size.z ? 1 : 2);
        sides[axis * 2 + (normal[axis] > 0)].Consider(contact, point[(axis + 1) % 3], point[(axis + 2) % 3]);
    }
    for (int side = 0; side < Sides; ++side) {
        if (!sides[side].best[4])
            continue;
        std::array<const BallContact*, 4> chosen;
        const int count = sides[side].Choose(chosen);
        for (int i = 0; i < count; ++i)
            held.push_back({side, *chosen[i]});
    }
}

void LooseContacts::HandOver(float seconds)
{
    for (const PieceTouch& touch : touches)
        piece->Feel(*touch.own, *touch.other, touch.point, touch.normal, touch.speed);

    const std::vector<OldPush> pushes = TakePushes();
    const float deepest = GentlePush * seconds / 0.2f; // Bullet mends a fifth of the depth in a step
    for (const auto& [side, contact] : held) {
        btPersistentManifold*& manifold = manifolds[side];
        if (!manifold)
            manifold = m_dispatcher->getNewManifold(&first, &second);
        btManifoldPoint point = MakePoint(contact, piece->Piece().shape.SolidOf(*contact.ball), first, second, swapped, deepest);
        for (const OldPush& old : pushes)
            if (old.ball == point.m_index0 && old.with == point.m_index1) {
                point.m_appliedImpulse = old.along;
                point.m_appliedImpulseLateral1 = old.across1;
                point.m_appliedImpulseLateral2 = old.across2;
            }
        manifold->addManifoldPoint(point);
    }
}

std::vector<LooseContacts::OldPush> LooseContacts::TakePushes()
{
    std::vector<OldPush> pushes;
    for (btPersistentManifold* manifold : manifolds) {
        if (!manifold)
            continue;
        for (int i = 0; i < manifold->getNumContacts(); ++i) {
            const btManifoldPoint& point = manifold->getContactPoint(i);
            pushes.push_back({point.m_index0, point.m_index1, point.m_appliedImpulse, point.m_appliedImpulseLateral1,
                              point.m_appliedImpulseLateral2});
        }
        manifold->clearManifold();
    }
    return pushes;
}

void LooseDispatcher::dispatchAllCollisionPairs(btOverlappingPairCache* pairs, const btDispatcherInfo& info, btDispatcher*)
{
    constexpr int PairsAJob = 4;
    found.clear();
    btBroadphasePair* pair = pairs->getOverlappingPairArrayPtr();
    for (int i = 0; i < pairs->getNumOverlappingPairs(); ++i, ++pair) {
        const auto* first = static_cast<btCollisionObject*>(pair->m_pProxy0->m_clientObject);
        const auto* second = static_cast<btCollisionObject*>(pair->m_pProxy1->m_clientObject);
        if (!needsCollision(first, second))
            continue;
        if (!pair->m_algorithm) {
            const btCollisionObjectWrapper a(nullptr, first->getCollisionShape(), first, first->getWorldTransform(), -1, -1),
                b(nullptr, second->getCollisionShape(), second, second->getWorldTransform(), -1, -1);
            pair->m_algorithm = findAlgorithm(&a, &b, nullptr, BT_CONTACT_POINT_ALGORITHMS);
        }
        found.push_back(static_cast<LooseContacts*>(pair->m_algorithm)); // the solver knows no others
        found.back()->GetReady();
    }
    Jobs::For(static_cast<int>(found.size()), PairsAJob, [&](int i) { found[i]->Find(info.m_timeStep); });
    for (LooseContacts* contacts : found)
        contacts->HandOver(info.m_timeStep);
}

} // namespace Engine
