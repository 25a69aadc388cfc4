#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <vector>

namespace Engine {
class MeshRenderer;
class PointLight;
} // namespace Engine
namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Gameplay {

/// A small tower in a forest dome, from which a virus spreads. Shooting out its core purges it, and so does its fall.
class FloatingCityVirusNode : public Component {
public:
    /// `conduits`: what leads its purple light away; they turn cyan once it is purged.
    static FloatingCityVirusNode& Build(SceneObject& parent, Vec3 floorPos, const std::string& label,
                                        std::vector<Ref<MeshRenderer>> conduits);

    bool Purged() const { return purged; }
    Vec3 Center() const;
    void CompletePurge();

private:
    void ShowPurged();

    Ref<Voxels::VoxelWorld> tower;
    Ref<PointLight> glow;
    std::vector<Ref<MeshRenderer>> conduits;
    std::string persistenceId;
    bool purged = false;
};

} // namespace Korvane::Gameplay
