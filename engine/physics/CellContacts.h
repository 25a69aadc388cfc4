#pragma once
#include "engine/core/Math.h"
#include "engine/physics/SolidityGrid.h"

#include <array>

namespace Engine {

/// Where one small ball (up to about half a cell) touches the cells around it. Lengths are in cells.
class CellContacts {
public:
    struct Touch {
        Vec3 normal;
        float distance;
    };

    CellContacts(const SolidityGrid& cells, float ballRadius, float margin)
        : grid(cells), radius(ballRadius), reach(ballRadius + margin)
    {
    }

    /// `motion` is what the ball moves in this step: a fast one is stopped ahead of time, and one that is already inside
    /// leaves the way it came.
    void Find(Vec3 ball, Vec3 motion);
    /// Whether a ball could pass a cell unseen in one step.
    static bool IsFast(Vec3 motion)
    {
        constexpr float From = 0.4f; // cells
        return glm::dot(motion, motion) > From * From;
    }
    const Touch* begin() const { return found.data(); }
    const Touch* end() const { return found.data() + count; }

private:
    void Buried(Int3 cell, Vec3 ball, Vec3 motion, bool fast);
    void Beside(Int3 cell, Vec3 ball);
    void Ahead(Vec3 ball, Vec3 motion);
    void Add(Vec3 normal, float toCentre) { found[count++] = {normal, toCentre - radius}; }

    const SolidityGrid& grid;
    float radius, reach;
    std::array<Touch, 10> found; ///< six walls, three edges, a corner
    int count = 0;
};

} // namespace Engine
