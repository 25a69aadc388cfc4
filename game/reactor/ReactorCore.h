#pragma once
#include "engine/core/Component.h"
#include "engine/core/Event.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <string>

namespace Engine {
class AudioSource;
class Light;
} // namespace Engine
namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Gameplay {

class ScanTarget;

/// Makes a voxel world the destructible heart of a level: it glows and hums until its core is shot out, then blows up
/// once. Most missions turn on that moment. The cores themselves are built in ReactorCoreBuilders.cpp.
class ReactorCore : public Component {
public:
    static constexpr Int3 BaseSize{13, 19, 13}; ///< cells of the standard column at scale 1
    static constexpr float Vs = 0.25f;          ///< metres a cell

    Vec3 centerLocal{0};
    std::string label = "REACTOR CORE";
    Color blastColor{0.72f, 0.18f, 1, 1};
    float glowBase = 2.5f, glowPulse = 1.2f;
    Event<ReactorCore&> Destroyed; ///< the last thing that its detonation does
    bool IsDestroyed = false;

    /// Raised for every core just before its own `Destroyed`: what it held up begins to fall, its guards leave their posts.
    inline static Event<ReactorCore&> Blown;
    /// A core wants guards: the object they belong under, where the core is, the radius of their orbit, how many.
    inline static Event<SceneObject&, Vec3, float, int> WantsGuards;

    /// The standard column, standing on a point of the floor.
    static ReactorCore& Build(SceneObject& root, Vec3 floorPoint, float scale);
    /// A stack of servers that hangs from the ceiling down to `bottomY`. Once its ring of data cores is shot out, all of
    /// it comes down.
    static ReactorCore& BuildServerCore(SceneObject& root, Vec3 ceilingCenter, float bottomY, uint32_t seed,
                                        const std::string& objectiveLabel);
    /// Makes a point of the fusion spire the objective. It does not break by itself: what cuts it loose detonates it.
    static ReactorCore& AttachFusionCore(Voxels::VoxelWorld& spire, Vec3 coreWorld);
    /// Makes a chamber that holds data cores the objective, with two guards about it.
    static ReactorCore& AttachChamberCore(Voxels::VoxelWorld& host, Vec3 coreWorld, const std::string& objectiveLabel);

    Vec3 Center() const;
    const std::string& Label() const { return label; }
    void LightCool(Color color); ///< another light, and none from its data cores
    /// From now on the core rides on another object, light and marker with it, until that one is gone.
    void Follow(SceneObject* carrier, Vec3 local);
    void Detonate(Vec3 corePos); ///< once; later calls do nothing

protected:
    void Created() override;
    void Started() override;
    void Update() override;

private:
    /// What its builders do last: the lamp in it and the marker that leads the pilot to it.
    void Light(const std::string& lampName, Vec3 at, Color color, float range, float intensity);
    void Mark();
    void MakeObjective();

    Ref<Engine::Light> glow;
    Ref<SceneObject> pips; ///< marks that show where to aim; they go with the core's light
    Ref<AudioSource> hum;
    Ref<ScanTarget> scan, followScan; ///< on its host; on what it rides on
    Ref<SceneObject> follow;
    Vec3 followLocal{0};
};

} // namespace Korvane::Gameplay
