#include "game/Game.h"

#include "engine/app/App.h"
#include "engine/core/Hooks.h"
#include "game/blast/Blast.h"
#include "game/campaign/AnchorKey.h"
#include "game/campaign/ShieldSpark.h"
#include "game/campaign/WeaponPickup.h"
#include "game/cockpit/TouchControls.h"
#include "game/collapse/BigCollapse.h"
#include "game/collapse/StagedCollapse.h"
#include "game/common/Korvane.h"
#include "game/common/KorvaneLayers.h"
#include "game/controls/PadRumble.h"
#include "game/doors/MultiSlidingDoor.h"
#include "game/enemies/EnemyBolt.h"
#include "game/enemies/FusionCoreBoss.h"
#include "game/enemies/UlmecBoss.h"
#include "game/enemies/UlmecEnemyFactory.h"
#include "game/enemies/UlmecJuggernaut.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/fx/VoxelDebrisPool.h"
#include "game/hazards/ElectricalArcHazard.h"
#include "game/levels/LevelScenes.h"
#include "game/match/NetGame.h"
#include "game/reactor/ReactorCore.h"
#include "game/run/CampaignRunState.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane {

void Register()
{
    static bool done = false;
    if (done)
        return;
    done = true;
    // Resets of static state run between these two.
    Hooks::AtLoad(-1, KorvaneLayers::ApplyCollisionMatrix);
    Hooks::AtLoad(1, Controls::TouchControls::AutoSpawn);
    Gameplay::CampaignRunState::LeavingLevel.Add(Gameplay::EnemyBolt::ClearAll);
    Weapons::Blast::Heard.Add(Gameplay::VoxelDroneAI::HearSound);
    Voxels::VoxelWorld::ThrowCube = FX::VoxelDebrisPool::Throw;
    Voxels::VoxelWorld::ConduitCut.Add(Gameplay::ElectricalArcHazard::ConduitCut);
    Voxels::VoxelWorld::TakeSlice = Gameplay::BigCollapse::Take;
    Gameplay::ReactorCore::Blown.Add(Gameplay::StagedCollapse::OnCoreBlown);
    Gameplay::ReactorCore::WantsGuards.Add(Gameplay::UlmecEnemyFactory::SpawnCoreSupportGuards);
    Gameplay::ReactorCore::Blown.Add([](Gameplay::ReactorCore&) { Gameplay::FusionCoreBoss::ReleaseAllFromOrbit(); });
    Gameplay::VoxelDroneAI::Killed.Add([](Gameplay::VoxelDroneAI& drone) {
        Gameplay::ShieldSpark::Drop(drone.Remains().core).HideFor(drone.Remains().blastIn + 0.1f);
    });
    Gameplay::UlmecBoss::LeavesReward.Add(Gameplay::WeaponPickup::GiveBossReward);
    Gameplay::UlmecBoss::LeavesAnchorKey.Add([](int index, const std::string& label, SceneObject* parent, Vec3 place) {
        if (parent)
            Gameplay::AnchorKey::Spawn(*parent, index, label, place);
    });
    Gameplay::UlmecJuggernaut::ForcesDoors.Add(Facility::MultiSlidingDoor::OpenNear);
    Controls::PadRumble::StopOnQuit();
    App::MayRest = [] { // a partner may be waiting, or flying on
        const auto* match = Net::NetGame::Instance();
        return !match || match->Session.State() == Net::LinkState::Offline;
    };
    Levels::RegisterScenes();
}

} // namespace Korvane
