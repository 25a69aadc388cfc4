#include "engine/render/LineRenderer.h"

#include "engine/core/SceneObject.h"
#include "engine/render/FrameWriter.h"

namespace Engine {

Vec3 LineRenderer::Point(size_t i) const { return inWorld ? points[i] : Pose().PointToWorld(points[i]); }

void LineRenderer::MakeRing(float radius, int segments)
{
    inWorld = false;
    points.clear();
    for (int i = 0; i <= segments; ++i) { // the first point closes it
        const float angle = glm::two_pi<float>() * static_cast<float>(i % segments) / static_cast<float>(segments);
        points.push_back({radius * std::cos(angle), 0, radius * std::sin(angle)});
    }
}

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
    writer.Add({.shape = DrawBatch::Shape::Line,
                .material = material.get(),
                .overrides = &overrides,
                .bounds = WorldBounds(),
                .layer = Object().Layer(),
                .records = this,
                .count = segments});
}

/// A segment is two ends: place and half the width, direction and the share of the way, colour. Before 0 and beyond 1 of
/// the way lie the round caps.
void LineRenderer::WriteRecords(const RecordSpace& records, const ViewDescription& view) const
{
    struct End {
        Vec4 place, direction, color;
    };
    const int last = static_cast<int>(points.size()) - 1;
    // Point `i` as the end of the segment that begins at point `segment`. Neighbours share their ends, except where the line
    // turns so sharply for this eye that one strip would fold over.
    const auto at = [&](int i, int segment) {
        constexpr float Sharp = 0.7f; // cosine of half the turn
        const Vec3 here = Point(i), toEye = view.position - here;
        const auto seen = [&](int from) { return Normalised(ProjectOnPlane(Point(from + 1) - Point(from), toEye)); };
        const float share = static_cast<float>(i) / last;
        float half = width / 2 * widths.At(share);
        Vec3 direction = seen(segment);
        if (i > 0 && i < last) {
            const Vec3 shared = Normalised(direction + seen(2 * i - 1 - segment));
            if (const float bend = glm::dot(shared, direction); bend > Sharp) {
                direction = shared;
                half /= bend;
            }
        }
        return End{Vec4(here, half), Vec4(direction, share), Lerp(startColor, endColor, share)};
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
    End to = at(0, 0);
    if (roundCaps)
        write(beyond(to, -1), to);
    for (int i = 0; i < last; ++i) {
        const End from = i == 0 ? to : at(i, i);
        to = at(i + 1, i);
        write(from, to);
    }
    if (roundCaps)
        write(to, beyond(to, 1));
}

} // namespace Engine
