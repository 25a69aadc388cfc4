#pragma once
#include "game/pilot/Loot.h"

#include <array>
#include <vector>

namespace Korvane::Weapons {

/// The weapons that a pilot owns and has selected: plasma level, upgrades, guns and the stock of special missiles. Plain
/// concussion missiles are always there to select; the weapon counts them itself.
class Arsenal {
public:
    static constexpr int MaxPlasma = 4;
    static constexpr int GunTypes = 3, MissileTypes = 5;
    static constexpr std::array<int, MissileTypes> Racks{0, 8, 5, 5, 2}; ///< a full load, by `MissileType`

    int PlasmaLevel = 1; ///< 1..4
    bool Quad = false;
    bool Piercing = false;
    bool Cutter = false;
    bool Rail = false, Arc = false;
    GunType Gun = GunType::Plasma;
    MissileType Missile = MissileType::Concussion;

    static int FullRack(MissileType type) { return Racks[static_cast<size_t>(type)]; }
    static MissileType TypeOf(UpgradeId missile)
    {
        return static_cast<MissileType>(static_cast<int>(missile) - static_cast<int>(UpgradeId::Homing) + 1);
    }
    int Stock(MissileType type) const { return stock[static_cast<size_t>(type)]; }
    bool IsBasic() const;               ///< nothing in it is worth flying back for
    std::vector<Loot> Contents() const; ///< added to a new one, they make it the same

    bool Has(Loot loot) const;
    bool Owns(GunType gun) const;
    bool Owns(MissileType type) const { return type == MissileType::Concussion || Stock(type) > 0; }

    /// Answers with what was granted: an upgrade that one owns already turns into homing missiles.
    Loot Add(Loot loot);
    bool Take(MissileType type); ///< one missile out of the stock; false when there is none
    void GrantAll();
    void Merge(const Arsenal* other); ///< the better of both, and all missiles
    Arsenal Drop();                   ///< hands everything over and begins anew
    void Clear() { *this = Arsenal{}; }
    void ClearGuns();

    // On to the next that is owned; +1 or −1.
    void CycleGun(int direction);
    void CycleMissile(int direction);

private:
    std::array<int, MissileTypes> stock{};
};

} // namespace Korvane::Weapons
