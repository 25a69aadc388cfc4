#pragma once
#include "engine/core/SceneObject.h"
#include "game/facility/FacilityLayout.h"

#include <string>

namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Facility {

/// Barriers that the scanner shows until they are broken.
class WeakWalls {
public:
    void Add(Vec3 place, float radius, std::string label) { walls.push_back({place, radius, std::move(label)}); }
    // What bars a corridor there until it is shot away.
    void AddGrate(FacilityBuilder::FacilityLayout& layout, const FacilityBox& corridor, Vec3 at);
    void AddBulkhead(FacilityBuilder::FacilityLayout& layout, const FacilityBox& corridor, Vec3 at);
    /// The object that holds their markers, and may hold others.
    SceneObject& Mark(SceneObject& root, Voxels::VoxelWorld& shell) const;

private:
    struct Wall {
        Vec3 place;
        float radius;
        std::string label;
    };
    std::vector<Wall> walls;
};

} // namespace Korvane::Facility
