#include "game/Game.h"

#include "engine/app/App.h"
#include "engine/core/Hooks.h"
#include "game/audio/KorvaneAudio.h"
#include "game/audio/ProceduralAudio.h"
#include "game/blast/Blast.h"
#include "game/campaign/AnchorKey.h"
#include "game/campaign/CodeShard.h"
#include "game/campaign/ProbeCampaign.h"
#include "game/campaign/ShieldSpark.h"
#include "game/campaign/WeaponPickup.h"
#include "game/cockpit/NavRadar.h"
#include "game/cockpit/TouchControls.h"
#include "game/cockpit/WelcomeScreen.h"
#include "game/collapse/BigCollapse.h"
#include "game/collapse/StagedCollapse.h"
#include "game/common/CollapseBudget.h"
#include "game/common/Focus.h"
#include "game/common/Korvane.h"
#include "game/common/KorvaneLayers.h"
#include "game/common/Notices.h"
#include "game/controls/Pad.h"
#include "game/controls/PadRumble.h"
#include "game/doors/MultiSlidingDoor.h"
#include "game/enemies/EnemyBolt.h"
#include "game/enemies/FusionCoreBoss.h"
#include "game/enemies/UlmecBoss.h"
#include "game/enemies/UlmecEnemyFactory.h"
#include "game/enemies/UlmecJuggernaut.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/finale/FusionCollapse.h"
#include "game/finale/FusionCoreSever.h"
#include "game/finale/VolatileCore.h"
#include "game/fx/DroneDeathFx.h"
#include "game/fx/KorvaneMaterials.h"
#include "game/fx/VoxelDebrisPool.h"
#include "game/fx/WhiteHot.h"
#include "game/halls/HallAtmosphere.h"
#include "game/hazards/ElectricalArcHazard.h"
#include "game/hazards/PowerTargets.h"
#include "game/lamps/DeadLampSparks.h"
#include "game/lamps/PropFillLightCuller.h"
#include "game/lamps/TrailBeacon.h"
#include "game/levels/LevelScenes.h"
#include "game/levels/SandboxBootstrap.h"
#include "game/match/NetGame.h"
#include "game/power/FacilityEmergency.h"
#include "game/reactor/ReactorCore.h"
#include "game/run/CampaignRunState.h"
#include "game/run/LevelScars.h"
#include "game/sectors/SectorAlarmManager.h"
#include "game/voxels/FragmentKillZone.h"
#include "game/voxels/VoxelLightVolume.h"
#include "game/voxels/VoxelWorld.h"
#include "game/weapons/BoltProjectile.h"
#include "game/weapons/GuidedMissileView.h"

