#include "engine/render/gl/GpuStore.h"

#include <epoxy/gl.h>

namespace Engine {
namespace {

constexpr int TableWidth = 1024; // `Record` in Prelude.glsl reads the same

struct PixelFormat {
    GLint kept;
    GLenum layout, type;
};
constexpr PixelFormat PixelFormats[] = {
    // in the order of Texture::Format
    {GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE},
    {GL_RGBA32UI, GL_RGBA_INTEGER, GL_UNSIGNED_INT},
    {GL_R8, GL_RED, GL_UNSIGNED_BYTE},
};

constexpr int Counts[] = {1, 2, 3, 4, 4}; // in the order of Mesh::Type

/// How the texture at hand is read.
void Smooth(const Texture::Options& options)
{
    const GLint far = !options.smooth ? GL_NEAREST : options.mipmaps ? GL_LINEAR_MIPMAP_LINEAR : GL_LINEAR;
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, far);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, options.smooth ? GL_LINEAR : GL_NEAREST);
    for (const GLenum way : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
        glTexParameteri(GL_TEXTURE_2D, way, options.repeats ? GL_REPEAT : GL_CLAMP_TO_EDGE);
}

uint32_t MakeWhite()
{
    const uint32_t texel = 0xFFFFFFFF;
    GLuint name;
    glGenTextures(1, &name);
    glBindTexture(GL_TEXTURE_2D, name);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, 1, 1, 0, GL_RGBA, GL_UNSIGNED_BYTE, &texel);
    Smooth({});
    return name;
}

/// In all that matters to software drawing like the light of glowing cells, whose place it holds until that is known: for
/// another format, or where the number of rows is a power of two, programs would be compiled anew in mid-flight.
uint32_t MakeZeros()
{
    const std::array<uint32_t, 4 * 3> texels{};
    GLuint name;
    glGenTextures(1, &name);
    glBindTexture(GL_TEXTURE_2D, name);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA32UI, 1, 3, 0, GL_RGBA_INTEGER, GL_UNSIGNED_INT, texels.data());
    Smooth({.smooth = false, .repeats = true});
    return name;
}

/// A picture at half the size, at a quarter and so on. `glGenerateMipmap` would have software drawing compile programs for that,
/// at every start a tenth of a second.
void SendHalves(const TextureUpload& texture)
{
    using Texel = glm::u8vec4;
    Int2 size = texture.size;
    std::vector<Texel> last(static_cast<size_t>(size.x) * size.y), half;
    std::memcpy(last.data(), texture.pixels->data(), last.size() * sizeof(Texel));
    for (int level = 1; size != Int2{1}; ++level) {
        const Int2 from = size;
        size = glm::max(size / 2, Int2{1});
        half.clear();
        for (int y = 0; y < size.y; ++y)
            for (int x = 0; x < size.x; ++x) {
                const Texel* corner = &last[static_cast<size_t>(y) * 2 * from.x + x * 2];
                const int right = from.x > 1, below = from.y > 1 ? from.x : 0;
                Vec4 sum{2}; // which rounds
                for (const int at : {0, right, below, below + right})
                    sum += Vec4(corner[at]);
                half.emplace_back(sum / 4.0f);
            }
        glTexImage2D(GL_TEXTURE_2D, level, GL_RGBA8, size.x, size.y, 0, GL_RGBA, GL_UNSIGNED_BYTE, half.data());
        std::swap(last, half);
    }
}

} // namespace

void GpuStore::Open()
{
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    white = MakeWhite();
    zeros = MakeZeros();

    std::vector<uint16_t> indices;
    for (int quad = 0; quad < QuadsPerCall; ++quad)
        for (const int corner : {0, 1, 2, 0, 2, 3})
            indices.push_back(static_cast<uint16_t>(quad * 4 + corner));
    glGenVertexArrays(1, &emptyArray);
    glGenVertexArrays(1, &quadArray);
    glBindVertexArray(quadArray);
    glGenBuffers(1, &quadIndices);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, quadIndices);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(indices.size() * sizeof indices[0]), indices.data(),
                 GL_STATIC_DRAW);
}

void GpuStore::Close()
{
    // The context takes everything with it.
    meshes.clear();
    textures.clear();
}

void GpuStore::Receive(const FrameDescription& frame)
{
    for (const uint32_t id : frame.goneMeshes)
        if (const auto gone = meshes.extract(id)) {
            const MeshCopy& copy = gone.mapped();
            const GLuint buffers[] = {copy.vertices, copy.indices};
            glDeleteVertexArrays(1, &copy.array);
            glDeleteBuffers(2, buffers);
        }
    for (const uint32_t id : frame.goneTextures)
        if (const auto gone = textures.extract(id))
            for (const Sent& sent : {gone.mapped().now, gone.mapped().before})
                glDeleteTextures(1, &sent.name);
    for (const MeshUpload& mesh : frame.meshes)
        Receive(mesh);
    for (const TextureUpload& texture : frame.textures)
        Receive(texture);
    SendTable(frame.table);
}

