/*
 * Draws the round radar of the cockpit and holds the drawing routines that it shares with the
 * full-screen map. DrawDisc takes one Chart for the frame, has the member list contacts refilled,
 * and turns them one by one into a spot on a disc of radius 1 with Place and into a stem with
 * DrawStem. Height has a ladder of its own beside the disc, and the notices stack upwards above
 * it. The helpers that read cam don't check it, so the two entry points do so before they call
 * them.
 */
#include "game/cockpit/NavRadar.h"

#include "engine/core/Time.h"
#include "engine/core/Transform.h"
#include "game/common/Notices.h"
#include "game/sectors/SectorAlarmManager.h"

namespace Korvane::Gameplay {
namespace {

using Canvas = HoloCanvas;

constexpr float StoreyMetres = 12; // a storey on the ladder
constexpr int StoreysEachWay = 2;
// 24 m, the height from the middle of the ladder to either end.
constexpr float LadderReach = StoreyMetres * StoreysEachWay;

constexpr float NoticesAboveDisc = 56, NoticeHeight = 20;

} // namespace

// Lengths on Layer::Radar are in disc units, with +y ahead of the craft; c.At turns them into
// pixels, where y grows downwards.
void NavRadar::DrawDisc(HoloCanvas& c)
{
    constexpr float Ladder = 188; // to the right of the middle
    if (!cam || !shown || fullScreen)
        return;
    // Taken once, so that the alarm, the slice and the stems all reckon with the same position and
    // range.
    const Chart chart = ChartOf(cornerRange);
    const float scale = c.Scale();
    const bool alarm = Sandbox::SectorAlarmManager::IsPositionAlerted(chart.ship);
    // The share of red swings between 0.1 and 1, about once a second, so the ring never turns
    // wholly blue during an alarm.
    const Color ring = alarm ? Lerp(Canvas::Blue, Canvas::Red, 0.55f + 0.45f * std::sin(6 * Time::Now())) : Canvas::Blue;

    const Vec2 lamp = c.At(Layer::Radar, 0, 0) + Vec2{0, 140 * scale}; // below the screen; it seems to throw all this
    // The lamp is given twice, which narrows the four corners to a triangle. Its other two corners
    // lie 140 units from the middle (99 times the root of 2), 45 degrees to either side of
    // straight back.
    c.Shade(lamp, lamp, c.At(Layer::Radar, 99, -99), c.At(Layer::Radar, -99, -99), Canvas::Blue, 0.03f, 0, Layer::Radar);
    DrawSlice(c, chart, Layer::Radar, Vec2{0}, Radius, 0.8f);
    c.Arc(Layer::Radar, 0, 0, Radius, 0, 360, ring, 2.2f);
    c.Arc(Layer::Radar, 0, 0, 93, 0, 360, ring, 1, 0.4f);
    c.Arc(Layer::Radar, 0, 0, 46, 0, 360, ring, 1, 0.4f);
    for (int i = 0; i < 24; ++i) {
        // A tick every 15 degrees, beginning straight ahead; those at 0, 90, 180 and 270 reach
        // further in, to 126.
        const float angle = glm::radians(15.0f * static_cast<float>(i)), from = i % 6 ? 134 : 126;
        const Vec2 way{std::sin(angle), std::cos(angle)};
        c.Line(Layer::Radar, from * way.x, from * way.y, Radius * way.x, Radius * way.y, ring, 1.5f, 0.85f);
    }
    // The wedge opens 34 degrees to either side (78 across at 115 ahead), as the one on the
    // full-screen map does.
    c.Path(Layer::Radar, Canvas::Blue, 1.2f, 0.65f, {{-78, 115}, {0, 0}, {78, 115}}); // what the pilot sees

    // Must come before the loop, as the list is shared with the full-screen map.
    FindDiscContacts();
    Vec2 place;
    for (const Contact& contact : contacts)
        if (Place(chart, contact, place))
            DrawStem(c, chart, contact, place);
    if (const Goal objective = Objective()) {
        const Contact contact{objective.at, Symbol::Diamond, 9, objective.color, true};
        // The result can be ignored: the contact is marked toRim, so Place returns true and at
        // worst leaves it on the rim.
        Place(chart, contact, place);
        DrawObjectiveLabel(c, objective, DrawStem(c, chart, contact, place));
    }
    c.Path(Layer::Radar, Canvas::Bright, 2.2f, 1, {{-9, -9}, {0, 13}, {9, -9}});

    c.Line(Layer::Radar, Radius, 0, Ladder, 0, Canvas::Blue, 1.2f, 0.45f);
    // 80 units stand for 24 m here, so storeys are 40 units apart.
    DrawStoreys(c, c.At(Layer::Radar, Ladder, 0), 80 * scale, Layer::Radar);
    for (const float way : {-1.0f, 1.0f}) { // an arrow up and down tells what the ladder is
        const Vec2 side = c.At(Layer::Radar, Ladder + 38, 0), tip = side + Vec2{0, 20 * way * scale};
        const Color ink = Canvas::Fade(Canvas::Blue, 0.7f);
        c.LinePx(side, tip, 1.4f * scale, ink, Layer::Radar);
        for (const float wing : {-4.0f, 4.0f})
            c.LinePx(tip, tip + Vec2{wing, -7 * way} * scale, 1.4f * scale, ink, Layer::Radar);
    }
    // The negative step sends later notices upwards, which NewestNotice and TopOfNotices count on.
    DrawCallouts(c, {c.Centre().x, NewestNotice(c)}, -NoticeHeight * scale);
}

/// In small windows closer to the disc, or the others would stand on the crosshair.
float NavRadar::NewestNotice(const HoloCanvas& c)
{
    constexpr float Crosshair = 42;
    // Pixels grow downwards, so max picks the lower of two places. The second leaves room for a
    // full stack: the top row's centre is Most - 1 rows up, and its upper edge half a row more,
    // which ends 42 units below the crosshair's middle.
    return std::max(c.At(Layer::Radar, 0, Radius).y - NoticesAboveDisc * c.Scale(),
                    c.Centre().y + (Crosshair + NoticeHeight * (Notices::Most - 0.5f)) * c.Scale());
}

float NavRadar::TopOfNotices(const HoloCanvas& c, size_t count)
{
    // The upper edge of the highest row: with three notices its centre is two rows above the
    // newest, and half a row more makes 2.5 rows, or 50 units.
    return NewestNotice(c) - NoticeHeight * (static_cast<float>(count) - 0.5f) * c.Scale();
}

/// False when it lies beyond the rim.
bool NavRadar::Place(const Chart& chart, const Contact& contact, Vec2& at)
{
    // On the chart the rim is at length 1. A point at (3, 4) has length 5 and is pulled in to
    // (0.6, 0.8), which keeps its direction. The division happens only above 1, so a contact right
    // at the craft can't divide by zero. The place is written even when the answer is false.
    at = chart.Place(contact.at);
    const float away = glm::length(at);
    if (away > 1)
        at /= away;
    return away <= 1 || contact.toRim;
}

/// How far it is above or below the craft shows as a stem on the disc's floor. Returns its top.
Vec2 NavRadar::DrawStem(HoloCanvas& c, const Chart& chart, const Contact& contact, Vec2 place) const
{
    // Metres become disc units by Radius / range, then are cut to 45 down and 60 up, so that a far
    // higher contact doesn't leave the radar.
    const float scale = c.Scale(), height = std::clamp((contact.at.y - chart.ship.y) / chart.range * Radius, -45.0f, 60.0f);
    const Vec2 foot = c.At(Layer::Radar, Radius * place.x, Radius * place.y);
    const Vec2 top = c.At(Layer::Radar, Radius * place.x, Radius * place.y, height);
    DrawSymbol(c, Symbol::Square, foot, 1.5f * scale, 0, contact.color, Layer::Radar);
    c.LinePx(foot, top, 1.4f * scale, Canvas::Fade(contact.color, 0.8f), Layer::Radar);
    DrawSymbol(c, contact.symbol, top, scale * contact.size, 2 * scale, contact.color, Layer::Radar);
    // The objective's label hangs on this point, so it follows the raised symbol and not the foot.
    return top;
}

/// The same distance as at the marker in the pilot's view.
void NavRadar::DrawObjectiveLabel(HoloCanvas& c, const Goal& objective, Vec2 at) const
{
    const Vec3 ship = cam->Pose().Position();
    const float scale = c.Scale(), up = objective.at.y - ship.y;
    // The straight distance to the point shown plus what remains after it: 120 m with 80 beyond
    // reads "200 m".
    std::string text = fmt::format("{:.0f} m", glm::distance(objective.at, ship) + objective.beyond);
    // Less than 2 m counts as level and goes unsaid; 7.6 m below reads ", 8 down".
    if (std::abs(up) >= 2)
        text += fmt::format(", {:.0f} {}", std::abs(up), up > 0 ? "up" : "down");
    const bool toTheLeft = at.x > c.Centre().x + 70 * scale; // of it, away from the ladder
    c.TextPx(at + Vec2{(toTheLeft ? -14 : 14) * scale, 0}, text, 14 * scale, objective.color,
             toTheLeft ? Canvas::Align::Right : Canvas::Align::Left, Layer::Radar);
}

// ---- What both views draw -----------------------------------------------------------------------------------------------

void NavRadar::DrawSymbol(HoloCanvas& c, Symbol symbol, Vec2 at, float size, float width, Color color, Layer l)
{
    // Corners for a size of 1 around the middle, with y downwards, so {0, -1} is the top.
    static constexpr Vec2 Diamond[] = {{0, -1}, {0.85f, 0}, {0, 1}, {-0.85f, 0}};
    static constexpr Vec2 Triangle[] = {{0, -1}, {0.86f, 0.6f}, {-0.86f, 0.6f}};
    static constexpr Vec2 Ring[] = {{0.38f, -0.92f}, {0.92f, -0.38f}, {0.92f, 0.38f},   {0.38f, 0.92f},
                                    {-0.38f, 0.92f}, {-0.92f, 0.38f}, {-0.92f, -0.38f}, {-0.38f, -0.92f}};
    const auto outline = [&](std::span<const Vec2> corners) {
        // The remainder joins the last corner to the first and so closes the shape.
        for (size_t i = 0; i < corners.size(); ++i)
            c.LinePx(at + size * corners[i], at + size * corners[(i + 1) % corners.size()], width, color, l);
    };
    switch (symbol) {
    case Symbol::Diamond: return outline(Diamond);
    case Symbol::Triangle: return outline(Triangle);
    case Symbol::Ring: return outline(Ring);
    // Square and Slab ignore width, which is why callers may pass 0 for them.
    case Symbol::Square: return c.RectPx(at.x - size, at.y - size, 2 * size, 2 * size, color, l);
    case Symbol::Slab: return c.RectPx(at.x - size, at.y - size / 2, 2 * size, size, color, l);
    }
}

/// The texture is drawn anew only a few times a second; in between it is moved and turned with the craft.
void NavRadar::DrawSlice(HoloCanvas& c, const Chart& chart, Layer l, Vec2 middle, float r, float alpha) const
{
    c.mapTexture = cachedSliceTex;
    // A place on today's chart goes to the world and from there onto slice, the chart that belongs
    // to the texture. That runs from -1 to 1, a texture from 0 to 1, hence the halves: the middle
    // of the slice reads at 0.5.
    if (cachedSliceTex)
        c.Map(l, middle, r, alpha, [&](Vec2 place) { return 0.5f + 0.5f * slice.Place(chart.World(place)); });
}

void NavRadar::DrawStoreys(HoloCanvas& c, Vec2 middle, float half, Layer l)
{
    const float scale = c.Scale(), shipY = cam->Pose().Position().y;
    // Aside is in units and still needs the scale; half is in pixels already. The minus puts
    // greater heights further up.
    const auto at = [&](float aside, float metres) { return middle + Vec2{aside * scale, -half * metres / LadderReach}; };
    const auto rung = [&](float from, float to, float metres, float width, Color color) {
        c.LinePx(at(from, metres), at(to, metres), width * scale, color, l);
    };
    c.LinePx(at(0, -LadderReach), at(0, LadderReach), 1.6f * scale, Canvas::Fade(Canvas::Blue, 0.75f), l);
    // From the craft down to the floor of its storey, more than -12 and at most 0: at 30 m it is
    // -6, and at -5 m it is -7, as floor rounds downwards below zero too.
    const float floor = StoreyMetres * std::floor(shipY / StoreyMetres) - shipY; // they pass by as the craft climbs
    // One rung more above than below, because floor itself may lie nearly a storey beneath the
    // craft.
    for (int i = -StoreysEachWay; i <= StoreysEachWay + 1; ++i) {
        const float metres = floor + StoreyMetres * static_cast<float>(i), away = std::abs(metres);
        // Fades with distance, and over the last 3 m, from 23 to 26, down to nothing, so rungs
        // don't pop in or out at the ends.
        const float alpha = (0.75f - 0.4f * std::min(away / LadderReach, 1.0f)) * Clamp01((LadderReach + 2 - away) / 3);
        if (alpha > 0.01f)
            rung(-30, 30, metres, 1.3f, Canvas::Fade(Canvas::Blue, alpha));
    }
    rung(-30, 30, 0, 2.2f, Canvas::Fade(Canvas::Bright, 0.95f));
    for (const StoreyMark& mark : StoreyMarks(shipY)) {
        // Heights are relative to the craft. What is further than 26.4 m waits just past the end
        // of the ladder instead of vanishing.
        const float metres = std::clamp(mark.height, -1.1f * LadderReach, 1.1f * LadderReach);
        switch (mark.kind) {
        // The kinds stand at different distances aside, so marks at one height remain apart.
        case StoreyKind::Enemy: DrawSymbol(c, Symbol::Triangle, at(11, metres), 5 * scale, 2 * scale, mark.color, l); break;
        case StoreyKind::Objective: DrawSymbol(c, Symbol::Diamond, at(23, metres), 6 * scale, 2.2f * scale, mark.color, l); break;
        case StoreyKind::Key: DrawSymbol(c, Symbol::Square, at(-14, metres), 4 * scale, 0, mark.color, l); break;
        case StoreyKind::Door: rung(-26, -4, metres, 4, mark.color); break;
        }
    }
    DrawSymbol(c, Symbol::Square, middle, 4 * scale, 0, Color{1}, l);
}

// 1 at the craft's own height, 0.61 a storey away, and 0.22 from 24 m on.
float NavRadar::StoreyAlpha(float metres) { return 1 - 0.78f * std::min(std::abs(metres) / LadderReach, 1.0f); }

void NavRadar::DrawCallouts(HoloCanvas& c, Vec2 newest, float step)
{
    // The first notice stands at newest and the others follow by step, in pixels: negative climbs,
    // as on the disc, positive descends, as on the map.
    for (const Notices::Notice& notice : Notices::Current()) {
        c.TextPx(newest, notice.label, 15 * c.Scale(), Canvas::Fade(notice.col, notice.Strength()), Canvas::Align::Centre);
        newest.y += step;
    }
}

} // namespace Korvane::Gameplay
