#pragma once
#include "engine/core/Math.h"

namespace Engine {

class SceneObject;

/// Called when a transform moves, and again only after the new pose was read.
class PoseListener {
protected:
    ~PoseListener() = default;
    virtual void PoseMoved() = 0;

private:
    friend class Transform;
    PoseListener* next = nullptr;
};

/// Where an object stands, how it is turned and scaled, in its parent's space and in the world.
///
/// The world matrix is cached and updated only after a move. `Version` changes with every move of the object or of a parent, so
/// that code that mirrors poses elsewhere knows when to update.
class Transform {
public:
    explicit Transform(SceneObject& owner) : object(owner) {}
    SceneObject& Object() const { return object; }

    Vec3 LocalPosition() const { return position; }
    Quat LocalRotation() const { return rotation; }
    Vec3 LocalScale() const { return scale; }
    void SetLocalPosition(Vec3 to);
    void SetLocalRotation(Quat to);
    void SetLocalScale(Vec3 to);
    void SetLocalScale(float to) { SetLocalScale(Vec3{to}); }
    void SetLocalPose(Vec3 toPosition, Quat toRotation);

    Vec3 Position() const;
    Quat Rotation() const;
    Vec3 Scale() const; ///< product of all scales up the hierarchy
    void SetPosition(Vec3 to);
    void SetRotation(Quat to);
    void SetPose(Vec3 toPosition, Quat toRotation);
    void Translate(Vec3 byInWorld) { SetPosition(Position() + byInWorld); }

    Vec3 Forward() const { return Rotation() * Engine::Forward; }
    Vec3 Up() const { return Rotation() * Engine::Up; }
    Vec3 Right() const { return Rotation() * Engine::Right; }
    void LookAt(Vec3 point, Vec3 up = Engine::Up) { SetRotation(LookRotation(point - Position(), up)); }

    const Mat4& ToWorld() const;
    const Mat4& ToLocal() const;
    Vec3 PointToWorld(Vec3 local) const { return Vec3(ToWorld() * Vec4(local, 1)); }
    Vec3 PointToLocal(Vec3 world) const { return Vec3(ToLocal() * Vec4(world, 1)); }
    Vec3 VectorToLocal(Vec3 world) const { return Mat3(ToLocal()) * world; } ///< scaled
    Vec3 DirectionToWorld(Vec3 local) const { return Rotation() * local; }
    Vec3 DirectionToLocal(Vec3 world) const { return glm::conjugate(Rotation()) * world; }

    uint32_t Version() const
    {
        if (stale)
            Refresh(); // so that the next move counts anew
        return version;
    }
    void Listen(PoseListener& listener); ///< one transform a listener
    void Unlisten(PoseListener& listener);

private:
    friend class SceneObject;
    void Moved(); ///< marks this pose and all below it
    void Refresh() const;

    SceneObject& object;
    Vec3 position{0}, scale{1};
    Quat rotation{1, 0, 0, 0};
    uint32_t version = 1;
    PoseListener* listeners = nullptr;
    mutable bool stale = true, inverseStale = true;
    mutable Mat4 toWorld{1}, toLocal{1};
    mutable Quat worldRotation{1, 0, 0, 0};
    mutable Vec3 worldScale{1};
};

} // namespace Engine
