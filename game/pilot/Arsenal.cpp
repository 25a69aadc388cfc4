#include "game/pilot/Arsenal.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace Korvane::Weapons {
namespace {

constexpr Loot InPlaceOfOwned{UpgradeId::Homing, 2};

/// What one has or has not, in the order of `UpgradeId` from `Quad` on.
constexpr bool Arsenal::*Flags[] = {&Arsenal::Quad, &Arsenal::Piercing, &Arsenal::Cutter, &Arsenal::Rail, &Arsenal::Arc};

constexpr bool Arsenal::*FlagOf(UpgradeId id) { return Flags[static_cast<int>(id) - static_cast<int>(UpgradeId::Quad)]; }

template <class Type> Type Next(Type from, int direction, int count)
{
    return static_cast<Type>((static_cast<int>(from) + direction + count) % count);
}

} // namespace

bool Arsenal::IsBasic() const
{
    return PlasmaLevel <= 1 && std::none_of(std::begin(Flags), std::end(Flags), [this](auto flag) { return this->*flag; }) &&
           std::accumulate(stock.begin(), stock.end(), 0) == 0;
}

std::vector<Loot> Arsenal::Contents() const
{
    std::vector<Loot> all;
    if (PlasmaLevel > 1)
        all.push_back({UpgradeId::Plasma, PlasmaLevel});
    for (UpgradeId id = UpgradeId::Quad; id <= UpgradeId::Mega; id = static_cast<UpgradeId>(static_cast<int>(id) + 1))
        if (const Loot one{id, 1}; one.IsMissile() ? Stock(TypeOf(id)) > 0 : Has(one))
            all.push_back({id, one.IsMissile() ? Stock(TypeOf(id)) : 1});
    return all;
}

bool Arsenal::Has(Loot loot) const
{
    if (loot.IsNone() || loot.IsMissile())
        return false;
    if (loot.id == UpgradeId::Plasma)
        return PlasmaLevel >= (loot.amount == Loot::NextLevel ? MaxPlasma : loot.amount);
    return this->*FlagOf(loot.id);
}

bool Arsenal::Owns(GunType gun) const { return gun == GunType::Plasma || (gun == GunType::Rail ? Rail : Arc); }

Loot Arsenal::Add(Loot loot)
{
    if (loot.IsNone())
        return loot;
    if (Has(loot))
        return Add(InPlaceOfOwned);
    if (loot.id == UpgradeId::Plasma) {
        PlasmaLevel = std::clamp(loot.amount == Loot::NextLevel ? PlasmaLevel + 1 : loot.amount, 1, MaxPlasma);
        return {UpgradeId::Plasma, PlasmaLevel};
    }
    if (loot.IsMissile())
        stock[static_cast<size_t>(TypeOf(loot.id))] += loot.amount;
    else
        this->*FlagOf(loot.id) = true;
    return loot;
}

bool Arsenal::Take(MissileType type)
{
    int& left = stock[static_cast<size_t>(type)];
    if (left <= 0)
        return false;
    if (--left == 0 && type == Missile)
        Missile = MissileType::Concussion;
    return true;
}

void Arsenal::GrantAll()
{
    PlasmaLevel = MaxPlasma;
    for (const auto flag : Flags)
        this->*flag = true;
    for (size_t i = 0; i < stock.size(); ++i)
        stock[i] = std::max(stock[i], Racks[i]);
}

void Arsenal::Merge(const Arsenal* other)
{
    if (!other)
        return;
    PlasmaLevel = std::max(PlasmaLevel, other->PlasmaLevel);
    for (const auto flag : Flags)
        this->*flag |= other->*flag;
    for (size_t i = 0; i < stock.size(); ++i)
        stock[i] += other->stock[i];
}

Arsenal Arsenal::Drop()
{
    Arsenal dropped = std::exchange(*this, Arsenal{});
    dropped.Gun = GunType::Plasma;
    dropped.Missile = MissileType::Concussion;
    return dropped;
}

void Arsenal::ClearGuns()
{
    Rail = Arc = false;
    Gun = GunType::Plasma;
}

void Arsenal::CycleGun(int direction)
{
    do
        Gun = Next(Gun, direction, GunTypes);
    while (!Owns(Gun));
}

void Arsenal::CycleMissile(int direction)
{
    do
        Missile = Next(Missile, direction, MissileTypes);
    while (!Owns(Missile));
}

} // namespace Korvane::Weapons
