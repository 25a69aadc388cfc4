#include "game/pilot/Loot.h"

#include <fmt/format.h>

namespace Korvane::Weapons {
namespace {

constexpr const char* Names[] = {"None", "Plasma", "Quad",    "Piercing", "Cutter", "Rail",
                                 "Arc",  "Homing", "Cluster", "Guided",   "Mega"};

const char* NameOf(UpgradeId id) { return Names[static_cast<int>(id)]; }

std::string InCapitals(std::string text)
{
    for (char& c : text)
        if (c >= 'a' && c <= 'z') // whatever the pilot's language makes of an i
            c += 'A' - 'a';
    return text;
}

} // namespace

std::string Loot::Label() const
{
    switch (id) {
    case UpgradeId::None: return {};
    case UpgradeId::Plasma: return amount == NextLevel ? "PLASMA +1" : fmt::format("PLASMA LEVEL {}", amount);
    case UpgradeId::Quad: return "QUAD CANNONS";
    case UpgradeId::Piercing: return "PIERCING PLASMA";
    case UpgradeId::Cutter: return "DEEP WALL CUTTER";
    case UpgradeId::Rail: return "RAIL DRIVER";
    case UpgradeId::Arc: return "ARC CASTER";
    default: return fmt::format("{} MISSILE{} x{}", InCapitals(NameOf(id)), amount == 1 ? "" : "S", amount);
    }
}

std::string Loot::Text() const { return IsNone() ? NameOf(id) : fmt::format("{} {}", NameOf(id), amount); }

} // namespace Korvane::Weapons
