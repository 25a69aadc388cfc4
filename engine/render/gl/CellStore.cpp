#include "engine/render/gl/CellStore.h"

#include "engine/render/gl/GraphicsDevice.h"

#include <bit>
#include <epoxy/gl.h>
#include <utility>

namespace Engine {
namespace {

constexpr uint32_t FirstVertices = 1 << 19; ///< 8 MB: most levels fit

// The skins' texture is filled row by row, in steps, so that few rows hold a chunk's skin. Its edges are powers of two: the
// shader reckons with that. At first it holds all of a facility's.
constexpr uint32_t SkinWidth = 4096, SkinStep = CellStore::SkinStep, FirstSkinHeight = 1024;

constexpr uint32_t FirstPalettes = 32, Entries = 256;

uint32_t MakeTexture()
{
    uint32_t texture;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        glTexParameteri(GL_TEXTURE_2D, filter, GL_NEAREST);
    return texture;
}

/// r, g, b; smoothness and metallic in four bits each.
uint32_t PackedColor(const CellPalette::Entry& entry)
{
    const auto fourBits = [](uint32_t byte) { return (byte * 15 + 127) / 255; };
    return (entry.color & 0xFFFFFF) | fourBits(entry.color >> 24) << 28 | fourBits(entry.metallic) << 24;
}

} // namespace

void CellStore::Open(GraphicsDevice& with)
{
    device = &with;
    glGenVertexArrays(1, &layout);
    skins.resize(device->DrawsOnProcessor() ? 2 : 1);
    GrowVertices(FirstVertices);
    GrowSkins(FirstSkinHeight * SkinWidth / SkinStep);
    lights = MakeTexture();
    palettes.resize(FirstPalettes);
    SendPalettes();
    device->Share("CellLights", lights);
}

void CellStore::Close()
{
    glDeleteVertexArrays(1, &layout);
    glDeleteBuffers(1, &buffer);
    for (const Skins& one : skins)
        glDeleteTextures(1, &one.texture);
    glDeleteTextures(1, &lights);
    layout = buffer = lights = 0;
    skins.clear();
    turn = 0;
    copies.clear();
    palettes.clear();
    vertices.Clear();
    skinSteps.Clear();
}

void CellStore::BeginPicture()
{
    if (skins.size() == 1)
        return;
    turn ^= 1;
    FitSkins();
    for (const auto& chunk : std::exchange(due, {}))
        if (const auto late = chunk.lock())
            SendSkin(*late, copies[late.get()], RowOf(late->palette));
}

const CellStore::Copy& CellStore::Take(const std::shared_ptr<const CellChunk>& chunk)
{
    Copy& copy = copies[chunk.get()];
    if (!copy.original.expired())
        return copy;
    vertices.GiveBack(copy.first, copy.count); // of a chunk that is gone, and lay at the same address
    skinSteps.GiveBack(copy.firstSkin, copy.skinSteps);
    copy.original = chunk;
    const auto take = [this](BufferSpace& from, uint32_t length, auto&& grow) {
        uint32_t first = from.Take(length);
        if (first == BufferSpace::None) {
            Tidy(); // first: growing halts a flight
            first = from.Take(length);
        }
        if (first == BufferSpace::None) {
            grow(from.Size() + length);
            first = from.Take(length);
        }
        return first;
    };
    copy.count = static_cast<uint32_t>(chunk->vertices.size());
    copy.first = take(vertices, copy.count, [this](uint32_t size) { GrowVertices(size); });
    copy.skinSteps = static_cast<uint32_t>(chunk->skin.size() + SkinStep - 1) / SkinStep;
    copy.firstSkin = take(skinSteps, copy.skinSteps, [this](uint32_t size) { GrowSkins(size); });
    const uint32_t row = copy.palette = RowOf(chunk->palette);
    SendSkin(*chunk, copy, row);
    if (skins.size() > 1)
        due.push_back(chunk);

    corners.assign(chunk->vertices.begin(), chunk->vertices.end());
    for (CellVertex& corner : corners) {
        corner.skin += copy.firstSkin * SkinStep;
        corner.wear |= row << 16;
    }
    glBindBuffer(GL_ARRAY_BUFFER, buffer);
    glBufferSubData(GL_ARRAY_BUFFER, static_cast<GLintptr>(copy.first) * sizeof(CellVertex),
                    static_cast<GLsizeiptr>(corners.size() * sizeof(CellVertex)), corners.data());
    return copy;
}

void CellStore::Tidy()
{
    std::erase_if(copies, [&](auto& entry) {
        if (!entry.second.original.expired())
            return false;
        vertices.GiveBack(entry.second.first, entry.second.count);
        skinSteps.GiveBack(entry.second.firstSkin, entry.second.skinSteps);
        return true;
    });
}

// ---- Corners --------------------------------------------------------------------------------------------------------

/// A larger buffer with all that is in the old one.
void CellStore::GrowVertices(uint32_t atLeast)
{
    const uint32_t old = buffer, oldSize = vertices.Size();
    vertices.Grow(std::max(atLeast, oldSize * 2));
    glGenBuffers(1, &buffer);
    glBindBuffer(GL_ARRAY_BUFFER, buffer);
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(vertices.Size()) * sizeof(CellVertex), nullptr, GL_DYNAMIC_DRAW);
    if (old) {
        glBindBuffer(GL_COPY_READ_BUFFER, old);
        glCopyBufferSubData(GL_COPY_READ_BUFFER, GL_ARRAY_BUFFER, 0, 0, static_cast<GLsizeiptr>(oldSize) * sizeof(CellVertex));
        glDeleteBuffers(1, &old);
    }
    glBindVertexArray(layout);
    glEnableVertexAttribArray(0);
    glEnableVertexAttribArray(1);
    const auto at = [](size_t offset) { return reinterpret_cast<const void*>(offset); };
    glVertexAttribIPointer(0, 4, GL_UNSIGNED_SHORT, sizeof(CellVertex), at(offsetof(CellVertex, x)));
    glVertexAttribIPointer(1, 2, GL_UNSIGNED_INT, sizeof(CellVertex), at(offsetof(CellVertex, skin)));
}

