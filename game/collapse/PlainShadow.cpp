#include "game/collapse/PlainShadow.h"

#include "engine/core/SceneObject.h"
#include "engine/render/CellRenderer.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {

using Voxels::VoxelType;
using Voxels::VoxelWorld;

void PlainShadow::Attach(VoxelWorld& body)
{
    constexpr int Coarser = 4, Full = 48; // of the 64 cells in each of its own
    SceneObject& workshop = SceneObject::Create("Plain Shadow (model)");
    auto& model = workshop.Add<VoxelWorld>();
    model.Init((body.Dims + Coarser - 1) / Coarser, Voxels::Connectivity::None, false, false, body.VoxelSize() * Coarser);
    std::vector<uint8_t> filled(model.VoxelData().size());
    const uint8_t* type = body.VoxelData().data();
    for (int z = 0; z < body.Dims.z; ++z)
        for (int y = 0; y < body.Dims.y; ++y)
            for (int x = 0; x < body.Dims.x; ++x)
                filled[model.Index(Int3{x, y, z} / Coarser)] += *type++ != 0;
    std::ranges::transform(filled, model.VoxelData().begin(),
                           [](int cells) { return static_cast<uint8_t>(cells >= Full ? VoxelType::Obsidian : VoxelType::Air); });
    model.MarkAllDirty();
    model.RebuildDirtyNow();
    if (const CellRenderer* picture = model.Picture()) {
        SceneObject& object = SceneObject::Create("Plain Shadow", body.Object());
        auto& shape = object.Add<CellRenderer>();
        shape.CopyFrom(*picture);
        shape.seenFrom = INFINITY;
        object.Add<PlainShadow>().shown = body.Pose().Position();
        body.Picture()->castsShadows = false;
    }
    workshop.DestroyNow();
}

/// Runs ahead of the falling body. A shadow that lags behind would lie above the body and darken it.
void PlainShadow::LateUpdate()
{
    constexpr float Shudders = 0.5f, Step = 2; // metres
    const Vec3 body = Object().Parent()->Pose().Position();
    if (body.y < shown.y - Shudders)
        shown = body + Down * Step;
    Pose().SetPosition(shown);
}

} // namespace Korvane::Gameplay
