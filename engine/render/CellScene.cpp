#include "engine/render/CellScene.h"

#include "engine/core/SceneObject.h"
#include "engine/jobs/Jobs.h"
#include "engine/physics/MovingBody.h"
#include "engine/render/ShaderFile.h"

#include <utility>

namespace Engine {
namespace {

constexpr float WallSize = 8;      ///< metres; a grid smaller than this two ways hides too little to be worth a look
constexpr int FramesToSettle = 60; ///< frames that a wall must stand still after a move
constexpr int FewLamps = 6;        ///< lamps that a group shares even near the eye
constexpr int MostMade = 10000;    ///< corners of small grids' own pictures in a frame: at most half a millisecond's work
constexpr float BodyDepth = 1;     ///< metres that a small body's surfaces mostly lie within its box
constexpr int ListsAtHand = 24;    ///< of lamps, that may serve the next chunk, too

/// Metres that a grid measures along its second longest edge.
float Breadth(const CellRenderer& grid)
{
    const Vec3 size = Vec3(grid.Cells()) * grid.CellSize();
    return std::max(std::min(size.x, size.y), std::min(std::max(size.x, size.y), size.z));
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
    coarseParts.BeginPicture();
    LookAround(frame, picture);
    foregrounds.resize(frame.views.size());
    for (size_t i = 0; i < frame.views.size(); ++i)
        Show(frame, static_cast<int>(i), picture);
    coarseParts.EndPicture();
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
    Jobs::For(camera, 1, [&](int sight) {
        const auto first = std::ranges::find(sightOf, sight); // the other view of a map looks the same way
        if (first != sightOf.end())
            sights[sight].Look(air, frame.views[first - sightOf.begin()]);
    });
}

/// Measures each small grid in the view that shows it largest, or its shape would change back and forth between the views.
void CellScene::MeasureSmall(const FrameDescription& frame)
{
    for (CellRenderer* grid : grids) {
        if (!grid->IsSmall())
            continue;
        float largest = 0; // metre, in half pictures
        for (const ViewDescription& view : frame.views)
            if (!view.castersOnly)
                largest = std::max(largest, view.projection[1][1] / glm::distance(grid->WorldBounds().Centre(), view.position));
        grid->SetPixels(largest * grid->cellSize * static_cast<float>(frame.size.y) * 0.5f * frame.ShapeScale());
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
        look.special = onlyGlows ? AllKinds & ~(1 << CellChunk::Plain) : AllKinds;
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

/// The list of lamps that shine on what a view sees: its group's where that will do.
uint32_t CellScene::LampsFor(const Candidate& seen, const FrameDescription& frame, Vec3 eye, GroupLamps& group,
                             CellPicture& picture) const
{
    const bool distant = seen.group.SquaredDistance(eye) > FineDistance * FineDistance;
    const auto light = [&](const Bounds& box, float deepest = INFINITY) {
        return PlaceOf(Light(frame, box, distant ? CellPicture::MostPointsFar : CellPicture::MostPoints, deepest), picture.lamps);
    };
    if (group.corner != seen.group.min)
        group = {seen.group.min, light(seen.group.Grown(-Inside))};
    // A whole body may reach far out of the group, and what it carries shines on it more than a room's lamps do.
    const bool fits = seen.box.Size().x <= seen.group.Size().x;
    const bool isShared = distant ? fits : !seen.isWhole && picture.lamps[group.list].pointCount <= FewLamps;
    const uint32_t lamps =
        isShared ? WithoutHidden(group.list, seen.box, picture) : light(seen.box, seen.isWhole ? BodyDepth : INFINITY);
    return WithoutDark(lamps, seen, picture);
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
