#include "game/building/MonumentKit.h"

#include "engine/core/Log.h"
#include "engine/render/CellRenderer.h"
#include "game/building/MonumentFill.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Monuments {

using Voxels::VoxelWorld;

MonumentKit& MonumentKit::Add(MonumentShape shape, Vec3 pos, Quat rot, Vec4 a, Vec4 b, Vec4 clip, Vec3 min, Vec3 max,
                              const Style& s, Op op)
{
    entries.push_back({glm::translate(Mat4{1}, pos) * glm::mat4_cast(rot), min, max, a, b, clip, shape, op, s});
    return *this;
}

MonumentKit& MonumentKit::Box(Vec3 pos, Quat rot, Vec3 half, const Style& s, Vec4 clip, Op op)
{
    return Add(MonumentShape::Box, pos, rot, Vec4(half, 0), Vec4{0}, clip, -half, half, s, op);
}

MonumentKit& MonumentKit::Taper(Vec3 pos, Quat rot, float halfX, float halfZ, float height, float topScale, const Style& s,
                                Vec4 clip)
{
    const float widest = std::max(topScale, 1.0f);
    return Add(MonumentShape::Taper, pos, rot, {halfX, height, halfZ, topScale}, Vec4{0}, clip,
               {-halfX * widest, 0, -halfZ * widest}, {halfX * widest, height, halfZ * widest}, s, Op::Union);
}

MonumentKit& MonumentKit::Ring(Vec3 pos, Quat rot, float radius, float halfWidth, float halfDepth, const Style& s, Vec4 clip,
                               Op op)
{
    const Vec3 reach{radius + halfWidth, radius + halfWidth, halfDepth};
    return Add(MonumentShape::Ring, pos, rot, {radius, halfWidth, halfDepth, 0}, Vec4{0}, clip, -reach, reach, s, op);
}

MonumentKit& MonumentKit::Tube(Vec3 from, Vec3 to, float radius, const Style& s, Op op)
{
    constexpr float Upright = 1e-4f;
    const float length = glm::distance(from, to);
    const Vec3 way = length > 0 ? (to - from) / length : Up, across = glm::cross(way, Up);
    const Vec3 side = glm::dot(across, across) < Upright ? Right : glm::normalize(across);
    return Add(MonumentShape::Tube, from, LookRotation(glm::cross(side, way), way), {radius, length, 0, 0}, Vec4{0}, NoClip,
               Vec3{-radius}, {radius, length + radius, radius}, s, op);
}

MonumentKit& MonumentKit::Sphere(Vec3 pos, float radius, const Style& s, Vec4 clip, Op op)
{
    return Add(MonumentShape::Sphere, pos, NoTurn, {radius, 0, 0, 0}, Vec4{0}, clip, Vec3{-radius}, Vec3{radius}, s, op);
}

MonumentKit& MonumentKit::Torus(Vec3 pos, Quat rot, float radius, float minor, const Style& s, Vec4 clip)
{
    const Vec3 reach{radius + minor, minor, radius + minor};
    return Add(MonumentShape::Torus, pos, rot, {radius, minor, 0, 0}, Vec4{0}, clip, -reach, reach, s, Op::Union);
}

MonumentKit& MonumentKit::Frame(Vec3 pos, Quat rot, Vec3 half, Vec2 hole, const Style& s)
{
    return Add(MonumentShape::Frame, pos, rot, Vec4(half, 0), {hole, 0, 0}, NoClip, -half, half, s, Op::Union);
}

Vec4 MonumentKit::Clip(Vec3 outward, Vec3 point)
{
    const Vec3 normal = Normalised(outward);
    return Vec4(normal, glm::dot(normal, point));
}

VoxelWorld* MonumentKit::BuildWorld(SceneObject& parent, Vec3 position, Quat rotation, float voxelSize, bool alignGrid,
                                    bool clipGround, int64_t maxVoxels, float shaderJitter, float weathering) const
{
    const MonumentFill fill(*this, position, rotation, voxelSize, alignGrid, clipGround);
    if (fill.VoxelCount() > maxVoxels) {
        Log::Error("Monument '{}' needs {:.1f}M voxels (limit {:.0f}M); skipped.", name, fill.VoxelCount() / 1e6,
                   maxVoxels / 1e6);
        return nullptr;
    }
    SceneObject& object = SceneObject::Create(name, parent);
    object.Pose().SetPose(fill.WorldPosition(), fill.WorldRotation());
    auto& world = object.Add<VoxelWorld>();
    world.Init(fill.Dims(), Voxels::Connectivity::None, false, false, voxelSize, true); // most of what it spans is air
    world.AmbientOcclusion = world.GreedyMeshing = true;
    world.ShaderJitter = shaderJitter;
    world.Weathering = weathering;
    world.Fill([&](Voxels::ChunkCells& chunk) { fill.Fill(chunk); });
    return &world;
}

SceneObject* MonumentKit::BakeStatic(SceneObject& parent, Vec3 position, Quat rotation, float voxelSize) const
{
    SceneObject& workshop = SceneObject::Create(name + " (model)");
    const VoxelWorld* model = BuildWorld(workshop, position, rotation, voxelSize, true, false);
    SceneObject* object = nullptr;
    if (model && model->Picture()) {
        object = &SceneObject::Create(name, parent);
        object->Pose().SetPose(model->Pose().Position(), model->Pose().Rotation());
        auto& picture = object->Add<CellRenderer>();
        picture.CopyFrom(*model->Picture());
        picture.castsShadows = picture.receivesShadows = false;
    }
    workshop.DestroyNow();
    return object;
}

} // namespace Korvane::Monuments
