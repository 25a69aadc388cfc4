#include "engine/render/Texture.h"

#include "engine/core/Log.h"
#include "engine/core/Resources.h"
#include "engine/render/FrameDescription.h"
#include "engine/render/Png.h"

namespace Engine {

size_t Texture::Bytes() const
{
    static constexpr size_t Sizes[] = {4, 16}; // in the order of Format
    return static_cast<size_t>(size.x) * size.y * Sizes[static_cast<int>(options.format)];
}

std::shared_ptr<Texture> Texture::Create(Int2 size, const Options& options, std::span<const std::byte> pixels)
{
    std::shared_ptr<Texture> texture(new Texture(glm::max(size, Int2{1}), options));
    texture->Upload(pixels);
    return texture;
}

void Texture::Upload(std::span<const std::byte> from)
{
    from = from.first(std::min(from.size(), Bytes()));
    auto fresh = std::make_shared<std::vector<std::byte>>(from.begin(), from.end());
    fresh->resize(Bytes()); // what is missing stays black
    pixels = std::move(fresh);
    twin.Changed();
}

TextureUpload Texture::Describe() const { return {twin.Id(), size, options, pixels}; }

std::shared_ptr<Texture> Texture::Load(std::string_view resource)
{
    const auto file = Resources::Load(resource);
    const Picture picture = file ? Png::Read(*file) : Picture{};
    if (picture.pixels.empty()) {
        Log::Error("Picture '{}' {}.", resource, file ? "is broken" : "is missing");
        return nullptr;
    }
    return Create(picture.size, {.mipmaps = true}, std::as_bytes(std::span(picture.pixels)));
}

} // namespace Engine
