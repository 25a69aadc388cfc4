#include "game/fx/GlowPart.h"

#include "engine/core/SceneObject.h"

namespace Korvane::FX {

MeshRenderer& GlowPart::AddTo(SceneObject& parent, const std::shared_ptr<Material>& material) const
{
    SceneObject& object = SceneObject::Create(name, parent);
    object.Pose().SetLocalPose(at, turn);
    object.Pose().SetLocalScale(size);
    auto& renderer = object.Add<MeshRenderer>();
    renderer.mesh = mesh;
    renderer.material = material;
    renderer.castsShadows = false;
    return renderer;
}

} // namespace Korvane::FX
