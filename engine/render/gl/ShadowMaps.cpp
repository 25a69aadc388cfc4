#include "engine/render/gl/ShadowMaps.h"

#include "engine/render/gl/GraphicsDevice.h"

#include <epoxy/gl.h>

namespace Engine {
namespace {

constexpr int Coarser = 4; ///< how many times coarser the copy is, each way
/// Pixels of the maps of moving things, whose edges nobody looks at closely.
constexpr int MovingSize = CellPicture::ShadowSize / 2;
constexpr int Across = 2; ///< maps side by side in their texture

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
    if (standing.texture)
        return;
    standing = Make(CellPicture::ShadowSize, CellPicture::ShadowMaps, GL_LINEAR);
    coarse = Make(CellPicture::ShadowSize / Coarser, CellPicture::ShadowMaps, GL_NEAREST); // no single look at it shows
    moving = Make(MovingSize * Across, 0, GL_LINEAR);
    device.Share("StandingShadows", standing.texture);
    device.Share("CoarseShadows", coarse.texture);
    device.Share("MovingShadows", moving.texture);
}

/// Without layers it is a plain texture.
ShadowMaps::Maps ShadowMaps::Make(int size, int layers, int filter)
{
    const GLenum kind = layers ? GL_TEXTURE_2D_ARRAY : GL_TEXTURE_2D;
    Maps maps;
    glGenTextures(1, &maps.texture);
    glBindTexture(kind, maps.texture);
    if (layers)
        glTexImage3D(kind, 0, GL_DEPTH_COMPONENT32F, size, size, layers, 0, GL_DEPTH_COMPONENT, GL_FLOAT, nullptr);
    else
        glTexImage2D(kind, 0, GL_DEPTH_COMPONENT32F, size, size, 0, GL_DEPTH_COMPONENT, GL_FLOAT, nullptr);
    glTexParameteri(kind, GL_TEXTURE_MIN_FILTER, filter);
    glTexParameteri(kind, GL_TEXTURE_MAG_FILTER, filter);
    glTexParameteri(kind, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(kind, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glTexParameteri(kind, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
    glTexParameteri(kind, GL_TEXTURE_COMPARE_FUNC, GL_GEQUAL); // depth is reversed: lit is what lies no farther
    maps.framebuffer = DepthAlone();
    if (!layers)
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, kind, maps.texture, 0);
    return maps;
}

void ShadowMaps::Close()
{
    for (Maps* maps : {&standing, &coarse, &moving}) {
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

/// Nothing is drawn beyond this part, and nothing is in it yet.
void ShadowMaps::Empty(Int2 from, Int2 to)
{
    glEnable(GL_SCISSOR_TEST);
    glScissor(from.x, from.y, to.x - from.x, to.y - from.y);
    GraphicsDevice::ReadyForOpaque();
    constexpr float Farthest = 0;
    glClearBufferfv(GL_DEPTH, 0, &Farthest);
}

void ShadowMaps::BeginStanding(int map, Int2 corner, Int2 opposite)
{
    open = map, from = corner, to = opposite;
    Choose(GL_FRAMEBUFFER, standing, map);
    glViewport(0, 0, CellPicture::ShadowSize, CellPicture::ShadowSize);
    Empty(from, to);
}

void ShadowMaps::EndStanding()
{
    glDisable(GL_SCISSOR_TEST);
    from = from / Coarser, to = (to + Coarser - 1) / Coarser;
    Choose(GL_DRAW_FRAMEBUFFER, coarse, open);
    glBlitFramebuffer(from.x * Coarser, from.y * Coarser, to.x * Coarser, to.y * Coarser, from.x, from.y, to.x, to.y,
                      GL_DEPTH_BUFFER_BIT, GL_NEAREST);
}

void ShadowMaps::BeginMoving(int map)
{
    const Int2 corner = Int2(map % Across, map / Across) * MovingSize;
    glBindFramebuffer(GL_FRAMEBUFFER, moving.framebuffer);
    glViewport(corner.x, corner.y, MovingSize, MovingSize);
    Empty(corner, corner + MovingSize);
    glEnable(GL_POLYGON_OFFSET_FILL);
    glPolygonOffset(-1, 0); // these pixels are larger: where light grazes a surface, it would shade itself
}

void ShadowMaps::EndMoving()
{
    glDisable(GL_SCISSOR_TEST);
    glDisable(GL_POLYGON_OFFSET_FILL);
}

std::vector<float> ShadowMaps::Farthest(int map, Int2 rows) const
{
    constexpr int Size = CellPicture::ShadowSize, Tiles = CellPicture::ShadowTiles, Tile = Size / Tiles;
    std::vector<float> depths(static_cast<size_t>(Size) * Tile * (rows.y - rows.x));
    Choose(GL_READ_FRAMEBUFFER, standing, map);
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
