#include "game/weapons/MatchHarm.h"

#include "game/pilot/Arsenal.h"
#include "game/weapons/WeaponProfiles.h"

namespace Korvane::Weapons {

using Gameplay::HitKind;

float MatchHarm::Of(HitKind kind)
{
    static constexpr float ByKind[] = {0, 90, 60, 200, 90, 4, 6}; // missile, blast, mega, rail, cutter, arc
    return kind == HitKind::Bolt ? OfBolt(1, false) : ByKind[static_cast<int>(kind)];
}

float MatchHarm::OfBolt(int plasmaLevel, bool quad)
{
    plasmaLevel = std::clamp(plasmaLevel, 1, Arsenal::MaxPlasma);
    const float interval = PlasmaOfLevel(plasmaLevel, FirstPlasma()).fireInterval;
    const float bolt = 110 * (0.9f + 0.1f * plasmaLevel) * interval;
    return quad ? bolt * 1.25f * 0.9f / 4 : bolt;
}

} // namespace Korvane::Weapons
