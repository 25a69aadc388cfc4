#include "engine/core/SceneObject.h"
#include "game/flight/ShipFlightController.h"
#include "game/match/NetGame.h"
#include "game/match/RemotePilot.h"
#include "game/pilot/PlayerVitals.h"
#include "game/sectors/SectorManager.h"

// Where each pilot flies.
namespace Korvane::Net {

void NetGame::CreateAvatar(Pilot& pilot)
{
    if (!level || pilot.avatar)
        return;
    pilot.avatar = RemotePilot::Create(*level, pilot.slot, pilot.name, pilot.side);
    pilot.avatar->PassesThrough(*ship);
    Sandbox::SectorManager::ExtraViewers.push_back(pilot.avatar->Object()); // what others see must be awake here, too
}

void NetGame::SendPilotState()
{
    Send(PilotSnapshot{.seq = ++stateSeq,
                       .position = ship->Pose().Position(),
                       .rotation = ship->Pose().Rotation(),
                       .velocity = ship->Velocity(),
                       .hull = vitals->HullShare(),
                       .shield = vitals->ShieldShare(),
                       .dead = vitals->Dead()});
}

void NetGame::OnPilotState(uint8_t from, const PilotSnapshot& state)
{
    Pilot* pilot = Built && from != LocalSlot ? Find(from) : nullptr;
    if (!pilot)
        return;
    CreateAvatar(*pilot);
    if (pilot->avatar)
        pilot->avatar->Apply(state);
}

} // namespace Korvane::Net
