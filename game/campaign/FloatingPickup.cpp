#include "game/campaign/FloatingPickup.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"

namespace Korvane::Gameplay {

float FloatingPickup::PilotDistance()
{
    if (!vitals)
        vitals = FindFirst<PlayerVitals>();
    return vitals && !vitals->Dead() ? glm::distance(vitals->Pose().Position(), Pose().Position()) : INFINITY;
}

bool FloatingPickup::Float(const Pull& pull, bool free)
{
    age += Time::Delta();
    const float distance = PilotDistance();
    if (free && distance < pull.contact)
        return true;
    if (free && distance < pull.reach) {
        const float speed = pull.fastest - (pull.fastest - pull.slowest) * distance / pull.reach;
        home = MoveToward(Pose().Position(), vitals->Pose().Position(), speed * Time::Delta());
        Pose().SetPosition(home);
    } else {
        Pose().SetPosition(home + Up * (pull.bobHeight * std::sin(pull.bobSpeed * age)));
    }
    return false;
}

} // namespace Korvane::Gameplay
