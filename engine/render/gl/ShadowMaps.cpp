#include "engine/render/gl/ShadowMaps.h"

#include "engine/render/gl/GraphicsDevice.h"

#include <epoxy/gl.h>

namespace Engine {
namespace {

constexpr int Coarser = 4; ///< the copy, each way

} // namespace

void ShadowMaps::Open(GraphicsDevice& device)
{
    if (fine.texture)
        return;
    fine = Make(CellPicture::ShadowSize, GL_LINEAR);
    coarse = Make(CellPicture::ShadowSize / Coarser, GL_NEAREST); // for many looks at once, of which no single one shows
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
    glGenFramebuffers(1, &maps.framebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, maps.framebuffer);
    const GLenum none = GL_NONE;
    glDrawBuffers(1, &none);
    glReadBuffer(GL_NONE);
    return maps;
}

void ShadowMaps::Close()
{
    for (Maps* maps : {&fine, &coarse}) {
        glDeleteFramebuffers(1, &maps->framebuffer);
        glDeleteTextures(1, &maps->texture);
        *maps = {};
    }
}

void ShadowMaps::Choose(uint32_t use, const Maps& maps, int map)
{
    glBindFramebuffer(use, maps.framebuffer);
    glFramebufferTextureLayer(use, GL_DEPTH_ATTACHMENT, maps.texture, 0, map);
}

void ShadowMaps::Begin(int map, const CellPicture::Shadow& part)
{
    open = map;
    from = part.from / Coarser, to = (part.to + Coarser - 1) / Coarser;
    Choose(GL_FRAMEBUFFER, fine, map);
    glViewport(0, 0, CellPicture::ShadowSize, CellPicture::ShadowSize);
    glEnable(GL_SCISSOR_TEST);
    glScissor(part.from.x, part.from.y, part.to.x - part.from.x, part.to.y - part.from.y);
    GraphicsDevice::ReadyForOpaque();
    constexpr float Farthest = 0;
    glClearBufferfv(GL_DEPTH, 0, &Farthest);
}

void ShadowMaps::End()
{
    glDisable(GL_SCISSOR_TEST);
    Choose(GL_DRAW_FRAMEBUFFER, coarse, open);
    glBlitFramebuffer(from.x * Coarser, from.y * Coarser, to.x * Coarser, to.y * Coarser, from.x, from.y, to.x, to.y,
                      GL_DEPTH_BUFFER_BIT, GL_NEAREST);
}

std::vector<float> ShadowMaps::Farthest(int map, Int2 rows) const
{
    constexpr int Size = CellPicture::ShadowSize, Tiles = CellPicture::ShadowTiles, Tile = Size / Tiles;
    std::vector<float> depths(static_cast<size_t>(Size) * Tile * (rows.y - rows.x));
    Choose(GL_READ_FRAMEBUFFER, fine, map);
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
