#include "game/fx/VoxelDebrisPool.h"

#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/physics/CubeBody.h"
#include "engine/render/MeshRenderer.h"
#include "game/common/KorvaneLayers.h"
#include "game/fx/KorvaneMaterials.h"
#include "game/power/FacilityEmergency.h"
#include "game/voxels/VoxelColors.h"

namespace Korvane::FX {

using Voxels::VoxelType;
namespace Palette = Voxels::VoxelPalette;
namespace Emergency = Facility::FacilityEmergency;

namespace {

Ref<VoxelDebrisPool> instance;

/// A white cube of edge 1 in the layout of voxel surfaces; its colours come from each renderer.
std::shared_ptr<Mesh> BuildCube()
{
    struct Vertex {
        Vec3 position, normal;
        uint8_t color[4]{255, 255, 255, 90}; // alpha is smoothness
    };
    static constexpr Mesh::Field Layout[] = {
        {Mesh::Attribute::Position, Mesh::Type::Float3, offsetof(Vertex, position)},
        {Mesh::Attribute::Normal, Mesh::Type::Float3, offsetof(Vertex, normal)},
        {Mesh::Attribute::Color, Mesh::Type::NormalisedByte4, offsetof(Vertex, color)},
    };
    // Each face by its normal and two edges that turn clockwise about it.
    static constexpr Vec3 Faces[6][3] = {
        {Right, Forward, Up},   {Left, Up, Forward},  {Up, Right, Forward},
        {Down, Forward, Right}, {Forward, Up, Right}, {Back, Right, Up},
    };
    std::vector<Vertex> vertices;
    std::vector<uint16_t> indices;
    for (const auto& [normal, a, b] : Faces) {
        const Vec3 corner = (normal - a - b) * 0.5f;
        const auto first = static_cast<uint16_t>(vertices.size());
        for (const Vec3 at : {corner, corner + b, corner + a + b, corner + a})
            vertices.push_back({at, normal});
        for (const int i : {0, 1, 2, 0, 2, 3})
            indices.push_back(static_cast<uint16_t>(first + i));
    }
    auto mesh = Mesh::Create("Debris Cube");
    mesh->SetVertices<Vertex>(Layout, vertices);
    mesh->SetIndices(std::span<const uint16_t>(indices));
    return mesh;
}

} // namespace

VoxelDebrisPool* VoxelDebrisPool::Instance() { return instance.Get(); }

void VoxelDebrisPool::Created()
{
    instance = *this;
    cube = BuildCube();
    root = SceneObject::Create("Debris Pool", Object());
    idle.push_back(&Create()); // so that drawing can get ready for it
}

MovingBody* VoxelDebrisPool::Spawn(Vec3 position, Vec3 velocity, Vec3 spin, VoxelType type, float size, float glow, float shade,
                                   bool whiteHot)
{
    if (capacity <= 0 || !root)
        return nullptr;
    Random& dice = EffectRandom();
    Debris::Look look;
    const auto& material = (materials.empty() ? Voxels::VoxelWorld::Palette() : materials)[static_cast<size_t>(type)];
    look.emission = Color(Vec3(material.emission), 1);
    if (Emergency::Active())
        look.emission *= Palette::BackupScale(type);
    if (std::max({look.emission.r, look.emission.g, look.emission.b}) < 0.15f)
        look.emission *= shade;
    look.albedo = Color(Voxels::VoxelColors::Shown(Vec3(material.albedo) * shade), 1);
    look.glow = Clamp01(Glow(type, glow));
    look.coolSeconds = whiteHot ? WhiteHotSeconds : coolSeconds;
    look.hotSeconds = whiteHot ? WhiteHotSeconds : hotSeconds;
    look.white = whiteHot;

    Debris& next = Next();
    active.push_back(next);
    next.Launch(position, dice.Rotation(), velocity, spin, size * dice.Range(0.75f, 1.05f), look,
                dice.Range(lifetime.x, lifetime.y));
    return &next.Body();
}

Debris& VoxelDebrisPool::Next()
{
    if (!idle.empty()) {
        Debris& last = *idle.back();
        idle.pop_back();
        return last;
    }
    if (ActiveCount() < std::max(capacity, LeastCapacity))
        return Create();
    Debris& oldest = *active.front();
    active.erase(active.begin());
    oldest.Object().SetActive(false); // so that its body forgets where it was
    return oldest;
}

MovingBody* VoxelDebrisPool::Throw(const Voxels::LooseCube& cube)
{
    VoxelDebrisPool* pool = Instance();
    return pool ? pool->Spawn(cube.position, cube.velocity, cube.spin, cube.type, cube.size, cube.glow, cube.shade) : nullptr;
}

Debris& VoxelDebrisPool::Create()
{
    SceneObject& object = SceneObject::Create("Debris", *root);
    object.SetActive(false);
    object.SetLayer(KorvaneLayers::Debris);

    auto& renderer = object.Add<MeshRenderer>();
    renderer.castsShadows = false; // hundreds fly at a time, and each would have a part of all shadow maps drawn anew
    renderer.mesh = cube;
    renderer.material = KorvaneMaterials::Voxel();

    auto& body = object.Add<CubeBody>();
    body.mass = 0.08f;
    body.damping = 0.15f;
    body.spinDamping = 0.3f;
    body.bounce = 0.35f / 2; // the mean of its own and that of the ground, which has none

    auto& debris = object.Add<Debris>();
    debris.Setup(*this, body, renderer);
    return debris;
}

float VoxelDebrisPool::Glow(VoxelType type, float wanted) { return Palette::IsUlmecPurple(type) ? 0 : wanted; }

void VoxelDebrisPool::Return(Debris& cube)
{
    const auto entry = std::find(active.begin(), active.end(), &cube);
    if (entry == active.end())
        return;
    active.erase(entry);
    cube.Object().SetActive(false);
    idle.push_back(cube);
}

void VoxelDebrisPool::Clear()
{
    for (const Ref<Debris>& cube : active) {
        cube->Object().SetActive(false);
        idle.push_back(cube);
    }
    active.clear();
}

} // namespace Korvane::FX
