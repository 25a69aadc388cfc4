#include "engine/render/CellScene.h"

#include "engine/core/SceneObject.h"

namespace Engine {
namespace {

constexpr float DensePixels = 250; ///< of the whole picture's, for each corner of a chunk: with fewer its faces are small

float SquaredDistance(Vec3 a, Vec3 b) { return glm::dot(a - b, a - b); }

/// Around a box of cells, which doesn't count as being where it only touches.
Bounds BoxOf(const Mat4& toWorld, const Bounds& cells)
{
    const Vec3 half = cells.HalfSize(), centre = Vec3(toWorld * Vec4(cells.Centre(), 1));
    return Bounds::Around(centre, glm::abs(Vec3(toWorld[0])) * half.x + glm::abs(Vec3(toWorld[1])) * half.y +
                                      glm::abs(Vec3(toWorld[2])) * half.z - CellScene::Inside);
}

/// The first of some quads that look one way whose plane lies before this place on its axis.
uint32_t FirstBefore(const CellChunk& chunk, uint32_t from, uint32_t to, int axis, float place)
{
    while (from < to) {
        const uint32_t middle = from + (to - from) / 8 * 4;
        if (static_cast<float>(chunk.vertices[middle].Plane(axis)) < place)
            to = middle;
        else
            from = middle + 4;
    }
    return from;
}

/// Whether a view may show any of the grid, if no wall is before it.
bool IsInView(const CellRenderer& grid, const ViewDescription& view)
{
    if (!(view.mask >> grid.Object().Layer() & 1))
        return false;
    if (view.castersOnly)
        return grid.castsShadows && grid.standsStill == view.standing && view.ShowsShadowOf(grid.WorldBounds()) &&
               view.Sees(grid.WorldBounds());
    const float away = glm::distance(grid.Pose().Position(), view.position);
    return away >= grid.seenFrom && away < grid.seenTo && view.Sees(grid.WorldBounds());
}

} // namespace

void CellScene::Show(const FrameDescription& frame, int number, CellPicture& picture)
{
    const ViewDescription& view = frame.views[number];
    Gather(frame, number, picture);
    const auto first = static_cast<uint32_t>(picture.chunks.size());
    Foreground& foreground = foregrounds[number];
    if (view.castersOnly)
        foreground.Clear();
    else
        foreground.Begin(view);
    GroupLamps group;
    for (const Candidate& seen : candidates) {
        const Mat4& toWorld = picture.bodies[seen.body].toWorld;
        if (foreground.Hides(seen.surface, toWorld))
            continue;
        CellPicture::Chunk& chunk = picture.chunks.emplace_back(Take(seen, frame, view, picture));
        if (view.castersOnly)
            continue;
        const uint32_t run = chunk.runs[CellChunk::Plain], end = chunk.runs[CellChunk::Special];
        foreground.Add(*chunk.faces, std::span(picture.runs).subspan(run, end - run), toWorld);
        chunk.lamps = LampsFor(seen, frame, view.position, group, picture);
    }
    picture.views.push_back({first, static_cast<uint32_t>(picture.chunks.size())});
}

/// Finds the chunks that a view may see, and brings them in order: groups from near to far, and each group's chunks.
void CellScene::Gather(const FrameDescription& frame, int number, const CellPicture& picture)
{
    const ViewDescription& view = frame.views[number];
    const Sight& sight = sights[sightOf[number]];
    const bool isParallel = view.projection[2][3] == 0; // a sun's, whose eye would see other sides of what lies far beside it
    const Vec3 lookedAtFrom = isParallel ? view.position - view.forward * 1e5f : view.position;
    const float height = view.castersOnly ? CellPicture::ShadowSize : static_cast<float>(frame.size.y) * frame.ShapeScale();

    candidates.clear();
    for (size_t i = 0; i < grids.size(); ++i) {
        CellRenderer& grid = *grids[i];
        if (!picture.bodies[i].shader || !IsInView(grid, view))
            continue;
        const Mat4& toWorld = picture.bodies[i].toWorld;
        const Vec3 eye = grid.Pose().PointToLocal(lookedAtFrom) / grid.cellSize;
        const auto add = [&](const std::shared_ptr<const CellChunk>& faces, const CellRenderer::Reaches& reaches,
                             const Bounds& box, float edge, bool isWhole = false) {
            if (!sight.Sees(box) || !view.Sees(box.Grown(Inside)))
                return;
            const uint8_t facing = Facing(sight, reaches, toWorld, eye);
            if (!facing)
                return;
            const float distance = SquaredDistance(box.Centre(), view.position);
            const Bounds group = GroupOf(box.Centre(), distance);
            Bounds surface;
            for (int face = 0; face < 6; ++face)
                if (facing >> face & 1)
                    surface.Add(Bounds{Vec3(reaches[face].min), Vec3(reaches[face].max)});
            candidates.push_back({group, SquaredDistance(group.Centre(), view.position), distance, static_cast<uint32_t>(i),
                                  &faces, facing, eye, box, surface, isWhole, edge});
        };
        const auto edge = static_cast<float>(grid.chunkSize);
        if (const auto* whole = grid.Whole(mayMake)) {
            add(*whole, grid.AllReaches(), grid.WorldBounds(), edge, true);
            continue;
        }
        const float pixels = grid.cellSize * view.projection[1][1] * height * 0.5f;
        for (CellRenderer::Part& part : grid.parts) {
            if (part.shown.empty())
                continue;
            const Bounds box = BoxOf(toWorld, part.Cells(grid.chunkSize));
            if (!sight.Sees(box) || !view.Sees(box.Grown(Inside)))
                continue;
            const float away = isParallel ? 1 : std::sqrt(box.SquaredDistance(view.position));
            const int level = grid.solid ? coarseParts.LevelOf(grid, part, pixels / away, view.castersOnly) : 0;
            if (level > 0) {
                add(part.coarse[level - 1].faces, part.reaches[level - 1], box, edge * CellRenderer::Part::Chunks);
                continue;
            }
            for (const Int3 chunk : part.shown) {
                const size_t place = grid.ChunkIndex(chunk);
                const Vec3 corner = Vec3(chunk) * edge;
                add(grid.faces[place], grid.reaches[place], BoxOf(toWorld, {corner, corner + edge}), edge);
            }
        }
    }
    std::sort(candidates.begin(), candidates.end(), [](auto& a, auto& b) {
        return a.groupDistance != b.groupDistance ? a.groupDistance < b.groupDistance : a.distance < b.distance;
    });
}

/// Whole blocks of the air map, twice or four times as wide: so few lists of lamps meet.
Bounds CellScene::GroupOf(Vec3 place, float squaredDistance) const
{
    const int doublings = squaredDistance < 4 * FineDistance * FineDistance ? 1 : 2;
    const Vec3 corner = air.Corner(air.BlockAt(place) >> doublings << doublings);
    return {corner, corner + AirMap::BlockSize * static_cast<float>(1 << doublings)};
}

/// The directions whose faces are turned to the eye, which is told in cells, and may be seen from there.
uint8_t CellScene::Facing(const Sight& sight, const CellRenderer::Reaches& reaches, const Mat4& toWorld, Vec3 eye)
{
    const Mat3 turn(toWorld);
    uint8_t faces = 0;
    for (int face = 0; face < 6; ++face) {
        const CellRenderer::Reach& reach = reaches[face];
        const int axis = face / 2;
        if (reach.IsEmpty() || (face & 1 ? eye[axis] >= reach.max[axis] : eye[axis] <= reach.min[axis]))
            continue;
        const Vec3 middle = Vec3(toWorld * Vec4((Vec3(reach.min) + Vec3(reach.max)) * 0.5f, 1)),
                   half = Vec3(reach.max - reach.min) * 0.5f;
        const Vec3 spread =
            glm::max(glm::abs(turn[0]) * half.x + glm::abs(turn[1]) * half.y + glm::abs(turn[2]) * half.z - Inside, Vec3{0});
        const float cell = glm::length(turn[axis]);
        const Vec3 normal = turn[axis] * ((face & 1 ? -1 : 1) / cell);
        const float at = glm::dot(middle, normal), deep = half[axis] * cell;
        if (sight.Sees(Bounds::Around(middle, spread), normal, at - deep, at + deep))
            faces |= 1 << face;
    }
    return faces;
}

/// All that is told of a chunk but its lamps.
CellPicture::Chunk CellScene::Take(const Candidate& seen, const FrameDescription& frame, const ViewDescription& view,
                                   CellPicture& picture) const
{
    CellPicture::Chunk chunk{.faces = *seen.faces, .body = seen.body};
    AddRuns(seen, picture, chunk);
    // Where faces that lie over others are small, what is below shows between them.
    const CellChunk::Starts& over = chunk.faces->starts[CellChunk::Special];
    const float width = seen.edge * grids[seen.body]->cellSize * view.projection[1][1] * static_cast<float>(frame.size.y);
    const bool areSmall = width * width < DensePixels * static_cast<float>(over.back() - over.front()) * seen.distance;
    const Look& look = looks[seen.body];
    const bool isNearSpot =
        std::ranges::any_of(look.spots, [&](Vec4 spot) { return seen.box.SquaredDistance(Vec3(spot)) < spot.w * spot.w; });
    chunk.special = isNearSpot || areSmall ? AllKinds : look.special;
    return chunk;
}

/// Notes which of a chunk's faces are turned to the eye.
void CellScene::AddRuns(const Candidate& seen, CellPicture& picture, CellPicture::Chunk& chunk)
{
    for (int kind = 0; kind < CellChunk::Kinds; ++kind) {
        chunk.runs[kind] = static_cast<uint32_t>(picture.runs.size());
        for (int axis = 0; axis < 3; ++axis) {
            const uint32_t* starts = &chunk.faces->starts[kind][2 * axis];
            BatchRange run{starts[1], starts[1]};
            if (seen.facing >> 2 * axis & 1)
                run.first = FirstBefore(*chunk.faces, starts[0], starts[1], axis, seen.eye[axis]);
            if (seen.facing >> (2 * axis + 1) & 1)
                run.end = FirstBefore(*chunk.faces, starts[1], starts[2], axis, seen.eye[axis]);
            if (run.first == run.end)
                continue;
            if (picture.runs.size() > chunk.runs[kind] && picture.runs.back().end == run.first)
                picture.runs.back().end = run.end;
            else
                picture.runs.push_back(run);
        }
    }
    chunk.runs[CellChunk::Kinds] = static_cast<uint32_t>(picture.runs.size());
}

} // namespace Engine
