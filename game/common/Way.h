#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <vector>

namespace Korvane {

/// A way that leads straight from point to point, and the places on it by how far one has come.
class Way {
public:
    struct Place {
        Vec3 at, direction;
    };

    Way() = default;
    explicit Way(std::vector<Vec3> points);

    const std::vector<Vec3>& Points() const { return points; }
    float Length() const { return lengths.back(); }
    float To(size_t point) const { return lengths[point]; }
    Place At(float along) const; ///< of two points at least; what lies before or beyond them is their own place

private:
    std::vector<Vec3> points;
    std::vector<float> lengths{0}; ///< up to each point
};

} // namespace Korvane
