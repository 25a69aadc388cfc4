#include "engine/gui/GlyphAtlas.h"

#include "engine/render/Texture.h"

namespace Engine {
namespace {

constexpr int Gap = 1; ///< keeps neighbours out of smoothed edges

} // namespace

void GlyphAtlas::Clear()
{
    height = FirstHeight;
    bottom = Gap;
    shelves.clear();
    texels.assign(static_cast<size_t>(Width) * height, 0);
    static constexpr std::array<uint8_t, 9> Solid = {255, 255, 255, 255, 255, 255, 255, 255, 255};
    Add({3, 3}, Solid); // the first picture; its middle is `White`
}

/// The shelf that wastes least height, if any fits without wasting a third.
GlyphAtlas::Shelf* GlyphAtlas::BestShelf(Int2 size)
{
    Shelf* best = nullptr;
    for (Shelf& shelf : shelves)
        if (shelf.height >= size.y && shelf.height * 2 <= size.y * 3 && shelf.used + size.x + Gap <= Width &&
            (!best || shelf.height < best->height))
            best = &shelf;
    return best;
}

std::optional<Int2> GlyphAtlas::FindRoom(Int2 size)
{
    Shelf* shelf = BestShelf(size);
    if (!shelf) {
        const int wanted = bottom + size.y + Gap;
        if (wanted > MostHeight || size.x + 2 * Gap > Width)
            return std::nullopt;
        while (wanted > height)
            height *= 2;
        texels.resize(static_cast<size_t>(Width) * height);
        shelf = &shelves.emplace_back(Shelf{bottom, size.y, Gap});
        bottom = wanted;
    }
    const Int2 at{shelf->used, shelf->top};
    shelf->used += size.x + Gap;
    return at;
}

std::optional<Int2> GlyphAtlas::Add(Int2 size, std::span<const uint8_t> coverage)
{
    const std::optional<Int2> at = FindRoom(size);
    if (!at)
        return at;
    for (int y = 0; y < size.y; ++y)
        std::copy_n(&coverage[static_cast<size_t>(y) * size.x], size.x, &texels[static_cast<size_t>(at->y + y) * Width + at->x]);
    changed = true;
    return at;
}

std::shared_ptr<Texture> GlyphAtlas::Picture()
{
    if (!changed)
        return texture;
    changed = false;
    const auto bytes = std::as_bytes(std::span(texels));
    if (texture && texture->Size().y == height)
        texture->Upload(bytes);
    else
        texture = Texture::Create({Width, height}, {.format = Texture::Format::White8}, bytes);
    return texture;
}

} // namespace Engine
