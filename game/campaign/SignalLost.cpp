#include "game/campaign/SignalLost.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {

SignalLost* SignalLost::Current() { return FindFirst<SignalLost>(); }

SignalLost& SignalLost::Begin(Vec3 centre)
{
    if (SignalLost* running = Current())
        return *running;
    SceneObject& object = SceneObject::Create("Signal Lost", Voxels::VoxelWorld::FragmentParent.Get()); // ends with its level
    object.Pose().SetPosition(centre);
    auto& lost = object.Add<SignalLost>();
    lost.began = Time::Unscaled();
    return lost;
}

float SignalLost::Age() const { return Time::Unscaled() - began; }

} // namespace Korvane::Gameplay
