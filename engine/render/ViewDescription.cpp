#include "engine/render/FrameDescription.h"

#include <glm/gtc/matrix_transform.hpp>

namespace Engine {

void ViewDescription::Aim(Vec3 from, Quat turn, const Mat4& by)
{
    position = from;
    right = turn * Right, up = turn * Up, forward = turn * Forward;
    // Not the inverse of an object's matrix: a scaled parent must not stretch what the eye sees.
    view = glm::mat4_cast(glm::conjugate(turn)) * glm::translate(Mat4{1}, -from);
    projection = by;
    viewProjection = projection * view;
    const Mat4 rows = glm::transpose(viewProjection); // depth runs from w (near) to 0 (far)
    planes = {rows[3] + rows[0], rows[3] - rows[0], rows[3] + rows[1], rows[3] - rows[1], rows[3] - rows[2], rows[2]};
}

bool ViewDescription::Sees(const Bounds& box) const
{
    for (const Vec4& plane : planes) {
        const Vec3 nearest = glm::mix(box.min, box.max, glm::greaterThan(Vec3(plane), Vec3{0}));
        if (glm::dot(Vec3(plane), nearest) + plane.w < 0)
            return false;
    }
    return true;
}

Bounds OnScreen(const Mat4& toPicture, const Bounds& box, float nearest)
{
    const Bounds everything = Bounds::Around(Vec3{0}, One);
    Bounds area;
    for (int corner = 0; corner < 8; ++corner) {
        const Vec4 at = toPicture * Vec4(corner & 1 ? box.max.x : box.min.x, corner & 2 ? box.max.y : box.min.y,
                                         corner & 4 ? box.max.z : box.min.z, 1);
        if (at.w < nearest)
            return everything;
        area.Add(Vec3(at) / at.w);
    }
    return {glm::max(area.min, everything.min), glm::min(area.max, everything.max)};
}

} // namespace Engine
