#include "game/building/BareRoom.h"
#include "game/fortress/FacilityBuilder.h"

namespace Korvane::Facility {

/// This level has no builder of its own yet: a bare room stands in for it.
FacilityBuilder::FacilityLayout FacilityBuilder::BuildAll(SceneObject& root, int)
{
    const Sandbox::BareRoom room = Sandbox::BareRoom::Build(root, "sandbox facility", SpawnPosition);
    FacilityLayout layout;
    layout.dims = room.world->Dims;
    layout.attempts = 1;
    layout.rooms = {{.box = {.min = room.space.min, .max = room.space.max}}};
    layout.lights = room.lights;
    return layout;
}

} // namespace Korvane::Facility
