#include "game/caves/CrystalCluster.h"

#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "game/audio/KorvaneAudio.h"
#include "game/blast/WeaponPalette.h"
#include "game/fx/FxSystem.h"
#include "game/fx/VoxelDebrisPool.h"

#include <algorithm>

namespace Korvane::Sandbox {

using Voxels::VoxelType;

void CrystalCluster::Started()
{
    world = Object().Get<Voxels::VoxelWorld>();
    if (!world || !world->IsInitialized())
        return;
    initialSolid = std::max(world->SolidCount, 1);
    for (const uint8_t cell : world->VoxelData())
        if (IsCrystal(static_cast<VoxelType>(cell))) {
            glow = Voxels::VoxelPalette::Emission(static_cast<VoxelType>(cell));
            break;
        }
}

void CrystalCluster::Update()
{
    if (world && world->IsInitialized() &&
        static_cast<float>(world->SolidCount) < shatterBelow * static_cast<float>(initialSolid))
        Shatter();
}

/// A missile takes a cluster whole: the world goes with its last cell, before another frame could see it broken.
void CrystalCluster::Disabled()
{
    if (world && world->IsInitialized() && world->SolidCount <= 0)
        Burst();
}

void CrystalCluster::Shatter()
{
    Burst();
    const Vec3 up = Pose().Up(), centre = Centre();
    Random& dice = EffectRandom();
    if (FX::VoxelDebrisPool* debris = FX::VoxelDebrisPool::Instance()) {
        const float keep = std::min(1.0f, static_cast<float>(maxShards) / static_cast<float>(std::max(world->SolidCount, 1)));
        const auto cells = world->VoxelData();
        for (size_t i = 0; i < cells.size(); ++i) {
            const auto type = static_cast<VoxelType>(cells[i]);
            if (!IsCrystal(type) || !dice.Chance(keep))
                continue;
            const Vec3 place = world->VoxelCenterWorld(world->Coord(static_cast<int64_t>(i)));
            const Vec3 direction = Normalised(Normalised(place - centre) + up * 0.6f);
            debris->Spawn(place, direction * dice.Range(4.0f, 12.0f) + dice.InUnitSphere() * 2.0f, dice.InUnitSphere() * 18.0f,
                          type, world->VoxelSize(), 0);
        }
    }
    Object().SetActive(false);
    world->ReleaseNative();
    Object().Destroy();
}

Vec3 CrystalCluster::Centre() const { return Pose().PointToWorld(Vec3(world->Dims) * (world->VoxelSize() / 2)); }

void CrystalCluster::Burst() const
{
    const Vec3 up = Pose().Up(), centre = Centre();
    KorvaneAudio::PlayAt(SoundId::CrystalShatter, centre);
    const Color color(Vec3(glow) / std::max({glow.r, glow.g, glow.b, 0.01f}), 1);
    FX::FxSystem::Flash(centre, {.color = color, .intensity = 30, .range = 11, .seconds = 0.45f});
    FX::FxSystem::Sparks(centre, up, {.count = 110, .color = color, .speed = {3, 15}, .spread = 1.4f});
    FX::FxSystem::Sparks(centre, up, {.count = 30, .color = Weapons::WeaponPalette::Spark, .speed = {4, 18}, .spread = 1.2f});
}

} // namespace Korvane::Sandbox
