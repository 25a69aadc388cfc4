/*
 * Draws the map that takes the place of the disc while fullScreen is set. DrawHoloMap fixes the
 * chart, the radius and a short sideways jolt for the frame, then lays down the slice, the frame,
 * the contacts, the wanted keys, the title with the notices, and the ladder. Chart places have y
 * ahead while pixels have y downwards, so y is negated wherever one becomes the other. Place,
 * DrawSlice, DrawSymbol, DrawStoreys and DrawCallouts are the same routines that the disc uses.
 */
#include "game/cockpit/NavRadar.h"

#include "engine/core/Time.h"
#include "engine/core/Transform.h"
#include "game/campaign/AnchorKey.h"
#include "game/campaign/SectorGate.h"
#include "game/cockpit/CockpitHud.h"
#include "game/controls/Pad.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/run/CampaignRunState.h"
#include "game/sectors/SectorAlarmManager.h"

namespace Korvane::Gameplay {
namespace {

using Canvas = HoloCanvas;

constexpr Color Strong{0.28f, 0.88f, 1, 0.66f}, Soft{0.28f, 0.88f, 1, 0.36f}, Faint{0.28f, 0.88f, 1, 0.18f};
constexpr Color AlertRed{1, 0.16f, 0.14f, 0.96f};

/// A point so far from another, degrees clockwise from straight up.
Vec2 Bearing(Vec2 from, float degrees, float away)
{
    // Sine and cosine are swapped and the cosine negated against the usual circle, so 0 points up
    // and 90 to the right on a screen whose y grows downwards.
    const float angle = glm::radians(degrees);
    return from + away * Vec2{std::sin(angle), -std::cos(angle)};
}

} // namespace

void NavRadar::DrawHoloMap(HoloCanvas& c, float top)
{
    constexpr float GlitchShare = 0.065f; // of the time
    constexpr float Below = 92;           // for its title and the notices
    if (!cam || !fullScreen)
        return;
    const Chart chart = ChartOf(fullRange);
    const Vec2 middle = c.Centre();
    const float scale = c.Scale(), t = Time::Unscaled();
    // The second bound keeps 92 units free below the circle. At scale 1 in 1280 × 720 the first
    // gives 281 and the second 268, so 268 holds.
    const float r = std::min(0.39f * std::min(c.Width(), c.Height()), c.Height() / 2 - Below * scale);
    const bool alarm = Sandbox::SectorAlarmManager::IsPositionAlerted(chart.ship);
    const float period = alarm ? 1.15f : 2.35f;
    // Zero but for the first 6.5 percent of a period: about 0.15 s in 2.35 s, or 0.07 s in 1.15 s
    // under alarm. DrawMapFrame takes zero as the sign that there is no glitch.
    const float jolt = std::fmod(t, period) < GlitchShare * period ? 3.5f * scale * std::sin(140 * t) : 0;

    DrawSlice(c, chart, Layer::Flat, middle + Vec2{0.4f * jolt, 0}, r, 1);
    DrawMapFrame(c, r, jolt);

    // Refills the list; both the loop and the colour of the title below read it.
    FindMapContacts();
    for (const Contact& contact : contacts)
        if (Vec2 place; Place(chart, contact, place))
            DrawSymbol(c, contact.symbol, middle + r * Vec2{place.x, -place.y}, 1.5f * scale * contact.size, 1.8f * scale,
                       contact.color, Layer::Flat);
    DrawKeyMarkers(c, chart, r, top);
    c.LinePx(middle + scale * Vec2{-5.5f, 4.2f}, middle - scale * Vec2{0, 6.5f}, 1.6f * scale, Color{1});
    c.LinePx(middle + scale * Vec2{5.5f, 4.2f}, middle - scale * Vec2{0, 6.5f}, 1.6f * scale, Color{1});

    // Looks at the whole list, so a triangle that Place left off the map also turns the title red.
    const bool hunted = std::ranges::any_of(contacts, [](const Contact& contact) { return contact.symbol == Symbol::Triangle; });
    const std::string title =
        alarm ? fmt::format("SECTOR ALARM · {:.0f}M · {} CLOSE", fullRange, Controls::Pad::Hint("[M]", "VIEW", "MAP"))
              : fmt::format("TAC-MAP · {:.0f}M · {} CLOSE", fullRange,
                            Controls::Pad::Hint("SCROLL ZOOM · [M]", "↑↓ ZOOM · VIEW", "+ − ZOOM · MAP"));
    // An alarm comes first and pulses between 0.3 and 1; triangles alone give a steady red.
    const Color ink = alarm ? Canvas::Fade(AlertRed, 0.65f + 0.35f * std::sin(6 * Time::Now())) : hunted ? AlertRed : Strong;
    c.TextPx(middle + Vec2{0, r + 24 * scale}, title, 14 * scale, ink, Canvas::Align::Centre);
    // Three rows, at 44, 62 and 80 units below the circle, fit into the space kept by Below.
    DrawCallouts(c, middle + Vec2{0, r + 44 * scale}, 18 * scale);
    const float ladder = Controls::Pad::OnPhone ? 34 : 42; // between the circle and the left panel
    // Here 24 m take 0.725 of the radius, so the ladder grows with the circle.
    DrawStoreys(c, middle - Vec2{r + ladder * scale, 0}, 0.725f * r, Layer::Flat);
}

void NavRadar::DrawMapFrame(HoloCanvas& c, float r, float jolt) const
{
    constexpr float HalfView = 34; // degrees
    const Vec2 middle = c.Centre();
    const float scale = c.Scale(), t = Time::Unscaled();
    const auto line = [&](Vec2 a, Vec2 b, Color color) { c.LinePx(a, b, 1.2f * scale, color); };
    const auto arc = [&](float away, float from, float to, Color color, float width = 1.1f) {
        // Callers give bearings, clockwise from the top, but Arc counts otherwise: 0 becomes 180,
        // while 90 stays 90.
        c.Arc(Layer::Flat, middle.x, middle.y, away, 180 - from, 180 - to, color, width);
    };
    arc(r, 0, 360, Strong, 1.4f);
    arc(0.66f * r, 0, 360, Faint);
    arc(0.33f * r, 0, 360, Faint);
    for (int i = 0; i < 16; ++i) {
        const float bearing = 22.5f * static_cast<float>(i);
        // Of the 16 marks, those at 0, 90, 180 and 270 are longer and carry three digits, such as
        // "090"; those halfway between, at 45, 135, 225 and 315, get an arc of 10 degrees outside
        // the circle.
        const bool quarter = i % 4 == 0;
        line(Bearing(middle, bearing, r - (quarter ? 10 : 4.5f) * scale), Bearing(middle, bearing, r), quarter ? Strong : Soft);
        if (quarter)
            c.TextPx(Bearing(middle, bearing, r - 22 * scale), fmt::format("{:03.0f}", bearing), 11 * scale, Soft,
                     Canvas::Align::Centre);
        else if (i % 4 == 2)
            arc(r + 9 * scale, bearing - 5, bearing + 5, Strong, 2);
    }

    line(middle, Bearing(middle, -HalfView, 0.94f * r), Soft);
    line(middle, Bearing(middle, HalfView, 0.94f * r), Soft);
    arc(0.94f * r, -HalfView, HalfView, Faint);
    // A hand that sweeps clockwise, once round in about 3.4 s.
    line(middle, Bearing(middle, glm::degrees(1.85f * t), r), Faint);
    if (jolt == 0)
        return;
    // Half the width of the circle at this height, a little shortened. y stays within 0.65 r, so
    // the root never gets a negative number; at 0.6 r it gives 0.8 r, and half is 0.736 r.
    const float y = 0.65f * r * std::sin(67 * t), half = 0.92f * std::sqrt(r * r - y * y);
    line(middle + Vec2{jolt - half, y}, middle + Vec2{jolt + half, y}, {0.45f, 0.95f, 1, 0.42f});
    c.Arc(Layer::Flat, middle.x + jolt, middle.y, 1.01f * r, 0, 360, {1, 0.22f, 0.28f, 0.26f}, 1.2f);
}

/// The keys to a fusion core show from the start, with names and distances.
void NavRadar::DrawKeyMarkers(HoloCanvas& c, const Chart& chart, float r, float top) const
{
    const float scale = c.Scale();
    // One list for all labels of this frame, handed to DeOverlapLabel with each of them.
    std::vector<Vec2> labels;
    const auto mark = [&](Vec3 world, const std::string& name, Color color, bool gate) {
        // Marked toRim, so a key out of range sits on the edge of the map and only its distance
        // tells how far it is.
        const Contact contact{world, gate ? Symbol::Ring : Symbol::Diamond, 6.2f, color, true};
        Vec2 place;
        Place(chart, contact, place);
        const Vec2 at = c.Centre() + r * Vec2{place.x, -place.y};
        DrawSymbol(c, contact.symbol, at, contact.size * scale, 1.8f * scale, color, Layer::Flat);
        if (gate)
            DrawSymbol(c, Symbol::Square, at, 2.5f * scale, 0, color, Layer::Flat);
        // Begins 16 units above the symbol; the upper limit is half a label and a bit below top.
        const Vec2 text =
            CockpitHud::DeOverlapLabel(at - Vec2{0, 16 * scale}, labels, Vec2{120, 15} * scale, top + 9 * scale, c.Height());
        c.TextPx(text, fmt::format("{} · {:.0f}M", name, glm::distance(world, chart.ship)), 12 * scale, color,
                 Canvas::Align::Centre);
    };
    for (const Ref<AnchorKey>& key : AnchorKey::Active)
        if (key && key->IsWanted())
            mark(key->Pose().Position(), ShortAnchorKeyLabel(key->keyLabel), Canvas::Gold, false);
    for (const Ref<SectorGate>& gate : SectorGate::Active)
        if (gate && AnchorKey::LiesBehind(*gate))
            mark(gate->Pose().Position(), "FINAL KEY · HIVE", SectorGate::Open, true);
}

} // namespace Korvane::Gameplay
