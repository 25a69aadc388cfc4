#pragma once
#include "game/common/Korvane.h"

namespace Korvane::Weapons {

/// Something that blows up when it is hit: a canister, a tank, an energy pedestal. Stands beside the voxel world of its body,
/// which is marked `IsVolatileProp`.
class IVolatileProp {
public:
    virtual ~IVolatileProp() = default;
    virtual bool Spent() const = 0;       ///< it has blown up
    virtual float KillRadius() const = 0; ///< metres
    virtual void Detonate() = 0;          ///< once; later calls do nothing
};

} // namespace Korvane::Weapons
