#include "game/collapse/NearbyPilot.h"

#include "engine/core/SceneObject.h"
#include "engine/physics/MovingBody.h"
#include "game/flight/ShipFlightController.h"

namespace Korvane::Gameplay {

NearbyPilot NearbyPilot::Find()
{
    NearbyPilot found;
    found.vitals = FindFirst<PlayerVitals>();
    return found;
}

Vec3 NearbyPilot::Position() const { return vitals->Pose().Position(); }

void NearbyPilot::Shake(float amount) const
{
    if (auto* craft = vitals ? vitals->Object().Get<Flight::ShipFlightController>() : nullptr)
        craft->AddShake(amount);
}

void NearbyPilot::Shove(Vec3 from, float speed) const
{
    if (auto* body = vitals ? vitals->Object().Get<MovingBody>() : nullptr; body && !body->IsKinematic())
        body->ChangeVelocity(Normalised(Position() - from) * speed);
}

void NearbyPilot::Hurt(float damage, Vec3 from) const
{
    if (vitals)
        vitals->TakeDamage(damage, from);
}

} // namespace Korvane::Gameplay
