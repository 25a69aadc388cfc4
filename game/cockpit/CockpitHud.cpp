#include "game/cockpit/CockpitHud.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/gui/Gui.h"
#include "engine/input/Input.h"
#include "game/campaign/ExitPortal.h"
#include "game/campaign/MissionController.h"
#include "game/cockpit/SandboxHud.h"
#include "game/common/BossBar.h"
#include "game/common/Eye.h"
#include "game/common/Focus.h"
#include "game/common/LevelInfo.h"
#include "game/common/Notices.h"
#include "game/controls/Pad.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/flight/ShipFlightController.h"
#include "game/pilot/CampaignRunState.h"
#include "game/pilot/PlayerVitals.h"
#include "game/weapons/GuidedMissileView.h"
#include "game/weapons/LaserWeapon.h"

namespace Korvane::Gameplay {
namespace {

constexpr Color Cyan{0.45f, 0.9f, 1, 0.9f}, Faint{0.45f, 0.9f, 1, 0.25f}, Red{1, 0.25f, 0.16f, 0.95f},
    Amber{1, 0.66f, 0.25f, 0.95f};
constexpr float BannerSeconds = 4.5f, HitSeconds = 0.5f;
constexpr float Edge = 36; // free space along the picture's sides

Color Faded(Color color, float share) { return {Vec3(color), color.a * share}; }

std::string FormatTime(float seconds)
{
    const int tenths = Floor(10 * std::max(seconds, 0.0f));
    return fmt::format("{}:{:02}.{}", tenths / 600, tenths / 10 % 60, tenths % 10);
}

std::string LowerCase(std::string text)
{
    std::ranges::transform(text, text.begin(), [](unsigned char letter) { return std::tolower(letter); });
    return text;
}

constexpr int Ticks = 24;
constexpr float Step = 8, GaugeWidth = Ticks * Step - 3;

/// A row of short ticks: more telling at a glance than a plain bar.
void Gauge(Vec2 at, std::string_view name, float value, float most, Color color)
{
    Gui::Label({at.x, at.y, 120, 18}, name, {.size = 12, .color = Faded(color, 0.75f)});
    Gui::Label({at.x, at.y, GaugeWidth, 18}, fmt::format("{:.0f}", std::ceil(value)),
               {.size = 15, .bold = true, .anchor = Anchor::TopRight, .color = color});
    for (int i = 0; i < Ticks; ++i)
        Gui::Box({at.x + i * Step, at.y + 20, Step - 3, 7}, i < Ceil(value / most * Ticks) ? color : Faded(color, 0.18f));
}

/// Behind the gauges of one side, which would be lost before a glowing crystal.
void Pane(float left)
{
    constexpr float Margin = 10, Height = 102;
    Gui::Box({left - Margin, Gui::Height() - Edge - Height - Margin, GaugeWidth + 2 * Margin, Height + 2 * Margin},
             {0, 0, 0, 0.38f});
}

/// On a dark strip: a lamp may shine right behind it.
void Centred(float y, std::string_view text, int size, Color color)
{
    const TextStyle style{.size = size, .bold = true, .anchor = Anchor::Top, .color = color};
    const Vec2 extent = Gui::Measure(text, style), margin{size * 0.6f, size * 0.15f};
    Gui::Box({(Gui::Width() - extent.x) / 2 - margin.x, y - margin.y, extent.x + 2 * margin.x, extent.y + 2 * margin.y},
             {0, 0, 0, 0.4f * color.a});
    Gui::Label({0, y, Gui::Width(), extent.y}, text, style);
}

std::string_view WeaponName(const Weapons::LaserWeapon& weapon, Weapons::GunType gun)
{
    static constexpr std::string_view Guns[] = {"PLASMA", "RAIL DRIVER", "ARC CASTER"};
    switch (weapon.mode) {
    case Weapons::LaserWeapon::Mode::CuttingBeam: return "WALL CUTTER";
    case Weapons::LaserWeapon::Mode::Missiles: return "MISSILES";
    default: return Guns[static_cast<int>(gun)];
    }
}

} // namespace

void CockpitHud::Started()
{
    weapon = Object().Get<Weapons::LaserWeapon>();
    vitals = Object().GetInParents<PlayerVitals>();
    craft = Object().GetInParents<Flight::ShipFlightController>();
    ResetRun();
}

void CockpitHud::ResetRun() { runBegan = Time::Now(); }

void CockpitHud::Gui()
{
    Pane(Edge);
    Pane(Gui::Width() - Edge - GaugeWidth);
    if (vitals)
        DrawVitals(*vitals);
    const auto* mission = MissionController::Current();
    const bool over = (vitals && vitals->Dead()) || (mission && mission->IsOver());
    if (!over && !Object().Get<Sandbox::SandboxHud>()) { // which has its own
        DrawCrosshair({Gui::Width() / 2, Gui::Height() / 2});
        DrawKeys();
    }
    if (craft)
        DrawFlight(*craft);
    if (weapon)
        DrawWeapon(*weapon);
    if (over)
        DrawEnd(mission);
    else if (mission)
        DrawMission(*mission);
    if (!over)
        DrawBosses();
    DrawMessages();
}

void CockpitHud::DrawCrosshair(Vec2 centre)
{
    constexpr float Gap = 5, Length = 8;
    for (const float side : {-1.0f, 1.0f}) {
        const float from = side > 0 ? Gap : -Gap - Length;
        Gui::Box({centre.x + from, centre.y - 1, Length, 2}, Cyan);
        Gui::Box({centre.x - 1, centre.y + from, 2, Length}, Cyan);
    }
    Gui::Box({centre.x - 1, centre.y - 1, 2, 2}, Cyan);
}

void CockpitHud::DrawKeys()
{
    constexpr float ShownSeconds = 10;
    const bool pad = Controls::Pad::UsingPad();
    const float y = std::min(Gui::Height() * 0.66f, Gui::Height() - 230); // clear of gauges and crosshair
    const int size = Round(std::clamp(Gui::Width() / 64, 10.0f, 14.0f));
    if (!pad && !Input::IsCursorLocked())
        return Centred(y, "Click to capture the mouse   (Space fires and the numpad steers without it)", size, Cyan);
    if (keysShown >= ShownSeconds)
        return;
    keysShown += Time::Delta();
    const Color color = Faded(Cyan, std::min(ShownSeconds - keysShown, 1.0f));
    Centred(y,
            pad ? "Left stick move  LB/LT up/down  Right stick aim  X/B roll  Click left stick boost"
                : "WASD thrust  Q/E down/up  Z/X roll  Shift boost  ·  Numpad 2/8 pitch  4/6 yaw  7/9 roll  5 level",
            size, color);
    Centred(
        y + 24,
        pad ? "RT fire  RB missile  D-pad ←↑→ weapons  Y next  ·  Click right stick flare  D-pad ↓ light"
            : "LMB/Space fire  RMB/C missile  1/2/3/Wheel switch (1/3 again cycles)  ·  F flare  H light  ·  Esc release mouse",
        size, color);
}

void CockpitHud::DrawVitals(const PlayerVitals& pilot)
{
    const float bottom = Gui::Height() - Edge;
    const int seconds = Floor(Time::Now() - runBegan);
    Gui::Label({Edge, bottom - 100, GaugeWidth, 18}, fmt::format("{}:{:02}", seconds / 60, seconds % 60),
               {.size = 12, .color = Faint});
    Gauge({Edge, bottom - 72}, "SHIELD", pilot.Shield, pilot.maxShield, Cyan);
    Gauge({Edge, bottom - 32}, "HULL", pilot.Hull, pilot.hullCapacity, pilot.Hull < 0.3f * pilot.hullCapacity ? Red : Amber);

    const float hit = 1 - (Time::Now() - pilot.LastHitTime) / HitSeconds;
    if (hit > 0)
        Gui::Edge({0, 0, Gui::Width(), Gui::Height()}, Faded(pilot.LastHitHull ? Red : Cyan, hit), 10);
}

void CockpitHud::DrawFlight(const Flight::ShipFlightController& ship)
{
    const Vec2 corner{Gui::Width() - Edge - GaugeWidth, Gui::Height() - Edge};
    Gauge({corner.x, corner.y - 32}, "SPEED", ship.Speed(), ship.topSpeed * ship.afterburner, Cyan);
    Gui::Label({corner.x, corner.y - 100, GaugeWidth, 18}, "LIGHT", {.size = 12, .color = ship.HeadlightOn() ? Cyan : Faint});
}

void CockpitHud::DrawWeapon(Weapons::LaserWeapon& gun)
{
    using Weapons::MissileType;
    static constexpr std::string_view Missiles[] = {"CONCUSSION", "HOMING", "CLUSTER", "GUIDED", "MEGA"};
    const Weapons::Arsenal& arsenal = gun.Arsenal();
    const MissileType type = arsenal.Missile;
    const bool basic = type == MissileType::Concussion;
    const int count = basic ? gun.Missiles : arsenal.Stock(type), rack = basic ? gun.fullRack : Weapons::Arsenal::FullRack(type);

    const Vec2 corner{Gui::Width() - Edge - GaugeWidth, Gui::Height() - Edge};
    Gauge({corner.x, corner.y - 72}, Missiles[static_cast<int>(type)], count, rack, Amber);
    Gui::Label({corner.x, corner.y - 102, GaugeWidth, 20}, WeaponName(gun, arsenal.Gun),
               {.size = 15, .bold = true, .anchor = Anchor::TopRight, .color = Cyan});

    const auto* target = gun.LockTarget();
    const Camera* eye = Eye::Now();
    const Vec3 seen = target && eye ? eye->ToScreen(target->Center()) : Vec3{-1};
    if (seen.z > 0)
        Gui::Edge({seen.x / Gui::Scale() - 18, seen.y / Gui::Scale() - 18, 36, 36}, Red, 2);
    if (Weapons::GuidedMissileView::Flying())
        Centred(Gui::Height() * 0.8f, fmt::format("GUIDED MISSILE  {:.0f} %", 100 * Weapons::GuidedMissileView::TimeLeft()), 15,
                Amber);
}

void CockpitHud::DrawMission(const MissionController& mission)
{
    if (mission.CurrentPhase == MissionController::Phase::Breach) {
        Centred(24, "OBJECTIVE  ·  DESTROY THE " + mission.ObjectiveName(), 15, Amber);
        Centred(50, fmt::format("drones destroyed {}/{}", mission.DronesDestroyed, mission.DronesTotal), 12, Cyan);
    } else if (mission.EscapeSeconds() <= 0) {
        Centred(24, mission.ObjectiveName() + " DESTROYED", 15, ExitPortal::Green);
    } else {
        const float left = mission.EscapeTimeLeft();
        const bool hurry = left < 15;
        if (!hurry || std::fmod(Time::Now(), 0.8f) < 0.55f)
            Centred(24, mission.ObjectiveName() + " DESTROYED  ·  ESCAPE TO THE PORTAL", 15, hurry ? Red : Amber);
        Centred(50, FormatTime(left), 30, hurry ? Red : Amber);
    }
}

/// Names and what is left of their cores, in the enemy's colour, below the objective.
void CockpitHud::DrawBosses()
{
    constexpr Color Violet{0.8f, 0.45f, 1, 0.95f};
    constexpr float Width = 420;
    float y = 88;
    for (const BossBar* boss : BossBar::ActiveBosses) {
        const float health = boss->health();
        if (health <= 0)
            continue;
        const float left = (Gui::Width() - Width) / 2;
        Centred(y, boss->label, 13, Violet);
        Gui::Box({left - 2, y + 22, Width + 4, 10}, {0, 0, 0, 0.5f});
        Gui::Box({left, y + 24, Width, 6}, Faded(Violet, 0.2f));
        Gui::Box({left, y + 24, Width * Clamp01(health), 6}, Violet);
        y += 44;
    }
}

void CockpitHud::DrawEnd(const MissionController* mission)
{
    const bool complete = mission && mission->CurrentPhase == MissionController::Phase::Complete;
    const float top = Gui::Height() * 0.36f;
    Gui::Box({0, 0, Gui::Width(), Gui::Height()}, {0, 0, 0, 0.45f});
    if (complete)
        Centred(top, "MISSION COMPLETE", 44, ExitPortal::Green);
    else
        Centred(top, mission ? mission->FailReason : "HULL BREACHED", 44, Red);
    if (mission) {
        const std::string time = FormatTime(mission->RunTime());
        const std::string drones = fmt::format("drones {}/{}", mission->DronesDestroyed, mission->DronesTotal);
        Centred(top + 68, complete ? "RUN TIME  " + time : "survived " + time + "  ·  " + drones, complete ? 24 : 16, Cyan);
        if (complete)
            Centred(top + 106, LowerCase(mission->ObjectiveName()) + " destroyed  ·  " + drones, 15, Cyan);
    }
    if (Focus::endScreenReady)
        Centred(top + 138, RestartHint(complete), 15, Cyan);
}

std::string CockpitHud::RestartHint(bool complete)
{
    using Controls::Pad::Hint;
    const auto* mission = MissionController::Current();
    const auto* run = CampaignRunState::Instance();
    const std::string sector = mission ? LowerCase(mission->SectorName) : "cave";
    if (!LevelInfo::Current().isCampaign)
        return fmt::format(fmt::runtime(Hint("R / F5  new {0}        Shift+R / Shift+F5  retry this {0}",
                                             "A  new {0}        Shift+F5  retry this {0} (keyboard)")),
                           sector);
    if (complete)
        return fmt::format(fmt::runtime(Hint("R / F5  new {0}        Shift+R / Shift+F5  reset campaign",
                                             "A  new {0}        Shift+F5  reset campaign   (keyboard)")),
                           sector);
    if (run && run->OutOfDrones())
        return std::string(Hint("R / Shift+F5  new campaign", "A  new campaign        Shift+F5  reset campaign   (keyboard)"));
    return std::string(Hint("R  respawn at checkpoint        F5  rebuild sector        Shift+F5  reset campaign",
                            "A  respawn at checkpoint        F5  rebuild sector        Shift+F5  reset campaign   (keyboard)"));
}

void CockpitHud::DrawMessages()
{
    if (const auto* run = CampaignRunState::Instance())
        if (const float left = BannerSeconds - (Time::Now() - run->LastBannerTime); left > 0 && left <= BannerSeconds)
            Centred(Gui::Height() * 0.22f, run->LastBanner, 18, Faded(run->LastBannerColor, std::min(left, 1.0f)));
    float y = Edge;
    for (const auto& callout : Notices::Current()) {
        Gui::Label({0, y, Gui::Width() - Edge, 20}, callout.label,
                   {.size = 13, .bold = true, .anchor = Anchor::TopRight, .color = callout.col});
        y += 20;
    }
}

} // namespace Korvane::Gameplay
