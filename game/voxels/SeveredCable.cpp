#include "game/voxels/SeveredCable.h"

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

} // namespace Korvane::Voxels
