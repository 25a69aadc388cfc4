#include "game/fx/GodRayVolume.h"

#include "engine/core/SceneObject.h"
#include "engine/render/MeshRenderer.h"
#include "game/fx/KorvaneMaterials.h"

namespace Korvane::FX {

namespace {

constexpr float Faintest = 0.005f;
constexpr float Flattest = 0.001f; ///< metres that a shaft goes down or up, by which its shader divides

/// One face for each side of the opening, and a lid on either end, since the light is painted on the far walls of what the
/// eye looks through. `rim` lies in the plane of the opening, about its centre.
std::shared_ptr<Mesh> BuildTube(std::string name, std::span<const Vec3> rim, Vec3 run, float spread)
{
    struct Vertex {
        Vec3 position, normal;
        Vec2 uv;
    };
    static constexpr Mesh::Field Layout[] = {{Mesh::Attribute::Position, Mesh::Type::Float3, offsetof(Vertex, position)},
                                             {Mesh::Attribute::Normal, Mesh::Type::Float3, offsetof(Vertex, normal)},
                                             {Mesh::Attribute::Uv0, Mesh::Type::Float2, offsetof(Vertex, uv)}};
    std::vector<Vertex> vertices;
    std::vector<uint16_t> indices;
    const auto triangle = [&](size_t a, size_t b, size_t c) {
        for (const size_t corner : {a, b, c})
            indices.push_back(static_cast<uint16_t>(corner));
    };
    for (size_t i = 0; i < rim.size(); ++i) {
        const Vec3 a = rim[i], b = rim[(i + 1) % rim.size()];
        const Vec3 normal = Normalised(ProjectOnPlane((a + b) * 0.5f, Normalised(run)));
        const size_t first = vertices.size();
        vertices.insert(vertices.end(), {{a, normal, {0, 0}},
                                         {b, normal, {1, 0}},
                                         {run + b * (1 + spread), normal, {1, 1}},
                                         {run + a * (1 + spread), normal, {0, 1}}});
        triangle(first, first + 1, first + 2);
        triangle(first, first + 2, first + 3);
    }
    for (size_t corner = 4; corner + 4 < vertices.size(); corner += 4) {
        triangle(0, corner + 4, corner);
        triangle(3, corner + 3, corner + 7);
    }
    auto mesh = Mesh::Create(std::move(name));
    mesh->SetVertices<Vertex>(Layout, vertices);
    mesh->SetIndices(std::span<const uint16_t>(indices));
    return mesh;
}

} // namespace

GodRayVolume& GodRayVolume::Create(SceneObject& parent, Vec3 openingCenter, Vec2 openingSize, const Shaft& shaft)
{
    const Vec2 half = openingSize * 0.5f;
    const Vec3 rim[] = {{-half.x, 0, -half.y}, {half.x, 0, -half.y}, {half.x, 0, half.y}, {-half.x, 0, half.y}};
    return Make(parent, "God Ray", openingCenter, rim, shaft);
}

GodRayVolume& GodRayVolume::CreateCircular(SceneObject& parent, Vec3 openingCenter, float radius, int sides, const Shaft& shaft)
{
    std::vector<Vec3> rim(std::max(sides, 3));
    for (size_t i = 0; i < rim.size(); ++i) {
        const float angle = glm::radians(360.0f) * static_cast<float>(i) / static_cast<float>(rim.size());
        rim[i] = {radius * std::cos(angle), 0, radius * std::sin(angle)};
    }
    return Make(parent, "God Ray (circular)", openingCenter, rim, shaft);
}

GodRayVolume& GodRayVolume::Make(SceneObject& parent, std::string name, Vec3 openingCenter, std::span<const Vec3> rim,
                                 const Shaft& shaft)
{
    const Vec3 run = Normalised(shaft.direction) * shaft.length;
    SceneObject& object = SceneObject::Create(name, parent);
    object.Pose().SetPose(openingCenter, NoTurn);
    auto& volume = object.Add<GodRayVolume>();
    volume.material = KorvaneMaterials::GodRay(Color{1}, 0, 0);
    auto& renderer = object.Add<MeshRenderer>();
    renderer.mesh = BuildTube(std::move(name), rim, run, shaft.spread);
    renderer.material = volume.material;
    renderer.castsShadows = renderer.receivesShadows = false;
    volume.renderer = renderer;

    Bounds opening;
    for (const Vec3 corner : rim)
        opening.Add(corner);
    volume.material->Set("_Opening", Vec4(openingCenter, shaft.spread));
    volume.material->Set("_Run", Vec3(run.x, std::abs(run.y) > Flattest ? run.y : -Flattest, run.z));
    volume.material->Set("_HalfX", opening.HalfSize().x);
    volume.material->Set("_HalfZ", opening.HalfSize().z);
    volume.material->Set("_Round", rim.size() == 4 ? 0 : 1);
    volume.material->Set("_Streaks", shaft.streaks);
    volume.baseColor = shaft.color;
    volume.baseIntensity = shaft.intensity;
    volume.ApplyVisualState();
    return volume;
}

void GodRayVolume::SetLevel(float level, Color tint)
{
    currentLevel = level;
    currentTint = tint;
    ApplyVisualState();
}

void GodRayVolume::SetCollapseFade(float fade)
{
    fade = Clamp01(fade);
    if (fade == collapseFade)
        return;
    collapseFade = fade;
    ApplyVisualState();
}

void GodRayVolume::SetGlow(float glow) { material->Set("_Glow", glow); }

void GodRayVolume::ApplyVisualState()
{
    const float level = currentLevel * collapseFade;
    if (renderer)
        renderer->SetEnabled(level > Faintest);
    material->Set("_Intensity", level * baseIntensity);
    material->Set("_Color", baseColor * currentTint);
}

float GodRayVolume::ClosestDistanceTo(Vec3 worldPos) const
{
    return renderer ? std::sqrt(renderer->WorldBounds().SquaredDistance(worldPos)) : glm::distance(worldPos, Pose().Position());
}

} // namespace Korvane::FX
