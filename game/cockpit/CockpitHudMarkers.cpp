#include "game/cockpit/CockpitHud.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Scenes.h"
#include "engine/core/Time.h"
#include "game/campaign/AnchorKey.h"
#include "game/campaign/CodeShard.h"
#include "game/campaign/DroneWreck.h"
#include "game/campaign/ExitPortal.h"
#include "game/campaign/MissionController.h"
#include "game/campaign/SectorGate.h"
#include "game/campaign/TunnelMouth.h"
#include "game/cockpit/NavRadar.h"
#include "game/common/Focus.h"
#include "game/finale/FusionCoreSever.h"
#include "game/pilot/CampaignRunState.h"
#include "game/pilot/ScannerPing.h"
#include "game/pilot/ScanTarget.h"

namespace Korvane::Gameplay {
namespace {

using Canvas = HoloCanvas;
using Phase = MissionController::Phase;

} // namespace

/// A faint ellipse round each way that leads on, so that a pilot finds it against dark rock.
void CockpitHud::DrawTunnelMouths()
{
    constexpr float Step = 7.5f, Beyond = 0.25f; // degrees; share of the screen by which a point may lie outside
    const Vec2 size{holo->Width(), holo->Height()};
    for (const Ref<TunnelMouth>& mouth : TunnelMouth::All) {
        if (!mouth)
            continue;
        const float distance = Distance(mouth->Pose().Position());
        const float alpha = mouth->Visibility(eye->Pose().Position()) * 0.34f * (1 - 0.35f * Clamp01((distance - 40) / 120)) *
                            Clamp01((distance - 2) * 0.25f);
        if (alpha < 0.01f)
            continue;
        Vec2 last{0};
        bool lastSeen = false;
        for (float angle = 0; angle <= 360; angle += Step) {
            const Vec3 at = eye->ToScreen(mouth->Point(angle));
            const Vec2 share = Vec2(at) / size;
            const bool seen =
                at.z > 1 && glm::all(glm::greaterThan(share, Vec2{-Beyond})) && glm::all(glm::lessThan(share, Vec2{1 + Beyond}));
            if (seen && lastSeen)
                holo->LinePx(last, Vec2(at), 1.6f * holo->Scale(), Canvas::Fade(Canvas::Blue, alpha));
            last = Vec2(at);
            lastSeen = seen;
        }
    }
}

// ---- Waypoints ----------------------------------------------------------------------------------------------------------

void CockpitHud::DrawWaypoints(const MissionController* mission)
{
    placedWaypointLabels.clear();
    const Goal goal = CampaignWaypoint(mission);
    if (goal) {
        DrawWaypoint(goal.at, goal.label, goal.color, &placedWaypointLabels);
        NavRadar::ReportWaypoint(goal.at, goal.color);
    } else if (mission && !mission->IsOver()) {
        DrawWaypoint(mission->ObjectivePosition(), mission->ObjectiveLabel(),
                     mission->CurrentPhase == Phase::Breach ? Canvas::Gold : ExitPortal::Green, &placedWaypointLabels);
    }
    DrawAnchorKeys(mission, goal);
}

/// The four keys may be fetched in any order, so all of them are shown.
void CockpitHud::DrawAnchorKeys(const MissionController* mission, const Goal& drawn)
{
    const auto* run = CampaignRunState::Instance();
    const auto* sever = FusionCoreSever::Current.Get();
    if (Scenes::Active() != "CampaignFusionCore" || (mission && mission->CurrentPhase != Phase::Breach) ||
        (sever && sever->CurrentState != FusionCoreSever::State::Attached) ||
        (run && run->anchorSocketsLocked.size() >= AnchorKey::Count))
        return;
    const auto isNew = [&](Vec3 at) { return !drawn || glm::distance(at, drawn.at) >= 1; };
    for (const Ref<AnchorKey>& key : AnchorKey::Active)
        if (IsUncollectedKey(key.Get(), run) && isNew(key->Pose().Position()))
            DrawWaypoint(key->Pose().Position(), key->Label(), CodeShard::Gold, &placedWaypointLabels);
    for (const Ref<SectorGate>& gate : SectorGate::Active)
        if (gate && NavRadar::IsHiveKeyGate(*gate) && isNew(gate->Pose().Position()))
            DrawWaypoint(gate->Pose().Position(), "INSECT TUNNELS · FINAL ANCHOR KEY", SectorGate::Open, &placedWaypointLabels);
}

Vec2 CockpitHud::DeOverlapLabel(Vec2 desired, std::vector<Vec2>& slots, Vec2 least, float top, float bottom)
{
    const auto at = [&](float y) { return Vec2{desired.x, std::clamp(y, top, std::max(top, bottom))}; };
    const auto isFree = [&](Vec2 point) {
        return std::ranges::none_of(slots, [&](Vec2 slot) {
            const Vec2 apart = glm::abs(point - slot);
            return apart.x < least.x && apart.y < least.y;
        });
    };
    const Vec2 found = at(desired.y);
    for (int i = 1; i <= 6 && !isFree(found); ++i)
        for (const float side : {-1.0f, 1.0f}) {
            const Vec2 other = at(found.y + least.y * side * static_cast<float>(i));
            if (!isFree(other))
                continue;
            slots.push_back(other);
            return other;
        }
    slots.push_back(found);
    return found;
}

/// The height for a label at the screen's side: above or below the panel that stands there.
float CockpitHud::ClearOfPanels(Vec2 label) const
{
    const float aside = std::abs(label.x - holo->Centre().x), halfWidth = 120 * u, space = 16 * u;
    const Vec2 inner = holo->At(Layer::Right, 0, 0), outer = holo->At(Layer::Right, 260, 0);
    const float reach = holo->Centre().y - outer.y + space;
    if (aside + halfWidth < inner.x - holo->Centre().x || std::abs(label.y - holo->Centre().y) > reach)
        return label.y;
    return holo->Centre().y + (label.y < holo->Centre().y ? -reach : reach);
}

void CockpitHud::DrawWaypoint(Vec3 world, const std::string& label, Color col, std::vector<Vec2>* slots)
{
    if (label.empty() || Focus::Has(Focus::Map)) // the map shows it in its own way
        return;
    const float width = holo->Width(), height = holo->Height(), margin = 70 * u, distance = Distance(world);
    const float pulse = 0.8f * (0.85f + 0.15f * std::sin(4 * Time::Now()));
    const float stroke = std::max(1.3f * u, 1.0f);
    const auto place = [&](Vec2 at, Vec2 least) {
        return slots ? DeOverlapLabel(at, *slots, least * u, 28 * u, height - 28 * u) : at;
    };
    const Vec2 centre = holo->Centre();
    Vec2 at;
    float depth;
    const bool ahead = Project(world, at, depth);
    if (ahead && at.x >= margin && at.y >= margin && at.x <= width - margin && at.y <= height - margin) {
        // Faint near the crosshair, where it would hide what is aimed at.
        const Color ink{Vec3(col), pulse * (0.3f + 0.7f * Clamp01((glm::distance(at, centre) - 30 * u) / (80 * u)))};
        const float half = 13 * u;
        const Vec2 corners[] = {{0, -half}, {half, 0}, {0, half}, {-half, 0}};
        for (int i = 0; i < 4; ++i)
            holo->LinePx(at + corners[i], at + corners[(i + 1) % 4], stroke, ink);
        Say(place(at - Vec2{0, 30 * u}, {220, 28}), label, 15, ink);
        Say(at + Vec2{0, 30 * u}, fmt::format("{:.0f} m", distance), 15, ink);
        return;
    }

    // An arrow on an ellipse along the screen's edges.
    const Color ink{Vec3(col), pulse};
    const Vec3 seen = glm::conjugate(eye->Pose().Rotation()) * (world - eye->Pose().Position());
    Vec2 way{seen.x, -seen.y};
    if (glm::dot(way, way) < 1e-6f)
        way = {0, 1};
    const Vec2 radius = glm::max(centre - margin, Vec2{1});
    Vec2 edge = centre + way / glm::length(way / radius);
    if (std::abs(edge.x - centre.x) < 300 * u)
        edge.y = std::max(edge.y, 150 * u); // below the lines at the top
    const Vec2 to = glm::normalize(way), across{-to.y, to.x};
    const float reach = 16 * u;
    for (const float tip : {reach, reach - 10 * u})
        for (const float side : {-1.0f, 1.0f})
            holo->LinePx(edge + to * (tip - reach) + across * (side * reach), edge + to * tip, 1.2f * stroke, ink);
    Vec2 text = edge - to * (44 * u);
    text.x = std::clamp(text.x, 140 * u, std::max(140 * u, width - 140 * u));
    text.y = ClearOfPanels(text);
    Say(place(text, {240, 26}), fmt::format("{}  {:.0f} m", label, distance), 15, ink);
}

// ---- What the scanner found ---------------------------------------------------------------------------------------------

Color CockpitHud::KindColor(ScanKind kind)
{
    switch (kind) {
    case ScanKind::WeakWall: return {1, 0.62f, 0.18f, 1};
    case ScanKind::Vault: return {1, 0.78f, 0.25f, 1};
    case ScanKind::Enemy: return {1, 0.28f, 0.2f, 1};
    case ScanKind::Exit: return ExitPortal::Green;
    default: return Canvas::Gold;
    }
}

void CockpitHud::DrawScanMarkers()
{
    constexpr float RevealSeconds = 4; // without a scanner
    const float reveal = scanner ? scanner->revealSeconds : RevealSeconds;
    const DroneWreck* wreck = DroneWreck::Nearest(eye->Pose().Position());
    for (const Ref<ScanTarget>& target : ScanTarget::All) {
        const float alpha = target ? target->MarkerAlpha(reveal) : 0;
        if (alpha <= 0)
            continue;
        const Color color = KindColor(target->kind);
        const Vec3 world = target->Position();
        Vec2 at;
        float depth;
        if (!Project(world, at, depth) || !Rect{0, 0, holo->Width(), holo->Height()}.Contains(at)) {
            if (target->kind == ScanKind::Objective || (wreck && &wreck->Object() == &target->Object()))
                DrawWaypoint(world, target->label, color, nullptr);
            continue;
        }
        const Color ink{Vec3(color), 0.9f * alpha};
        const float half = std::clamp(u * 900 / std::max(depth, 1.0f), 10 * u, 60 * u), leg = 0.45f * half;
        const float stroke = std::max(1.5f * u, 1.0f);
        for (const Vec2 side : {Vec2{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}) {
            const Vec2 corner = at + half * side;
            holo->LinePx(corner, corner - Vec2{leg * side.x, 0}, stroke, ink);
            holo->LinePx(corner, corner - Vec2{0, leg * side.y}, stroke, ink);
        }
        Say(at - Vec2{0, 12 * u + half}, target->label, 15, ink);
        Say(at + Vec2{0, half + 12 * u}, fmt::format("{:.0f} m", Distance(world)), 15, ink);
    }
    if (scanner && scanner->WaveRadius > 0)
        Say(holo->Sheet(800, 228), fmt::format("SCANNING  {:.0f} m", scanner->WaveRadius), 15, {0.3f, 0.75f, 1, 0.8f});
}

} // namespace Korvane::Gameplay
