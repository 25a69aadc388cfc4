#include "engine/render/ShadowPlan.h"

#include "engine/core/SceneObject.h"
#include "engine/physics/MovingBody.h"
#include "engine/render/Renderer.h"
#include "engine/render/ShaderFile.h"

namespace Engine {
namespace {

constexpr float Nearest = 0.3f;             ///< metres in front of a spot, where its own lamp is
constexpr float SmallestCaster = 1;         ///< metres; what is smaller throws no shadow that one would miss
constexpr float SunReach[] = {24, 90, 360}; ///< metres that each map of a sun covers around its middle
constexpr uint32_t SunPause[] = {1, 4, 16}; ///< frames between two changes of what stands still in each: far shadows are small
constexpr float SunDepth = 500;             ///< metres toward the sun and away from it
constexpr float SunStep = 0.25f;            ///< share of its reach that the eye may leave the middle of a map
constexpr float SunAhead = 0.6f;        ///< share of that way by which the next map lies ahead of the eye, which mostly flies on
constexpr int Tiles[] = {2, 4, 4};      ///< each way, in which a sun's maps are renewed; their pixels divide by it
constexpr uint32_t FramesToSettle = 60; ///< frames that a spot's map must stand before OpenGL is asked how far its light gets
constexpr int RowsAtOnce = 8;           ///< of tiles: a tenth of a millisecond each

/// Depth is reversed: 1 in front, 0 infinitely far away.
Mat4 SpotProjection(float cosHalfAngle)
{
    const float cosine = std::clamp(cosHalfAngle, 0.05f, 0.9999f), scale = cosine / std::sqrt(1 - cosine * cosine);
    Mat4 m{0};
    m[0][0] = m[1][1] = scale;
    m[2][3] = 1;
    m[3][2] = Nearest;
    return m;
}

Mat4 SunProjection(float reach)
{
    Mat4 m{1};
    m[0][0] = m[1][1] = 1 / reach;
    m[2][2] = -0.5f / SunDepth;
    m[3][2] = 1;
    return m;
}

/// Adds a view of shadows before all those of cameras, and returns its number.
int Add(const ViewDescription& view, FrameDescription& frame)
{
    const auto place = std::ranges::find(frame.views, false, &ViewDescription::castersOnly) - frame.views.begin();
    frame.views.insert(frame.views.begin() + place, view);
    return static_cast<int>(place);
}

/// The tiles that a part of a map touches, with a pixel around it, since a look reads its neighbours, too.
struct TileRange {
    Int2 first, last;
    TileRange(Vec2 from, Vec2 to)
    {
        constexpr float Pixel = 2.0f / CellPicture::ShadowSize;
        const auto tile = [](Vec2 at) {
            return glm::clamp(Int2(glm::floor((at * 0.5f + 0.5f) * static_cast<float>(CellPicture::ShadowTiles))), Int2(0),
                              Int2(CellPicture::ShadowTiles - 1));
        };
        first = tile(from - Pixel), last = tile(to + Pixel);
    }
};

} // namespace

void ShadowPlan::Describe(FrameDescription& frame, CellPicture& picture)
{
    Learn(picture);
    Assign(frame);
    Publish();
    if (std::none_of(maps.begin(), maps.end(), [](const Map& map) { return map.lamp != 0; })) {
        changes.clear();
        casters.clear();
        return;
    }
    picture.hasShadows = true;
    FollowCasters(frame);
    bool mayRenew = true; // one map in a frame: that takes long, and a carve mostly touches all of them
    for (size_t i = 0; i < maps.size(); ++i) {
        const size_t next = (frames + i) % maps.size();
        if (sun)
            mayRenew = frames % SunPause[next] == next;
        Draw(maps[next], mayRenew, frame, picture);
    }
    Draw(successor, mayRenew = true, frame, picture);
    Ask(picture);
    changes.clear();
}

/// Takes the answers that the picture brought back.
void ShadowPlan::Learn(CellPicture& picture)
{
    for (Map& map : maps) {
        const CellPicture::Shadow& shadow = picture.shadows[map.layer];
        if (!shadow.farthest.empty() && shadow.askedIn > map.changedIn)
            std::ranges::copy(shadow.farthest, map.farthest.begin() + shadow.askedRows.x * CellPicture::ShadowTiles);
    }
    picture.shadows = {};
}

/// Asks for a few rows of one map in each frame.
void ShadowPlan::Ask(CellPicture& picture)
{
    const auto settled = std::ranges::find_if(maps, [&](const Map& map) {
        return map.lamp && map.staleStanding.empty() && map.learned < CellPicture::ShadowTiles &&
               frames > map.changedIn + FramesToSettle;
    });
    if (sun || settled == maps.end())
        return;
    CellPicture::Shadow& shadow = picture.shadows[settled->layer];
    shadow.askedIn = frames;
    shadow.askedRows = {settled->learned, settled->learned + RowsAtOnce};
    settled->learned += RowsAtOnce;
}

void ShadowPlan::Draw(Map& map, bool& mayRenew, FrameDescription& frame, CellPicture& picture)
{
    if (!map.lamp)
        return;
    for (const Change& change : changes)
        Touch(map, change);
    CellPicture::Shadow& shadow = picture.shadows[map.layer];
    shadow.toMap = map.view.viewProjection;
    shadow.offset = map.offset;
    if (!map.staleStanding.empty() && (map.staleStanding.front().isUrgent || std::exchange(mayRenew, false)))
        Renew(map, frame, shadow);
    if (std::exchange(map.isStale, false))
        shadow.view = Add(map.view, frame);
    // Most of what moves may throw its shadow a picture later: nobody sees that, and it saves a fifth of a great hall's time.
    shadow.mayWait = !std::exchange(map.isUrgent, false);
}

/// Has a part of the shadows that are kept drawn anew.
void ShadowPlan::Renew(Map& map, FrameDescription& frame, CellPicture::Shadow& shadow)
{
    const Area area = map.staleStanding.front();
    map.staleStanding.erase(map.staleStanding.begin());
    map.isUrgent |= area.isUrgent;
    ViewDescription view = map.view;
    view.standing = true;
    const Mat4 rows = glm::transpose(view.viewProjection);
    view.planes[0] = rows[0] - rows[3] * area.from.x;
    view.planes[1] = rows[3] * area.to.x - rows[0];
    view.planes[2] = rows[1] - rows[3] * area.from.y;
    view.planes[3] = rows[3] * area.to.y - rows[1];
    const auto pixel = [](Vec2 at) { return (at * 0.5f + 0.5f) * static_cast<float>(CellPicture::ShadowSize); };
    shadow.from = glm::max(Int2(glm::floor(pixel(area.from))), Int2(0));
    shadow.to = glm::min(Int2(glm::ceil(pixel(area.to))), Int2(CellPicture::ShadowSize));
    shadow.standingView = Add(view, frame);
}

void ShadowPlan::Publish() const
{
    Vec4 lamps{0};
    for (const Map& map : maps)
        lamps[map.layer] = static_cast<float>(map.lamp);
    ShaderGlobals().Set("ShadowLamps", lamps);
    if (lamps == Vec4{0})
        return; // which leaves the shadows out of every program
    std::vector<Vec4> views(CellPicture::ShadowMaps * 4);
    for (const Map& map : maps)
        for (int column = 0; column < 4; ++column)
            views[map.layer * 4 + column] = map.view.viewProjection[column];
    ShaderGlobals().Set("ShadowViews", std::move(views));
}

void ShadowPlan::Assign(const FrameDescription& frame)
{
    std::vector<const LampDescription*> asking;
    for (const LampDescription& lamp : frame.lamps)
        if (lamp.shadows && lamp.kind != LampDescription::Kind::Point)
            asking.push_back(&lamp);
    const auto found =
        std::find_if(asking.begin(), asking.end(), [](auto* lamp) { return lamp->kind == LampDescription::Kind::Sun; });
    const bool hasSun = found != asking.end();
    if (std::exchange(sun, hasSun) != hasSun) {
        for (Map& map : maps)
            map = {map.layer};
        successor.lamp = 0;
    }
    if (hasSun) {
        if (!frame.views.empty()) // else a menu covers the scene, and its shadows stay as they are
            AimSun(**found, frame.views.back().position);
        return;
    }
    // A lamp keeps its map, also while it flickers, until another one asks for it.
    std::vector<Map*> free;
    for (Map& map : maps) {
        const auto mine = std::find_if(asking.begin(), asking.end(), [&](auto* lamp) { return lamp->id == map.lamp; });
        if (mine == asking.end()) {
            if (!frame.awaitsShadows)
                map.lamp = 0; // it is gone, and no other one will come
            free.push_back(&map);
            continue;
        }
        AimSpot(map, **mine);
        asking.erase(mine);
    }
    for (size_t i = 0; i < std::min(asking.size(), free.size()); ++i)
        AimSpot(*free[i], *asking[i]);
}

void ShadowPlan::AimSpot(Map& map, const LampDescription& lamp)
{
    Aim(map, lamp.id, lamp.position, LookRotation(lamp.direction), SpotProjection(lamp.cosOuter), lamp.range / 3);
    map.view.planes[5] = Vec4(-lamp.direction, glm::dot(lamp.direction, lamp.position) + lamp.range);
}

void ShadowPlan::AimSun(const LampDescription& lamp, Vec3 eye)
{
    if (successor.lamp && --tilesLeft == 0) {
        std::swap(maps[succeeds], successor);
        successor.lamp = 0;
    }
    const Quat turn = LookRotation(lamp.direction);
    const auto aim = [&](Map& map, float reach, Vec3 around) {
        const float pixel = 2 * reach / CellPicture::ShadowSize; // by whole ones, or the shadows' edges would crawl
        Vec3 middle = glm::conjugate(turn) * around;
        middle = Vec3(glm::round(Vec2(middle) / pixel) * pixel, middle.z);
        Aim(map, lamp.id, turn * middle - lamp.direction * SunDepth, turn, SunProjection(reach), reach);
    };
    const auto fromMiddle = [&](const Map& map) { return eye - map.view.position - lamp.direction * SunDepth; };
    float farthest = SunStep;
    bool leapt = false;
    for (size_t i = 0; i < maps.size(); ++i) {
        // A map is much deeper than wide: a pilot who flies along the light needs no other one for long.
        const Vec3 off = glm::conjugate(turn) * fromMiddle(maps[i]) / Vec3(SunReach[i], SunReach[i], SunDepth);
        const float away = maps[i].lamp == lamp.id ? glm::length(off) : 1;
        if (away >= 1) { // a new sun, or the eye leapt: there is nothing to show meanwhile, so no map can wait
            successor.lamp = 0;
            aim(maps[i], SunReach[i], eye);
            leapt = true;
        } else if (!successor.lamp && away > farthest)
            farthest = away, succeeds = i;
    }
    if (leapt || successor.lamp || farthest == SunStep)
        return;
    aim(successor, SunReach[succeeds], eye + fromMiddle(maps[succeeds]) * SunAhead);
    successor.staleStanding.clear();
    const int tiles = Tiles[succeeds];
    const float edge = 2.0f / static_cast<float>(tiles);
    for (int y = 0; y < tiles; ++y)
        for (int x = 0; x < tiles; ++x)
            successor.staleStanding.push_back({Vec2(x, y) * edge - 1.0f, Vec2(x + 1, y + 1) * edge - 1.0f});
    tilesLeft = tiles * tiles;
}

/// `widest`: metres from the middle of the map to its edge, there where most of its shadows fall.
void ShadowPlan::Aim(Map& map, uint32_t lamp, Vec3 from, Quat turn, const Mat4& projection, float widest)
{
    constexpr float Pixels = 3, SmallestPixels = 16; // of its wide maps' shadows a sun shows large ones alone
    ViewDescription view;
    view.castersOnly = true;
    view.smallestCaster = sun ? SmallestPixels * 2 * widest / CellPicture::ShadowSize : 0;
    view.nearest = Nearest;
    view.Aim(from, turn, projection);
    if (map.lamp != lamp || view.viewProjection != map.view.viewProjection) {
        map.staleStanding.assign(1, {Vec2(-1), Vec2(1)});
        map.staleStanding.front().isUrgent = map.isStale = true;
        Forget(map, map.staleStanding.front());
    }
    map.lamp = lamp;
    map.view = view;
    map.offset = std::max(Pixels * widest / CellPicture::ShadowSize, 0.05f);
}

void ShadowPlan::FollowCasters(const FrameDescription& frame)
{
    ++frames;
    for (Renderer* renderer : Renderer::All()) {
        if (!renderer->castsShadows || !renderer->IsActive() || renderer->IsCondemned() || !renderer->material ||
            !renderer->material->File() || renderer->material->File()->queue != ShaderFile::Queue::Opaque)
            continue;
        const Bounds place = renderer->WorldBounds();
        const Vec3 size = place.Size();
        if (std::max({size.x, size.y, size.z}) < SmallestCaster)
            continue;
        const auto [known, isNew] = casters.try_emplace(renderer->Number(), Caster{place, false, frames});
        Caster& caster = known->second;
        caster.seenIn = frames;
        if (!isNew && ThrowsTheSameShadow(caster.place, place))
            continue;
        const bool isSeen = std::ranges::any_of(frame.views, [&](const ViewDescription& view) { return view.Sees(place); });
        const Vec3 byMin = isSeen ? place.min - caster.place.min : Zero, byMax = isSeen ? place.max - caster.place.max : Zero;
        if (!isNew)
            changes.push_back({caster.place, caster.standsStill, byMin, byMax});
        caster.place = place;
        caster.standsStill = renderer->standsStill = isNew && !renderer->Object().GetInParents<MovingBody>();
        changes.push_back({place, caster.standsStill, byMin, byMax});
    }
    std::erase_if(casters, [&](auto& entry) {
        const bool gone = entry.second.seenIn != frames;
        if (gone)
            Changed(entry.second.place, entry.second.standsStill);
        return gone;
    });
}

/// Give or take some pixels: what merely hovers would have all around it drawn anew in every frame.
bool ShadowPlan::ThrowsTheSameShadow(const Bounds& drawn, const Bounds& now) const
{
    constexpr float Aside = 2, Away = 0.25f; // by the map's offset: further from its lamp, it would lie in its own shadow
    const Vec3 byMin = now.min - drawn.min, byMax = now.max - drawn.max;
    if (byMin == Zero && byMax == Zero)
        return true;
    return std::ranges::all_of(maps, [&](const Map& map) {
        if (!map.lamp || !(map.view.Sees(now) || map.view.Sees(drawn)))
            return true;
        const Vec3 away = Normalised(now.Centre() - map.view.position);
        return std::max(glm::length(byMin), glm::length(byMax)) < Aside * map.offset &&
               std::max(glm::dot(byMin, away), glm::dot(byMax, away)) < Away * map.offset;
    });
}

/// Light may reach any depth in this part of the map, until OpenGL tells otherwise.
void ShadowPlan::Forget(Map& map, const Area& area) const
{
    map.changedIn = frames;
    map.learned = 0;
    const TileRange tiles(area.from, area.to);
    for (int y = tiles.first.y; y <= tiles.last.y; ++y)
        for (int x = tiles.first.x; x <= tiles.last.x; ++x)
            map.farthest[x + y * CellPicture::ShadowTiles] = 0;
}

bool ShadowPlan::IsReached(int layer, const Bounds& cells, const Mat4& toWorld) const
{
    if (sun)
        return true;
    const Map& map = *std::ranges::find(maps, layer, &Map::layer);
    const Bounds seen = OnScreen(map.view.viewProjection * toWorld, cells.Grown(map.offset / glm::length(toWorld[0])), Nearest);
    const Area area(seen);
    if (area.IsEmpty())
        return false;
    const TileRange tiles(area.from, area.to);
    for (int y = tiles.first.y; y <= tiles.last.y; ++y)
        for (int x = tiles.first.x; x <= tiles.last.x; ++x)
            if (map.farthest[x + y * CellPicture::ShadowTiles] <= seen.max.z)
                return true;
    return false;
}

void ShadowPlan::Touch(Map& map, const Change& change) const
{
    const Bounds& place = change.place;
    if (!map.view.Sees(place) || !map.view.ShowsShadowOf(place))
        return;
    Area area(OnScreen(map.view.viewProjection, place, Nearest));
    if (area.IsEmpty())
        return;
    if (change.standing)
        Forget(map, area);
    // A body that falls away from the lamp would lie in its own older shadow.
    const Vec3 away = Normalised(place.Centre() - map.view.position);
    area.isUrgent = std::max(glm::dot(change.byMin, away), glm::dot(change.byMax, away)) > map.offset * 0.5f;
    if (!change.standing) {
        map.isStale = true;
        map.isUrgent |= area.isUrgent;
        return;
    }
    // Things far from each other wait for their turn, unless there are so many that their shadows would lag behind.
    const size_t mostWaiting = 8 + (&map == &successor ? tilesLeft : 0);
    const auto near = std::ranges::find_if(map.staleStanding, [&](const Area& other) { return other.Touches(area); });
    if (near != map.staleStanding.end())
        near->Add(area);
    else if (map.staleStanding.size() < mostWaiting)
        map.staleStanding.push_back(area);
    else {
        for (const Area& other : map.staleStanding)
            area.Add(other);
        map.staleStanding.assign(1, area);
    }
}

int ShadowPlan::MapFor(const LampDescription& lamp, const Bounds& box) const
{
    if (!lamp.shadows)
        return -1;
    for (size_t i = 0; i < maps.size(); ++i) {
        if (maps[i].lamp != lamp.id)
            continue;
        if (lamp.kind != LampDescription::Kind::Sun)
            return maps[i].layer;
        const Vec3 at = Vec3(maps[i].view.viewProjection * Vec4(box.Centre(), 1));
        if (std::max(std::abs(at.x), std::abs(at.y)) + glm::length(box.HalfSize()) / SunReach[i] < 1)
            return maps[i].layer;
    }
    return -1;
}

} // namespace Engine
