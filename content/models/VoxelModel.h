#pragma once
#include "content/models/Solid.h"
#include "game/voxels/VoxelPalette.h"
#include "game/voxels/VoxelStamp.h"

namespace Korvane::Content {

using Voxels::VoxelStamp;
using Voxels::VoxelType;

/// A voxel model in the making. Places are cells from its middle.
class VoxelModel {
public:
    VoxelModel(Int3 cells, float cellSize);

    void Fill(const Solid& solid, VoxelType type);  ///< new cells and old ones
    void Paint(const Solid& solid, VoxelType type); ///< recolours existing cells only
    void Cut(const Solid& solid);
    void Mark(std::string name, Vec3 place);
    void MarkFromOrigin(std::string name, Vec3 metres); ///< for things that the game places by this model's origin

    /// Armour one cell thick over a darker frame that shows in the gaps between its plates.
    void Plate(const Solid& body, VoxelType plates, VoxelType frame, const Solid& gaps);

    /// Half a turn about the upright axis, markers too: models are built with their front at +z, enemies fly with it at -z.
    void TurnAround();

    /// Puts the origin at the middle of its floor, not of its body. So many layers of cells stand in the ground.
    void StandOnOrigin(int buried = 0) { stamp.origin.y = static_cast<float>(-buried) * stamp.voxelSize; }

    void StandAt(Vec3 corner) { stamp.origin = corner; } ///< metres, of the grid's own corner

    const VoxelStamp& Stamp() const { return stamp; }

private:
    template <class F> void Each(const Solid& solid, F&& change);
    VoxelStamp stamp;
};

} // namespace Korvane::Content
