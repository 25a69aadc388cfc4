#include "engine/core/Transform.h"

#include "engine/core/SceneObject.h"

#include <utility>

namespace Engine {

void Transform::Moved()
{
    if (stale) // all below is stale too
        return;
    stale = inverseStale = true;
    ++version;
    for (PoseListener* listener = listeners; listener; listener = listener->next)
        listener->PoseMoved();
    for (SceneObject* child : object.Children())
        child->Pose().Moved();
}

void Transform::Listen(PoseListener& listener) { listener.next = std::exchange(listeners, &listener); }

void Transform::Unlisten(PoseListener& listener)
{
    for (PoseListener** at = &listeners; *at; at = &(*at)->next)
        if (*at == &listener) {
            *at = std::exchange(listener.next, nullptr);
            return;
        }
}

void Transform::Refresh() const
{
    const Mat3 turn = glm::mat3_cast(rotation);
    toWorld = Mat4(Vec4(turn[0] * scale.x, 0), Vec4(turn[1] * scale.y, 0), Vec4(turn[2] * scale.z, 0), Vec4(position, 1));
    worldRotation = rotation;
    worldScale = scale;
    if (const SceneObject* parent = object.Parent()) {
        const Transform& above = parent->Pose();
        toWorld = above.ToWorld() * toWorld;
        worldRotation = glm::normalize(above.worldRotation * rotation);
        worldScale = above.worldScale * scale;
    }
    stale = false;
    inverseStale = true;
}

const Mat4& Transform::ToWorld() const
{
    if (stale)
        Refresh();
    return toWorld;
}

const Mat4& Transform::ToLocal() const
{
    if (stale)
        Refresh();
    if (inverseStale) {
        // Without this, an object scaled to zero would spread NaN through the inverse matrix.
        toLocal = std::abs(glm::determinant(toWorld)) > 1e-30f ? glm::inverse(toWorld) : Mat4{0};
        inverseStale = false;
    }
    return toLocal;
}

Vec3 Transform::Position() const { return Vec3(ToWorld()[3]); }
Quat Transform::Rotation() const { return ToWorld(), worldRotation; }
Vec3 Transform::Scale() const { return ToWorld(), worldScale; }

void Transform::SetLocalPosition(Vec3 to)
{
    if (to == position)
        return;
    position = to;
    Moved();
}

void Transform::SetLocalRotation(Quat to)
{
    if (to == rotation)
        return;
    rotation = to;
    Moved();
}

void Transform::SetLocalScale(Vec3 to)
{
    if (to == scale)
        return;
    scale = to;
    Moved();
}

void Transform::SetLocalPose(Vec3 toPosition, Quat toRotation)
{
    SetLocalPosition(toPosition);
    SetLocalRotation(toRotation);
}

void Transform::SetPosition(Vec3 to)
{
    const SceneObject* parent = object.Parent();
    SetLocalPosition(parent ? parent->Pose().PointToLocal(to) : to);
}

void Transform::SetRotation(Quat to)
{
    const SceneObject* parent = object.Parent();
    SetLocalRotation(parent ? glm::normalize(glm::conjugate(parent->Pose().Rotation()) * to) : to);
}

void Transform::SetPose(Vec3 toPosition, Quat toRotation)
{
    SetPosition(toPosition);
    SetRotation(toRotation);
}

} // namespace Engine
