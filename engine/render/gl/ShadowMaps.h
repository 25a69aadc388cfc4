#pragma once
#include "engine/render/CellPicture.h"

namespace Engine {

class GraphicsDevice;

/// The shadow maps on OpenGL's side: one depth texture with a layer for each. A coarse copy of them serves who looks up many
/// places all over a map, and would else wait for memory most of the time.
class ShadowMaps {
public:
    void Open(GraphicsDevice& device); ///< does nothing if they are open
    void Close();
    /// Everything is drawn into this part of the map from now on, which is empty then.
    void Begin(int map, const CellPicture::Shadow& part);
    void End();
    /// The depth that light reaches in each tile of these rows.
    std::vector<float> Farthest(int map, Int2 rows) const;

private:
    struct Maps {
        uint32_t texture = 0, framebuffer = 0;
    };
    static Maps Make(int size, int filter);
    static void Choose(uint32_t use, const Maps& maps, int map);

    Maps fine, coarse;
    int open = 0;        ///< the map that is being drawn
    Int2 from{0}, to{0}; ///< the part of it, in the copy's pixels
};

} // namespace Engine
