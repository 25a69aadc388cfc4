#pragma once
#include "engine/render/AirMap.h"

#include <vector>

namespace Engine {

/// Flows through the air of a map from block to block, always away from where it began, as sight and light do. So every
/// block is complete before its own turn comes, and none has to remember its path.
///
/// What flows is a `Stream`: it narrows at each opening, and where several ways meet they are added up.
template <class Stream> class AirFlood {
public:
    struct Found {
        int number;
        Int3 place;
        uint8_t entered; ///< the faces it was entered by; 0: only its surface was reached
        Stream stream;
    };

    /// `pass(place, face, opening, stream)` narrows the stream to an opening of the block at `place`; false: nothing
    /// gets through. False: it gave up after so many blocks.
    template <class Pass> bool Run(const AirMap& air, Int3 start, const Stream& first, size_t mostBlocks, Pass&& pass)
    {
        found.clear();
        queue.clear();
        marks.resize(air.Count());
        constexpr uint8_t Anywhere = 63;
        Find(air, start).entered = Anywhere;
        found[0].stream = first;
        queue.push_back(0);

        for (size_t at = 0; at < queue.size(); ++at) {
            if (found.size() > mostBlocks)
                return false;
            const Found here = found[queue[at]];
            const AirBlock& block = air[here.number];
            uint8_t ways = at == 0 ? Anywhere : 0;
            for (int face = 0; face < 6; ++face)
                if (here.entered >> face & 1)
                    ways |= block.ways[face];

            for (int face = 0; face < 6; ++face) {
                const int axis = face / 2, ahead = face & 1 ? -1 : 1;
                const AirBlock::Opening& opening = block.openings[face];
                if (!(ways >> face & 1) || opening.IsShut() || (here.place[axis] - start[axis]) * ahead < 0)
                    continue;
                Int3 place = here.place;
                place[axis] += ahead;
                Stream stream = here.stream;
                if (!air.Contains(place) || !pass(here.place, face, opening, stream))
                    continue;

                Found& next = Find(air, place);
                const int back = face ^ 1;
                const AirBlock::Opening shared = opening.Shared(air[next.number].openings[back]);
                if (shared.IsShut() || (shared != opening && !pass(here.place, face, shared, stream)))
                    continue;
                if (next.entered) {
                    next.stream.Add(stream);
                } else {
                    next.stream = stream;
                    queue.push_back(marks[next.number]);
                }
                next.entered |= 1 << back;
            }
        }
        return true;
    }

    const std::vector<Found>& All() const { return found; }
    bool Reached(int number) const { return marks[number] < found.size() && found[marks[number]].number == number; }

private:
    Found& Find(const AirMap& air, Int3 place)
    {
        const int number = air.Number(place);
        if (!Reached(number)) {
            marks[number] = static_cast<uint32_t>(found.size());
            found.push_back({number, place, 0, {}});
        }
        return found[marks[number]];
    }

    std::vector<Found> found;
    std::vector<uint32_t> queue;
    std::vector<uint32_t> marks; ///< for each block its place in `found`, if that one agrees: so nothing needs clearing
};

} // namespace Engine
