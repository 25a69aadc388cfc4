#include "engine/core/SceneObject.h"
#include "engine/render/CellRenderer.h"
#include "game/finale/VaultPart.h"
#include "game/vault/VaultKit.h"
#include "game/vault/VaultStages.h"

// The square room above the ceiling, from which the light falls. Its trusses are mere pictures: nobody shoots at them.
namespace Korvane::Monuments::AncientFusionVaultBuilder {

using namespace Styles;

namespace {

void AddBeams(MonumentKit& kit)
{
    for (int i = -3; i <= 3; ++i) {
        const float at = 11 * static_cast<float>(i);
        kit.Box({0, 217.5f, at}, {43.5f, 0.6f, 0.45f}, Plate).Box({at, 215.5f, 0}, {0.45f, 0.6f, 43.5f}, Plate);
    }
    for (int i = 0; i < 8; ++i) {
        const Vec3 out = Dir(22.5f + 45 * static_cast<float>(i));
        const Quat along = LookRotation(out);
        kit.Box(24.0f * out + Vec3{0, 208, 0}, along, {0.6f, 1.2f, 19}, Mass)
            .Box(35.5f * out + Vec3{0, 202, 0}, along, {0.35f, 6.2f, 0.35f}, Mass);
        if (i % 2 == 0)
            kit.Box(31.0f * out + Vec3{0, 205.3f, 0}, along, {2.2f, 1.5f, 2.6f}, Plate);
    }
    for (int i = 0; i < 4; ++i) {
        const Vec3 out = 1.4142f * Dir(45 + 90 * static_cast<float>(i));
        kit.Tube(29.0f * out + Vec3{0, 186, 0}, 3.6f * out + Vec3{0, 210, 0}, 0.9f, Plate);
    }
}

/// A walk all round, with a landing at each wall.
void AddGallery(MonumentKit& kit)
{
    kit.FlatRing({0, 196, 0}, 36, 1.4f, 0.3f, Plate);
    for (const float s : {-1.0f, 1.0f})
        kit.Box({40.25f * s, 196, 0}, {4.25f, 0.4f, 2.2f}, Plate)
            .Box({44.2f * s, 198, 0}, {0.4f, 2.2f, 2.4f}, CharcoalPlate)
            .Box({0, 196, 40.25f * s}, {2.2f, 0.4f, 4.25f}, Plate)
            .Box({0, 198, 44.2f * s}, {2.4f, 2.2f, 0.4f}, CharcoalPlate);
}

} // namespace

void BuildVault(SceneObject& root, Report& R)
{
    MonumentKit walls("Collector Vault (0.5 m)");
    for (const float s : {1.0f, -1.0f})
        walls.Box({46 * s, 197, 0}, {2, 25.5f, 48}, WallBays(5)).Box({0, 197, 46 * s}, {44, 25.5f, 2}, WallBays(5));
    for (const VaultBranches::Opening& opening : R.layout.vaultOpenings)
        walls.Cut(opening.center, opening.half);
    if (R.variant == 1) // one of its wells stands in a corner
        for (const Vec2 vent : Vents)
            walls.Cut({vent.x, 178.75f, vent.y}, {4, 7.25f, 4});
    walls.Box({0, VaultRoofY + 3, 0}, {48, 3, 48}, Plate)
        .Box({0, VaultRoofY - 0.5f, 0}, {VaultHalf, 0.5f, VaultHalf}, SkyGrid(4));
    Make(root, R, walls, Zero, NoTurn, 0.5f, false, Gameplay::VaultPart::Outer);

    const double began = Time::Real();
    MonumentKit trusses("Collector Trusses (static silhouettes)");
    AddBeams(trusses);
    AddGallery(trusses);
    if (const SceneObject* baked = trusses.BakeStatic(root, Zero, NoTurn, 0.5f)) {
        auto& picture = *baked->Get<CellRenderer>();
        picture.castsShadows = true; // into the light that falls past them
        R.staticTriangles += picture.TriangleCount();
    }
    R.staticMs = MsSince(began);
}

} // namespace Korvane::Monuments::AncientFusionVaultBuilder
