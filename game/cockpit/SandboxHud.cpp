/*
 * Draws a plain overlay of crosshair, weapon, frame rate, debris count and key help. Started looks
 * up the weapon on the same object once, Update smooths the frame rate, and Gui only reads what
 * these two left. A missing weapon or debris pool is allowed for and shows as "-" or 0.
 */
#include "game/cockpit/SandboxHud.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/gui/Gui.h"
#include "engine/input/Input.h"
#include "game/cockpit/KeyList.h"
#include "game/controls/Pad.h"
#include "game/fx/VoxelDebrisPool.h"
#include "game/weapons/CuttingBeam.h"
#include "game/weapons/LaserWeapon.h"

#include <fmt/format.h>

namespace Korvane::Sandbox {
namespace {

using Controls::Pad::Hint;
using Weapons::LaserWeapon;

constexpr TextStyle Label{.size = 14, .color = {0.8f, 0.9f, 1, 0.9f}};
constexpr TextStyle Big{.size = 18, .bold = true, .color = Label.color};

void DrawCrosshair(bool cutting)
{
    constexpr Color Blue{0.55f, 0.82f, 1, 0.9f};
    // The cross draws together while the cutter is chosen. Bars are 2 thick and begin 1 before the
    // middle, which centres them.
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
    case LaserWeapon::Mode::PlasmaBlast: return fmt::format("{} HEAVY PLASMA CANNON", Hint("[1]", "[←]", "▸"));
    case LaserWeapon::Mode::CuttingBeam:
        return fmt::format("{} WALL CUTTER  ({:.0f} m)", Hint("[2]", "[↑]", "▸"), weapon->Beam().beamRange);
    // Leaves the switch for the return below it, so the function ends with a text whatever the
    // mode.
    case LaserWeapon::Mode::Missiles: break;
    }
    return fmt::format("{} CONCUSSION MISSILES  x{}", Hint("[3]", "[→]", "▸"), weapon->Missiles);
}

std::string Help()
{
    // Asked before the cursor, so a player with a pad isn't told to click.
    if (Controls::Pad::UsingPad())
        return Gameplay::KeyList(
            "RT fire   RB missile   D-pad ←↑→ weapon   Left stick move   LB/LT up/down   Click left stick fast   "
            "Right stick aim   X/B roll   F5 reset (keyboard)");
    if (!Input::IsCursorLocked())
        return "Click to capture the mouse   (RMB drag also looks around; Space fires and the numpad steers without it)";
    return Gameplay::KeyList("LMB/Space fire   RMB/C missile   1/2/3 weapon   WASD move   Q/E down/up   Shift fast   "
                             "Numpad 2/8 pitch up/down  4/6 yaw  7/9 roll  5 level   F5 reset   Esc release mouse");
}

} // namespace

void SandboxHud::Started() { weapon = Object().Get<LaserWeapon>(); }

// Goes 5 percent of the way to the current rate per frame: from 60, a frame of 1/30 s gives 58.5.
// The lower bound avoids a division by zero, and unscaled time keeps the figure true when the
// game's time is slowed.
void SandboxHud::Update() { fps += (1 / std::max(Time::UnscaledDelta(), 0.0001f) - fps) * 0.05f; }

void SandboxHud::Gui()
{
    if (Controls::Pad::OnPhone)
        return; // the cockpit shows the same, and buttons lie here
    // Inside a method called Gui, a name before :: is looked up without regard to functions, so
    // Gui::Label still works.
    DrawCrosshair(weapon && weapon->mode == LaserWeapon::Mode::CuttingBeam);
    Gui::Label({16, 12, 600, 28}, WeaponLine(weapon.Get()), Big);
    const auto* debris = FX::VoxelDebrisPool::Instance();
    Gui::Label({16, 40, 900, 22}, fmt::format("{:.0f} fps   debris {}", fps, debris ? debris->ActiveCount() : 0), Label);
    // Label is constant, so wrapping is set on a copy.
    TextStyle wrapped = Label;
    wrapped.wrap = true;
    Gui::Label({16, 62, Gui::Width() - 32, 80}, Help(), wrapped); // at the foot is the radar
}

} // namespace Korvane::Sandbox
