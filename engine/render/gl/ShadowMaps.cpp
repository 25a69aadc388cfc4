#include "engine/render/gl/ShadowMaps.h"

#include "engine/render/gl/GraphicsDevice.h"

#include <epoxy/gl.h>

namespace Engine {
namespace {

constexpr int Coarser = 4; ///< the copy, each way

/// A framebuffer without colours, which is bound then.
uint32_t DepthAlone()
{
    uint32_t framebuffer;
    glGenFramebuffers(1, &framebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    const GLenum none = GL_NONE;
    glDrawBuffers(1, &none);
    glReadBuffer(GL_NONE);
    return framebuffer;
}

} // namespace

void ShadowMaps::Open(GraphicsDevice& device)
{
    if (fine.texture)
        return;
    fine = Make(CellPicture::ShadowSize, GL_LINEAR);
    coarse = Make(CellPicture::ShadowSize / Coarser, GL_NEAREST); // for many looks at once, of which no single one shows
    std::ranges::generate(standing, MakeStanding);
    device.Share("ShadowMaps", fine.texture);
    device.Share("CoarseShadowMaps", coarse.texture);
}

ShadowMaps::Maps ShadowMaps::Make(int size, int filter)
{
    Maps maps;
    glGenTextures(1, &maps.texture);
    glBindTexture(GL_TEXTURE_2D_ARRAY, maps.texture);
    glTexImage3D(GL_TEXTURE_2D_ARRAY, 0, GL_DEPTH_COMPONENT32F, size, size, CellPicture::ShadowMaps, 0, GL_DEPTH_COMPONENT,
                 GL_FLOAT, nullptr);
    glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_MIN_FILTER, filter);
    glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_MAG_FILTER, filter);
    glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
    glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_COMPARE_FUNC, GL_GEQUAL); // depth is reversed: lit is what lies no farther
    maps.framebuffer = DepthAlone();
    return maps;
}

ShadowMaps::Maps ShadowMaps::MakeStanding()
{
    Maps maps;
    glGenTextures(1, &maps.texture);
    glBindTexture(GL_TEXTURE_2D, maps.texture);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_DEPTH_COMPONENT32F, CellPicture::ShadowSize, CellPicture::ShadowSize, 0, GL_DEPTH_COMPONENT,
                 GL_FLOAT, nullptr);
    for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        glTexParameteri(GL_TEXTURE_2D, filter, GL_NEAREST);
    maps.framebuffer = DepthAlone();
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, maps.texture, 0);
    return maps;
}

void ShadowMaps::Close()
{
    const auto close = [](Maps& maps) {
        glDeleteFramebuffers(1, &maps.framebuffer);
        glDeleteTextures(1, &maps.texture);
        maps = {};
    };
    close(fine);
    close(coarse);
    std::ranges::for_each(standing, close);
}

void ShadowMaps::Choose(uint32_t use, const Maps& maps, int map)
{
    glBindFramebuffer(use, maps.framebuffer);
    glFramebufferTextureLayer(use, GL_DEPTH_ATTACHMENT, maps.texture, 0, map);
}

void ShadowMaps::Scissor(Int2 from, Int2 to)
{
    glEnable(GL_SCISSOR_TEST);
    glScissor(from.x, from.y, to.x - from.x, to.y - from.y);
}

void ShadowMaps::BeginStanding(int map, Int2 from, Int2 to)
{
    glBindFramebuffer(GL_FRAMEBUFFER, standing[map].framebuffer);
    glViewport(0, 0, CellPicture::ShadowSize, CellPicture::ShadowSize);
    Scissor(from, to);
    GraphicsDevice::ReadyForOpaque();
    constexpr float Farthest = 0;
    glClearBufferfv(GL_DEPTH, 0, &Farthest);
}

void ShadowMaps::Begin(int map, const PictureTiles& renewed, const std::function<void()>& copy)
{
    constexpr Int2 Size{CellPicture::ShadowSize}, Tiles{PictureTiles::Columns, PictureTiles::Rows};
    open = map;
    from = Size, to = Int2{0};
    Choose(GL_FRAMEBUFFER, fine, map);
    glViewport(0, 0, Size.x, Size.y);
    GraphicsDevice::ReadyForOpaque();
    glDisable(GL_CULL_FACE);
    glDepthFunc(GL_ALWAYS);
    renewed.Each([&](Int2 first, Int2 end) {
        const Int2 corner = first * Size / Tiles, opposite = end * Size / Tiles;
        Scissor(corner, opposite);
        copy();
        from = glm::min(from, corner / Coarser), to = glm::max(to, (opposite + Coarser - 1) / Coarser);
    });
    glDisable(GL_SCISSOR_TEST);
    GraphicsDevice::ReadyForOpaque();
}

void ShadowMaps::End()
{
    Choose(GL_DRAW_FRAMEBUFFER, coarse, open);
    glBlitFramebuffer(from.x * Coarser, from.y * Coarser, to.x * Coarser, to.y * Coarser, from.x, from.y, to.x, to.y,
                      GL_DEPTH_BUFFER_BIT, GL_NEAREST);
}

std::vector<float> ShadowMaps::Farthest(int map, Int2 rows) const
{
    constexpr int Size = CellPicture::ShadowSize, Tiles = CellPicture::ShadowTiles, Tile = Size / Tiles;
    std::vector<float> depths(static_cast<size_t>(Size) * Tile * (rows.y - rows.x));
    glBindFramebuffer(GL_READ_FRAMEBUFFER, standing[map].framebuffer);
    glReadPixels(0, rows.x * Tile, Size, (rows.y - rows.x) * Tile, GL_DEPTH_COMPONENT, GL_FLOAT, depths.data());
    std::vector<float> farthest;
    for (size_t row = 0; row < depths.size(); row += static_cast<size_t>(Size) * Tile) {
        float* columns = &depths[row]; // the first line gathers what all others of its tiles have
        for (int line = 1; line < Tile; ++line)
            for (int x = 0; x < Size; ++x)
                columns[x] = std::min(columns[x], columns[x + line * Size]);
        for (int x = 0; x < Size; x += Tile)
            farthest.push_back(*std::min_element(columns + x, columns + x + Tile));
    }
    return farthest;
}

} // namespace Engine
