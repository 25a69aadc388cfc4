#pragma once
#include "engine/render/CellPicture.h"

namespace Engine {

class GraphicsDevice;

/// The shadow maps on OpenGL's side. The shadows of what stands still are kept in one depth texture with a layer for each map.
/// All others are drawn over and over: they lie in a texture of their own, a quarter of it for each map, so that nothing has to
/// be copied, and all maps are one piece of work. Shaders that look up many places all over a map read a coarse copy of the kept
/// shadows, since they would wait for memory most of the time.
class ShadowMaps {
public:
    void Open(GraphicsDevice& device); ///< does nothing if they are open
    void Close();
    /// What stands still is drawn into this part of the map from now on, which is empty then.
    void BeginStanding(int map, Int2 from, Int2 to);
    void EndStanding();
    /// All else is drawn into the map from now on, which has none of it then.
    void BeginMoving(int map);
    void EndMoving();
    /// The depth that light reaches in each tile of these rows.
    std::vector<float> Farthest(int map, Int2 rows) const;

private:
    struct Maps {
        uint32_t texture = 0, framebuffer = 0;
    };
    static Maps Make(int size, int layers, int filter);
    static void Choose(uint32_t use, const Maps& maps, int map);
    static void Empty(Int2 from, Int2 to);

    Maps standing, coarse, moving;
    int open = 0;        ///< the map that is being drawn
    Int2 from{0}, to{0}; ///< the part of it
};

} // namespace Engine
