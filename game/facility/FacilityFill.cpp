#include "game/facility/FacilityFill.h"

#include "game/facility/ShellPatterns.h"
#include "game/facility/SpaceShape.h"
#include "game/voxels/ChunkCells.h"

#include <cfloat>

namespace Korvane::Facility {
namespace {

using enum Voxels::VoxelType;

constexpr float Cell = FacilityBuilder::VoxelSize;
constexpr float Reach = 2;                 ///< within it a box can matter to a cell
constexpr float DigDepth = 3, DigGap = 20; ///< rock so near a space, or so thin between two, can be dug
constexpr float FeatureMargin = 1.75f;     ///< corridors have nothing built in so near a door

float PipeRadius(const FacilityBox& pipe) { return pipe.style <= 0 ? 1 : 0.25f * static_cast<float>(pipe.style); }

Bounds Extent(const FacilityBox& box, float margin)
{
    return Bounds{glm::min(box.min, box.max), glm::max(box.min, box.max)}.Grown(margin);
}

/// The two spaces nearest to a point. Boxes that say the same twice count once.
struct TwoNearest {
    float first = FLT_MAX, second = FLT_MAX;

    TwoNearest(Vec3 p, std::span<const FacilityBox* const> spaces)
    {
        const FacilityBox* nearest = nullptr;
        for (const FacilityBox* box : spaces) {
            const float distance = std::max(BoxSdf(p, *box), 0.0f);
            if (nearest && box->min == nearest->min && box->max == nearest->max)
                continue;
            if (distance < first) {
                second = first;
                first = distance;
                nearest = box;
            } else {
                second = std::min(second, distance);
            }
        }
    }
};

} // namespace

void FacilityFill::Fill(Voxels::ChunkCells& chunk) const
{
    const Bounds place{layout.origin + Cell * Vec3(chunk.min), layout.origin + Cell * Vec3(chunk.end)};
    Near features, spaces;
    for (const FacilityBox& box : layout.boxes) {
        const float margin = box.kind != BoxKind::Pipe ? Reach : box.style <= 0 ? 3 : PipeRadius(box) + 2;
        if (Extent(box, margin).Touches(place))
            features.Add(box);
        if (box.IsSpace() && Extent(box, DigGap).Touches(place))
            spaces.Add(box);
    }

    // Most of a facility's grid is rock that nobody reaches: one look at the chunk's middle tells for all its cells.
    const TwoNearest middle(place.Centre(), spaces.All());
    const float around = glm::length(place.HalfSize());
    const bool buried =
        spaces.count == 0 || (middle.first > DigDepth + around && middle.first + middle.second > DigGap + 2 * around);
    if (buried && features.count == 0)
        return chunk.Box(chunk.min, chunk.end, Bedrock);

    chunk.Each([&](Int3 cell) {
        const Vec3 p = layout.origin + Cell * (Vec3(cell) + 0.5f);
        const auto type = Sample(p, features);
        return type == Air || Diggable(p, spaces) ? type : Bedrock;
    });
}

bool FacilityFill::Diggable(Vec3 p, const Near& spaces) const
{
    constexpr float Rim = 0.5f;
    const Vec3 far = layout.origin + Cell * Vec3(layout.dims);
    if (glm::any(glm::lessThan(p, layout.origin + Rim)) || glm::any(glm::greaterThan(p, far - Rim)))
        return false;
    for (const FacilityBox* box : spaces.All())
        if (BoxSdf(p, *box) <= DigDepth)
            return true;
    const TwoNearest nearest(p, spaces.All());
    return nearest.first + nearest.second <= DigGap;
}

std::optional<Voxels::VoxelType> FacilityFill::Feature(Vec3 p, const Near& features, float depth)
{
    for (const FacilityBox* box : features.All()) {
        if (box->kind == BoxKind::Pipe) {
            const float along = NearestAlong(p, box->min, box->max), from = glm::distance(p, glm::mix(box->min, box->max, along));
            if (depth < -0.05f && from <= PipeRadius(*box))
                return depth >= -0.25f ? CoreSteel : Shell::Pipe(*box, from, along * glm::distance(box->min, box->max));
            continue;
        }
        if (!Inside(p, *box))
            continue;
        const Shell::Spot spot(p, *box);
        switch (box->kind) {
        case BoxKind::DoorFrame:
            if (const auto type = Shell::OpenDoorFrame(spot); type != Air)
                return type;
            break;
        case BoxKind::Bulkhead: return Shell::Bulkhead(spot);
        case BoxKind::Grate: return Shell::Grate(spot);
        case BoxKind::Plinth: return Shell::Plinth(spot);
        case BoxKind::PersonnelDoor: return Shell::PersonnelDoor(spot);
        default: break;
        }
    }
    return {};
}

Voxels::VoxelType FacilityFill::Sample(Vec3 p, const Near& features) const
{
    constexpr float Skin = 0.5f;
    const FacilityBox* space = nullptr;
    float depth = FLT_MAX; // into the rock, from the nearest space; negative in the open
    bool nearFeature = false, inShortcut = false, inClear = false;
    for (const FacilityBox* box : features.All()) {
        switch (box->kind) {
        case BoxKind::Bulkhead:
        case BoxKind::Grate:
        case BoxKind::DoorFrame: nearFeature |= BoxSdf(p, *box) < FeatureMargin; break;
        case BoxKind::Shortcut:
            inShortcut |= Inside(p, *box);
            nearFeature |= BoxSdf(p, *box) < FeatureMargin;
            break;
        case BoxKind::Clear: inClear |= Inside(p, *box); break;
        default:
            if (box->IsSpace())
                if (const float distance = SpaceSdf(p, *box); distance < depth) {
                    depth = distance;
                    space = box;
                }
        }
    }
    if (!space)
        return Concrete;

    if (inShortcut && depth >= -0.35f)
        for (const FacilityBox* box : features.All())
            if (box->kind == BoxKind::Shortcut && Inside(p, *box))
                if (const auto type = Shell::SecretVaultDoor({p, *box}, depth); type != Air)
                    return type;

    const Shell::Spot spot(p, *space);
    const bool hall = space->shape == BoxShape::RingGallery, cathedral = space->Style() == BoxStyle::Cathedral;
    if (depth >= 0) {
        const bool skin = !inShortcut && depth <= Skin;
        return skin && hall        ? Shell::HallSurface(spot)
               : skin && cathedral ? Shell::CathedralSurface(spot, depth)
                                   : Shell::Surface(spot, depth, inShortcut);
    }
    if (const auto type = Feature(p, features, depth))
        return *type;
    if (inClear)
        return Air;
    return hall ? Shell::HallInterior(spot) : cathedral ? Shell::CathedralInterior(spot) : Shell::Interior(spot, nearFeature);
}

} // namespace Korvane::Facility
