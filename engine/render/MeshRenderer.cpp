#include "engine/render/MeshRenderer.h"

#include "engine/core/SceneObject.h"
#include "engine/render/FrameWriter.h"

namespace Engine {

Bounds MeshRenderer::WorldBounds() const { return mesh ? mesh->LocalBounds().Transformed(Pose().ToWorld()) : Bounds{}; }

void MeshRenderer::Describe(FrameWriter& writer)
{
    if (!mesh || mesh->IndexCount() == 0)
        return;
    writer.Add({.material = material.get(),
                .overrides = &overrides,
                .bounds = WorldBounds(),
                .layer = Object().Layer(),
                .order = order,
                .casts = castsShadows,
                .standsStill = standsStill,
                .mesh = mesh.get(),
                .pose = &Pose().ToWorld()});
}

} // namespace Engine
