#pragma once
#include "engine/core/Math.h"
#include "engine/render/GpuTwin.h"

#include <memory>
#include <span>
#include <string>
#include <vector>

namespace Engine {

struct MeshUpload;

/// Triangles with a free vertex layout. They stay readable, and can be replaced at any time.
class Mesh {
public:
    enum class Attribute : uint8_t { Position, Normal, Color, Uv0, Uv1, Uv2 };
    enum class Type : uint8_t { Float1, Float2, Float3, Float4, NormalisedByte4 };
    struct Field {
        Attribute attribute;
        Type type;
        uint8_t offset;
    };

    static std::shared_ptr<Mesh> Create(std::string name);

    void SetVertices(std::span<const Field> layout, int stride, std::span<const std::byte> data);
    template <class V> void SetVertices(std::span<const Field> layout, std::span<const V> vertices)
    {
        SetVertices(layout, sizeof(V), std::as_bytes(vertices));
    }
    void SetIndices(std::span<const uint16_t> indices);
    void SetIndices(std::span<const uint32_t> indices);

    const std::string& Name() const { return name; }
    std::span<const Field> Layout() const { return layout; }
    int Stride() const { return stride; }
    int VertexCount() const { return stride ? static_cast<int>(vertices->size()) / stride : 0; }
    int IndexCount() const { return indexCount; }
    const Bounds& LocalBounds() const { return bounds; } ///< from the positions, renewed by `SetVertices`

    GpuTwin& Twin() { return twin; }
    MeshUpload Describe() const;

    /// A box of edge 1 and a ball of diameter 1 about the origin, with position, normal and uv.
    static std::shared_ptr<Mesh> Cube();
    static std::shared_ptr<Mesh> Sphere();

private:
    using Bytes = std::shared_ptr<const std::vector<std::byte>>; ///< replaced, never changed: drawing may still read it
    Mesh();
    template <class I> void TakeIndices(std::span<const I> from);

    std::string name;
    std::vector<Field> layout;
    Bytes vertices, indices;
    int stride = 0, indexCount = 0;
    bool wideIndices = false;
    Bounds bounds;
    GpuTwin twin;
};

} // namespace Engine
