#include "game/city/DomeGlazing.h"

#include "engine/core/SceneObject.h"
#include "engine/render/Material.h"
#include "engine/render/MeshRenderer.h"

namespace Korvane::Monuments {

DomeGlazing& DomeGlazing::Of(SceneObject& object)
{
    static const auto Glass = Material::Create("Korvane/DomeGlass", "FloatingCity_DomeGlass");
    if (auto* glazing = object.Get<DomeGlazing>())
        return *glazing;
    auto& glazing = object.Add<DomeGlazing>();
    glazing.mesh = Mesh::Create(object.Name() + "_Glass");
    auto& picture = object.Add<MeshRenderer>();
    picture.mesh = glazing.mesh;
    picture.material = Glass;
    picture.castsShadows = false;
    return glazing;
}

const std::shared_ptr<Material>& DomeGlazing::Splinters()
{
    static const auto Made = [] {
        auto glass = Material::Create("Korvane/DomeGlass", "FloatingCity_DomeSplinters");
        glass->Set("_Setting", 0); // no frame holds them
        return glass;
    }();
    return Made;
}

int DomeGlazing::Add(std::span<const Vec3, 4> corners, const std::array<Vec3, 4>& normals)
{
    constexpr float NoEdge = 1000; // where two corners are one
    const auto first = static_cast<uint16_t>(vertices.size());
    for (int i = 0; i < 4; ++i) {
        Vec4 toEdges{NoEdge};
        for (int edge = 0; edge < 4; ++edge) {
            const Vec3 from = corners[edge], along = corners[(edge + 1) % 4] - from;
            if (glm::dot(along, along) > 1e-4f)
                toEdges[edge] = glm::length(glm::cross(corners[i] - from, glm::normalize(along)));
        }
        vertices.push_back({corners[i], normals[i], toEdges});
    }
    for (const int corner : {0, 1, 2, 0, 2, 3})
        indices.push_back(static_cast<uint16_t>(first + corner));
    changed = true;
    return first / 4;
}

void DomeGlazing::TakeOut(int number)
{
    std::fill_n(indices.begin() + 6 * number, 6, uint16_t{0}); // triangles without area
    changed = true;
}

void DomeGlazing::BeforeRender()
{
    constexpr Mesh::Field Layout[]{{Mesh::Attribute::Position, Mesh::Type::Float3, offsetof(Vertex, position)},
                                   {Mesh::Attribute::Normal, Mesh::Type::Float3, offsetof(Vertex, normal)},
                                   {Mesh::Attribute::Uv0, Mesh::Type::Float4, offsetof(Vertex, toEdges)}};
    if (!std::exchange(changed, false))
        return;
    if (std::exchange(sent, vertices.size()) != vertices.size())
        mesh->SetVertices(Layout, std::span<const Vertex>(vertices));
    mesh->SetIndices(std::span<const uint16_t>(indices));
}

} // namespace Korvane::Monuments
