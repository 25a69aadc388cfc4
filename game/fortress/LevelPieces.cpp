#include "game/fortress/LevelPieces.h"

#include "game/facility/SpaceShape.h"

namespace Korvane::Facility {

int LevelPieces::Pick(LevelPieces::Fit fit, bool secret, SeededStream& dice, std::set<int>& used)
{
    std::vector<int> fresh, fitting;
    for (int i = 0; i < static_cast<int>(All.size()); ++i)
        if (All[i].Fit() == fit && All[i].secret == secret) {
            fitting.push_back(i);
            if (!used.contains(i))
                fresh.push_back(i);
        }
    if (fitting.empty())
        return -1;
    const std::vector<int>& choice = fresh.empty() ? fitting : fresh;
    const int piece = choice[dice.Below(static_cast<int>(choice.size()))];
    used.insert(piece);
    return piece;
}

std::optional<Vec3> LevelPieces::Place(const FacilityBox& room, const Spot& spot)
{
    constexpr float AboveFloor = 2.5f, BelowCeiling = 3, Clearance = 1.8f;
    const Vec3 size = room.Size(), centre = room.Center();
    const float up = std::clamp(spot.at.y * size.y, AboveFloor, std::max(size.y - BelowCeiling, AboveFloor));
    for (const float share : {0.85f, 0.65f, 0.45f, 0.3f}) {
        const Vec3 place{centre.x + share * size.x / 2 * spot.at.x, room.min.y + up, centre.z + share * size.z / 2 * spot.at.z};
        if (SpaceSdf(place, room) < -Clearance)
            return place;
    }
    return {};
}

} // namespace Korvane::Facility
