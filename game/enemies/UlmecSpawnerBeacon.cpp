#include "game/enemies/UlmecSpawnerBeacon.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/render/Light.h"
#include "game/fx/FxSystem.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {

UlmecSpawnerBeacon* UlmecSpawnerBeacon::Attach(Voxels::VoxelWorld* w, PointLight* light, Vec3 face, Vec3 outDir)
{
    if (!w)
        return nullptr;
    auto& beacon = w->Object().Add<UlmecSpawnerBeacon>();
    beacon.world = w;
    beacon.lamp = light;
    beacon.faceLocal = w->Pose().PointToLocal(face);
    beacon.outLocal = glm::conjugate(w->Pose().Rotation()) * Normalised(outDir);
    return &beacon;
}

void UlmecSpawnerBeacon::PortalFlash(float size)
{
    popUntil = Time::Now() + 1.65f;
    auto* effects = FX::FxSystem::Instance();
    if (!effects)
        return;
    effects->Flash(Face() + OutDir() * 0.8f, {0.8f, 0.35f, 1, 1}, 120 * size, 32 * size, 0.6f);
    effects->Sparks(Face(), OutDir(), Round(80 * size), {0.85f, 0.45f, 1, 1}, 5, 20, 0.9f);
}

} // namespace Korvane::Gameplay
