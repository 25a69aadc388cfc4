#pragma once
#include "game/facility/FacilityBox.h"

/// How far a point lies from the air of a space: negative inside. Planners and furnishers ask the same that the shell is carved
/// by.
namespace Korvane::Facility {

float SpaceSdf(Vec3 p, const FacilityBox& box);
float BoxSdf(Vec3 p, const FacilityBox& box);     ///< of the box itself, whatever its shape
Vec3 SpaceNormal(const FacilityBox& box, Vec3 p); ///< outward
inline bool Inside(Vec3 p, const FacilityBox& box)
{
    return glm::all(glm::lessThanEqual(box.min, p)) && glm::all(glm::lessThanEqual(p, box.max));
}

/// Measures of a giant hall: a round room with a deck along its wall and something huge in the middle.
struct HallMeasures {
    static constexpr float DeckWidth = 5, CentreShare = 0.42f, RibDegrees = 15, RibWidth = 1.5f, Ring = 3.5f;

    explicit HallMeasures(const FacilityBox& hall);
    float radius, height, deck; ///< `deck`: height of the walkway
    float centre;               ///< radius of what stands in the middle
    float drum;                 ///< of the drum, where it is one
    float landing;              ///< outer radius of the walkway around it
};

} // namespace Korvane::Facility
