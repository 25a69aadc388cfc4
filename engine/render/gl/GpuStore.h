#pragma once
#include "engine/render/FrameDescription.h"

#include <memory>
#include <unordered_map>
#include <vector>

namespace Engine {

/// OpenGL's copies of meshes and textures, by the numbers that frame descriptions use, and what all drawing shares.
class GpuStore {
public:
    struct MeshCopy {
        uint32_t array = 0, vertices = 0, indices = 0;
        int indexCount = 0;
        uint32_t indexType = 0;
        std::shared_ptr<const std::vector<std::byte>> sent; ///< what `vertices` holds: new indices alone don't send it again
    };

    void Open();
    void Close();
    void Receive(const FrameDescription& frame); ///< uploads, and what is no longer needed

    const MeshCopy* Mesh(uint32_t id) const;
    uint32_t Texture(uint32_t id) const; ///< 0: unknown
    uint32_t Table() const { return table; }
    uint32_t White() const { return white; }
    uint32_t Zeros() const { return zeros; } ///< for samplers of whole numbers
    uint32_t EmptyArray() const { return emptyArray; }
    uint32_t QuadIndices() const { return quadIndices; }
    uint32_t QuadArray() const { return quadArray; } ///< no vertices, only the indices

    /// 16-bit indices reach this far.
    static constexpr int QuadsPerCall = 16384;

private:
    struct Sent {
        uint32_t name = 0;
        Int2 size{0};
    };
    struct TextureCopy {
        Sent now, before; ///< by the last upload, and by the one before it
    };

    void Receive(const MeshUpload& mesh);
    void Receive(const TextureUpload& texture);
    void SendTable(const std::vector<Vec4>& records);

    std::unordered_map<uint32_t, MeshCopy> meshes;
    std::unordered_map<uint32_t, TextureCopy> textures;
    uint32_t table = 0, white = 0, zeros = 0, emptyArray = 0, quadIndices = 0, quadArray = 0;
};

} // namespace Engine
