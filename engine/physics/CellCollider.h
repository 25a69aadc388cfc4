#pragma once
#include "engine/physics/Collider.h"
#include "engine/physics/SolidityGrid.h"

namespace Engine {

/// Cells as a collider: the object's origin is the grid's corner. The owner of the cells writes into `Grid` and
/// then calls `Renewed` with the box of cells that changed; queries see it from then on, and loose pieces that
/// leaned on it wake up.
class CellCollider : public Collider {
public:
    void Resize(Int3 cells, float cellSize);
    SolidityGrid& Grid() { return grid; }
    const SolidityGrid& Grid() const { return grid; }
    float CellSize() const { return cellSize; }
    void Renewed(Int3 minCell, Int3 maxCell);

    bool Line(Vec3 origin, Vec3 motion, bool backFaces, Touch& touch) const override;
    void Lines(Vec3 origin, Vec3 motion, bool backFaces, std::vector<Touch>& touches) const override;
    bool Sweep(Vec3 centre, float radius, Vec3 motion, bool overlapsToo, Touch& touch) const override;
    bool Overlaps(Vec3 centre, float radius) const override;
    float WayOut(Vec3 centre, float radius, Vec3& direction) const override;
    Vec3 Slope(Vec3 centre, float reach) const override;
    void Hold(const BallFlight& piece, std::vector<BallContact>& contacts) const override;
    void Describe(PieceBuilder& piece) const override;
    int PartAt(Vec3 point) const override;

private:
    void Settle(Vec3 position, Vec3 scale) override;
    struct Heap;
    void DescribeBlock(PieceBuilder& piece, Heap& heap, Int3 first) const;

    SolidityGrid grid;
    float cellSize = 0.25f;
};

} // namespace Engine
