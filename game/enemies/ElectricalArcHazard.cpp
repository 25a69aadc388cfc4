#include "game/enemies/ElectricalArcHazard.h"

#include "game/audio/KorvaneAudio.h"
#include "game/common/Notices.h"

namespace Korvane::Gameplay {

void ElectricalArcHazard::Spawn(Vec3 worldPos)
{
    KorvaneAudio::PlayAt(SoundId::ArcHazard, worldPos);
    Notices::Post("CONDUIT ARC · HIGH VOLTAGE", {0.45f, 0.7f, 1, 1});
}

void ElectricalArcHazard::Discharge(Vec3 endA, Vec3 endB, Vec3 craterCenter)
{
    if (endA == endB)
        Spawn(endA);
    else
        SpawnSeveredCableEndpoints(endA, endB, craterCenter);
}

void ElectricalArcHazard::SpawnSeveredCableEndpoints(Vec3 endA, Vec3 endB, Vec3)
{
    Spawn(endA);
    Spawn(endB);
}

} // namespace Korvane::Gameplay
