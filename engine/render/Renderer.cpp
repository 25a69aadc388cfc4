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
    /// The end of the segment from `i - back` on. Neighbours share it, except where the line turns sharply for this eye: there
    /// one strip would fold over.
    const auto at = [&](int i, int back) {
        constexpr float Sharp = 0.7f; // cosine of half the turn
        const Vec3 here = Point(i), toEye = view.position - here;
        const auto seen = [&](int from) { return Normalised(ProjectOnPlane(Point(from + 1) - Point(from), toEye)); };
        const Vec3 own = seen(i - back), other = seen(std::clamp(i - 1 + back, 0, last - 1));
        const Vec3 shared = Normalised(own + other);
        const float bend = glm::dot(shared, own), share = static_cast<float>(i) / last;
        const bool joined = bend > Sharp;
        const float half = width / 2 * widths.At(share);
        return End{Vec4(here, joined ? half / bend : half), Vec4(joined ? shared : own, share), Lerp(startColor, endColor, share)};
    };
    int next = 0;
    const auto write = [&](const End& a, const End& b) {
        Vec4* record = records[next++];
        record[0] = a.place, record[1] = a.direction, record[2] = a.color;
        record[3] = b.place, record[4] = b.direction, record[5] = b.color;
    };
    const auto beyond = [](End end, float sign) {
        end.place += Vec4(Vec3(end.direction) * end.place.w * sign, 0);
        end.direction.w += sign;
        return end;
    };
    if (roundCaps)
        write(beyond(at(0, 0), -1), at(0, 0));
    for (int i = 0; i < last; ++i)
        write(at(i, 0), at(i + 1, 1));
    if (roundCaps)
        write(at(last, 1), beyond(at(last, 1), 1));
}

} // namespace Engine
