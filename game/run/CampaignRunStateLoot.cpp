#include "game/run/CampaignRunState.h"

#include "game/run/UpgradePlan.h"

namespace Korvane::Gameplay {

using Weapons::Loot;
using Weapons::UpgradeId;

/// FNV-1a over the text's UTF-16 units, folded once: stored runs rely on it.
int CampaignRunState::StableHash(std::string_view text)
{
    uint32_t hash = 2166136261u;
    const auto add = [&](uint32_t unit) { hash = (hash ^ unit) * 16777619u; };
    for (size_t i = 0; i < text.size();) {
        const auto lead = static_cast<uint8_t>(text[i]);
        const size_t length = lead < 0x80 ? 1 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
        uint32_t code = length == 1 ? lead : lead & (0x7F >> length);
        for (size_t next = i + 1; next < std::min(i + length, text.size()); ++next)
            code = code << 6 | (static_cast<uint8_t>(text[next]) & 0x3F);
        i += length;
        if (code < 0x10000) {
            add(code);
        } else {
            add(0xD800 + ((code - 0x10000) >> 10));
            add(0xDC00 + ((code - 0x10000) & 0x3FF));
        }
    }
    return static_cast<int>(hash ^ hash >> 15);
}

bool CampaignRunState::Owns(Loot loot) const
{
    return arsenal.Has(loot) ||
           std::ranges::any_of(wrecks, [&](const auto& wreck) { return IsHere(*wreck) && wreck->contents.Has(loot); }) ||
           (!loot.IsMissile() && std::ranges::any_of(pendingLoot, [&](const auto& pending) {
               return pending->loot.id == loot.id && pending->loot.amount >= loot.amount;
           }));
}

Loot CampaignRunState::CatchUpGun() const
{
    if (arsenal.PlasmaLevel < 2)
        return {UpgradeId::Plasma, Loot::NextLevel};
    if (const Loot quad{UpgradeId::Quad, 1}; !Owns(quad) && GlobalDifficultyTier() >= 2)
        return quad;
    return {};
}

/// Whether another place of this sector yields more than missiles.
bool CampaignRunState::HasSectorUpgrade(const std::string& except, bool secretsOnly) const
{
    const std::string sector = SectorKey();
    return std::ranges::any_of(rolledLoot, [&](const auto& rolled) {
        return rolled.first != except && rolled.first.starts_with(sector) &&
               (!secretsOnly || secretRolls.contains(rolled.first)) && !rolled.second.IsMissile();
    });
}

bool CampaignRunState::SecretCatchUpTaken(const std::string& except) const { return HasSectorUpgrade(except, true); }

Loot CampaignRunState::RoomLoot(const std::string& key, bool secret)
{
    if (claimed.contains(key))
        return {};
    if (secret)
        secretRolls.insert(key);
    const Loot catchUp = CatchUpGun();
    const bool catchesUp = !catchUp.IsNone() && !(secret && SecretCatchUpTaken(key));
    if (const auto rolled = rolledLoot.find(key); rolled != rolledLoot.end()) {
        if (rolled->second.IsMissile() && catchesUp)
            rolled->second = catchUp;
        return rolled->second;
    }
    const int seed = StableHash(key);
    const auto owns = [this](Loot loot) { return Owns(loot); };
    const Loot loot = catchesUp ? catchUp
                      : secret  ? UpgradePlan::SecretLoot(owns, GlobalDifficultyTier(), seed, !HasSectorUpgrade({}, false))
                                : UpgradePlan::KeycardLoot(seed);
    return rolledLoot[key] = loot;
}

Loot CampaignRunState::ArmoryLoot(const std::string& key, UpgradeId preferred)
{
    if (claimed.contains(key))
        return {};
    const Loot catchUp = CatchUpGun();
    const auto instead = [&](Loot loot) {
        return arsenal.PlasmaLevel < 2 || (loot.IsMissile() && !catchUp.IsNone()) ? catchUp : loot;
    };
    if (const auto rolled = rolledArmory.find(key); rolled != rolledArmory.end())
        return rolled->second = instead(rolled->second);

    const auto unlessOwned = [&](Loot otherwise) {
        const Loot wanted{preferred, 1};
        return Owns(wanted) ? otherwise : wanted;
    };
    const auto choose = [&]() -> Loot {
        switch (preferred) {
        case UpgradeId::Plasma:
            return arsenal.PlasmaLevel < Weapons::Arsenal::MaxPlasma ? Loot{UpgradeId::Plasma, Loot::NextLevel}
                                                                     : Loot{UpgradeId::Cluster, 3};
        case UpgradeId::Quad:
        case UpgradeId::Rail: return unlessOwned({UpgradeId::Homing, 4});
        case UpgradeId::Cutter: return unlessOwned({UpgradeId::Guided, 3});
        case UpgradeId::Arc: return unlessOwned({UpgradeId::Cluster, 3});
        case UpgradeId::Homing:
        case UpgradeId::Cluster:
        case UpgradeId::Guided: return {preferred, 4};
        default: return {preferred, 1};
        }
    };
    return rolledArmory[key] = instead(choose());
}

Loot CampaignRunState::GrantBossReward(std::string_view bossId, const std::string& scene, Vec3 position,
                                       std::shared_ptr<PendingLoot>& pending)
{
    const std::string prefix = SectorKey() + "boss:", key = prefix + std::string(bossId);
    const auto kill =
        static_cast<int>(std::ranges::count_if(claimed, [&](const std::string& claim) { return claim.starts_with(prefix); }));
    const Loot loot = UpgradePlan::BossReward([this](Loot l) { return Owns(l); }, GlobalDifficultyTier(), kill, CompletedTiers(),
                                              claimed.contains(key));
    claimed.insert(key);
    pending = nullptr;
    if (!loot.IsNone())
        pending = pendingLoot.emplace_back(std::make_shared<PendingLoot>(PendingLoot{Here(scene), position, loot}));
    return loot;
}

} // namespace Korvane::Gameplay
