#pragma once
#include "engine/render/AirMap.h"

#include <vector>

namespace Engine {

/// Flows through the air of a map from block to block, through the portals between them, always away from where it began, as
/// light does. So every block is complete before its own turn comes, and none has to remember its path.
class AirFlood {
public:
    struct Found {
        int number;
        Int3 place;
        uint8_t entered; ///< its pockets that were entered, a bit each; 0: only its surface was reached
    };

    /// `reaches(place)` answers whether a block is near enough.
    template <class Reaches> void Run(const AirMap& air, Int3 start, Reaches&& reaches)
    {
        found.clear();
        queue.clear();
        marks.resize(air.Count());
        Find(air, start).entered = (1 << AirBlock::MostPockets) - 1;
        queue.push_back(0);
        for (size_t at = 0; at < queue.size(); ++at) {
            const Found here = found[queue[at]];
            const std::span<const AirBlock::Pocket> pockets = air[here.number].Pockets();
            for (int face = 0; face < 6; ++face) {
                const int axis = face / 2, ahead = face & 1 ? -1 : 1;
                Int3 place = here.place;
                place[axis] += ahead;
                if ((here.place[axis] - start[axis]) * ahead < 0 || !air.Contains(place) || !reaches(place))
                    continue;
                for (size_t pocket = 0; pocket < pockets.size(); ++pocket)
                    if (const AirBlock::Opening& opening = pockets[pocket].openings[face];
                        here.entered >> pocket & 1 && !opening.IsShut())
                        Enter(air, place, face ^ 1, opening);
            }
        }
    }

    const std::vector<Found>& All() const { return found; }

private:
    void Enter(const AirMap& air, Int3 place, int face, const AirBlock::Opening& opening)
    {
        Found& next = Find(air, place);
        const std::span<const AirBlock::Pocket> pockets = air[next.number].Pockets();
        const bool isNew = !next.entered;
        for (size_t pocket = 0; pocket < pockets.size(); ++pocket)
            next.entered |= !opening.Shared(pockets[pocket].openings[face]).IsShut() << pocket;
        if (isNew && next.entered)
            queue.push_back(marks[next.number]);
    }
    Found& Find(const AirMap& air, Int3 place)
    {
        const int number = air.Number(place);
        if (marks[number] >= found.size() || found[marks[number]].number != number) {
            marks[number] = static_cast<uint32_t>(found.size());
            found.push_back({number, place, 0});
        }
        return found[marks[number]];
    }

    std::vector<Found> found;
    std::vector<uint32_t> queue;
    std::vector<uint32_t> marks; ///< for each block its place in `found`, if that one agrees: so nothing needs clearing
};

} // namespace Engine
