#include "game/halls/MachineHallBuilder.h"

#include "game/facility/FacilityStructures.h"
#include "game/facility/SpaceShape.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Facility {

std::vector<Voxels::VoxelWorld*> MachineHallBuilder::Dress(SceneObject& content, const FacilityBox& hall)
{
    using FacilityStructures::Gap;
    constexpr float GalleryHeight = 14, GalleryMinWidth = 32, HalfGap = 1.75f;
    const HallAxes axes(hall);
    const bool bridged = 2 * axes.lat >= GalleryMinWidth;
    std::vector<Voxels::VoxelWorld*> built;
    std::vector<Bounds> placed;
    const auto build = [&](const char* name, const FacilityBuilder::PlannedCatwalk& walk, std::array<Gap, 2> gaps = {}) {
        Voxels::VoxelWorld& world = FacilityStructures::Catwalk(content, walk, gaps);
        world.Object().SetName(name);
        FacilityStructures::SeatApart(world, placed);
        built.push_back(&world);
    };
    const auto gapAt = [&](float place) { return Gap{place - HalfGap, place + HalfGap}; };

    const auto ring = FacilityStructures::GalleryRing(hall, hall.min.y + GalleryHeight);
    for (size_t i = 0; i < ring.size(); ++i)
        build("Hall Gallery", ring[i],
              bridged && i < 2 ? std::array{gapAt(axes.half / 2), gapAt(1.5f * axes.half)} : std::array<Gap, 2>{});
    if (bridged && ring.size() > 2)
        for (const float side : {-0.5f, 0.5f}) { // as the galleries at the ends, but across the hall's quarters
            FacilityBuilder::PlannedCatwalk bridge = ring[2];
            bridge.openWallSide = Zero;
            const Vec3 fromMiddle = bridge.start - hall.Center();
            bridge.start += axes.along * (axes.half * side - glm::dot(fromMiddle, axes.along));
            build("Gallery Bridge", bridge);
        }
    return built;
}

} // namespace Korvane::Facility
