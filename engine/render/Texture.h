#pragma once
#include "engine/core/Math.h"
#include "engine/render/GpuTwin.h"

#include <memory>
#include <span>
#include <string_view>
#include <vector>

namespace Engine {

struct TextureUpload;

/// A picture, or values for shaders. The pixels are copied; drawing sees them from the next frame on.
class Texture {
public:
    enum class Format { Rgba8, Rgba32U, White8 }; ///< the last is white, and has nothing but its alpha
    struct Options {
        Format format = Format::Rgba8;
        bool smooth = true, repeats = false;
        bool mipmaps = false; ///< of a picture in `Rgba8`
    };

    static std::shared_ptr<Texture> Create(Int2 size, const Options& options, std::span<const std::byte> pixels);
    /// A PNG among the resources; none (and one log line) if it is missing or broken.
    static std::shared_ptr<Texture> Load(std::string_view resource);

    Int2 Size() const { return size; }
    void Upload(std::span<const std::byte> pixels); ///< the whole of it

    GpuTwin& Twin() { return twin; }
    TextureUpload Describe() const;

private:
    Texture(Int2 size, const Options& options) : size(size), options(options), twin(GpuTwin::Kind::Texture) {}
    size_t Bytes() const;

    Int2 size{0};
    Options options;
    std::shared_ptr<std::vector<std::byte>> pixels, before; ///< of the last upload, and of the one before it
    GpuTwin twin;
};

} // namespace Engine
