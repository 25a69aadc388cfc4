#include "content/models/VoxelModel.h"

namespace Korvane::Content {

VoxelModel::VoxelModel(Int3 cells, float cellSize)
{
    stamp.dims = cells;
    stamp.voxelSize = cellSize;
    stamp.origin = Vec3(cells) * (cellSize / -2);
    stamp.voxels.resize(static_cast<size_t>(cells.x) * cells.y * cells.z);
}

/// Calls `change` with every cell whose middle lies in the solid.
template <class F> void VoxelModel::Each(const Solid& solid, F&& change)
{
    const Vec3 middle = Vec3(stamp.dims) * 0.5f;
    const auto cellOf = [&](Vec3 place) { return Int3(glm::clamp(place + middle, Vec3{0}, Vec3(stamp.dims))); };
    const Int3 from = cellOf(solid.reach.min), to = glm::min(cellOf(solid.reach.max) + 1, stamp.dims);
    for (int z = from.z; z < to.z; ++z)
        for (int y = from.y; y < to.y; ++y)
            for (int x = from.x; x < to.x; ++x)
                if (solid.distance(Vec3(x, y, z) + 0.5f - middle) < 0)
                    change(stamp.voxels[x + (y + static_cast<size_t>(z) * stamp.dims.y) * stamp.dims.x]);
}

void VoxelModel::Fill(const Solid& solid, VoxelType type)
{
    Each(solid, [&](uint8_t& cell) { cell = static_cast<uint8_t>(type); });
}

void VoxelModel::Paint(const Solid& solid, VoxelType type)
{
    Each(solid, [&](uint8_t& cell) { cell = cell ? static_cast<uint8_t>(type) : 0; });
}

void VoxelModel::Cut(const Solid& solid)
{
    Each(solid, [](uint8_t& cell) { cell = 0; });
}

void VoxelModel::Mark(std::string name, Vec3 place)
{
    stamp.markers.push_back({std::move(name), (place + Vec3(stamp.dims) * 0.5f) * stamp.voxelSize}); // from the grid's corner
}

void VoxelModel::MarkFromOrigin(std::string name, Vec3 metres) { stamp.markers.push_back({std::move(name), metres}); }

void VoxelModel::Plate(const Solid& body, VoxelType plates, VoxelType frame, const Solid& gaps)
{
    const Solid inner = Grown(body, -1);
    Fill(body, plates);
    Fill(inner, frame);
    Cut((body & gaps) - inner);
}

void VoxelModel::TurnAround()
{
    const std::vector<uint8_t> old = stamp.voxels;
    const std::ptrdiff_t row = stamp.dims.x, floor = row * stamp.dims.y, all = floor * stamp.dims.z;
    for (std::ptrdiff_t z = 0; z < all; z += floor)
        for (std::ptrdiff_t y = 0; y < floor; y += row)
            std::reverse_copy(old.begin() + z + y, old.begin() + z + y + row, stamp.voxels.begin() + all - floor - z + y);

    const Vec3 size = Vec3(stamp.dims) * stamp.voxelSize;
    for (VoxelStamp::Marker& marker : stamp.markers)
        marker.position = {size.x - marker.position.x, marker.position.y, size.z - marker.position.z};
}

} // namespace Korvane::Content
