#include "game/vault/HallParts.h"

namespace Korvane::Monuments::AncientFusionVaultBuilder {

using namespace Styles;
using Op = MonumentKit::Op;

HallPanel::HallPanel(int number)
    : number(number), out(Dir(30.0f * static_cast<float>(number))), pos((Apothem + WallThick / 2) * out), rot(LookRotation(-out)),
      longer(number % 2 ? 1.5f : 0)
{
}

namespace {

constexpr float HalfThrough = 4.6f; // of a cut: a little more than the wall's thickness

void AddNiche(SceneObject& root, Report& R, MonumentKit& kit, const HallPanel& panel, float extraInward)
{
    kit.Cut({-4, 7.25f, 1 + extraInward / 2}, {5, 6.75f, 3.25f + extraInward / 2});
    const bool beacon = std::ranges::count(R.beaconAlcoves, panel.number) > 0;
    R.bays.push_back({panel.ToLevel({-4, 7, 4 + extraInward}), -panel.out, beacon});
    if (beacon)
        Beacon(root, R, fmt::format("Spawner Beacon (bay {})", panel.number), panel.ToLevel({-4, 4.5f, -1.5f}), panel.rot);
}

void TearRim(MonumentKit& kit, const VaultBranches::Mouth& mouth, Vec3 middle)
{
    const float r = mouth.halfW, h = mouth.halfH;
    kit.Sphere(middle + Vec3{0.65f * r, 0.45f * h, 3.6f}, 0.48f * r, Plate, MonumentKit::NoClip, Op::Subtract)
        .Sphere(middle + Vec3{-0.6f * r, 0.5f * h, 3.6f}, 0.44f * r, Plate, MonumentKit::NoClip, Op::Subtract)
        .Sphere(middle + Vec3{0.2f * r, -0.65f * h, 3.6f}, 0.45f * r, Plate, MonumentKit::NoClip, Op::Subtract);
}

/// A cave breaks in: its rim is torn, and with it the band of light by which one finds the way from across the hall.
void OpenRoundMouth(SceneObject& root, Report& R, MonumentKit& kit, const VaultBranches::Mouth& mouth, const HallPanel& panel,
                    float extraInward)
{
    const Vec3 middle{mouth.localX, mouth.y, 0};
    kit.Tube(middle - Vec3{0, 0, 5.5f}, middle + Vec3{0, 0, 5.5f + extraInward}, mouth.halfW, Plate, Op::Subtract);
    TearRim(kit, mouth, middle);

    MonumentKit band(fmt::format("Mouth Light {:02} (0.5 m, piece-aligned)", panel.number));
    band.Ring({0, 0, 2.75f}, NoTurn, mouth.halfW - 0.25f, 0.3f, 0.25f, Glow(LatticeAmber));
    TearRim(band, mouth, Zero);
    Make(root, R, band, panel.ToLevel(middle), panel.rot, 0.5f, true);
}

} // namespace

void ApplyShellOpenings(SceneObject& root, Report& R, MonumentKit& kit, const HallPanel& panel, float extraInward)
{
    if (std::ranges::count(AlcovePanels, panel.number))
        AddNiche(root, R, kit, panel, extraInward);
    if (panel.number == EntryPanel)
        kit.Cut({0, SpawnPosition.y, 0}, {6.5f, 5, HalfThrough + extraInward});
    for (const VaultBranches::Mouth& mouth : R.layout.mouths) {
        if (mouth.panel != panel.number)
            continue;
        if (mouth.round)
            OpenRoundMouth(root, R, kit, mouth, panel, extraInward);
        else
            kit.Cut({mouth.localX, mouth.y, extraInward / 2}, {mouth.halfW, mouth.halfH, HalfThrough + extraInward / 2});
    }
}

void CutWayUp(SceneObject& root, Report& R, MonumentKit& kit, float x, float z, float half, Color light)
{
    constexpr auto Frame = Style::Make(Solid, CoreSteel, LatticeAmber, Obsidian, Charcoal); // a plate this thin is all edge
    kit.Cut({x, 167, z}, {half, 9, half});
    for (const float s : {-1.0f, 1.0f})
        kit.Box({x + s * (half + 0.5f), 164.4f, z}, {0.5f, 0.6f, half + 1}, Frame)
            .Box({x, 164.4f, z + s * (half + 0.5f)}, {half, 0.6f, 0.5f}, Frame)
            .Box({x + s * (half + 0.25f), 163.55f, z}, {0.25f, 0.25f, half}, Glow(TrimCyan))
            .Box({x, 163.55f, z + s * (half + 0.25f)}, {half, 0.25f, 0.25f}, Glow(TrimCyan));
    AddLight(root, R, "Way Up Guide", {x, 161, z}, light, 18, 26);
    R.waysUp.push_back({{x, 163.5f, z}, half, half});
}

void BuildSumpRamps(SceneObject& root, Report& R)
{
    constexpr Vec3 Slope{0, 17, -5}; // its normal: it rises away from the middle of the hall
    for (const int angle : {135, 315}) {
        const Vec3 out = Dir(static_cast<float>(angle));
        MonumentKit kit(fmt::format("Ramp {} (0.5 m, piece-aligned)", angle));
        kit.Box(Zero, NoTurn, {5, 2.5f, 8.5f}, Plate, MonumentKit::Clip(Slope, {0, -1.5f, -8.5f}))
            .Box({5.25f, 0.25f, 0}, NoTurn, {0.25f, 2.75f, 8.5f}, Mass, MonumentKit::Clip(Slope, {0, -1, -8.5f}));
        Make(root, R, kit, 44.5f * out - Vec3{0, 2.5f, 0}, LookRotation(out), 0.5f, true);
    }
}

} // namespace Korvane::Monuments::AncientFusionVaultBuilder
