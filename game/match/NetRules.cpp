#include "game/match/NetRules.h"

namespace Korvane::Net {

namespace {

constexpr bool IsTeam(Side side) { return side == Side::Cyan || side == Side::Gold; }

} // namespace

bool NetRules::SameTeam(Side a, Side b) { return a == b && IsTeam(a); }
bool NetRules::CanDamage(Side shooter, Side target)
{
    return shooter != Side::Neutral && target != Side::Neutral && !SameTeam(shooter, target);
}
bool NetRules::HearsTeamChannel(Side speaker, Side listener) { return !IsTeam(speaker) || speaker == listener; }
float NetRules::Falloff(float distance, float radius) { return radius <= 0 ? 0 : Clamp01(1 - distance / radius); }

const char* NetRules::Label(Side side)
{
    switch (side) {
    case Side::Cyan: return "TEAM CYAN";
    case Side::Gold: return "TEAM GOLD";
    case Side::Neutral: return "NEUTRAL";
    default: return "SOLO";
    }
}

const char* NetRules::Explain(Side side)
{
    switch (side) {
    case Side::Cyan: return "Fights with Team Cyan against everyone else who fights.";
    case Side::Gold: return "Fights with Team Gold against everyone else who fights.";
    case Side::Neutral: return "Indifferent: pilots can't hurt you and you can't hurt them.";
    default: return "Competing: every pilot who fights is a target.";
    }
}

Color NetRules::Colour(Side side, int slot)
{
    static constexpr Color Solo[]{{1, 0.45f, 0.2f, 1}, {0.35f, 1, 0.45f, 1}, {1, 0.35f, 0.5f, 1}, {0.95f, 0.95f, 0.6f, 1}};
    switch (side) {
    case Side::Cyan: return {0.3f, 0.85f, 1, 1};
    case Side::Gold: return {1, 0.75f, 0.2f, 1};
    case Side::Neutral: return {0.8f, 0.84f, 0.9f, 1};
    default: return Solo[slot & 3];
    }
}

} // namespace Korvane::Net
