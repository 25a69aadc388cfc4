#include "engine/render/Camera.h"

#include "engine/core/SceneObject.h"
#include "engine/window/Window.h"

namespace Engine {
namespace {

/// Width and height of the picture one metre ahead, halved.
Vec2 HalfExtent(const Camera& camera)
{
    const float high = std::tan(glm::radians(std::clamp(camera.fieldOfView, 1.0f, 179.0f)) / 2);
    return {high * static_cast<float>(Window::Width()) / static_cast<float>(std::max(Window::Height(), 1)), high};
}

} // namespace

Mat4 Camera::Projection() const
{
    const Vec2 half = HalfExtent(*this);
    const float n = std::max(nearest, 1e-3f), f = std::max(farthest, n * 1.01f);
    Mat4 m{0};
    m[0][0] = 1 / half.x;
    m[1][1] = 1 / half.y;
    m[2][2] = -n / (f - n);
    m[2][3] = 1;
    m[3][2] = n * f / (f - n);
    return m;
}

Vec3 Camera::ToScreen(Vec3 world) const
{
    const Vec3 seen = glm::conjugate(Pose().Rotation()) * (world - Pose().Position());
    const float ahead = std::abs(seen.z) > 1e-6f ? seen.z : 1e-6f;
    const Vec2 at = Vec2(seen) / (HalfExtent(*this) * ahead);
    return {(at.x + 1) / 2 * Window::Width(), (1 - at.y) / 2 * Window::Height(), seen.z};
}

Camera::Ray Camera::ThroughScreen(Vec2 pixels) const
{
    const Vec2 at{pixels.x / Window::Width() * 2 - 1, 1 - pixels.y / Window::Height() * 2};
    return {Pose().Position(), glm::normalize(Pose().Rotation() * Vec3(at * HalfExtent(*this), 1))};
}

Camera* Camera::Main()
{
    Camera* first = nullptr;
    for (Camera* camera : All())
        if (camera->main && camera->IsActive() && !camera->IsCondemned() && (!first || camera->Number() < first->Number()))
            first = camera;
    return first;
}

} // namespace Engine
