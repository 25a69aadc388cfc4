#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <functional>
#include <vector>

namespace Korvane::Content {

/// A shape that knows how far a point lies outside it (negative: inside). Models are built from these. Places are in cells
/// from the model's middle; front is +z, up is +y.
struct Solid {
    std::function<float(Vec3)> distance; ///< exact near the surface, roughly right elsewhere
    Bounds reach;                        ///< nothing of the shape lies outside
};

Solid Box(Vec3 from, Vec3 to, float chamfer = 0); ///< every edge cut off by so many cells
Solid Ball(Vec3 centre, float radius);
Solid Egg(Vec3 centre, Vec3 halfSize);
Solid Rod(Vec3 from, Vec3 to, float radius);
/// A claw, a leg, a spike: round, bent at every point of its path, and ever thinner or thicker on the way.
Solid Horn(std::vector<Vec3> path, float fromRadius, float toRadius);
/// An upright pillar with eight sides. In cells its edges come out clean, those of a round one ragged.
Solid Octagon(Vec3 foot, float radius, float height);
/// The outline of a model as seen from the right, from above or from the front, pulled through the whole model. Two or three of
/// them overlapped make a hull. Corners in order around the figure, in (z, y), (x, z) and (x, y).
Solid SideView(std::vector<Vec2> corners);
Solid TopView(std::vector<Vec2> corners);
Solid FrontView(std::vector<Vec2> corners);

/// Endless slabs, each `width` thick, one every `period` cells along x, y or z (0, 1, 2): seams, bars, battlements.
Solid Slats(int axis, float from, float period, float width);
/// A net of thin veins that runs through all space.
Solid Veins(float size, float width);

Solid operator|(Solid a, Solid b);
Solid operator&(Solid a, Solid b);
Solid operator-(Solid a, Solid b);
Solid Grown(Solid solid, float by);                 ///< a negative `by` shrinks it
Solid Lumpy(Solid solid, float height, float size); ///< grown as flesh is, with bumps `size` cells across
Solid Turned(Solid solid, Vec3 about, Vec3 degrees);
Solid BothSides(Solid right); ///< with its mirror image left of x = 0
Solid AllCorners(Solid one);  ///< with its mirror images about x = 0 and z = 0
Solid AllSides(Solid right);  ///< of what lies to the right and is its own mirror image about z = 0: the same on all four sides

} // namespace Korvane::Content
