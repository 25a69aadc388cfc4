#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "engine/physics/SolidityGrid.h"

namespace Engine {

class MovingBody;

/// A solid shape that moves with its object and can be switched off. Its layer is its object's.
class Collider : public Component {
public:
    bool trigger = false;          ///< found only by queries that ask for triggers; never stops anything
    float bounce = 0, friction = 0.6f;

    virtual Bounds WorldBounds() const = 0;
    /// The body on this object or a parent that carries the shape, or none for fixed geometry.
    MovingBody* Body() const;

    Collider();
    ~Collider() override;

protected:
    void Enabled() override;
    void Disabled() override;
    void ShapeChanged(); ///< the next query sees it

private:
    friend class PhysicsWorld;
    int leaf = -1; ///< in the query tree
};

class BoxCollider : public Collider {
public:
    Vec3 Centre() const { return centre; }
    Vec3 Size() const { return size; }
    void Set(Vec3 localCentre, Vec3 localSize);
    Bounds WorldBounds() const override;

private:
    Vec3 centre{0}, size{1};
};

class SphereCollider : public Collider {
public:
    Vec3 Centre() const { return centre; }
    float Radius() const { return radius; }
    void Set(Vec3 localCentre, float localRadius);
    Bounds WorldBounds() const override;

private:
    Vec3 centre{0};
    float radius = 0.5f;
};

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
    Bounds WorldBounds() const override;

private:
    SolidityGrid grid;
    float cellSize = 0.25f;
};

} // namespace Engine
