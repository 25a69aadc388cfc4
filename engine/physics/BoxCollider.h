/*
 * A box that is given by centre and size in its object's space, and asked in world space through
 * the Collider interface.
 */
#pragma once
#include "engine/physics/Collider.h"

namespace Engine {

class BoxCollider : public Collider {
public:
    Vec3 Centre() const { return centre; }
    Vec3 Size() const { return size; }
    void Set(Vec3 localCentre, Vec3 localSize);

    bool Line(Vec3 origin, Vec3 motion, bool backFaces, Touch& touch) const override;
    bool Sweep(Vec3 from, float radius, Vec3 motion, bool overlapsToo, Touch& touch) const override;
    float WayOut(Vec3 from, float radius, Vec3& direction) const override;
    void Describe(PieceBuilder& piece) const override;

private:
    void Settle(Vec3 position, Vec3 scale) override;

    // Before scaling. The sign of `size` has no effect, as Settle takes its absolute value.
    Vec3 centre{0}, size{1};
};

} // namespace Engine
