#pragma once
#include "engine/render/FrameWriter.h"
#include "engine/render/gl/Rehearsal.h"

namespace Engine {

/// Something that a scene draws or may draw before long, as a flash or smoke: one for each program that this takes.
struct LikelyThing {
    std::shared_ptr<Material> material;
    std::shared_ptr<Mesh> mesh; ///< none: a line or a particle
    DrawBatch::Shape shape = DrawBatch::Shape::Mesh;
    bool lamps = false;

    Drawable Unseen(int view) const; ///< takes part in that view, but covers nothing of it
    std::string Name() const;        ///< of the program within its shader
};
/// `loose` are meshes that no renderer holds.
std::vector<LikelyThing> LikelyThings(std::vector<LikelyThing> loose);

/// What the scene of this frame needs that isn't compiled yet.
std::vector<Rehearsal::Sample> Samples(const FrameDescription& frame, std::span<const LikelyThing> things,
                                       const Rehearsal& rehearsal);

} // namespace Engine
