#include "engine/render/Mesh.h"

#include "engine/render/FrameDescription.h"

#include <cstring>

namespace Engine {
namespace {

const std::shared_ptr<const std::vector<std::byte>>& Nothing()
{
    static const auto nothing = std::make_shared<const std::vector<std::byte>>();
    return nothing;
}

} // namespace

Mesh::Mesh() : vertices(Nothing()), indices(Nothing()), twin(GpuTwin::Kind::Mesh) {}

std::shared_ptr<Mesh> Mesh::Create(std::string name)
{
    std::shared_ptr<Mesh> mesh(new Mesh);
    mesh->name = std::move(name);
    return mesh;
}

void Mesh::SetVertices(std::span<const Field> with, int size, std::span<const std::byte> data)
{
    layout.assign(with.begin(), with.end());
    stride = size;
    vertices = std::make_shared<const std::vector<std::byte>>(data.begin(), data.end());
    bounds = {};
    for (const Field& field : layout)
        if (field.attribute == Attribute::Position && field.type == Type::Float3)
            for (size_t at = field.offset; at + sizeof(Vec3) <= data.size(); at += stride) {
                Vec3 position;
                std::memcpy(&position, &data[at], sizeof position);
                bounds.Add(position);
            }
    twin.Changed();
}

template <class I> void Mesh::TakeIndices(std::span<const I> from)
{
    const auto bytes = std::as_bytes(from);
    indices = std::make_shared<const std::vector<std::byte>>(bytes.begin(), bytes.end());
    indexCount = static_cast<int>(from.size());
    wideIndices = sizeof(I) == 4;
    twin.Changed();
}

void Mesh::SetIndices(std::span<const uint16_t> from) { TakeIndices(from); }
void Mesh::SetIndices(std::span<const uint32_t> from) { TakeIndices(from); }

MeshUpload Mesh::Describe() const { return {twin.Id(), layout, stride, wideIndices, vertices, indices}; }

} // namespace Engine
