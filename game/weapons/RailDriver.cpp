#include "game/weapons/RailDriver.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "game/audio/KorvaneAudio.h"
#include "game/blast/Blast.h"
#include "game/blast/WeaponPalette.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/fx/BeamVisual.h"

namespace Korvane::Weapons {

using Gameplay::VoxelDroneAI;

RailDriver& RailDriver::Create(SceneObject& parent)
{
    constexpr Color Cyan{0.3f, 0.85f, 1, 1};
    auto& driver = SceneObject::Create("Rail Driver", parent).Add<RailDriver>();
    driver.beam =
        FX::BeamVisual::Create(driver.Object(), "Rail Beam", Cyan, 7, GlowWidth, WeaponPalette::Core, 16, CoreWidth).AsOwnFire();
    return driver;
}

Vec3 RailDriver::Fire(Vec3 muzzle, Vec3 direction, Vec3 shooter)
{
    Vec3 end;
    Blast::Rail(muzzle, direction, end, {});
    VoxelDroneAI::NoticeShot(muzzle, end, shooter);
    ShowBeam(muzzle, end);
    KorvaneAudio::Play2D(SoundId::RailFire);
    return end;
}

void RailDriver::Replay(Vec3 muzzle, Vec3 direction)
{
    constexpr float Noticed = 40; // metres of its way
    Vec3 end;
    Blast::Rail(muzzle, direction, end, {.spareEnemies = true});
    VoxelDroneAI::NoticeShot(muzzle, muzzle + Normalised(direction) * Noticed, muzzle);
    ShowBeam(muzzle, end);
    KorvaneAudio::PlayAt(SoundId::DroneShot, muzzle, 1.2f, 0.7f);
}

void RailDriver::ShowBeam(Vec3 from, Vec3 to)
{
    beam->SetWidthScale(1, GlowWidth, CoreWidth);
    beam->Set(from, to);
    beam->Show(true);
    firedAt = Time::Now();
}

void RailDriver::Update()
{
    const float left = 1 - (Time::Now() - firedAt) / FadeSeconds;
    if (left <= 0)
        Cancel();
    else
        beam->SetWidthScale(left * left, GlowWidth, CoreWidth);
}

void RailDriver::Cancel() { beam->Show(false); }

} // namespace Korvane::Weapons
