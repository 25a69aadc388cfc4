#pragma once
#include "engine/render/MeshRenderer.h"
#include "game/fx/KorvaneMaterials.h"

#include <string>

namespace Korvane::FX {

/// A plain glowing shape without a shadow, added as a child. Pickups, keys and rings are made of several.
struct GlowPart {
    std::string name = "Part";
    Vec3 size{1};
    Vec3 at{0};
    Quat turn{1, 0, 0, 0};
    std::shared_ptr<Mesh> mesh = KorvaneMaterials::UnitCube();

    MeshRenderer& AddTo(SceneObject& parent, const std::shared_ptr<Material>& material) const;
};

} // namespace Korvane::FX
