#pragma once
#include "game/facility/FacilityBox.h"

/// How far a point lies from the air of a space: negative inside. Planners and furnishers use the same functions as the shell.
namespace Korvane::Facility {

float SpaceSdf(Vec3 p, const FacilityBox& box);
float BoxSdf(Vec3 p, const FacilityBox& box);     ///< of the box itself, whatever its shape
Vec3 SpaceNormal(const FacilityBox& box, Vec3 p); ///< outward
inline bool Inside(Vec3 p, const FacilityBox& box)
{
    return glm::all(glm::lessThanEqual(box.min, p)) && glm::all(glm::lessThanEqual(p, box.max));
}

/// A long hall is furnished along its longer side.
struct HallAxes {
    explicit HallAxes(const FacilityBox& hall)
        : along(hall.Size().x >= hall.Size().z ? Vec3{1, 0, 0} : Vec3{0, 0, 1}), across(1 - along.x, 0, along.x),
          half(glm::dot(hall.Size(), along) / 2), lat(glm::dot(hall.Size(), across) / 2)
    {
    }
    Vec3 along, across;
    float half, lat; ///< half its length, half its width
};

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
