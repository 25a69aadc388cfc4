/*
 * Makes the two beam materials of a bolt kind once, when first needed, and keeps them for later
 * bolts.
 */
#include "game/weapons/BoltProfile.h"

#include "game/fx/KorvaneMaterials.h"

namespace Korvane::Weapons {

void BoltProfile::EnsureMaterials()
{
    using namespace FX::KorvaneMaterials;
    if (!glowMat)
        glowMat = OwnFire(Beam(glowColor, glowIntensity, 1.6f, 0.2f));
    if (!coreMat)
        coreMat = OwnFire(Beam(WeaponPalette::Core, coreIntensity, 3, 0.08f));
}

} // namespace Korvane::Weapons
