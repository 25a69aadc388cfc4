#pragma once
#include "engine/core/Math.h"
#include "engine/physics/SolidityGrid.h"

#include <vector>

/// Lines and spheres through the cells of one grid. Lengths are in cells, the grid's corner is the origin, and a hit
/// `at` 0.5 lies half way along the motion.
namespace Engine::CellCasts {

struct Face {
    float at;
    int axis, side; ///< the face looks along this axis, to this side (±1)
    Int3 cell;      ///< the solid one
    bool back;      ///< left, not entered

    Vec3 Normal() const;
};

/// The first face a line crosses. One that starts in solid cells first has to leave them.
bool Line(const SolidityGrid& grid, Vec3 origin, Vec3 motion, bool backFaces, Face& hit);
/// The first face in every chunk that the line meets, nearest first.
void LineThroughChunks(const SolidityGrid& grid, Vec3 origin, Vec3 motion, bool backFaces, std::vector<Face>& hits);

struct Touch {
    float at;
    Vec3 normal;
    Int3 cell;
};

/// The first touch of a moving sphere. Cells that it overlaps at the start count (at 0, when it moves further in)
/// only on request. Walls of many cells are smooth: no cell is felt where a neighbour covers it.
bool Sweep(const SolidityGrid& grid, Vec3 centre, float radius, Vec3 motion, bool overlapsToo, Touch& touch);

/// Whether any solid cell lies within the sphere; cheap for large ones too.
bool Overlaps(const SolidityGrid& grid, Vec3 centre, float radius);
/// The shortest way out for an overlapping sphere; 0 if it touches nothing. Out of solid rock the nearest open cell
/// counts.
float WayOut(const SolidityGrid& grid, Vec3 centre, float radius, Vec3& direction);

} // namespace Engine::CellCasts