void GpuStore::Receive(const MeshUpload& mesh)
{
    MeshCopy& copy = meshes[mesh.id];
    if (!copy.array) {
        glGenVertexArrays(1, &copy.array);
        glGenBuffers(1, &copy.vertices);
        glGenBuffers(1, &copy.indices);
    }
    glBindVertexArray(copy.array);
    glBindBuffer(GL_ARRAY_BUFFER, copy.vertices);
    if (copy.sent != mesh.vertices) {
        glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(mesh.vertices->size()), mesh.vertices->data(), GL_STATIC_DRAW);
        copy.sent = mesh.vertices;
    }
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, copy.indices);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(mesh.indices->size()), mesh.indices->data(), GL_STATIC_DRAW);
    copy.indexType = mesh.wideIndices ? GL_UNSIGNED_INT : GL_UNSIGNED_SHORT;
    copy.indexCount = static_cast<int>(mesh.indices->size() / (mesh.wideIndices ? 4 : 2));
    for (GLuint place = 0; place < 6; ++place)
        glDisableVertexAttribArray(place);
    for (const Mesh::Field& field : mesh.layout) {
        const auto place = static_cast<GLuint>(field.attribute);
        const bool bytes = field.type == Mesh::Type::NormalisedByte4;
        glEnableVertexAttribArray(place);
        glVertexAttribPointer(place, Counts[static_cast<int>(field.type)], bytes ? GL_UNSIGNED_BYTE : GL_FLOAT, bytes,
                              mesh.stride, reinterpret_cast<const void*>(static_cast<uintptr_t>(field.offset)));
    }
}

/// Into the texture that the last picture didn't read: nothing waits for it, and its memory is at hand. A great hall's light
/// takes 9 MB, and fetching as much anew would halt a fight for 20 ms at each blast.
void GpuStore::Receive(const TextureUpload& texture)
{
    TextureCopy& copy = textures[texture.id];
    std::swap(copy.now, copy.before);
    auto& [name, size] = copy.now;
    const PixelFormat& format = PixelFormats[static_cast<int>(texture.options.format)];
    if (name && size == texture.size) {
        glBindTexture(GL_TEXTURE_2D, name);
        glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, size.x, size.y, format.layout, format.type, texture.pixels->data());
        if (texture.options.mipmaps)
            SendHalves(texture);
        return;
    }
    glDeleteTextures(1, &name);
    glGenTextures(1, &name);
    size = texture.size;
    glBindTexture(GL_TEXTURE_2D, name);
    glTexImage2D(GL_TEXTURE_2D, 0, format.kept, texture.size.x, texture.size.y, 0, format.layout, format.type,
                 texture.pixels->data());
    if (texture.options.format == Texture::Format::White8) {
        for (const GLenum color : {GL_TEXTURE_SWIZZLE_R, GL_TEXTURE_SWIZZLE_G, GL_TEXTURE_SWIZZLE_B})
            glTexParameteri(GL_TEXTURE_2D, color, GL_ONE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_SWIZZLE_A, GL_RED);
    }
    Smooth(texture.options);
    if (texture.options.mipmaps)
        SendHalves(texture);
}

/// Each picture has a table of its own: software OpenGL would halt until nothing reads the old one any more.
void GpuStore::SendTable(const std::vector<Vec4>& records)
{
    const int whole = static_cast<int>(records.size()) / TableWidth, rest = static_cast<int>(records.size()) % TableWidth;
    const int rows = (whole + 3) | 1; // never a power of two, for which programs would be compiled anew
    glDeleteTextures(1, &table);
    glGenTextures(1, &table);
    glBindTexture(GL_TEXTURE_2D, table);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA32F, TableWidth, rows, 0, GL_RGBA, GL_FLOAT, nullptr);
    Smooth({.smooth = false});
    if (whole)
        glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, TableWidth, whole, GL_RGBA, GL_FLOAT, records.data());
    if (rest)
        glTexSubImage2D(GL_TEXTURE_2D, 0, 0, whole, rest, 1, GL_RGBA, GL_FLOAT,
                        &records[static_cast<size_t>(whole) * TableWidth]);
}

const GpuStore::MeshCopy* GpuStore::Mesh(uint32_t id) const
{
    const auto at = meshes.find(id);
    return at == meshes.end() ? nullptr : &at->second;
}

uint32_t GpuStore::Texture(uint32_t id) const
{
    const auto at = textures.find(id);
    return at == textures.end() ? 0 : at->second.now.name;
}

} // namespace Engine
