#include "game/city/LooseCube.h"

#include "engine/core/Random.h"
#include "engine/physics/CubeBody.h"
#include "engine/render/MeshRenderer.h"
#include "game/common/KorvaneLayers.h"
#include "game/voxels/FragmentKillZone.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Monuments {

void ThrowLooseCube(const char* name, Vec3 at, Vec3 size, const std::shared_ptr<Material>& material, float mass, Vec3 velocity,
                    Vec3 spin)
{
    SceneObject& piece = SceneObject::Create(name, Voxels::VoxelWorld::FragmentParent.Get());
    piece.SetLayer(KorvaneLayers::Debris);
    piece.Pose().SetPose(at, EffectRandom().Rotation());
    SceneObject& look = SceneObject::Create("Look", piece); // the piece itself shrinks as it goes
    look.Pose().SetLocalScale(size);
    auto& picture = look.Add<MeshRenderer>();
    picture.mesh = Mesh::Cube();
    picture.material = material;
    picture.castsShadows = false;
    auto& body = piece.Add<CubeBody>();
    body.size = std::min(size.x, std::min(size.y, size.z));
    body.mass = mass;
    body.SetVelocity(velocity);
    body.SetSpin(spin);
    piece.Add<Voxels::FragmentKillZone>().RegisterCombatFragment();
}

} // namespace Korvane::Monuments
