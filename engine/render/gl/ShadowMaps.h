#pragma once
#include "engine/render/CellPicture.h"

namespace Engine {

class GraphicsDevice;

/// The shadow maps on OpenGL's side: one depth texture with a layer for each. Made when the first lamp asks for one.
class ShadowMaps {
public:
    void Open(GraphicsDevice& device); ///< does nothing if they are open
    void Close();
    /// Everything is drawn into this part of the map from now on, which is empty then.
    void Begin(int map, const CellPicture::Shadow& part);
    void End();

private:
    uint32_t texture = 0, framebuffer = 0;
};

} // namespace Engine
