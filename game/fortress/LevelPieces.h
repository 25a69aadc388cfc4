#pragma once
#include "game/common/SeededStream.h"
#include "game/enemies/UlmecTier.h"
#include "game/facility/FacilityLayout.h"

#include <optional>
#include <set>
#include <string_view>
#include <vector>

/// Designs for the rooms of generated facilities. The planner takes a room's make and size from one, and the furnisher reads
/// where enemies and loot belong.
namespace Korvane::Facility::LevelPieces {

enum class Fit {
    Single, ///< one cell of the planner's grid
    Tall,   ///< several storeys
    Wide    ///< two cells side by side
};

enum class SpotKind { Enemy, Spawner, Cache, Shard, Cable };

struct Spot {
    SpotKind kind;
    Gameplay::UlmecTier tier; ///< of enemies and spawners
    Vec3 at;                  ///< x and z from −1 to 1 between the walls, y from 0 to 1 between floor and ceiling
};

struct Piece {
    std::string_view name;
    FacilityBuilder::RoomType type;
    BoxStyle style;
    BoxShape shape;
    Vec3 size; ///< metres
    std::vector<Spot> spots;
    bool secret = name.find("Secret") != name.npos; ///< for rooms off the main way

    LevelPieces::Fit Fit() const { return size.y >= 22 ? Fit::Tall : std::max(size.x, size.z) >= 26 ? Fit::Wide : Fit::Single; }
};

extern const std::vector<Piece> All; ///< rooms know their piece by its place in here

/// A piece that fits, or −1. Each is used once before any comes again.
int Pick(Fit fit, bool secret, SeededStream& dice, std::set<int>& used);
/// Where a spot lies in a room as it was built; none where the room is too narrow there.
std::optional<Vec3> Place(const FacilityBox& room, const Spot& spot);

} // namespace Korvane::Facility::LevelPieces
