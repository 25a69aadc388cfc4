#include "engine/render/gl/ShadowMaps.h"

#include "engine/render/gl/GraphicsDevice.h"

#include <epoxy/gl.h>

namespace Engine {

void ShadowMaps::Open(GraphicsDevice& device)
{
    if (texture)
        return;
    constexpr int Size = CellPicture::ShadowSize;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D_ARRAY, texture);
    glTexImage3D(GL_TEXTURE_2D_ARRAY, 0, GL_DEPTH_COMPONENT32F, Size, Size, CellPicture::ShadowMaps, 0, GL_DEPTH_COMPONENT,
                 GL_FLOAT, nullptr);
    glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
    glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_COMPARE_FUNC, GL_GEQUAL); // depth is reversed: lit is what lies no farther
    glGenFramebuffers(1, &framebuffer);
    device.Share("ShadowMaps", GL_TEXTURE_2D_ARRAY, texture);
}

void ShadowMaps::Close()
{
    glDeleteFramebuffers(1, &framebuffer);
    glDeleteTextures(1, &texture);
    texture = framebuffer = 0;
}

void ShadowMaps::Begin(int map, const CellPicture::Shadow& part)
{
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glFramebufferTextureLayer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, texture, 0, map);
    const GLenum none = GL_NONE;
    glDrawBuffers(1, &none);
    glReadBuffer(GL_NONE);
    glViewport(0, 0, CellPicture::ShadowSize, CellPicture::ShadowSize);
    glEnable(GL_SCISSOR_TEST);
    glScissor(part.from.x, part.from.y, part.to.x - part.from.x, part.to.y - part.from.y);
    GraphicsDevice::ReadyForOpaque();
    constexpr float Farthest = 0;
    glClearBufferfv(GL_DEPTH, 0, &Farthest);
}

void ShadowMaps::End() { glDisable(GL_SCISSOR_TEST); }

} // namespace Engine
