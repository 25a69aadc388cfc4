/*
 * Checks VoxelConnectivity against a simple flood fill on 400 random worlds and demands the same
 * answer from both. Each world gets a random rule and goes through twelve rounds: both sides name
 * the loose pieces, these are compared, and then the loose cells and a random ball of cells are
 * cleared. One search object lives through all rounds of a world and is told which chunks changed
 * since its last call, while the reference starts anew from the full grid. Cells travel as flat
 * indices, with x running fastest, then y, then z.
 */
#include "game/voxels/VoxelConnectivity.h"

#include "engine/core/Random.h"

#include <gtest/gtest.h>

using namespace Korvane;
using namespace Korvane::Voxels;

namespace {

using Rule = VoxelConnectivity::Rule;
using Cells = std::vector<uint8_t>;
using Islands = std::vector<std::vector<int>>;

constexpr auto Core = static_cast<uint8_t>(VoxelType::RobotCore), Rock = static_cast<uint8_t>(VoxelType::DarkRock);

/// The plain reference: floods through all cells from the anchored ones.
class PlainFlood {
public:
    // Keeps a reference to the cells, so they must outlive this object. The visited marks stay set
    // after Find, so each Find needs a fresh one.
    PlainFlood(const Cells& from, Int3 size) : cells(from), dims(size), visited(from.size()) {}

    struct Answer {
        bool coreBroken = false;
        Islands loose;
    };
    Answer Find(const Rule& rule)
    {
        Answer answer;
        const int count = static_cast<int>(cells.size());
        const auto slice = [&](int i) { return Cell(i)[rule.axis]; };
        switch (rule.mode) {
        case Connectivity::Ground:
            for (int i = 0; i < count; ++i)
                if (Cell(i).y == 0)
                    Hold(i);
            break;
        case Connectivity::Core: {
            const auto isCore = [&](int i) { return cells[i] == Core || cells[i] == static_cast<uint8_t>(rule.extraCore); };
            int cores = 0;
            for (int i = 0; i < count; ++i)
                cores += isCore(i);
            // A broken core holds nothing, so every solid cell comes out loose. With coreBreakAt
            // 3, three cores are broken and four hold.
            answer.coreBroken = cores == 0 || cores <= rule.coreBreakAt;
            for (int i = 0; i < count && !answer.coreBroken; ++i)
                if (isCore(i))
                    Hold(i);
            break;
        }
        case Connectivity::Hung:
            for (int i = 0; i < count; ++i)
                if (slice(i) > rule.high - rule.stub)
                    Hold(i);
            break;
        case Connectivity::Span: {
            std::vector<int> counts(dims[rule.axis]), thin;
            for (int i = 0; i < count; ++i)
                counts[slice(i)] += cells[i] != 0;
            // Slices between the two stubs with at most snap solid cells break. Their cells are
            // marked as visited up front, so that no flood can pass through them.
            for (int i = 0; i < count; ++i)
                if (cells[i] && slice(i) >= rule.low + rule.stub && slice(i) <= rule.high - rule.stub &&
                    counts[slice(i)] <= rule.snap) {
                    thin.push_back(i);
                    visited[i] = true;
                }
            // A trial flood from the low end tells whether the span still reaches the high end.
            // Thin cells can't fake this, as a stub of at least 1 keeps them out of the high
            // slice.
            for (int i = 0; i < count; ++i)
                if (slice(i) == rule.low)
                    Hold(i);
            bool whole = false;
            for (int i = 0; i < count; ++i)
                whole |= visited[i] && slice(i) == rule.high;
            // The trial also marked cells that may yet turn out loose, so its marks are dropped
            // and just the thin ones put back.
            visited.assign(cells.size(), false);
            for (const int i : thin)
                visited[i] = true;
            for (int i = 0; i < count; ++i) {
                // A torn span keeps its bare stubs: they are marked without a flood, so whatever
                // hung on them comes loose. With low 0, high 9 and stub 2, slices 0, 1, 8 and 9
                // stay.
                if (!whole && (slice(i) < rule.low + rule.stub || slice(i) > rule.high - rule.stub))
                    visited[i] = true;
                else if (whole && (slice(i) == rule.low || slice(i) == rule.high))
                    Hold(i);
            }
            // The thin cells form one piece even where they don't touch, and it comes before the
            // flooded ones.
            if (!thin.empty())
                answer.loose.push_back(thin);
            break;
        }
        default: break;
        }
        for (int i = 0; i < count; ++i)
            if (cells[i] && !visited[i])
                answer.loose.push_back(Flood(i));
        // The largest piece stays. max_element takes the first of equals, so for sizes 5, 9 and 9
        // the second one leaves the list.
        if (rule.mode == Connectivity::Free && !answer.loose.empty())
            answer.loose.erase(
                std::max_element(answer.loose.begin(), answer.loose.end(), [](auto& a, auto& b) { return a.size() < b.size(); }));
        return answer;
    }

private:
    Int3 Cell(int i) const { return {i % dims.x, i / dims.x % dims.y, i / dims.x / dims.y}; }
    void Hold(int i)
    {
        if (cells[i] && !visited[i])
            Flood(i);
    }
    std::vector<int> Flood(int start)
    {
        std::vector<int> found{start};
        visited[start] = true;
        // The list of found cells is also the queue. It is walked by index because push_back may
        // move its storage.
        for (size_t next = 0; next < found.size(); ++next)
            for (int axis = 0, stride = 1; axis < 3; stride *= dims[axis++])
                for (const int step : {-1, 1}) {
                    // The coordinate is tested, not just the index: with dims.x 4, a step of +1
                    // from index 3 gives index 4, a valid cell in the next row but no neighbour.
                    const int at = Cell(found[next])[axis] + step, i = found[next] + step * stride;
                    if (at >= 0 && at < dims[axis] && cells[i] && !visited[i]) {
                        visited[i] = true;
                        found.push_back(i);
                    }
                }
        return found;
    }

