#include "game/campaign/CampaignSpawnPoint.h"

#include "engine/core/SceneObject.h"

namespace Korvane::Gameplay {

CampaignSpawnPoint& CampaignSpawnPoint::Create(SceneObject& parent, const std::string& id, Vec3 pos, Quat rot)
{
    SceneObject& object = SceneObject::Create("Spawn Point (" + id + ")", parent);
    object.Pose().SetPose(pos, rot);
    auto& point = object.Add<CampaignSpawnPoint>();
    point.spawnId = id;
    return point;
}

bool CampaignSpawnPoint::TryFind(std::string_view id, Vec3& pos, Quat& rot)
{
    pos = Zero;
    rot = NoTurn;
    for (const CampaignSpawnPoint* point : FindAll<CampaignSpawnPoint>())
        if (point->spawnId == id) {
            pos = point->Pose().Position();
            rot = point->Pose().Rotation();
            return true;
        }
    return false;
}

} // namespace Korvane::Gameplay
