#include "engine/render/Texture.h"

#include "engine/core/Log.h"
#include "engine/core/Resources.h"
#include "engine/render/FrameDescription.h"
#include "engine/render/Png.h"

#include <atomic>

namespace Engine {

size_t Texture::Bytes() const
{
    static constexpr size_t Sizes[] = {4, 16, 1}; // in the order of Format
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
    // Memory that drawing is done with serves again: to fetch as much anew takes far longer than the copy.
    if (!before || before.use_count() > 1)
        before = std::make_shared<std::vector<std::byte>>();
    std::atomic_thread_fence(std::memory_order_acquire);
    from = from.first(std::min(from.size(), Bytes()));
    before->reserve(Bytes());
    before->assign(from.begin(), from.end());
    before->resize(Bytes()); // what is missing stays black
    std::swap(pixels, before);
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
