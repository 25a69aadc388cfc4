#pragma once
#include "engine/core/Math.h"
#include "engine/render/PictureTiles.h"

#include <array>
#include <cstdint>

namespace Engine {

class GpuPrograms;
class GpuStore;

/// The pictures between the scene and the screen: the scene's light and depth at its own resolution, half-sized ones for
/// effects, and the spreading glow of what is bright.
class PostChain {
public:
    struct Target {
        Int2 size{0};
        uint32_t framebuffer = 0, color = 0;
    };

    void Resize(Int2 size);
    void Close();

    const Target& Scene() const { return scene; }
    uint32_t Depth() const { return depth; }
    /// The scene without its depth buffer, for who reads that.
    uint32_t WithoutDepth() const { return withoutDepth; }
    const Target& Effect(int which, bool halfSize); ///< 0 or 1

    /// Spreads these parts of the first effect's picture over the scene, blended by its alpha. Leaves the scene bound, with its
    /// depth.
    void LaySoft(GpuPrograms& programs, const GpuStore& store, const PictureTiles& parts);
    void Glow(GpuPrograms& programs, const GpuStore& store);
    /// Develops the scene's light into a picture of any size, and leaves that bound.
    void Develop(GpuPrograms& programs, const GpuStore& store, const Target& screen, bool glows, float distortion);

private:
    Target Make(Int2 size, bool asShown = false) const; ///< light of any strength, or colours as the screen shows them
    void Drop(Target& target) const;

    Target scene;
    uint32_t depth = 0, withoutDepth = 0;
    std::array<Target, 2> effects;
    Target bright, wide, glow; ///< what shines; the same once more, smaller; what both spread
    Target developed;          ///< as the screen shows it, not yet enlarged
};

} // namespace Engine
