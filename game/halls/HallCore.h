#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/facility/FacilityBox.h"

namespace Korvane::Voxels {
class VoxelWorld;
struct Carve;
} // namespace Korvane::Voxels

namespace Korvane::Facility {

/// The breakable heart of a giant hall: carves that reach it add up until it goes up in one blast. The drum of a drum hall can
/// be shot apart from then on.
class HallCore : public Component {
public:
    static constexpr float Toughness = 60; ///< sum of the squared radii of the carves

    static HallCore& Create(SceneObject& root, Voxels::VoxelWorld& shell, const FacilityBox& hall);

    Vec3 Heart() const { return heart; }
    float Damage() const { return damage; }
    bool Spent() const { return spent; } ///< it has blown up
    bool Touches(Vec3 p, float radius) const;

private:
    void OnCarving(const Voxels::VoxelWorld& world, const Voxels::Carve& carve);
    void Blow(Vec3 at);
    Routine Explode(Vec3 first, Vec3 second);
    void Burst(Vec3 at) const;
    void Strike(Vec3 at) const;

    Ref<Voxels::VoxelWorld> shell;
    Vec3 heart{0};
    float radius = 0, bottom = 0, top = 0; ///< of the column that must be hit
    bool isDrum = false, spent = false;
    float damage = 0;
};

} // namespace Korvane::Facility
