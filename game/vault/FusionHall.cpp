#include "engine/core/SceneObject.h"
#include "game/finale/VaultPart.h"
#include "game/lamps/PropFillLightCuller.h"
#include "game/power/FacilityEmergency.h"
#include "game/vault/HallParts.h"
#include "game/vault/VaultStages.h"

// The hall of the first kind: rock below, plates above, and a round bore in the ceiling through which light falls past the
// spire.
namespace Korvane::Monuments::AncientFusionVaultBuilder {

using namespace Styles;
using Gameplay::VaultPart;
using Op = MonumentKit::Op;

namespace {

constexpr int TrenchAngles[]{0, 90, 270}; // none runs toward the entry
constexpr float TrenchEnd = 48;

void BuildGirders(SceneObject& root, Report& R)
{
    for (int i = 0; i < 12; ++i) {
        const Vec3 out = Dir(30.0f * static_cast<float>(i) + 15);
        MonumentKit kit(fmt::format("Ceiling Girder {:02} (0.5 m, piece-aligned)", i));
        kit.Box(Zero, {0.6f, 2.5f, 19.5f}, Plate)
            .Box({0, -2.2f, 0}, {1.6f, 0.4f, 19.5f}, Mass)
            .Box({0, 2.2f, 0}, {1.6f, 0.4f, 19.5f}, Mass);
        Make(root, R, kit, 67.0f * out + Vec3{0, 162.4f, 0}, LookRotation(out), 0.5f, true, VaultPart::Whole);
    }
}

/// A shaft above the ceiling with a lit panel on its end, behind slats.
void BuildVentWell(SceneObject& root, Report& R, char letter, float x, float z)
{
    MonumentKit kit(fmt::format("Vent Well {} (0.5 m)", letter));
    for (const float s : {1.0f, -1.0f})
        kit.Box({x + 4.75f * s, 178.75f, z}, {0.75f, 7.25f, 5.5f}, Plate)
            .Box({x, 178.75f, z + 4.75f * s}, {4, 7.25f, 0.75f}, Plate);
    kit.Box({x, 186.75f, z}, {5.5f, 0.75f, 5.5f}, Plate).Box({x, 185.5f, z}, {4, 0.5f, 4}, SkyGrid(2));
    for (int slat = 0; slat < 6; ++slat)
        kit.Box({x, 176, z - 3.25f + 1.3f * static_cast<float>(slat)}, {4, 0.75f, 0.25f}, Mass);
    Make(root, R, kit, Zero, NoTurn, 0.5f, false, VaultPart::Outer);
}

void BuildBasin(SceneObject& root, Report& R)
{
    MonumentKit kit("Sump Basin (0.5 m)");
    kit.Box({0, -10, 0}, {90, 5, 90}, Rock(2))
        .FlatRing({0, -2.5f, 0}, 71, 18, 2.5f, Plate)
        .FlatRing({0, -3.75f, 0}, 51.5f, 1.5f, 1.25f, Mass)
        .FlatRing({0, -6.45f, 0}, 3.5f, 3.6f, 1.55f, Plate, Op::Subtract);
    for (const int angle : TrenchAngles) {
        const Vec3 out = Dir(static_cast<float>(angle));
        kit.Box(29.0f * out - Vec3{0, 5.95f, 0}, LookRotation(out), {1.25f, 1.05f, 19}, Plate, MonumentKit::NoClip, Op::Subtract);
    }
    Make(root, R, kit, Zero, NoTurn, 0.5f, false, VaultPart::Outer);
}

/// What glows under the floor's grates.
void BuildTrenches(SceneObject& root, Report& R)
{
    namespace Emergency = Facility::FacilityEmergency;
    MonumentKit kit("Trench Grates (0.5 m)");
    for (const int angle : TrenchAngles) {
        const Vec3 out = Dir(static_cast<float>(angle));
        const Quat along = LookRotation(out);
        kit.Box(29.0f * out - Vec3{0, 6.75f, 0}, along, {1, 0.25f, 18.5f}, Glow(LatticeAmber));
        for (float r = 10.75f; r < TrenchEnd; r += 1.5f)
            kit.Box(r * out - Vec3{0, 5.25f, 0}, along, {1.25f, 0.25f, 0.25f}, Mass);
        for (float r = 14; r < TrenchEnd; r += 9.5f)
            Facility::PropFillLightCuller::Register(AddLight(root, R, "Trench Glow", r * out - Vec3{0, 6.2f, 0}, Amber,
                                                             6 * Emergency::BeaconPower(), 9 * Emergency::BeaconReach()));
    }
    Make(root, R, kit, Zero, NoTurn, 0.5f, false);
}

/// A tank sunk into the floor, with bands of metal and light; `tilt` and `yaw` are those of its belt.
void Sphere(SceneObject& root, Report& R, const std::string& name, Vec3 center, float radius, float tilt, float yaw)
{
    const float floor = -6.5f - center.y, glowAt = -0.28f * radius;
    const float glowRadius = std::sqrt(radius * radius - glowAt * glowAt) + 0.05f;
    MonumentKit kit(fmt::format("{} (R {:.0f} m, 0.5 m)", name, radius));
    kit.Sphere(Zero, radius, Tank, MonumentKit::Clip(Down, {0, floor, 0}))
        .Ring(Zero, Euler(tilt + 90, yaw, 0), radius + 0.25f, 0.75f, 1.1f, Paint)
        .Torus({0, glowAt, 0}, NoTurn, glowRadius, 0.35f, Glow(AccentStrip), MonumentKit::Clip(Right, {-0.15f * radius, 0, 0}))
        .Tube(radius * Vec3{0.75f, -0.25f, 0.4f}, {1.25f * radius, floor + 1, 0.55f * radius}, 1.1f, Mass)
        .Box({0, radius + 0.6f, 0}, {2.2f, 1.2f, 2.2f}, Plate);
    Make(root, R, kit, center, NoTurn, 0.5f, false);
    R.sphereCenters.push_back(center);
    R.sphereRadii.push_back(radius);
}

void BuildShell(SceneObject& root, Report& R)
{
    for (int i = 0; i < HallPanel::Count; ++i) {
        const HallPanel panel(i);
        const float f = panel.longer;
        MonumentKit kit(fmt::format("Shell Panel {:02} (0.5 m, piece-aligned)", i));
        kit.Box({0, 24, 0}, {HallPanel::HalfWidth, 32 + f, 4}, Rock(2.4f))
            .Box({0, 111.5f + f, 0}, {HallPanel::HalfWidth, 56, 4}, WallBays(6))
            .Box({HallPanel::Corner, 26 - f / 2, 6}, {3.5f, 34 + f / 2, 4}, Mass) // a pillar in each corner, in three steps
            .Box({HallPanel::Corner, 110, 4.75f}, {2.6f, 50, 2.75f}, Mass)
            .Box({HallPanel::Corner, 160.75f, 3.5f}, {1.8f, 3.75f, 1.5f}, Mass);
        for (const float x : {-6.0f, 6.0f})
            kit.Box({x, 22, 4.25f}, {3, 0.5f, 0.25f}, Glow(LatticeAmber)).Box({x, 64, 4.25f}, {3, 0.5f, 0.25f}, Glow(SlitWhite));
        ApplyShellOpenings(root, R, kit, panel);
        Make(root, R, kit, panel.pos, panel.rot, 0.5f, true, VaultPart::Wall | VaultPart::Solid | VaultPart::Outer);
    }
}

void BuildCeiling(SceneObject& root, Report& R)
{
    MonumentKit kit("Bore Ceiling + Collar (0.5 m)");
    kit.Box({0, 168.5f, 0}, {90, 3.5f, 90}, Plate)
        .FlatRing({0, 168.75f, 0}, BoreRadius / 2 - 0.5f, BoreRadius / 2 + 0.5f, 3.8f, Plate, Op::Subtract);
    for (const Vec2 vent : Vents)
        kit.Cut({vent.x, 168.75f, vent.y}, {4, 3.8f, 4});
    for (int step = 0; step < 5; ++step) { // an inverted funnel below the bore
        const auto k = static_cast<float>(step);
        const float inner = BoreRadius + 1.75f * k, outer = 48 - 1.6f * k;
        kit.FlatRing({0, 162.5f - 5 * k, 0}, (outer + inner) / 2, (outer - inner) / 2, 2.5f, step % 2 ? Plate : Mass);
    }
    kit.FlatRing({0, 139, 0}, 40, 1.25f, 1, Mass);
    Make(root, R, kit, Zero, NoTurn, 0.5f, false, VaultPart::Ceiling | VaultPart::Solid | VaultPart::Outer);

    BuildGirders(root, R);
    char letter = 'A';
    for (const Vec2 vent : Vents)
        BuildVentWell(root, R, letter++, vent.x, vent.y);
}

void BuildInterior(SceneObject& root, Report& R)
{
    BuildBasin(root, R);
    BuildTrenches(root, R);
    BuildSumpRamps(root, R);
    Sphere(root, R, "Pressure Sphere A", 30.0f * Dir(200) - Vec3{0, 9, 0}, 19, 22, 140);
    Sphere(root, R, "Pressure Sphere B", 34.0f * Dir(45) - Vec3{0, 8, 0}, 15, -18, 30);
    Sphere(root, R, "Pressure Sphere C", 44.0f * Dir(155) - Vec3{0, 7, 0}, 9, 14, 250);
}

} // namespace

const Hall FusionHall{
    .name = "FUSION VAULT", .light = LightFusionHall, .shell = BuildShell, .ceiling = BuildCeiling, .interior = BuildInterior};

} // namespace Korvane::Monuments::AncientFusionVaultBuilder
