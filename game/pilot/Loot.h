#pragma once
#include "game/common/Korvane.h"

#include <functional>
#include <string>

namespace Korvane::Weapons {

// clang-format off
enum class UpgradeId : int {
    None,
    Plasma, Quad, Piercing, Cutter, ///< last for the whole run
    Rail, Arc,                      ///< guns
    Homing, Cluster, Guided, Mega   ///< missiles
};
// clang-format on

enum class GunType : int { Plasma, Rail, Arc };
enum class MissileType : int { Concussion, Homing, Cluster, Guided, Mega };

/// One upgrade, gun or handful of missiles, as pickups, bosses and wrecks carry it.
struct Loot {
    static constexpr int NextLevel = 0; ///< as an amount of plasma: one level more

    UpgradeId id = UpgradeId::None;
    int amount = 0; ///< plasma level to reach, or number of missiles

    bool IsNone() const { return id == UpgradeId::None; }
    bool IsPermanent() const { return id >= UpgradeId::Plasma && id <= UpgradeId::Cutter; }
    bool IsGun() const { return id == UpgradeId::Rail || id == UpgradeId::Arc; }
    bool IsMissile() const { return id >= UpgradeId::Homing; }

    std::string Label() const; ///< what the pilot reads on picking it up
    std::string Text() const;  ///< for logs
    bool operator==(const Loot&) const = default;
};

} // namespace Korvane::Weapons

template <> struct std::hash<Korvane::Weapons::Loot> {
    size_t operator()(Korvane::Weapons::Loot loot) const
    {
        return static_cast<size_t>(loot.amount ^ static_cast<int>(loot.id) * 397);
    }
};
