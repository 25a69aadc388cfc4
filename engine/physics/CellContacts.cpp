/*
 * Finds the contacts of one ball in cell space, in one of three ways. A centre inside a solid cell
 * is led out by `Buried`; otherwise `Beside` collects the walls, edges and corner within reach,
 * and `Ahead` looks along the motion if a fast ball found none. `Add` takes the radius off, so a
 * stored distance is a gap, and below 0 an overlap. `Find` starts the list anew each time.
 */
#include "engine/physics/CellContacts.h"

#include "engine/physics/CellCasts.h"

namespace Engine {
namespace {

constexpr int DeepestSearch = 3; ///< cells to the open on each side

Vec3 Axis(int axis, float side)
{
    Vec3 direction{0};
    direction[axis] = side;
    return direction;
}

} // namespace

void CellContacts::Find(Vec3 ball, Vec3 motion)
{
    count = 0;
    const Int3 cell = Floor(ball);
    const bool fast = IsFast(motion);
    const int chunk = grid.ChunkAt(cell.x >> 4, cell.y >> 4, cell.z >> 4);
    if (chunk == SolidityGrid::Open && !fast) {
        // Away from the chunk's border all 26 neighbours lie in the same open chunk.
        const Int3 within = cell & 15;
        if (glm::all(glm::greaterThan(within, Int3{0})) && glm::all(glm::lessThan(within, Int3{15})))
            return; // air all around, as nearly always
    }
    if (grid.IsSolid(cell))
        return Buried(cell, ball, motion, fast);
    Beside(cell, ball);
    if (fast && count == 0)
        Ahead(ball, motion);
}

void CellContacts::Buried(Int3 cell, Vec3 ball, Vec3 motion, bool fast)
{
    CellCasts::Face face;
    // Casts back along the motion to the face it came in by. The fraction times the motion on that
    // axis is the depth: 0.25 of 2 cells is 0.5.
    if (fast && CellCasts::Line(grid, ball, -motion, true, face) && face.back)
        return Add(face.Normal(), -face.at * std::abs(motion[face.axis]));

    float nearest = INFINITY;
    Vec3 way{0};
    for (int axis = 0; axis < 3; ++axis)
        for (const int side : {-1, 1}) {
            Int3 at = cell;
            int steps = 0;
            do
                at[axis] += side;
            while (++steps < DeepestSearch && grid.IsSolid(at));
            // Still solid after the last step, so this side offers no way. If none does, no
            // contact is added.
            if (grid.IsSolid(at))
                continue;
            float depth = side > 0 ? at[axis] - ball[axis] : ball[axis] - (at[axis] + 1);
            if (side * motion[axis] > 0)
                depth += 0.5f * glm::length(motion); // pushes back rather than through
            if (depth < nearest) {
                nearest = depth;
                way = Axis(axis, static_cast<float>(side));
            }
        }
    if (nearest < INFINITY)
        Add(way, -nearest);
}

void CellContacts::Beside(Int3 cell, Vec3 ball)
{
    const Vec3 low = ball - Vec3{cell}, high = 1.0f - low;
    Int3 side;    // to the nearer neighbour on each axis
    Vec3 gap;     // how far it is
    bool wall[3]; // whether it is solid
    for (int axis = 0; axis < 3; ++axis) {
        bool solid[2] = {};
        for (const int up : {0, 1}) {
            const float distance = up ? high[axis] : low[axis];
            if (distance >= reach)
                continue;
            Int3 neighbour = cell;
            neighbour[axis] += up ? 1 : -1;
            solid[up] = grid.IsSolid(neighbour);
            if (solid[up])
                Add(Axis(axis, up ? -1.0f : 1.0f), distance);
        }
        const bool up = high[axis] <= low[axis];
        side[axis] = up ? 1 : -1;
        gap[axis] = up ? high[axis] : low[axis];
        // True only if the nearer neighbour is solid and within reach.
        wall[axis] = solid[up];
    }

    // An edge or corner is felt only where no wall hides it.
    auto corner = [&](Int3 axes) {
        const Vec3 apart = gap * Vec3{axes};
        const float distance = glm::length(apart);
        // The lower limit avoids dividing by zero when the centre lies on the edge itself.
        if (distance >= reach || distance < 1e-5f || !grid.IsSolid(cell + side * axes))
            return false;
        // Unit vector from the edge to the ball: gaps of 0.3 and 0.4 towards higher x and y give
        // (-0.6, -0.8, 0) at distance 0.5.
        Add(apart * Vec3{side} / -distance, distance);
        return true;
    };
    bool edge = false;
    for (int along = 0; along < 3; ++along)
        if (!wall[(along + 1) % 3] && !wall[(along + 2) % 3]) {
            Int3 axes{1};
            axes[along] = 0;
            edge |= corner(axes);
        }
    if (!edge && !wall[0] && !wall[1] && !wall[2])
        corner(Int3{1});
}

void CellContacts::Ahead(Vec3 ball, Vec3 motion)
{
    const float length = glm::length(motion);
    // Longer by the radius, since the ball's surface arrives before its centre. `length` can't be
    // 0 here, as only fast balls get this far.
    const Vec3 way = motion * ((length + radius) / length);
    CellCasts::Face face;
    if (CellCasts::Line(grid, ball, way, false, face))
        Add(face.Normal(), face.at * std::abs(way[face.axis]));
}

} // namespace Engine
