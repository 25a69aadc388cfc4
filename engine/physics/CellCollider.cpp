#include "engine/physics/CellCasts.h"
#include "engine/physics/Collider.h"
#include "engine/physics/PhysicsWorld.h"

namespace Engine {

void CellCollider::Resize(Int3 cells, float size)
{
    grid.Resize(cells);
    cellSize = size;
    ShapeChanged();
}

void CellCollider::Renewed(Int3 minCell, Int3 maxCell)
{
}

Vec3 CellCollider::Settle(Vec3 position, Vec3 scale, Vec3& middle)
{
    place.origin = position;
    place.unit = std::max(cellSize * scale.x, 1e-6f); // cells stay cubes
    const Vec3 half = Vec3{grid.Cells()} * 0.5f;
    middle = place.PointOut(half);
    return half * place.unit;
}

bool CellCollider::Line(Vec3 origin, Vec3 motion, bool backFaces, Touch& touch) const
{
    CellCasts::Face face;
    if (!CellCasts::Line(grid, place.PointIn(origin), place.VectorIn(motion), backFaces, face))
        return false;
    touch = {face.at, place.turn * face.Normal(), face.cell, face.back};
    return true;
}

void CellCollider::Lines(Vec3 origin, Vec3 motion, bool backFaces, std::vector<Touch>& touches) const
{
    thread_local std::vector<CellCasts::Face> faces;
    faces.clear();
    CellCasts::LineThroughChunks(grid, place.PointIn(origin), place.VectorIn(motion), backFaces, faces);
    for (const CellCasts::Face& face : faces)
        touches.push_back({face.at, place.turn * face.Normal(), face.cell, face.back});
}

bool CellCollider::Sweep(Vec3 centre, float radius, Vec3 motion, bool overlapsToo, Touch& touch) const
{
    CellCasts::Touch found;
    if (!CellCasts::Sweep(grid, place.PointIn(centre), radius / place.unit, place.VectorIn(motion), overlapsToo, found))
        return false;
    touch = {found.at, place.turn * found.normal, found.cell, false};
    return true;
}

bool CellCollider::Overlaps(Vec3 centre, float radius) const { return CellCasts::Overlaps(grid, place.PointIn(centre), radius / place.unit); }

float CellCollider::WayOut(Vec3 centre, float radius, Vec3& direction) const
{
    Vec3 local{0};
    const float depth = CellCasts::WayOut(grid, place.PointIn(centre), radius / place.unit, local);
    direction = place.turn * local;
    return depth * place.unit;
}

int CellCollider::PartAt(Vec3 point) const
{
    const Int3 chunk = glm::clamp(Int3{glm::floor(place.PointIn(point))} >> 4, Int3{0}, grid.Chunks());
    return chunk.x + grid.Chunks().x * (chunk.y + grid.Chunks().y * chunk.z);
}

} // namespace Engine
