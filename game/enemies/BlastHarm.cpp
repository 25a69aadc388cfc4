#include "game/enemies/BlastHarm.h"

#include "engine/core/SceneObject.h"
#include "game/blast/Blast.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {

void HurtDrones(Vec3 point, const SceneObject* source, float killRadius, float damageRadius)
{
    using Voxels::VoxelWorld;
    const std::vector<Ref<VoxelDroneAI>> drones = VoxelDroneAI::Active; // each death may end others
    for (const Ref<VoxelDroneAI>& drone : drones) {
        if (!drone || !drone->IsActive() || drone->IsDead() || &drone->Object() == source)
            continue;
        const Vec3 centre = drone->Center();
        const float distance = glm::distance(point, centre), size = drone->bodyRadius;
        auto* body = drone->Object().Get<VoxelWorld>();
        if (distance > damageRadius || !body || !body->IsInitialized() ||
            !Weapons::Blast::ClearBlastLine(point, centre, source, &drone->Object()))
            continue;
        const bool kills = distance <= killRadius;
        const float share = 1 - Clamp01((distance - killRadius) / std::max(damageRadius - killRadius, 0.01f));
        if (kills)
            body->CarveSphere(centre, std::max(2.2f * size, 3.0f), {.hardnessCap = 1});
        else
            body->CarveSphere(centre + Normalised(point - centre) * (0.55f * size), Lerp(0.35f, 1.15f * size, share),
                              {.hardnessCap = 1.25f});
        if (!kills && drone && drone->IsActive() && !drone->IsDead())
            drone->Alert(point, true);
    }
}

} // namespace Korvane::Gameplay
