#include "game/cockpit/CockpitHud.h"

#include "engine/core/Time.h"
#include "game/controls/Pad.h"
#include "game/flight/FlareLauncher.h"
#include "game/flight/ShipFlightController.h"
#include "game/pilot/PlayerVitals.h"
#include "game/pilot/ScannerPing.h"
#include "game/weapons/LaserWeapon.h"

namespace Korvane::Gameplay {
namespace {

using Canvas = HoloCanvas;
using Controls::Pad::Hint;
using ShipSchematic::View;
using Weapons::GunType;
using Weapons::LaserWeapon;
using Weapons::MissileType;

constexpr Color Blue = Canvas::Blue, Bright = Canvas::Bright, Red = Canvas::Red;
constexpr auto Left = Canvas::Layer::Left, Right = Canvas::Layer::Right;
constexpr float PanelSize = Canvas::PanelSize;

constexpr float SpeedMarks[] = {40, 20, 0, -20}, PitchMarks[] = {90, 45, 0, -45, -90};
constexpr std::string_view MissileNames[] = {"MISSILE", "HOMING", "CLUSTER", "GUIDED", "MEGA"};

constexpr float RingRadius = 43;
constexpr float DrawingScale = RingRadius / 74; // of the craft, to fit into its ring

void Append(std::string& list, std::string_view entry, std::string_view between)
{
    list.append(list.empty() ? "" : between).append(entry);
}

} // namespace

void CockpitHud::Edges(Layer l)
{
    constexpr float OuterAlpha = 0.42f, InnerAlpha = 0.55f;
    const float outer = l == Left ? 0 : PanelSize, inner = PanelSize - outer;
    holo->Shade(holo->At(l, outer, 0), holo->At(l, outer, PanelSize), holo->At(l, inner, PanelSize), holo->At(l, inner, 0),
                Canvas::Glass, OuterAlpha, InnerAlpha, l);
    holo->Line(l, 0, 0, PanelSize, 0, Blue, 1.6f, 0.8f);
    holo->Line(l, 0, PanelSize, PanelSize, PanelSize, Blue, 1.6f, 0.8f);
}

void CockpitHud::Scale(const Gauge& gauge, float value, float reading)
{
    constexpr float Top = 52, Length = 160;
    const auto [l, x, dir, label, labelColor, marks] = gauge;
    const Align outer = dir < 0 ? Align::Right : Align::Left, inner = dir < 0 ? Align::Left : Align::Right;
    holo->Path(l, Bright, 1.8f, 1, {{x + 14 * dir, 34}, {x, 34}, {x, 230}, {x + 14 * dir, 230}});
    holo->Text(l, x + 2 * dir, 24, label, 15, labelColor, outer);
    for (size_t i = 0; i < marks.size(); ++i) {
        const float v = Top + Length * static_cast<float>(i) / static_cast<float>(marks.size() - 1);
        holo->Line(l, x, v, x + 9 * dir, v, Bright, 1.6f);
        holo->Text(l, x + 14 * dir, v + 5, fmt::format("{:.0f}", marks[i]), 14, Blue, outer, 0.75f);
    }
    const float at = Top + Length * Clamp01((value - marks.front()) / (marks.back() - marks.front()));
    holo->Path(l, Bright, 1.8f, 1, {{x - 3 * dir, at}, {x - 12 * dir, at - 7}, {x - 12 * dir, at + 7}, {x - 3 * dir, at}});
    holo->Text(l, x - 17 * dir, at + 7, fmt::format("{:.0f}", std::round(reading) + 0.0f), 21, Bright, inner);
}

// ---- Left: what the craft can do ----------------------------------------------------------------------------------------

void CockpitHud::DrawLeftDisplay()
{
    Edges(Left);
    if (weapon) {
        DrawGuns(*weapon);
        DrawMissiles(*weapon);
    }
    const float scan = scanner ? scanner->ReadyFraction() : 0;
    holo->Text(Left, 10, 208, "SCAN", 15, scan >= 1 ? Bright : Blue, Align::Left, scan >= 1 ? 1 : 0.5f);
    if (scan > 0.02f)
        holo->Line(Left, 10, 216, 10 + 38 * scan, 216, Bright, 2);
    if (!ship)
        return;
    if (const auto* flares = ship->flares.Get())
        holo->Text(Left, 58, 208, fmt::format("FLARE {}", flares->maxFlares - flares->ActiveCount()), 15, Blue, Align::Left,
                   flares->ReadyFraction() >= 1 ? 0.9f : 0.45f);
    const bool light = ship->HeadlightOn();
    holo->Text(Left, 10, 238, fmt::format("{} HEADLIGHT {}", Hint("[H]", "[↓]", "▸"), light ? "ON" : "OFF"), 14,
               light ? Bright : Blue, Align::Left, light ? 1 : 0.65f);
    const bool backwards = glm::dot(ship->Velocity(), ship->Pose().Forward()) < 0;
    Scale({Left, 222, -1, ship->Boosting() ? "BOOST" : "SPEED", ship->Boosting() ? Bright : Blue, SpeedMarks},
          backwards ? -ship->Speed() : ship->Speed(), ship->Speed());
}

void CockpitHud::DrawGuns(LaserWeapon& gun)
{
    const Weapons::Arsenal& owned = gun.Arsenal();
    const auto row = [&](LaserWeapon::Mode mode, float v, float size, const std::string& text) {
        constexpr float Room = 176; // up to the speed gauge
        const bool current = gun.mode == mode;
        holo->Text(Left, 10, v, text, size * std::min(1.0f, Room / Canvas::Measure(text, size)), current ? Bright : Blue,
                   Align::Left, current ? 1 : 0.65f);
        if (current)
            holo->Line(Left, 0, v - 20, 0, v + 6, Bright, 4);
    };
    const std::string_view key = Hint("[1]", "[←]", "▸");
    row(LaserWeapon::Mode::PlasmaBlast, 46, 23,
        owned.Gun == GunType::Arc    ? fmt::format("{} ARC", key)
        : owned.Gun == GunType::Rail ? fmt::format("{} RAIL", key)
                                     : fmt::format("{} PLASMA {}", key, owned.PlasmaLevel));
    row(LaserWeapon::Mode::CuttingBeam, 101, 16.5f,
        fmt::format("{} {}", Hint("[2]", "[↑]", "▸"), owned.Cutter ? "DEEP WALL CUTTER" : "WALL CUTTER"));
    row(LaserWeapon::Mode::Missiles, 144, 19,
        fmt::format("{} {}", Hint("[3]", "[→]", "▸"), MissileNames[static_cast<size_t>(owned.Missile)]));

    float next = 63;
    std::string list;
    if (owned.Gun == GunType::Plasma) {
        if (owned.Quad)
            Append(list, "quad", ", ");
        if (owned.Piercing)
            Append(list, "piercing", ", ");
    }
    if (!list.empty()) {
        holo->Text(Left, 10, next, list, 14, Blue, Align::Left, 0.9f);
        next = 78;
    }
    list.clear();
    for (const auto& [type, name] : {std::pair{GunType::Plasma, "plasma"}, {GunType::Rail, "rail"}, {GunType::Arc, "arc"}})
        if (type != owned.Gun && owned.Owns(type))
            Append(list, name, ", ");
    if (!list.empty())
        holo->Text(Left, 10, next, fmt::format("{}{}", Hint("1/WHEEL: ", "← / Y: ", "WPN: "), list), 12.5f, Bright, Align::Left,
                   0.8f);
}

void CockpitHud::DrawMissiles(LaserWeapon& gun)
{
    constexpr float From = 10, Length = 142, JustFired = 0.25f;
    const Weapons::Arsenal& owned = gun.Arsenal();
    const bool basic = owned.Missile == MissileType::Concussion;
    const int count = basic ? gun.Missiles : owned.Stock(owned.Missile);
    const float fill = !basic ? static_cast<float>(count) / static_cast<float>(Weapons::Arsenal::FullRack(owned.Missile))
                       : count < gun.missileRechargeCap ? gun.MissileRechargeFraction()
                                                        : 1;
    holo->Text(Left, From + Length, 144, std::to_string(count), Time::Now() - gun.LastMissileTime < JustFired ? 22 : 19,
               count > 0 ? Bright : Red, Align::Right);
    holo->Line(Left, From, 154, From + Length, 154, Blue, 1, 0.35f);
    if (fill > 0.01f)
        holo->Line(Left, From, 154, From + Length * Clamp01(fill), 154, Blue, 2.4f);

    std::string others;
    for (size_t type = 0; type < std::size(MissileNames); ++type)
        if (static_cast<MissileType>(type) != owned.Missile && owned.Owns(static_cast<MissileType>(type)))
            Append(others, LowerCase(MissileNames[type]), ", ");
    if (others.empty()) {
        holo->Text(Left, From, 170, Hint("RMB/C FIRE · WHEEL SWITCH", "RB FIRE · Y SWITCH", "MSL FIRE · WPN SWITCH"), 12, Blue,
                   Align::Left, 0.55f);
        return;
    }
    std::string_view text = others;
    const std::string_view hint = Hint("RMB FIRE · 3: ", "RB FIRE · →: ", "MSL FIRE · TAP: ");
    constexpr float Room = 176;
    // With every kind in stock the list would run into the speed gauge, so it goes on below.
    while (Canvas::Measure(hint, 12) + Canvas::Measure(text, 12) > Room && text.rfind(',') != text.npos)
        text = text.substr(0, text.rfind(','));
    holo->Text(Left, From, 170, fmt::format("{}{}", hint, text), 12, Blue, Align::Left, 0.8f);
    if (text.size() < others.size())
        holo->Text(Left, From, 184, others.substr(text.size() + 2), 12, Blue, Align::Left, 0.8f);
}

// ---- Right: what is left of it ------------------------------------------------------------------------------------------

void CockpitHud::DrawRightDisplay()
{
    Edges(Right);
    const float pitch = glm::degrees(std::asin(std::clamp(cam->Pose().Forward().y, -1.0f, 1.0f)));
    Scale({Right, 38, 1, "PITCH", Blue, PitchMarks}, pitch, pitch);
    if (!vitals)
        return;
    const float hull = vitals->HullShare(), shield = vitals->ShieldShare();
    const bool steady = shield >= 1 || Time::Now() - vitals->LastHitTime < vitals->regenDelay;
    const auto ink = [](float left) { return ShipSchematic::Alarm(ShipSchematic::Ink(left, Blue), left, Time::Unscaled()); };
    const Color hullInk = ink(hull), shieldInk = ink(shield);
    SchematicView(View::Front, {138, 77}, shield, hullInk);
    SchematicView(View::Side, {138, 187}, hull, hullInk);

    const auto number = [](float value) { return fmt::format("{:.0f}", std::round(value)); };
    holo->Text(Right, 220, 78, number(vitals->Shield), 24, shieldInk, Align::Centre);
    holo->Text(Right, 220, 94, "SHIELD", 13, shieldInk, Align::Centre,
               steady || ShipSchematic::InRed(shield) ? 0.9f : 0.55f + 0.4f * std::sin(5 * Time::Now()));
    holo->Text(Right, 220, 188, number(vitals->Hull), 24, hullInk, Align::Centre);
    holo->Text(Right, 220, 204, "HULL", 13, hullInk, Align::Centre, 0.9f);
    if (PlayerVitals::Invincible)
        holo->Text(Right, 220, 136, "F9 NO DAMAGE", 11, Canvas::Gold, Align::Centre);
}

void CockpitHud::SchematicView(View view, Vec2 at, float level, Color hullInk)
{
    DrawRing(view, at, level);
    for (const ShipSchematic::Polyline& line : ShipSchematic::Outline(view))
        for (size_t i = 1; i < line.size(); ++i) {
            const Vec2 from = at + DrawingScale * line[i - 1], to = at + DrawingScale * line[i];
            holo->Line(Right, from.x, from.y, to.x, to.y, hullInk, 1.3f, 0.9f);
        }
    DrawHits(view, at);
}

/// Dashes go out one by one as the level falls, and flash where hits come in.
void CockpitHud::DrawRing(View view, Vec2 at, float level)
{
    constexpr float Step = 360.0f / ShipSchematic::Dashes, First = 90, Gap = 2.52f, Length = 12.96f; // degrees
    constexpr float FlashSeconds = 0.9f, FlashWithin = 28;
    const int lit = ShipSchematic::Lit(level);
    const bool red = ShipSchematic::InRed(level), yellow = ShipSchematic::InYellow(level);
    for (int dash = 0; dash < ShipSchematic::Dashes; ++dash) {
        const bool on = dash < lit, last = dash < ShipSchematic::RedDashes;
        Color ink = on ? ShipSchematic::Zone(dash, level) : last && red ? Red : Blue;
        ink.a = on ? (yellow ? 0.95f : 0.55f) : last && red ? 0.45f : 0.15f;
        if (last)
            ink = ShipSchematic::Alarm(ink, level, Time::Unscaled());

        const float from = static_cast<float>(dash) * Step + First + Gap, middle = from + Length / 2;
        float flash = 0;
        for (const HitMark& hit : vitals->Hits) {
            const float age = Time::Now() - hit.time;
            float angle;
            if (age < FlashSeconds && ShipSchematic::RingAngle(hit, view, angle) &&
                std::abs(std::remainder(glm::degrees(angle) - middle, 360.0f)) < FlashWithin)
                flash = std::max(flash, (1 - age / FlashSeconds) * (0.6f + 0.4f * std::cos(22 * age)));
        }
        const auto end = [&](float degrees) {
            return at + RingRadius * Vec2{std::cos(glm::radians(degrees)), std::sin(glm::radians(degrees))};
        };
        const Vec2 a = end(from), b = end(from + Length);
        holo->Line(Right, a.x, a.y, b.x, b.y, Lerp(ink, Color{1}, flash), (on ? 6 : 1.8f) + 3 * flash);
    }
}

void CockpitHud::DrawHits(View view, Vec2 at)
{
    constexpr float HullMarkRadius = 5.5f, ShieldMarkRadius = 3.6f;
    constexpr int Sides = 10;
    const float hull = vitals->HullShare();
    const auto dot = [&](Vec2 middle, float r, Color ink, float width, float alpha) {
        Vec2 last = middle + Vec2{r, 0};
        for (int i = 1; i <= Sides; ++i) {
            const float angle = glm::radians(360.0f / Sides * static_cast<float>(i));
            const Vec2 next = middle + r * Vec2{std::cos(angle), std::sin(angle)};
            holo->Line(Right, last.x, last.y, next.x, next.y, ink, width, alpha);
            last = next;
        }
    };
    for (const HitMark& hit : vitals->Hits) {
        bool far;
        const Vec2 place = at + DrawingScale * ShipSchematic::Place(hit, view, far);
        const float age = Time::Now() - hit.time, fresh = Clamp01(1 - 1.4f * age);
        if (hit.hull)
            dot(place, HullMarkRadius + 9 * fresh, ShipSchematic::Alarm(Red, hull, Time::Unscaled()), 2.6f, far ? 0.7f : 1);
        else if (const float left = 1 - age / ShipSchematic::ShieldMarkSeconds; left > 0)
            dot(place, ShieldMarkRadius + 7 * fresh, Blue, 1.8f, far ? left / 2 : left);
    }
}

} // namespace Korvane::Gameplay
