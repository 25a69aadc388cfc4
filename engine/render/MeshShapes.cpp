#include "engine/render/Mesh.h"

namespace Engine {
namespace {

struct Corner {
    Vec3 position, normal;
    Vec2 uv;
};

constexpr Mesh::Field Layout[] = {
    {Mesh::Attribute::Position, Mesh::Type::Float3, offsetof(Corner, position)},
    {Mesh::Attribute::Normal, Mesh::Type::Float3, offsetof(Corner, normal)},
    {Mesh::Attribute::Uv0, Mesh::Type::Float2, offsetof(Corner, uv)},
};

std::shared_ptr<Mesh> Make(const char* name, const std::vector<Corner>& corners, const std::vector<uint16_t>& indices)
{
    auto mesh = Mesh::Create(name);
    mesh->SetVertices<Corner>(Layout, corners);
    mesh->SetIndices(std::span<const uint16_t>(indices));
    return mesh;
}

std::shared_ptr<Mesh> MakeCube()
{
    std::vector<Corner> corners;
    std::vector<uint16_t> indices;
    for (int axis = 0; axis < 3; ++axis)
        for (const float side : {1.0f, -1.0f}) {
            Vec3 normal{0}, across{0};
            normal[axis] = side;
            across[(axis + 1) % 3] = 1;
            const Vec3 up = glm::cross(across, normal); // so that right, up, normal turn clockwise seen from outside
            const auto first = static_cast<uint16_t>(corners.size());
            for (const Vec2 at : {Vec2{0, 0}, Vec2{0, 1}, Vec2{1, 1}, Vec2{1, 0}})
                corners.push_back({normal * 0.5f + across * (at.x - 0.5f) + up * (at.y - 0.5f), normal, at});
            for (const int i : {0, 1, 2, 0, 2, 3})
                indices.push_back(static_cast<uint16_t>(first + i));
        }
    return Make("Cube", corners, indices);
}

std::shared_ptr<Mesh> MakeSphere()
{
    constexpr int Around = 24, High = 16;
    std::vector<Corner> corners;
    std::vector<uint16_t> indices;
    for (int row = 0; row <= High; ++row)
        for (int column = 0; column <= Around; ++column) {
            const Vec2 uv{static_cast<float>(column) / Around, static_cast<float>(row) / High};
            const float turn = uv.x * 2 * glm::pi<float>(), rise = (uv.y - 0.5f) * glm::pi<float>();
            const Vec3 normal{std::cos(turn) * std::cos(rise), std::sin(rise), std::sin(turn) * std::cos(rise)};
            corners.push_back({normal * 0.5f, normal, uv});
        }
    for (int row = 0; row < High; ++row)
        for (int column = 0; column < Around; ++column) {
            const int at = row * (Around + 1) + column, above = at + Around + 1;
            for (const int i : {at, above, above + 1, at, above + 1, at + 1})
                indices.push_back(static_cast<uint16_t>(i));
        }
    return Make("Sphere", corners, indices);
}

} // namespace

std::shared_ptr<Mesh> Mesh::Cube()
{
    static const auto cube = MakeCube();
    return cube;
}

std::shared_ptr<Mesh> Mesh::Sphere()
{
    static const auto sphere = MakeSphere();
    return sphere;
}

} // namespace Engine
