#include "engine/render/Renderer.h"

#include "engine/core/SceneObject.h"
#include "engine/render/FrameWriter.h"

namespace Engine {

Bounds MeshRenderer::WorldBounds() const { return mesh ? mesh->LocalBounds().Transformed(Pose().ToWorld()) : Bounds{}; }

void MeshRenderer::Describe(FrameWriter& writer)
{
    if (!mesh || mesh->IndexCount() == 0)
        return;
    writer.Add({.material = material.get(), .overrides = &overrides, .bounds = WorldBounds(), .layer = Object().Layer(), .order = order, .casts = castsShadows,
                .mesh = mesh.get(), .pose = &Pose().ToWorld()});
}

// ---- Lines ----------------------------------------------------------------------------------------------------------

Vec3 LineRenderer::Point(size_t i) const { return inWorld ? points[i] : Pose().PointToWorld(points[i]); }

Bounds LineRenderer::WorldBounds() const
{
    Bounds bounds;
    for (size_t i = 0; i < points.size(); ++i)
        bounds.Add(Point(i));
    return bounds.IsEmpty() ? bounds : bounds.Grown(std::abs(width));
}

void LineRenderer::Describe(FrameWriter& writer)
{
    if (points.size() < 2 || width <= 0)
        return;
    const int segments = static_cast<int>(points.size()) - 1 + (roundCaps ? 2 : 0);
    writer.Add({.shape = DrawBatch::Shape::Line, .material = material.get(), .overrides = &overrides, .bounds = WorldBounds(), .layer = Object().Layer(),
                .records = this, .count = segments});
}

/// A segment is two ends: place and half the width, direction and the share of the way, colour. Before 0 and beyond 1 of
/// the way lie the round caps.
void LineRenderer::WriteRecords(const RecordSpace& records, const ViewDescription& view) const
{
    struct End {
        Vec4 place, direction, color;
    };
    const int last = static_cast<int>(points.size()) - 1;
    const auto at = [&](int i) {
        const Vec3 here = Point(i), in = Normalised(here - Point(std::max(i - 1, 0))), out = Normalised(Point(std::min(i + 1, last)) - here);
        const Vec3 direction = Normalised(in + out);
        const float bend = glm::dot(direction, i == 0 ? out : in); // a strip gets thin where it bends
        const float share = static_cast<float>(i) / last;
        return End{Vec4(here, width / 2 * widths.At(share) / std::max(bend, 0.5f)), Vec4(direction, share), Lerp(startColor, endColor, share)};
    };
    int next = 0;
    const auto write = [&](const End& a, const End& b) {
        Vec4* record = records[next++];
        record[0] = a.place, record[1] = a.direction, record[2] = a.color;
        record[3] = b.place, record[4] = b.direction, record[5] = b.color;
    };
    const auto beyond = [&](End end, float sign) { // across the view: a line that points at the eye ends as round as any
        const Vec3 outward = Normalised(ProjectOnPlane(Vec3(end.direction), view.position - Vec3(end.place)));
        end.place += Vec4(outward * end.place.w * sign, 0);
        end.direction.w += sign;
        return end;
    };
    End from = at(0);
    if (roundCaps)
        write(beyond(from, -1), from);
    for (int i = 1; i <= last; ++i) {
        const End to = at(i);
        write(from, to);
        from = to;
    }
    if (roundCaps)
        write(from, beyond(from, 1));
}

} // namespace Engine
