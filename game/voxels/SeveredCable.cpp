#include "game/voxels/SeveredCable.h"

#include "game/enemies/ElectricalArcHazard.h"

namespace Korvane::Voxels {

void SeveredCable::Cut(Vec3 at)
{
    const float along = glm::dot(at, Vec3{1.07f, 0.53f, 1.31f}); // orders the cells of a run whichever way it lies
    if (cells++ == 0) {
        first = endA = endB = at;
        lowest = highest = along;
    } else if (along < lowest) {
        lowest = along;
        endA = at;
    } else if (along > highest) {
        highest = along;
        endB = at;
    }
}

void SeveredCable::Discharge(Vec3 craterCentre) const
{
    using Gameplay::ElectricalArcHazard;
    if (cells == 0)
        return;
    if (glm::distance(endA, endB) < ElectricalArcHazard::OneGap)
        ElectricalArcHazard::Spawn(first);
    else
        ElectricalArcHazard::SpawnSeveredCableEndpoints(endA, endB, craterCentre);
}

} // namespace Korvane::Voxels
