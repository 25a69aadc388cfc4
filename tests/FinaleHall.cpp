#include "tests/FinaleHall.h"

#include "engine/core/SceneObject.h"
#include "game/building/BuildingKit.h"
#include "game/campaign/ExitPortal.h"
#include "game/campaign/MissionController.h"
#include "game/finale/VaultPart.h"
#include "game/reactor/ReactorCore.h"
#include "game/run/CampaignRunState.h"
#include "game/vault/VaultKit.h"
#include "game/vault/VaultStages.h"

using namespace Engine;
using namespace Korvane::Gameplay;
using namespace Korvane::Voxels;
namespace Building = Korvane::Building;
namespace Vault = Korvane::Monuments::AncientFusionVaultBuilder;
using Korvane::Monuments::MonumentKit;

FinaleHall::FinaleHall(Locks locks) : root(SceneObject::Create("Vault"))
{
    VoxelWorld::FragmentParent = root;
    if (locks == Locks::Open)
        CampaignRunState::Ensure().anchorSocketsLocked = {0, 1, 2, 3};
    BuildRoom();
    Vault::BuildSpire(root, report, true);
    core = report.core.Get();
    sever = report.sever.Get();
    spire = sever->Object().Get<VoxelWorld>();
    exit = &ExitPortal::Create(root, {0, 14, Radius - 4}, Back, 3);
    mission = &SceneObject::Create("Mission", root).Add<MissionController>();
    mission->Init(core, exit, {}, 0, 60, "FUSION VAULT");
}

/// Walls as deep as the vault's, a ceiling with the bore, and girders that come down in one piece.
void FinaleHall::BuildRoom()
{
    constexpr float Deep = 4, Top = 165; // half a wall; the ceiling's underside
    const auto make = [&](const MonumentKit& kit, Vec3 pos, Quat rot, unsigned traits) {
        return Vault::Make(root, report, kit, pos, rot, 0.5f, true, traits);
    };
    make(MonumentKit("Basin").Box(Zero, NoTurn, {60, Deep, 60}, Vault::Styles::Rock(2)), {0, Floor - Deep, 0}, NoTurn, 0);
    make(MonumentKit("Ceiling").Ring(Zero, AngleAxis(90, Right), 37, 7, 3.5f, Vault::Styles::Plate), {0, Top + 3.5f, 0}, NoTurn,
         VaultPart::Ceiling);
    for (int side = 0; side < 8; ++side) {
        const Vec3 out = Vault::Dir(45.0f * static_cast<float>(side));
        make(MonumentKit(fmt::format("Shell Panel {}", side))
                 .Box({0, -30, 0}, NoTurn, {22, 32, Deep}, Vault::Styles::Rock(2.4f))
                 .Box({0, 30, 0}, NoTurn, {22, 30, Deep}, Vault::Styles::WallBays(6)),
             out * (Radius + Deep) + Up * 55.0f, LookRotation(-out), VaultPart::Wall | VaultPart::Solid | VaultPart::Outer)
            ->SetInteriorBedrock(5);
        make(MonumentKit(fmt::format("Ceiling Girder {}", side)).Box(Zero, NoTurn, {1.5f, 2.5f, 8}, Vault::Styles::Plate),
             Vault::Dir(45.0f * static_cast<float>(side) + 22.5f) * 38.0f + Up * (Top - 2.6f), LookRotation(out),
             VaultPart::Whole)
            ->AnchorBothEnds(2, 2);
        Building::AddLight(root, "Lamp", out * (Radius - 4) + Up * 70.0f, {0.55f, 0.75f, 1, 1}, 60, 55);
        Building::AddLight(root, "Lamp", out * (Radius - 3) + Up * 4.0f, {1, 0.6f, 0.28f, 1}, 14, 26);
    }
}

void FinaleHall::Cut(int clamp) { spire->CarveSphere(report.anchors[clamp], 4.2f, {.hardnessCap = 1}); }

void FinaleHall::CutAll()
{
    for (int i = 0; i < static_cast<int>(report.anchors.size()); ++i)
        Cut(i);
}