// ---- Skins ----------------------------------------------------------------------------------------------------------

void CellStore::GrowSkins(uint32_t atLeast)
{
    skinSteps.Grow(std::bit_ceil(std::max(atLeast, skinSteps.Size() * 2)));
    FitSkins();
}

/// Makes this picture's texture as high as all skins need; the other one follows when its turn comes. It is copied within OpenGL:
/// to send all skins again would halt the flight for a third of a second.
void CellStore::FitSkins()
{
    Skins& now = skins[turn];
    const uint32_t rows = skinSteps.Size() / (SkinWidth / SkinStep);
    if (now.rows < rows) {
        const Skins before = std::exchange(now, {MakeTexture(), rows});
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RG32UI, SkinWidth, static_cast<GLsizei>(rows), 0, GL_RG_INTEGER, GL_UNSIGNED_INT,
                     nullptr);
        if (before.rows) {
            GLuint reader;
            glGenFramebuffers(1, &reader);
            glBindFramebuffer(GL_READ_FRAMEBUFFER, reader);
            glFramebufferTexture2D(GL_READ_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, before.texture, 0);
            glCopyTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, 0, 0, SkinWidth, static_cast<GLsizei>(before.rows));
            glDeleteFramebuffers(1, &reader);
            glDeleteTextures(1, &before.texture);
        }
    }
    device->Share("CellSkins", now.texture);
}

/// With the cells' colours, so that a pixel needn't look them up.
void CellStore::SendSkin(const CellChunk& chunk, const Copy& copy, uint32_t row)
{
    const uint32_t* color = &colors[row * Entries];
    texels.clear();
    // Parts of a face that lie under other faces show now and then, since all faces reach beyond their cells by a part of a
    // pixel. So they look like their neighbours, or black dots and lines would blink along the edges.
    constexpr uint32_t HalfOpen = 0x55;
    uint32_t shown = color[chunk.skin.empty() ? 0 : chunk.skin[0].number];
    for (const CellLook look : chunk.skin) {
        shown = look.number ? color[look.number] : shown;
        const uint32_t corners = look.number ? look.corners : HalfOpen;
        texels.push_back({shown, static_cast<uint32_t>(corners | look.heat << 8 | look.number << 16)});
    }
    texels.resize(static_cast<size_t>(copy.skinSteps) * SkinStep);
    glBindTexture(GL_TEXTURE_2D, skins[turn].texture);
    for (uint32_t done = 0; done < texels.size();) {
        const uint32_t at = copy.firstSkin * SkinStep + done, column = at % SkinWidth;
        const uint32_t count = std::min(static_cast<uint32_t>(texels.size()) - done, SkinWidth - column);
        glTexSubImage2D(GL_TEXTURE_2D, 0, static_cast<GLint>(column), static_cast<GLint>(at / SkinWidth),
                        static_cast<GLsizei>(count), 1, GL_RG_INTEGER, GL_UNSIGNED_INT, &texels[done]);
        done += count;
    }
}

// ---- Palettes -------------------------------------------------------------------------------------------------------

uint32_t CellStore::RowOf(const std::shared_ptr<const CellPalette>& palette)
{
    const auto isIt = [&](const auto& known) { return !known.owner_before(palette) && !palette.owner_before(known); };
    if (const auto known = std::find_if(palettes.begin(), palettes.end(), isIt); known != palettes.end())
        return static_cast<uint32_t>(known - palettes.begin());
    const auto free = std::find_if(palettes.begin(), palettes.end(), [](const auto& known) { return known.expired(); });
    const size_t row = free - palettes.begin();
    if (free == palettes.end())
        palettes.resize(row * 2);
    palettes[row] = palette;
    SendPalettes();
    return static_cast<uint32_t>(row);
}

void CellStore::SendPalettes()
{
    colors.resize(palettes.size() * Entries);
    std::vector<std::array<uint32_t, 2>> glows(colors.size()); // light, code
    for (size_t row = 0; row < palettes.size(); ++row)
        if (const auto palette = palettes[row].lock())
            for (size_t i = 0; i < Entries; ++i) {
                const CellPalette::Entry& entry = palette->entries[i];
                colors[row * Entries + i] = PackedColor(entry);
                glows[row * Entries + i] = {entry.emission, entry.code};
            }
    glBindTexture(GL_TEXTURE_2D, lights);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RG32UI, Entries, static_cast<GLsizei>(palettes.size()), 0, GL_RG_INTEGER, GL_UNSIGNED_INT,
                 glows.data());
}

} // namespace Engine
