#pragma once
#include "engine/render/CellPicture.h"

#include <functional>

namespace Engine {

class GraphicsDevice;

/// The shadow maps on OpenGL's side: one depth texture with a layer for each. A coarse copy of them serves who looks up many
/// places all over a map, and would else wait for memory most of the time. The shadows of what stands still lie in textures of
/// their own, from which each map begins.
class ShadowMaps {
public:
    void Open(GraphicsDevice& device); ///< does nothing if they are open
    void Close();
    /// What stands still is drawn into this part of the map from now on, which is empty then.
    void BeginStanding(int map, Int2 from, Int2 to);
    uint32_t Standing(int map) const { return standing[map].texture; }
    /// All else is drawn into the map from now on, after `copy` has laid over these tiles what stands still.
    void Begin(int map, const PictureTiles& renewed, const std::function<void()>& copy);
    void End();
    /// The depth that light reaches in each tile of these rows.
    std::vector<float> Farthest(int map, Int2 rows) const;

private:
    struct Maps {
        uint32_t texture = 0, framebuffer = 0;
    };
    static Maps Make(int size, int filter);
    static Maps MakeStanding();
    static void Choose(uint32_t use, const Maps& maps, int map);
    static void Scissor(Int2 from, Int2 to);

    Maps fine, coarse;
    std::array<Maps, CellPicture::ShadowMaps> standing;
    int open = 0;        ///< the map that is being drawn
    Int2 from{0}, to{0}; ///< the part of it, in the copy's pixels
};

} // namespace Engine
