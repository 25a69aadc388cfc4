#pragma once
#include "engine/physics/Collider.h"

namespace Engine {

class SphereCollider : public Collider {
public:
    Vec3 Centre() const { return centre; }
    float Radius() const { return radius; }
    void Set(Vec3 localCentre, float localRadius);

    bool Line(Vec3 origin, Vec3 motion, bool backFaces, Touch& touch) const override;
    bool Sweep(Vec3 from, float by, Vec3 motion, bool overlapsToo, Touch& touch) const override;
    float WayOut(Vec3 from, float by, Vec3& direction) const override;
    void Describe(PieceBuilder& piece) const override;

protected:
    /// Its radius in the world.
    virtual float Grown(Vec3 scale) const { return std::abs(radius) * std::max({scale.x, scale.y, scale.z}); }

private:
    void Settle(Vec3 position, Vec3 scale) override;

    Vec3 centre{0};
    float radius = 0.5f;
    float reach = 0.5f; ///< scaled
};

} // namespace Engine
