#include "engine/core/SceneObject.h"
#include "game/building/BareRoom.h"
#include "game/enemies/UlmecSpawnerBeacon.h"
#include "game/fortress/CampaignFacilityBuilder.h"
#include "game/fortress/CampaignGauntletBuilder.h"
#include "game/hazards/CrusherPiston.h"
#include "game/hazards/ElectricalArcHazard.h"
#include "game/hazards/SweepingHazardBeam.h"

// These levels have no builders of their own yet: a bare room with their hazards stands in for each.
namespace Korvane::Facility {
namespace {

using namespace Gameplay;

void PlaceBeacon(SceneObject& root, const Bounds& room)
{
    const Vec3 farWall{room.Centre().x, room.Centre().y, room.max.z - 0.5f};
    UlmecSpawnerBeacon::Create(root, farWall, AngleAxis(180, Up), nullptr, {UlmecTier::Scout, UlmecTier::Stalker});
}

FacilityBuilder::FacilityLayout BareFacility(SceneObject& root, std::string_view level, Vec3 start)
{
    const Sandbox::BareRoom room = Sandbox::BareRoom::Build(root, level, start);
    FacilityBuilder::FacilityLayout layout;
    layout.dims = room.world->Dims;
    layout.attempts = 1;
    layout.rooms = {{.box = {.min = room.space.min, .max = room.space.max}}};
    layout.lights = room.lights;
    PlaceBeacon(root, room.space);
    const Vec3 ceiling{room.space.Centre().x, room.space.max.y - 0.8f, room.space.Centre().z};
    ElectricalArcHazard::CreateConduitCable(root, ceiling - Vec3{4, 0, 0}, ceiling + Vec3{4, 0, 0});
    return layout;
}

} // namespace

FacilityBuilder::FacilityLayout FacilityBuilder::BuildAll(SceneObject& root, int)
{
    return BareFacility(root, "sandbox facility", SpawnPosition);
}
FacilityBuilder::FacilityLayout CampaignFacilityBuilder::BuildAll(SceneObject& root, int)
{
    return BareFacility(root, "campaign facility", {0, 3.5f, -3});
}
FacilityBuilder::FacilityLayout CampaignGauntletBuilder::BuildAll(SceneObject& root, int)
{
    const FacilityBuilder::FacilityLayout layout = BareFacility(root, "breach gauntlet", {0, 3.5f, -0.5f});
    const Bounds room{layout.rooms.front().box.min, layout.rooms.front().box.max};
    const Vec3 middle = room.Centre();
    const Vec3 press{4.5f, room.Size().y, 3.2f};
    for (const float side : {-1.0f, 1.0f}) {
        const float z = middle.z + 1 + 4 * side;
        CrusherPiston::Create(root, {middle.x + side * 6.5f, middle.y, z}, {middle.x - side * 1.5f, middle.y, z}, press, 3.2f,
                              0.75f * side);
    }
    SweepingHazardBeam::Create(root, {middle.x, room.max.y - 0.6f, middle.z - 2}, Down, Forward, 48, 1.7f, 0.2f);
    return layout;
}

} // namespace Korvane::Facility
