#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

namespace Engine {
class CubeBody;
class MeshRenderer;
} // namespace Engine

namespace Korvane::FX {

class VoxelDebrisPool;

/// One cube of the debris pool. It glows with heat and with its material's own light, cools, shrinks and goes back.
class Debris : public Component {
public:
    struct Look {
        Color albedo{1}, emission{0};
        float glow = 0;        ///< heat at the start, 0..1
        float coolSeconds = 1; ///< until its material's light is dead
        float hotSeconds = 1;  ///< until its heat is gone
        bool white = false;
    };

    void Setup(VoxelDebrisPool& owner, CubeBody& itsBody, MeshRenderer& itsRenderer);
    void Launch(Vec3 position, Quat rotation, Vec3 velocity, Vec3 spin, float edge, const Look& itsLook, float lifeSeconds);
    CubeBody& Body() const { return *body; }
    /// What heat adds to a surface's light.
    static Color Molten(float heat, bool white);

protected:
    void Update() override;

private:
    float ShareShown() const;
    void ApplyColors();

    Ref<VoxelDebrisPool> pool;
    Ref<CubeBody> body;
    Ref<MeshRenderer> renderer;
    Look look;
    float age = 0, life = 0, size = 0;
    bool settled = false; ///< its colours won't change any more
};

} // namespace Korvane::FX