    const Cells& cells;
    Int3 dims;
    std::vector<bool> visited;
};

Islands IndicesOf(const std::vector<CellSet>& pieces, Int3 dims)
{
    Islands islands;
    for (const CellSet& piece : pieces) {
        auto& island = islands.emplace_back();
        piece.Each([&](Int3 cell) { island.push_back(cell.x + dims.x * (cell.y + dims.y * cell.z)); });
        EXPECT_EQ(std::ssize(island), piece.count);
    }
    return islands;
}

// Sorts the cells within each piece but leaves the order of the pieces, so a comparison also
// demands that both sides list the pieces alike.
Islands Sorted(Islands islands)
{
    for (auto& island : islands)
        std::sort(island.begin(), island.end());
    return islands;
}

/// Random beams and plates that are joined in many ways, with some dust between them.
Cells RandomWorld(Random& dice, Int3 dims)
{
    Cells cells(static_cast<size_t>(dims.x) * dims.y * dims.z);
    // Both ends count, so a size of 0 is one cell thick. The far end is cut off at the edge of the
    // world.
    const auto fill = [&](Int3 from, Int3 to, uint8_t type) {
        for (int z = from.z; z <= std::min(to.z, dims.z - 1); ++z)
            for (int y = from.y; y <= std::min(to.y, dims.y - 1); ++y)
                for (int x = from.x; x <= std::min(to.x, dims.x - 1); ++x)
                    cells[x + dims.x * (y + static_cast<size_t>(dims.y) * z)] = type;
    };
    const auto somewhere = [&] { return Int3{dice.Range(0, dims.x), dice.Range(0, dims.y), dice.Range(0, dims.z)}; };
    for (int beams = dice.Range(1, 40); beams > 0; --beams) {
        const Int3 from = somewhere();
        Int3 size{dice.Range(0, 3), dice.Range(0, 3), dice.Range(0, 3)};
        size[dice.Range(0, 3)] = dice.Range(0, 40);
        fill(from, from + size, dice.Chance(0.1f) ? Core : Rock);
    }
    for (int dust = dice.Range(0, 60); dust > 0; --dust) {
        const Int3 at = somewhere();
        fill(at, at, Rock);
    }
    return cells;
}

} // namespace

TEST(VoxelConnectivity, FindsWhatAPlainFloodFinds)
{
    Random dice(7);
    int loosePieces = 0, broken = 0;
    for (int world = 0; world < 400; ++world) {
        const Int3 dims{dice.Range(1, 50), dice.Range(1, 50), dice.Range(1, 50)};
        const Int3 chunks = (dims + 15) / 16;
        Cells cells = RandomWorld(dice, dims);
        Rule rule;
        rule.mode = static_cast<Connectivity>(dice.Range(1, 6));
        rule.coreBreakAt = dice.Range(0, 20);
        rule.axis = dice.Range(0, 3);
        rule.high = dims[rule.axis] - 1;
        rule.stub = dice.Range(1, 5);
        rule.snap = dice.Range(0, 10);
        VoxelConnectivity search(dims);
        std::vector<int> changed;
        for (int carve = 0; carve < 12; ++carve) {
            const auto expected = PlainFlood(cells, dims).Find(rule);
            const auto found = search.Find(cells, changed, rule);
            ASSERT_EQ(found.coreBroken, expected.coreBroken) << "world " << world << " carve " << carve;
            const Islands loose = IndicesOf(found.loose, dims);
            ASSERT_EQ(Sorted(loose), Sorted(expected.loose)) << "world " << world << " carve " << carve;
            loosePieces += static_cast<int>(loose.size());
            broken += found.coreBroken;

            changed.clear();
            // Clears a cell and notes its chunk, even if the cell was empty already. With 3 × 2
            // chunks in x and y, cell (35, 18, 0) lies in chunk 2 + 3 × 1 = 5.
            const auto clear = [&](int i) {
                cells[i] = 0;
                changed.push_back(i % dims.x / 16 +
                                  chunks.x * (i / dims.x % dims.y / 16 + chunks.y * (i / dims.x / dims.y / 16)));
            };
            for (const auto& island : loose)
                for (const int i : island)
                    clear(i);
            const Int3 centre{dice.Range(0, dims.x), dice.Range(0, dims.y), dice.Range(0, dims.z)};
            const int radius = dice.Range(1, 8);
            for (int i = 0; i < static_cast<int>(cells.size()); ++i) {
                const Int3 off = Int3{i % dims.x, i / dims.x % dims.y, i / dims.x / dims.y} - centre;
                if (off.x * off.x + off.y * off.y + off.z * off.z <= radius * radius)
                    clear(i);
            }
            std::sort(changed.begin(), changed.end());
            changed.erase(std::unique(changed.begin(), changed.end()), changed.end());
        }
    }
    // Two empty answers would agree as well, so the worlds must have yielded plenty of pieces and
    // broken cores.
    EXPECT_GT(loosePieces, 1000);
    EXPECT_GT(broken, 50);
}
