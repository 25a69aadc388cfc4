#include "engine/render/CellScene.h"

#include "engine/core/SceneObject.h"
#include "engine/jobs/Jobs.h"
#include "engine/physics/MovingBody.h"
#include "engine/render/ShaderFile.h"

#include <utility>

namespace Engine {
namespace {

constexpr float Inside = 0.01f;      ///< metres; what only touches a block isn't in it
constexpr float WallSize = 8;        ///< metres; a grid smaller than this two ways hides too little to be worth a look
constexpr int FramesToSettle = 60;   ///< that a wall must have stood still after a move
constexpr float DensePixels = 250;   ///< of the whole picture's, for each corner of a chunk: with fewer its faces are small
constexpr int FewLamps = 6;          ///< that a group shares even near the eye
constexpr int MostMade = 10000;      ///< corners of small grids' own pictures in a frame: at most half a millisecond's work
constexpr float BodyDepth = 1;       ///< metres that a small body's surfaces mostly lie within its box
constexpr int MostCoarse = 48;       ///< parts of large grids that get a coarser shape in a frame: some 50 µs each, on all cores
constexpr int MostCoarseAtOnce = 16; ///< that were not seen finer before, and get it before they are drawn
constexpr int FramesBetweenCoarse = 10; ///< OpenGL takes in new shapes only once it is done with the picture before
constexpr int FramesAtRest = 20;        ///< that such a part must have stood before: what glows after a shot changes all the time
constexpr float FarPixels[]{1.4f, 0.5f}; ///< a cell with fewer belongs to a block of two, of four
constexpr float Slack = 1.15f;           ///< so much larger must a part be to be drawn finer again
constexpr int ListsAtHand = 24;          ///< of lamps, that may serve the next chunk, too
constexpr uint8_t AllFaces = (1 << CellChunk::Kinds) - 1;

/// Metres that a grid measures along its second longest edge.
float Breadth(const CellRenderer& grid)
{
    const Vec3 size = Vec3(grid.Cells()) * grid.CellSize();
    return std::max(std::min(size.x, size.y), std::min(std::max(size.x, size.y), size.z));
}

float SquaredDistance(Vec3 a, Vec3 b) { return glm::dot(a - b, a - b); }

/// Around a box of cells, which doesn't count as being where it only touches.
Bounds BoxOf(const Mat4& toWorld, const Bounds& cells)
{
    const Vec3 half = cells.HalfSize(), centre = Vec3(toWorld * Vec4(cells.Centre(), 1));
    return Bounds::Around(centre, glm::abs(Vec3(toWorld[0])) * half.x + glm::abs(Vec3(toWorld[1])) * half.y +
                                      glm::abs(Vec3(toWorld[2])) * half.z - Inside);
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

/// Where the list stands: chunks with the same one go into one call.
uint32_t PlaceOf(const CellPicture::Lamps& list, std::vector<CellPicture::Lamps>& lists)
{
    const auto end = lists.rend(), last = lists.size() > ListsAtHand ? lists.rbegin() + ListsAtHand : end;
    if (const auto known = std::find(lists.rbegin(), last, list); known != last)
        return static_cast<uint32_t>(end - known) - 1;
    lists.push_back(list);
    return static_cast<uint32_t>(lists.size()) - 1;
}

} // namespace

void CellScene::Describe(FrameDescription& frame, CellPicture& picture)
{
    picture.Clear();
    grids.clear();
    std::vector<CellRenderer*> inPlace;
    for (CellRenderer* grid : FindAll<CellRenderer>(true)) {
        if (grid->IsActive())
            grids.push_back(grid);
        if (grid->Object().IsActive())
            inPlace.push_back(grid);
    }
    FollowWalls(inPlace);
    air.Refresh();
    light.Update(air, frame.lamps);
    suns.clear();
    for (size_t i = 0; i < frame.lamps.size(); ++i)
        if (frame.lamps[i].kind == LampDescription::Kind::Sun)
            suns.push_back(static_cast<uint16_t>(i));

    shadows.Describe(frame, picture);

    looks.clear();
    for (const CellRenderer* grid : grids)
        looks.push_back(Describe(*grid, picture));
    MeasureSmall(frame);
    mayMake = MostMade;
    mayCoarsen = MostCoarseAtOnce;
    LookAround(frame, picture);
    foregrounds.resize(frame.views.size());
    for (size_t i = 0; i < frame.views.size(); ++i)
        Show(frame, static_cast<int>(i), picture);
    MakeCoarse();
    frame.draws += static_cast<int>(picture.chunks.size());
    for (const BatchRange& run : picture.runs)
        frame.vertices += static_cast<int>(run.end - run.first);
}

/// What a lamp sees mostly stays as it was, but each frame draws other maps, whose views then have other numbers.
void CellScene::LookAround(const FrameDescription& frame, const CellPicture& picture)
{
    int camera = CellPicture::ShadowMaps;
    sightOf.clear();
    for (const ViewDescription& view : frame.views)
        sightOf.push_back(view.castersOnly ? 0 : camera++);
    for (int map = 0; map < CellPicture::ShadowMaps; ++map)
        for (const int view : {picture.shadows[map].standingView, picture.shadows[map].view})
            if (view >= 0)
                sightOf[view] = map;
    sights.resize(camera);
    std::vector<const ViewDescription*> looking(camera);
    for (size_t i = 0; i < frame.views.size(); ++i)
        looking[sightOf[i]] = &frame.views[i]; // both views of a map look the same way
    Jobs::For(camera, 1, [&](int i) {
        if (looking[i])
            sights[i].Look(air, *looking[i]);
    });
}

/// By the view that shows most of it, so that it doesn't change to and fro between them.
void CellScene::MeasureSmall(const FrameDescription& frame)
{
    for (CellRenderer* grid : grids) {
        if (!grid->IsSmall())
            continue;
        float largest = 0; // metre, in half pictures
        for (const ViewDescription& view : frame.views)
            if (!view.castersOnly)
                largest = std::max(largest, view.projection[1][1] / glm::distance(grid->WorldBounds().Centre(), view.position));
        grid->SetPixels(largest * grid->cellSize * static_cast<float>(frame.size.y) * 0.5f * frame.scale);
    }
}

CellScene::Look CellScene::Describe(const CellRenderer& grid, CellPicture& picture)
{
    static const ShaderValues none;
    const ShaderFile* shader = grid.material ? grid.material->File() : nullptr;
    const auto values = static_cast<uint32_t>(picture.table.size());
    picture.bodies.push_back({shader, glm::scale(grid.Pose().ToWorld(), Vec3(grid.cellSize)), values});
    if (!shader)
        return {};
    picture.table.resize(values + shader->vectors);
    shader->Pack({&grid.overrides, &grid.material->Values()}, &picture.table[values]);
    usual.resize(shader->vectors);
    shader->Pack({&none}, usual.data());
    Look look;
    if (const Vec4* own = &picture.table[values]; !std::equal(usual.begin(), usual.end(), own)) {
        for (const ShaderFile::Value& value : shader->values)
            if (value.ofGlow)
                usual[value.place / 4][value.place % 4] = own[value.place / 4][value.place % 4];
        const bool onlyGlows = std::equal(usual.begin(), usual.end(), own);
        look.special = onlyGlows ? AllFaces & ~(1 << CellChunk::Plain) : AllFaces;
    }
    if (const ShaderValues::Value* spots = ShaderGlobals().Find(shader->nearSpots))
        if (const auto* list = std::get_if<std::vector<Vec4>>(spots))
            look.spots =
                std::span(*list).first(std::min(list->size(), static_cast<size_t>(ShaderGlobals().Float(shader->nearCount))));
    return look;
}

/// A picture that is merely switched off stays a wall: when it is shown again, nothing is to be looked at anew.
void CellScene::FollowWalls(const std::vector<CellRenderer*>& inPlace)
{
    ++frames;
    std::vector<CellRenderer*> settled;
    for (CellRenderer* grid : inPlace) {
        const std::vector<CellRenderer::CellBox> renewed = std::exchange(grid->renewed, {});
        for (const auto& box : renewed)
            shadows.Changed(
                Bounds{Vec3(box.min) * grid->cellSize, Vec3(box.end) * grid->cellSize}.Transformed(grid->Pose().ToWorld()),
                grid->standsStill);
        if (!grid->solid || Breadth(*grid) < WallSize)
            continue;
        const auto [known, isNew] = standing.try_emplace(grid->Number());
        Standing& stand = known->second;
        stand.seenIn = frames;
        const uint32_t pose = grid->Pose().Version();
        if (stand.pose != pose || stand.cells != grid->solid) {
            if (stand.wall >= 0)
                air.Remove(std::exchange(stand.wall, -1));
            stand.pose = pose;
            stand.cells = grid->solid;
            stand.stillFrames = isNew ? FramesToSettle : 0;
        }
        if (stand.wall >= 0) {
            for (const auto& box : renewed)
                air.Changed(stand.wall, box.min, box.end);
        } else if (stand.stillFrames++ >= FramesToSettle && !grid->Object().GetInParents<MovingBody>()) {
            settled.push_back(grid);
        }
    }
    std::erase_if(standing, [&](auto& entry) {
        const bool gone = entry.second.seenIn != frames;
        if (gone && entry.second.wall >= 0)
            air.Remove(entry.second.wall);
        return gone;
    });

    // The map takes its corner from the first: let that be the level's own terrain, whose chunks then are its blocks.
    std::stable_sort(settled.begin(), settled.end(), [](auto* a, auto* b) { return Breadth(*a) > Breadth(*b); });
    for (CellRenderer* grid : settled)
        standing[grid->Number()].wall = air.Add(*grid->solid, grid->cellSize, grid->Pose().ToWorld());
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

void CellScene::Show(const FrameDescription& frame, int number, CellPicture& picture)
{
    const ViewDescription& view = frame.views[number];
    const Sight& sight = sights[sightOf[number]];
    const bool isParallel = view.projection[2][3] == 0; // a sun's, whose eye would see other sides of what lies far beside it
    const Vec3 lookedAtFrom = isParallel ? view.position - view.forward * 1e5f : view.position;

    candidates.clear();
    for (size_t i = 0; i < grids.size(); ++i) {
        CellRenderer& grid = *grids[i];
        if (!picture.bodies[i].shader || !(view.mask >> grid.Object().Layer() & 1) ||
            (view.castersOnly &&
             !(grid.castsShadows && grid.standsStill == view.standing && view.ShowsShadowOf(grid.WorldBounds()))) ||
            !view.Sees(grid.WorldBounds()))
            continue;
        const float away = glm::distance(grid.Pose().Position(), view.position);
        if (!view.castersOnly && (away < grid.seenFrom || away >= grid.seenTo))
            continue;
        const Mat4& toWorld = picture.bodies[i].toWorld;
        const Mat3 turn(toWorld);
        const Vec3 eye = grid.Pose().PointToLocal(lookedAtFrom) / grid.cellSize;
        const auto add = [&](const std::shared_ptr<const CellChunk>& faces, const CellRenderer::Reaches& reaches,
                             const Bounds& box, float edge, bool isWhole = false) {
            if (!sight.Sees(box) || !view.Sees(box.Grown(Inside)))
                return;
            const uint8_t facing = Facing(sight, reaches, toWorld, eye);
            if (!facing)
                return;
            const Vec3 centre = box.Centre();
            const float distance = SquaredDistance(centre, view.position);
            const int doublings =
                distance < 4 * FineDistance * FineDistance ? 1 : 2; // of the air map's blocks: so few lists of lamps meet
            const Vec3 groupCorner = air.Corner(air.BlockAt(centre) >> doublings << doublings);
            const Bounds group{groupCorner, groupCorner + AirMap::BlockSize * static_cast<float>(1 << doublings)};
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
        const float height = view.castersOnly ? CellPicture::ShadowSize : static_cast<float>(frame.size.y) * frame.scale,
                    pixels = grid.cellSize * view.projection[1][1] * height * 0.5f;
        for (CellRenderer::Part& part : grid.parts) {
            if (part.shown.empty())
                continue;
            const Bounds box = BoxOf(toWorld, part.Cells(grid.chunkSize));
            if (!sight.Sees(box) || !view.Sees(box.Grown(Inside)))
                continue;
            const float away = isParallel ? 1 : std::sqrt(box.SquaredDistance(view.position));
            const int level = grid.solid ? LevelOf(grid, part, pixels / away, view.castersOnly) : 0;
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

    const auto first = static_cast<uint32_t>(picture.chunks.size());
    Foreground& foreground = foregrounds[number];
    if (view.castersOnly)
        foreground.Clear();
    else
        foreground.Begin(view);
    Vec3 group{NAN};
    uint32_t shared = 0;
    for (const Candidate& seen : candidates) {
        if (foreground.Hides(seen.surface, picture.bodies[seen.body].toWorld))
            continue;
        const CellRenderer& grid = *grids[seen.body];
        const bool distant = seen.group.SquaredDistance(view.position) > FineDistance * FineDistance;
        CellPicture::Chunk& chunk = picture.chunks.emplace_back();
        chunk.faces = *seen.faces;
        chunk.body = seen.body;
        AddRuns(seen, picture, chunk);
        const float width = seen.edge * grid.cellSize * view.projection[1][1] * static_cast<float>(frame.size.y);
        const auto areSmall = [&](size_t corners) {
            return width * width < DensePixels * static_cast<float>(corners) * seen.distance;
        };
        chunk.dense = areSmall(chunk.faces->vertices.size());
        // Many small faces that lie over others cost more than a program that shows them as a part of those.
        const CellChunk::Starts& over = chunk.faces->starts[CellChunk::Special];
        const bool isNearSpot = std::ranges::any_of(
            looks[seen.body].spots, [&](Vec4 spot) { return seen.box.SquaredDistance(Vec3(spot)) < spot.w * spot.w; });
        chunk.special = isNearSpot || areSmall(over.back() - over.front()) ? AllFaces : looks[seen.body].special;
        if (view.castersOnly)
            continue;
        const uint32_t run = chunk.runs[CellChunk::Plain], end = chunk.runs[CellChunk::Special];
        foreground.Add(*chunk.faces, std::span(picture.runs).subspan(run, end - run), picture.bodies[seen.body].toWorld);
        const auto light = [&](const Bounds& box, int mostPoints, float deepest = INFINITY) {
            return PlaceOf(Light(frame, box, mostPoints, deepest), picture.lamps);
        };
        if (group != seen.group.min)
            shared = light(seen.group.Grown(-Inside), distant ? CellPicture::MostPointsFar : CellPicture::MostPoints);
        group = seen.group.min;
        // A whole body may reach far out of the group, and what it carries shines on it more than a room's lamps do.
        const bool fits = seen.box.Size().x <= seen.group.Size().x;
        const bool isShared = distant ? fits : !seen.isWhole && picture.lamps[shared].pointCount <= FewLamps;
        const uint32_t lamps = isShared ? WithoutHidden(shared, seen.box, picture)
                                        : light(seen.box, distant ? CellPicture::MostPointsFar : CellPicture::MostPoints,
                                                seen.isWhole ? BodyDepth : INFINITY);
        chunk.lamps = WithoutDark(lamps, seen, picture);
    }
    picture.views.push_back({first, static_cast<uint32_t>(picture.chunks.size())});
}

/// How coarse a part of a large grid is drawn whose nearest cell has so many pixels: 0 as long as it has no coarser shape.
int CellScene::LevelOf(CellRenderer& grid, CellRenderer::Part& part, float pixels, bool castersOnly)
{
    int level = 0;
    while (level < CellRenderer::Part::Levels &&
           pixels < FarPixels[level] * grid.coarser * (part.level > level && !castersOnly ? Slack : 1))
        ++level;
    if (!castersOnly)
        part.level = level;
    if (level > 0 && part.coarse[level - 1].isStale) {
        if (!part.wasFine && mayCoarsen > 0) { // then OpenGL never needs to take in the finer one
            grid.MakeCoarse(part, level);
            --mayCoarsen;
        } else if (part.stillFrames++ >= FramesAtRest && frames % FramesBetweenCoarse == 0 && wanted.size() < MostCoarse) {
            wanted.push_back({&grid, &part, level});
            part.stillFrames = 0; // no other view may ask for it, too
        }
    }
    while (level > 0 && !part.coarse[level - 1].faces)
        --level;
    if (!castersOnly)
        part.wasFine = level == 0;
    return level;
}

void CellScene::MakeCoarse()
{
    Jobs::For(static_cast<int>(wanted.size()), 1, [&](int i) { wanted[i].grid->MakeCoarse(*wanted[i].part, wanted[i].level); });
    wanted.clear();
}

CellPicture::Lamps CellScene::Light(const FrameDescription& frame, const Bounds& box, int mostPoints, float deepest) const
{
    CellPicture::Lamps lamps;
    const auto addSpot = [&](uint16_t spot) { lamps.AddSpot(spot, shadows.MapFor(frame.lamps[spot], box)); };
    for (const uint16_t sun : suns)
        addSpot(sun);
    Lamplight::Choice choice = light.Choose(box, mostPoints, CellPicture::MostSpots, deepest);
    for (int i = 0; i < choice.spotCount; ++i)
        addSpot(choice.spots[i].place);
    std::sort(choice.points.begin(), choice.points.begin() + choice.pointCount,
              [](auto& a, auto& b) { return a.place < b.place; }); // equal sets are equal lists
    for (; lamps.pointCount < choice.pointCount; ++lamps.pointCount) {
        lamps.points[lamps.pointCount] = choice.points[lamps.pointCount].place;
        lamps.shares[lamps.pointCount] = choice.points[lamps.pointCount].share;
    }
    lamps.even = choice.even;
    return lamps;
}

/// The same list, but for points that shine on others of the group alone: a wall keeps them from this box.
uint32_t CellScene::WithoutHidden(uint32_t lamps, const Bounds& box, CellPicture& picture) const
{
    const CellPicture::Lamps& all = picture.lamps[lamps];
    const uint32_t hidden = light.BehindWalls(std::span(all.points).first(all.pointCount), box);
    if (!hidden)
        return lamps;
    CellPicture::Lamps left = all;
    left.pointCount = 0, left.points = {}, left.shares = {};
    for (int i = 0; i < all.pointCount; ++i)
        if (!(hidden >> i & 1)) {
            left.shares[left.pointCount] = all.shares[i];
            left.points[left.pointCount++] = all.points[i];
        }
    return PlaceOf(left, picture.lamps);
}

/// The same list, but for spots whose light doesn't get to any of these faces.
uint32_t CellScene::WithoutDark(uint32_t lamps, const Candidate& lit, CellPicture& picture) const
{
    const CellPicture::Lamps all = picture.lamps[lamps];
    CellPicture::Lamps left = all;
    left.spotCount = left.mapCount = 0, left.spots = {}, left.maps = {};
    for (int i = 0; i < all.spotCount; ++i)
        if (const int map = i < all.mapCount ? all.maps[i] : -1;
            map < 0 || shadows.IsReached(map, lit.surface, picture.bodies[lit.body].toWorld))
            left.AddSpot(all.spots[i], map);
    return left.spotCount == all.spotCount ? lamps : PlaceOf(left, picture.lamps);
}

int CellScene::LampsAt(const Bounds& box, std::span<uint16_t> lamps) const
{
    const int most = std::min(static_cast<int>(lamps.size()), Lamplight::Choice::Most);
    const Lamplight::Choice choice = light.Choose(box, most, most);
    int count = 0;
    for (int point = 0, spot = 0; count < most && point + spot < choice.pointCount + choice.spotCount; ++count) {
        const bool takesPoint = spot == choice.spotCount ||
                                (point < choice.pointCount && choice.points[point].strength > choice.spots[spot].strength);
        lamps[count] = takesPoint ? choice.points[point++].place : choice.spots[spot++].place;
    }
    return count;
}

} // namespace Engine
