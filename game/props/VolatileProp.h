#pragma once
#include "engine/core/Component.h"
#include "game/blast/IVolatileProp.h"
#include "game/props/PropSpec.h"

#include <vector>

namespace Engine {
class Light;
}
namespace Korvane::Voxels {
class VoxelWorld;
}

namespace Korvane::Facility {

/// Makes a prop blow up, once, when its core is shot out: drums and silos at the first cell they lose. The blast digs a crater,
/// bites into everything around, hurts drones and pilots in its sight, and leaves an arc. Flying pieces are in
/// VolatilePropWreck.cpp.
class VolatileProp : public Component, public Weapons::IVolatileProp {
public:
    inline static std::vector<Ref<VolatileProp>> All; ///< entries may have gone

    /// Does nothing for a kind that holds no energy. `glow` goes out with it.
    static void Arm(Voxels::VoxelWorld& body, const PropSpec& prop, Light* glow);
    static void ArmCanister(Voxels::VoxelWorld& body); ///< a small one that is no prop

    bool Spent() const override { return spent; }
    float KillRadius() const override;
    void Detonate() override;

protected:
    void Destroyed() override { std::erase(All, this); }

private:
    struct Charge;
    static const Charge* ChargeOf(PropKind kind);
    static void Arm(Voxels::VoxelWorld& body, const PropSpec& prop, Light* glow, const Charge& charge);

    bool IsCanister() const { return kind != PropKind::EnergyPedestal; }
    void Explode(Vec3 core);
    void Show(Vec3 core) const;
    void Break(Vec3 core);

    Ref<Voxels::VoxelWorld> body;
    Ref<Light> glow;
    PropKind kind = PropKind::FuelTank;
    const Charge* charge = nullptr;
    Color color{1};
    bool spent = false;
};

} // namespace Korvane::Facility
