#include "game/cockpit/SandboxHud.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/gui/Gui.h"
#include "engine/input/Input.h"
#include "game/controls/Pad.h"
#include "game/fx/VoxelDebrisPool.h"
#include "game/weapons/CuttingBeam.h"
#include "game/weapons/LaserWeapon.h"

#include <fmt/format.h>

namespace Korvane::Sandbox {
namespace {

using Weapons::LaserWeapon;

constexpr TextStyle Label{.size = 14, .color = {0.8f, 0.9f, 1, 0.9f}};
constexpr TextStyle Big{.size = 18, .bold = true, .color = Label.color};

void DrawCrosshair(bool cutting)
{
    constexpr Color Blue{0.55f, 0.82f, 1, 0.9f};
    const float gap = cutting ? 2 : 4, length = cutting ? 5 : 8, x = Gui::Width() / 2, y = Gui::Height() / 2;
    Gui::Box({x - gap - length, y - 1, length, 2}, Blue);
    Gui::Box({x + gap, y - 1, length, 2}, Blue);
    Gui::Box({x - 1, y - gap - length, 2, length}, Blue);
    Gui::Box({x - 1, y + gap, 2, length}, Blue);
    Gui::Box({x - 1, y - 1, 2, 2}, Blue);
}

std::string WeaponLine(const LaserWeapon* weapon)
{
    if (!weapon)
        return "-";
    switch (weapon->mode) {
    case LaserWeapon::Mode::PlasmaBlast: return "[1] HEAVY PLASMA CANNON";
    case LaserWeapon::Mode::CuttingBeam: return fmt::format("[2] WALL CUTTER  ({:.0f} m)", weapon->Beam().beamRange);
    case LaserWeapon::Mode::Missiles: break;
    }
    return fmt::format("[3] CONCUSSION MISSILES  x{}", weapon->Missiles);
}

} // namespace

void SandboxHud::Started() { weapon = Object().Get<LaserWeapon>(); }

void SandboxHud::Update() { fps += (1 / std::max(Time::UnscaledDelta(), 0.0001f) - fps) * 0.05f; }

void SandboxHud::Gui()
{
    if (Controls::Pad::OnPhone)
        return; // the cockpit tells the same, and here would be buttons
    DrawCrosshair(weapon && weapon->mode == LaserWeapon::Mode::CuttingBeam);
    Gui::Label({16, 12, 600, 28}, WeaponLine(weapon.Get()), Big);
    const auto* debris = FX::VoxelDebrisPool::Instance();
    Gui::Label({16, 40, 900, 22}, fmt::format("{:.0f} fps   debris {}", fps, debris ? debris->ActiveCount() : 0), Label);
    Gui::Label(
        {16, 62, 1400, 22}, // at the foot is the radar
        Input::IsCursorLocked()
            ? "LMB/Space fire   RMB/C missile   1/2/3 weapon   WASD move   Q/E down/up   Shift fast   Numpad 2/8 pitch up/down  4/6 yaw  "
              "7/9 roll  5 level   F5 reset   Esc release mouse"
            : "Click to capture the mouse   (RMB drag also looks around; Space fires and the numpad steers without it)",
        Label);
}

} // namespace Korvane::Sandbox