namespace Korvane {

void Register()
{
    static bool done = false;
    if (done)
        return;
    done = true;
    // Order matters only where a number says so: layers first, then what forgets the run before.
    Hooks::AtLoad(-1, KorvaneLayers::ApplyCollisionMatrix);
    Hooks::AtLoad(0, Voxels::VoxelWorld::ResetStatics);
    Hooks::AtLoad(0, Voxels::VoxelLightVolume::ResetStatics);
    Hooks::AtLoad(0, Voxels::FragmentKillZone::ResetStatics);
    Hooks::AtLoad(0, Gameplay::CollapseBudget::ResetStatics);
    Hooks::AtLoad(0, Gameplay::LevelScars::ResetStatics);
    Hooks::AtLoad(0, Gameplay::StagedCollapse::ResetStatics);
    Hooks::AtLoad(0, Gameplay::BigCollapse::ResetStatics);
    Hooks::AtLoad(0, Gameplay::FusionCoreSever::ResetStatics);
    Hooks::AtLoad(0, Gameplay::FusionCollapse::ResetStatics);
    Hooks::AtLoad(0, Gameplay::VolatileCore::ResetStatics);
    Hooks::AtLoad(0, FX::KorvaneMaterials::ResetStatics);
    Hooks::AtLoad(0, FX::WhiteHot::ResetStatics);
    Hooks::AtLoad(0, FX::DroneDeathFx::ResetStatics);
    Hooks::AtLoad(0, Controls::Pad::Reset);
    Hooks::AtLoad(0, Controls::TouchControls::AutoSpawn);
    Hooks::AtLoad(0, KorvaneAudio::ResetStatics);
    Hooks::AtLoad(0, Gameplay::ProceduralAudio::ResetStatics);
    Hooks::AtLoad(0, Facility::FacilityEmergency::ResetStatics);
    Hooks::AtLoad(0, Facility::DeadLampSparks::ResetStatics);
    Hooks::AtLoad(0, Facility::PropFillLightCuller::ResetStatics);
    Hooks::AtLoad(0, Facility::HallAtmosphere::ResetStatics);
    Hooks::AtLoad(0, Gameplay::CampaignRunState::ResetStatics);
    Hooks::AtLoad(0, Gameplay::ProbeCampaign::ResetStatics);
    Hooks::AtLoad(0, Gameplay::ElectricalArcHazard::ResetStatics);
    Hooks::AtLoad(0, Gameplay::PowerTargets::ResetStatics);
    Hooks::AtLoad(0, Gameplay::EnemyBolt::ResetStatics);
    Hooks::AtLoad(0, Gameplay::VoxelDroneAI::ResetStatics);
    Hooks::AtLoad(0, Gameplay::UlmecEnemyFactory::ResetStatics);
    Hooks::AtLoad(0, Gameplay::CodeShard::ResetStatics);
    Hooks::AtLoad(0, Focus::Reset);
    Hooks::AtLoad(0, Gameplay::WelcomeScreen::ResetStatics);
    Hooks::AtLoad(0, Notices::Reset);
    Hooks::AtLoad(0, Gameplay::NavRadar::ResetStatics);
    Hooks::AtLoad(0, Sandbox::SandboxBootstrap::ResetStatics);
    Hooks::AtLoad(0, Sandbox::SectorAlarmManager::ResetStatics);
    Hooks::AtLoad(0, Sandbox::TrailBeacon::ResetStatics);
    Hooks::AtLoad(0, Weapons::BoltProjectile::ResetStatics);
    Hooks::AtLoad(0, Weapons::GuidedMissileView::ResetStatics);
    Gameplay::CampaignRunState::LeavingLevel.Add(Gameplay::EnemyBolt::ClearAll);
    Weapons::Blast::Heard.Add(Gameplay::VoxelDroneAI::HearSound);
    Voxels::VoxelWorld::ThrowCube = FX::VoxelDebrisPool::Throw;
    Voxels::VoxelWorld::ConduitCut.Add(Gameplay::ElectricalArcHazard::ConduitCut);
    Voxels::VoxelWorld::TakeSlice = Gameplay::BigCollapse::Take;
    Gameplay::ReactorCore::Blown.Add(Gameplay::StagedCollapse::OnCoreBlown);
    Gameplay::ReactorCore::WantsGuards.Add(Gameplay::UlmecEnemyFactory::SpawnCoreSupportGuards);
    Gameplay::ReactorCore::Blown.Add([](Gameplay::ReactorCore&) { Gameplay::FusionCoreBoss::ReleaseAllFromOrbit(); });
    Hooks::AtLoad(1, [] { // enemies forget at load who listens to them
        Gameplay::VoxelDroneAI::Killed.Add([](Gameplay::VoxelDroneAI& drone) {
            Gameplay::ShieldSpark::Drop(drone.Remains().core).HideFor(drone.Remains().blastIn + 0.1f);
        });
    });
    Gameplay::UlmecBoss::LeavesReward.Add(Gameplay::WeaponPickup::GiveBossReward);
    Gameplay::UlmecBoss::LeavesAnchorKey.Add([](int index, const std::string& label, SceneObject* parent, Vec3 place) {
        if (parent)
            Gameplay::AnchorKey::Spawn(*parent, index, label, place);
    });
    Gameplay::UlmecJuggernaut::ForcesDoors.Add(Facility::MultiSlidingDoor::OpenNear);
    Controls::PadRumble::StopOnQuit();
    App::MayRest = [] { // others may be waiting, or fly on
        const auto* match = Net::NetGame::Instance();
        return !match || match->Session.State() == Net::LinkState::Offline;
    };
    Levels::RegisterScenes();
}

} // namespace Korvane
