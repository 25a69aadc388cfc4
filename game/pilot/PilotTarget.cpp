#include "game/pilot/PilotTarget.h"

#include "engine/core/SceneObject.h"
#include "engine/physics/SweptBody.h"
#include "game/pilot/PlayerVitals.h"

namespace Korvane::Gameplay {

bool PilotTarget::Alive() const { return vitals && vitals->IsActive() && !vitals->Dead(); }
Vec3 PilotTarget::Velocity() const { return body ? body->Velocity() : Zero; }

PilotTarget* PilotTarget::Nearest(Vec3 from)
{
    PilotTarget* nearest = nullptr;
    float least = INFINITY;
    for (const auto& target : All) {
        const Vec3 way = target ? target->Pose().Position() - from : Zero;
        if (const float distance = glm::dot(way, way); target && distance < least && target->Alive()) {
            nearest = target.Get();
            least = distance;
        }
    }
    return nearest;
}

} // namespace Korvane::Gameplay
