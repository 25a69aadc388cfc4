#include "game/cockpit/CockpitHud.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Scenes.h"
#include "engine/core/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Queries.h"
#include "game/campaign/AnchorSocket.h"
#include "game/campaign/FacilityKeycard.h"
#include "game/campaign/MissionController.h"
#include "game/cockpit/DamageFx.h"
#include "game/cockpit/NavRadar.h"
#include "game/cockpit/PhoneLayout.h"
#include "game/common/BossBar.h"
#include "game/common/Eye.h"
#include "game/common/Focus.h"
#include "game/common/KorvaneLayers.h"
#include "game/common/LevelInfo.h"
#include "game/controls/Pad.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/flight/ShipFlightController.h"
#include "game/pilot/PilotTarget.h"
#include "game/pilot/PlayerVitals.h"
#include "game/pilot/ScannerPing.h"
#include "game/reactor/ReactorCore.h"
#include "game/run/CampaignRunState.h"
#include "game/weapons/GuidedMissileView.h"
#include "game/weapons/LaserWeapon.h"

namespace Korvane::Gameplay {
namespace {

using Canvas = HoloCanvas;

constexpr Color AimBlue{0.3f, 0.78f, 1, 1}, AimHostile{1, 0.2f, 0.15f, 1}, AimObjective{0.25f, 1, 0.4f, 1};

/// Smallest scale at which texts in the world are readable. Small windows use that of a window with 720 lines.
constexpr float SmallestScale = 2.0f / 3;
constexpr float LeastWidth = 1632; ///< of a screen of 1080 lines; a narrower window shows them as small as its panels

} // namespace

void CockpitHud::Created()
{
    holo = std::make_unique<HoloCanvas>();
    if (!Object().Get<DamageFx>())
        Object().Add<DamageFx>();
}

void CockpitHud::Started()
{
    cam = Object().Get<Camera>();
    radar = Object().Get<NavRadar>();
    damage = Object().Get<DamageFx>();
    weapon = Object().Get<Weapons::LaserWeapon>();
    ship = Object().GetInParents<Flight::ShipFlightController>();
    vitals = Object().GetInParents<PlayerVitals>();
    scanner = Object().GetInParents<ScannerPing>();
    ResetRun();
}

void CockpitHud::ResetRun() { startTime = Time::Now(); }

void CockpitHud::Update() { fps += (1 / std::max(Time::UnscaledDelta(), 0.0001f) - fps) * 0.05f; }

void CockpitHud::Compose()
{
    const bool flying = Weapons::GuidedMissileView::Flying();
    eye = flying ? Eye::Now() : cam.Get();
    if (!eye)
        return;
    holo->Begin(*eye);
    u = Controls::Pad::OnPhone ? PhoneLayout::Scale({holo->Width(), holo->Height()}) * 900 / PhoneLayout::Lines * SmallestScale
                               : std::max(std::min(holo->Height() / 1080, holo->Width() / LeastWidth), SmallestScale);

    if (JustDied()) {
        holo->bands.clear();
        DamageFx::DrawSignalLost(*holo, Time::Unscaled() - vitals->DeathTime);
        return holo->End(Time::Now());
    }
    const bool alive = !vitals || !vitals->Dead();
    const auto* mission = MissionController::Current();
    if (damage)
        damage->Apply(*holo);
    if (alive) {
        if (damage)
            damage->Draw(*holo, linesEnd);
        DrawHitGlow();
        if (help.width > 0)
            holo->Smoke({help.x + help.width / 2, help.y + help.height / 2}, Vec2{0.65f, 0.9f} * Vec2{help.width, help.height},
                        0.7f, Layer::Flat);
        DrawTunnelMouths();
        DrawWaypoints();
        const bool map = Focus::Has(Focus::Map); // it shows marks in its own way, and the craft where the crosshair would be
        if (!map) {
            DrawScanMarkers();
            SayNames();
            DrawLock();
            DrawAim();
        }
        if (flying) {
            DrawMissileView();
        } else {
            if (!map)
                DrawHorizon();
            DrawLeftDisplay();
            DrawRightDisplay();
            if (radar)
                radar->DrawDisc(*holo);
            DrawCards();
        }
        if (!flying || !Controls::Pad::OnPhone) // where it belongs to a panel
            DrawClock(mission);
    }
    if (alive && radar)
        radar->DrawHoloMap(*holo, linesEnd);
    DrawObjective(mission);
    holo->End(Time::Now());
}

bool CockpitHud::JustDied() const
{
    constexpr float FlashSeconds = 0.55f;
    return vitals && vitals->Dead() && Time::Unscaled() - vitals->DeathTime < FlashSeconds;
}

bool CockpitHud::Project(Vec3 world, Vec2& at, float& depth) const
{
    const Vec3 seen = eye->ToScreen(world);
    at = Vec2(seen);
    depth = seen.z;
    return depth > 0.05f;
}

float CockpitHud::Distance(Vec3 world) const { return glm::distance(world, eye->Pose().Position()); }

void CockpitHud::Say(Vec2 at, std::string_view text, float size, Color color, Align align)
{
    holo->TextPx(at, text, u * size, color, align);
}

/// A line that is too long for the window, or for what stands beside it, gets smaller letters, or becomes two. On a phone there
/// are buttons and panels to both sides; elsewhere the clock.
void CockpitHud::SayAtTop(Vec2 at, std::string_view text, float size, Color color)
{
    constexpr std::string_view Between = "  ·  ";
    constexpr float SmallestShare = 0.8f, LineHeight = 1.25f, ClockEnd = 64;
    const float end = Controls::Pad::OnPhone ? holo->At(Layer::Right, 0, 0).x : at.y < ClockEnd * u ? clockStart : holo->Width();
    const float room = 2 * (end - holo->Centre().x - 12 * u);
    const float share = room / std::max(HoloCanvas::Measure(text, u * size), 1.0f);
    if (const size_t cut = text.find(Between, text.size() / 3); share < SmallestShare && cut != text.npos) {
        SayAtTop(at, text.substr(0, cut), size, color);
        return SayAtTop(at + Vec2{0, LineHeight * size * u}, text.substr(cut + Between.size()), size, color);
    }
    size *= std::min(share, 1.0f);
    linesEnd = std::max(linesEnd, at.y + size * u);
    Say(at, text, size, color);
}

std::string CockpitHud::FormatTime(float seconds)
{
    // Rounded first, or 59.97 s would show as 0:60.0.
    const int tenths = static_cast<int>(std::round(10 * std::max(seconds, 0.0f)));
    return fmt::format("{}:{:02}.{}", tenths / 600, tenths / 10 % 60, tenths % 10);
}

std::string CockpitHud::LowerCase(std::string_view text)
{
    std::string lower(text);
    std::ranges::transform(lower, lower.begin(), [](unsigned char letter) { return std::tolower(letter); });
    return lower;
}

// ---- What hit, and what is aimed at -------------------------------------------------------------------------------------

void CockpitHud::DrawHitGlow()
{
    constexpr float HitSeconds = 0.45f, PickupSeconds = 0.4f;
    if (!vitals)
        return;
    if (const float age = Time::Now() - vitals->LastHitTime; age >= 0 && age < HitSeconds) {
        const Vec3 from = glm::conjugate(eye->Pose().Rotation()) * (vitals->LastHitFrom - eye->Pose().Position());
        const Vec3 aside = Normalised({from.x, -from.y, 0});
        const bool allAround = from.z < 0 || glm::length(Vec2(from)) < 0.25f * from.z;
        holo->hitDir = {aside.x, aside.y, allAround ? 0.6f : 0};
        const float left = 1 - age / HitSeconds;
        if (vitals->LastHitHull)
            holo->HitGlow({1, 0.16f, 0.08f, 1}, 1.6f * left);
        else
            holo->HitGlow({0.25f, 0.6f, 1, 1}, left);
    }
    if (const float age = Time::Now() - vitals->LastPickupTime; age >= 0 && age < PickupSeconds)
        holo->EdgeGlow({0.3f, 0.9f, 1, 1}, 0.5f * (1 - age / PickupSeconds));
}

CockpitHud::Aim CockpitHud::AimTarget() const
{
    constexpr float Range = 400;
    const Hit hit = Physics::Ray(eye->Pose().Position(), eye->Pose().Forward(), Range, KorvaneLayers::PlayerWeaponMask);
    if (!hit)
        return Aim::Nothing;
    const SceneObject& object = hit.collider->Object();
    if (const auto* drone = object.GetInParents<VoxelDroneAI>(); drone && !drone->IsDead())
        return Aim::Hostile;
    if (const auto* pilot = object.GetInParents<PilotTarget>(); pilot && pilot->Alive())
        return pilot->IsHostile() ? Aim::Hostile : Aim::Nothing;
    const auto* core = object.GetInParents<ReactorCore>();
    return core && !core->IsDestroyed ? Aim::Objective : Aim::Nothing;
}

void CockpitHud::DrawAim()
{
    struct Tick {
        Vec2 way;
        float from, to;
    };
    static constexpr Tick Ticks[] = {{{-1, 0}, 24, 42}, {{1, 0}, 24, 42}, {{0, -1}, 26, 41}, {{0, 1}, 18, 33}};
    const Aim aim = AimTarget();
    const bool target = aim != Aim::Nothing;
    const Color ink = Canvas::Fade(aim == Aim::Hostile ? AimHostile : target ? AimObjective : AimBlue, target ? 1 : 0.85f);
    const float scale = holo->Scale();
    const bool cutter = weapon && weapon->mode == Weapons::LaserWeapon::Mode::CuttingBeam;
    const float r = scale * ((cutter ? 12 : 16) * (target ? 1.15f : 1) + (weapon && weapon->Firing ? 1.5f : 0));
    const Vec2 c = holo->Centre(), top = c - Vec2{0, r}, left = c + r * Vec2{-0.866f, 0.5f}, right = c + r * Vec2{0.866f, 0.5f};
    holo->LinePx(top, left, 2 * scale, ink);
    holo->LinePx(left, right, 2 * scale, ink);
    holo->LinePx(right, top, 2 * scale, ink);
    for (const Tick& tick : Ticks)
        holo->LinePx(c + scale * tick.from * tick.way, c + scale * tick.to * tick.way, 1.2f * scale,
                     Canvas::Fade(Canvas::Blue, 0.6f));
}

void CockpitHud::DrawLock()
{
    const auto* target = weapon ? weapon->LockTarget() : nullptr;
    Vec2 centre;
    float depth;
    if (!target || !Project(target->Center(), centre, depth))
        return;
    const float reach = std::clamp(u * 700 / std::max(depth, 1.0f), u * 16, u * 60);
    for (const Vec2 corner : {Vec2{-1, 1}, {-1, -1}, {1, -1}, {1, 1}}) {
        const Vec2 way = corner * std::sqrt(0.5f), across{-way.y, way.x};
        for (const float side : {-0.4f, 0.4f})
            holo->LinePx(centre + reach * way, centre + reach * (0.6f * way + side * across), 2 * u, AimHostile);
    }
    Say(centre + Vec2{0, reach + 14 * u}, "LOCK", 14, AimHostile);
}

void CockpitHud::DrawMissileView()
{
    constexpr float Track = 150;
    const float scale = holo->Scale(), fuel = Weapons::GuidedMissileView::TimeLeft();
    const Vec2 at = holo->Sheet(800, 560), bar = at + scale * Vec2{-Track / 2, 18};
    holo->TextPx(at, "GUIDED MISSILE", 18 * scale, Canvas::Bright, Align::Centre);
    holo->TextPx(at + Vec2{0, 40 * scale}, "fire to detonate", 14 * scale, Canvas::Fade(Canvas::Blue, 0.7f), Align::Centre);
    holo->LinePx(bar, bar + Vec2{Track * scale, 0}, scale, Canvas::Fade(Canvas::Blue, 0.35f));
    holo->LinePx(bar, bar + Vec2{Track * scale * fuel, 0}, 2.4f * scale, fuel < 0.25f ? Canvas::Red : Canvas::Blue);
}

/// Two short strokes to the sides of the crosshair, which stay level while the craft rolls and pitches.
void CockpitHud::DrawHorizon()
{
    const Quat turn = cam->Pose().Rotation();
    const float right = (turn * Right).y, up = (turn * Up).y, level = std::sqrt(right * right + up * up);
    if (level < 0.08f)
        return; // looking straight up or down
    const float scale = holo->Scale(), limit = 130 * scale;
    const float pitch = std::clamp(glm::degrees(std::asin(std::clamp((turn * Forward).y, -1.0f, 1.0f))), -80.0f, 80.0f);
    const float offset = -std::tan(glm::radians(pitch)) * (holo->Height() / 2) / std::tan(glm::radians(cam->fieldOfView) / 2);
    const Color ink = Canvas::Fade(Canvas::Blue, (std::abs(offset) <= limit ? 0.45f : 0.28f) * Clamp01(3 * level));
    const Vec2 skyward = Vec2{right, -up} / level, along = Vec2{up, right} / level;
    const Vec2 middle = holo->Centre() + skyward * std::clamp(offset, -limit, limit);
    for (const float side : {-1.0f, 1.0f}) {
        const Vec2 end = middle + along * (110 * side * scale);
        holo->LinePx(middle + along * (58 * side * scale), end, 1.2f * scale, ink);
        holo->LinePx(end, end - skyward * (6 * scale), 1.2f * scale, ink);
    }
}

// ---- Notes --------------------------------------------------------------------------------------------------------------

void CockpitHud::DrawCards()
{
    const auto* run = CampaignRunState::Instance();
    if (!run || !run->Active)
        return;
    const float scale = holo->Scale();
    Vec2 at = holo->At(Layer::Radar, -168, -20);
    const auto note = [&](const std::string& text) {
        holo->TextPx(at, text, 14 * scale, Canvas::Gold, Align::Right, Layer::Radar);
        at.y += 19 * scale;
    };
    for (const auto& [color, name] :
         {std::pair{KeycardColor::Blue, "blue card"}, {KeycardColor::Red, "red card"}, {KeycardColor::Gold, "gold card"}})
        if (run->keycards.contains(color))
            note(name);
    if (!run->anchorKeysHeld.empty() || !run->anchorSocketsLocked.empty() || !AnchorSocket::All.empty())
        note(fmt::format("keys {}, {}/4 set", run->anchorKeysHeld.size(), run->anchorSocketsLocked.size()));
}

void CockpitHud::DrawClock(const MissionController* mission)
{
    const std::string time = "T+ " + FormatTime(mission ? mission->RunTime() : Time::Now() - startTime);
    const std::string seed = Scenes::Active() == "BlastSandbox" ? "" : fmt::format("seed {}   ", LevelInfo::Current().seed);
    const std::string details = fmt::format("{}{:.0f} fps", seed, fps);
    if (Controls::Pad::OnPhone) { // in the right panel, since there are buttons in the corner
        holo->Text(Layer::Right, 250, 22, time, 15, Ink, Align::Right);
        return holo->Text(Layer::Right, 250, 246, details, 13, Dim, Align::Right);
    }
    const float x = holo->Width() - 28 * u;
    Say({x, 30 * u}, time, 19, Ink, Align::Right);
    Say({x, 54 * u}, details, 14, Dim, Align::Right);
    clockStart = x - std::max(HoloCanvas::Measure(time, 19 * u), HoloCanvas::Measure(details, 14 * u));
}

float CockpitHud::BannerAlpha()
{
    constexpr float BannerSeconds = 3.6f, FadeFrom = 2.6f;
    const auto* run = CampaignRunState::Instance();
    const float age = run ? Time::Now() - run->LastBannerTime : -1;
    return age >= 0 && age < BannerSeconds ? Clamp01(1 - std::max(0.0f, age - FadeFrom)) : 0;
}

void CockpitHud::DrawCampaignBannerAndBoss(Vec2 top, bool escaping)
{
    float bar = escaping ? 166 : 88; // below the other lines
    if (const float alpha = BannerAlpha(); alpha > 0) {
        const auto* run = CampaignRunState::Instance();
        bar = std::max(bar, 112.0f);
        const float line = escaping ? 66 : 72; // between the clock and the tasks, or clear of a call for help
        SayAtTop(top + Vec2{0, line * u}, run->LastBanner, 19, {Vec3(run->LastBannerColor), alpha});
    }

    for (auto boss = BossBar::ActiveBosses.rbegin(); boss != BossBar::ActiveBosses.rend(); ++boss) {
        const float health = (*boss)->health ? std::min((*boss)->health(), 1.0f) : 0;
        if (!(health > 0))
            continue;
        const float width = 360 * u, y = top.y + bar * u, left = top.x - width / 2;
        Say({top.x, y - 12 * u}, (*boss)->label, 15, {1, 0.45f, 0.3f, 0.95f});
        holo->LinePx({left, y + 10 * u}, {left + width, y + 10 * u}, 1.4f * u, Canvas::Fade(Canvas::Red, 0.6f));
        holo->RectPx(left, y, width * health, 7 * u, Canvas::Fade(Canvas::Red, 0.8f));
        linesEnd = std::max(linesEnd, y + 10 * u);
        return;
    }
}

} // namespace Korvane::Gameplay
