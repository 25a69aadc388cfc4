#include "game/campaign/LootSpot.h"

#include "engine/core/SceneObject.h"

namespace Korvane::Gameplay {
namespace {

LootSpot& Place(SceneObject& parent, std::string name, Vec3 position, std::string key)
{
    SceneObject& object = SceneObject::Create(std::move(name), parent);
    object.Pose().SetPosition(position);
    auto& spot = object.Add<LootSpot>();
    spot.key = std::move(key);
    return spot;
}

} // namespace

LootSpot& LootSpot::Create(SceneObject& parent, Vec3 position, std::string key)
{
    return Place(parent, "Loot Spot", position, std::move(key));
}

LootSpot& LootSpot::CreateArmory(SceneObject& parent, Vec3 position, std::string key, Weapons::UpgradeId preferred)
{
    LootSpot& spot = Place(parent, "Armory Spot (" + key + ")", position, key);
    spot.isArmory = true;
    spot.preferred = preferred;
    return spot;
}

} // namespace Korvane::Gameplay
