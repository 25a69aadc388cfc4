#include "engine/render/Sight.h"
#include "engine/core/Random.h"
#include "engine/render/Lamplight.h"
#include "tests/Cells.h"

#include <glm/gtc/matrix_transform.hpp>
#include <gtest/gtest.h>

using namespace Engine;

namespace {

/// Rock with rooms and crooked tunnels in it.
class Rock {
public:
    Rock(Int3 cells, float cellSize, const Mat4& toWorld)
        : size(cells), cellSize(cellSize), toWorld(toWorld), solid(static_cast<size_t>(cells.x) * cells.y * cells.z, true)
    {
    }

    void DigAtRandom(uint64_t seed)
    {
        Random dice(seed);
        Int3 at = size / 2;
        for (int i = 0; i < 14; ++i) {
            const Int3 next{dice.Range(4, size.x - 4), dice.Range(4, size.y - 4), dice.Range(4, size.z - 4)};
            for (int axis = 0; axis < 3; ++axis) {
                Int3 turn = at;
                turn[axis] = next[axis];
                Dig(glm::min(at, turn) - 1, glm::max(at, turn) + 1);
                at = turn;
            }
            const Int3 room{dice.Range(3, 14), dice.Range(3, 8), dice.Range(3, 14)};
            Dig(at - room, at + room);
        }
    }
    void Dig(Int3 from, Int3 to)
    {
        from = glm::max(from, Int3(1)), to = glm::min(to, size - 2);
        for (int z = from.z; z <= to.z; ++z)
            for (int y = from.y; y <= to.y; ++y)
                for (int x = from.x; x <= to.x; ++x)
                    solid[x + size.x * (y + size.y * z)] = false;
    }
    void Renew()
    {
        grid.Resize(size);
        FillCells(grid, [&](Int3 cell) { return solid[cell.x + size.x * (cell.y + size.y * cell.z)]; });
    }
    Int3 CellAt(Vec3 place) const { return Int3(glm::floor(Vec3(glm::inverse(toWorld) * Vec4(place, 1)) / cellSize)); }
    bool IsSolid(Vec3 place) const { return grid.IsSolid(CellAt(place)); }
    bool Holds(Vec3 place) const
    {
        const Int3 cell = CellAt(place);
        return glm::all(glm::greaterThanEqual(cell, Int3(0))) && glm::all(glm::lessThan(cell, size));
    }
    Vec3 PlaceOf(Int3 cell) const { return Vec3(toWorld * Vec4((Vec3(cell) + 0.5f) * cellSize, 1)); }

    Int3 size;
    float cellSize;
    Mat4 toWorld;
    SolidityGrid grid;

private:
    std::vector<bool> solid;
};

ViewDescription LookAlong(Vec3 eye, Vec3 direction)
{
    ViewDescription view;
    view.position = eye;
    view.nearest = 0.05f;
    const Mat4 projection = glm::perspective(glm::radians(62.0f), 16.0f / 9, view.nearest, 400.0f);
    view.viewProjection = projection * glm::lookAt(eye, eye + direction, std::abs(direction.y) > 0.99f ? Forward : Up);
    const Mat4 rows = glm::transpose(view.viewProjection);
    view.planes = {rows[3] + rows[0], rows[3] - rows[0], rows[3] + rows[1],
                   rows[3] - rows[1], Vec4(0, 0, 0, 1),  Vec4(0, 0, 0, 1)};
    return view;
}

struct Level {
    std::vector<std::unique_ptr<Rock>> rocks;
    AirMap air;

    explicit Level(int kind)
    {
        const Mat4 turned = glm::rotate(Mat4(1), glm::radians(30.0f), Up);
        const auto add = [&](Int3 cells, float size, const Mat4& toWorld) {
            rocks.push_back(std::make_unique<Rock>(cells, size, toWorld));
            rocks.back()->DigAtRandom(4 + rocks.size());
        };
        if (kind == 0)
            add({160, 96, 160}, 0.25f, glm::translate(Mat4(1), Vec3(3, -7, 11)));
        else if (kind == 1)
            add({96, 48, 96}, 0.5f, glm::translate(Mat4(1), Vec3(0.018f, 0.02f, 0.016f) * 5.0f) * turned);
        else { // the second one breaks into the first, shifted and perhaps turned
            add({96, 48, 96}, 0.5f, Mat4(1));
            add({96, 48, 96}, 0.5f, glm::translate(Mat4(1), Vec3(47.3f, 0.1f, -20)) * (kind == 2 ? Mat4(1) : turned));
            rocks[0]->Dig({40, 20, 40}, {95, 28, 48});
            rocks[1]->Dig({0, 20, 0}, {60, 28, 95});
        }
        for (auto& rock : rocks) {
            rock->Renew();
            air.Add(rock->grid, rock->cellSize, rock->toWorld);
        }
        air.Refresh();
    }
    const Rock* SolidAt(Vec3 place) const
    {
        for (auto& rock : rocks)
            if (rock->IsSolid(place))
                return rock.get();
        return nullptr;
    }
    Bounds BoxAround(const Rock& rock, Vec3 place) const ///< of the chunk that holds this cell
    {
        const Int3 first = rock.CellAt(place) >> 4 << 4;
        Bounds box;
        for (int corner = 0; corner < 8; ++corner)
            box.Add(
                Vec3(rock.toWorld * Vec4(Vec3(first + Int3(corner & 1, corner >> 1 & 1, corner >> 2) * 16) * rock.cellSize, 1)));
        return box.Grown(-0.01f);
    }
};

} // namespace

TEST(Sight, NeverLosesWhatTheEyeCanSee)
{
    for (int kind = 0; kind < 4; ++kind) {
        const Level level(kind);
        Random dice(7);
        Sight sight;
        int rays = 0, lost = 0, blocks = 0, looks = 0;
        while (looks < 60) {
            const Rock& home = *level.rocks[dice.Range(0, static_cast<int>(level.rocks.size()))];
            const Vec3 eye =
                home.PlaceOf({dice.Range(2, home.size.x - 2), dice.Range(2, home.size.y - 2), dice.Range(2, home.size.z - 2)});
            if (level.SolidAt(eye))
                continue;
            const ViewDescription view = LookAlong(eye, dice.OnUnitSphere());
            sight.Look(level.air, view);
            ASSERT_FALSE(sight.SeesAll());
            blocks += sight.BlocksSeen();
            ++looks;
            for (int i = 0; i < 400; ++i) {
                const Vec3 way = dice.OnUnitSphere();
                const Vec4 ahead = view.viewProjection * Vec4(eye + way, 1);
                if (ahead.w <= 0 || std::abs(ahead.x) > ahead.w || std::abs(ahead.y) > ahead.w)
                    continue;
                Vec3 at = eye;
                const Rock* hit = nullptr;
                while (!hit && std::any_of(level.rocks.begin(), level.rocks.end(), [&](auto& rock) { return rock->Holds(at); }))
                    hit = level.SolidAt(at += way * 0.02f);
                rays += hit != nullptr;
                if (!hit)
                    continue;
                // The chunk, and the exact place beside the air in front of it.
                const Vec3 spot = at - way * 0.02f;
                lost += !sight.Sees(level.BoxAround(*hit, at)) ||
                        !sight.Sees({spot + way * 0.03f, spot + way * 0.03f}, -way, -INFINITY, INFINITY);
            }
        }
        EXPECT_EQ(lost, 0) << "of " << rays << " in level " << kind;
        EXPECT_GT(rays, 2000);
        EXPECT_LT(blocks / looks, static_cast<int>(level.air.Count()) / 3); // it does hide most of the level
    }
}

TEST(Sight, AThinWallHidesHalfOfAVastHall)
{
    // 13,000 blocks of air, and a wall of 1 m that stands within a block of 4 m.
    Rock rock({130, 98, 98}, 1, Mat4(1));
    rock.Dig({1, 1, 1}, {65, 96, 96});
    rock.Dig({67, 1, 1}, {128, 96, 96});
    rock.Renew();
    AirMap air;
    const int wall = air.Add(rock.grid, rock.cellSize, rock.toWorld);
    Sight sight;
    const Bounds behind = Bounds::Around({100, 50, 50}, Vec3(1));
    const auto look = [&] {
        air.Refresh();
        sight.Look(air, LookAlong({10, 50, 50}, Right));
        return !sight.SeesAll() && sight.Sees(behind);
    };
    EXPECT_FALSE(look());
    EXPECT_TRUE(sight.Sees(Bounds::Around({60, 50, 50}, Vec3(1))));

    rock.Dig({66, 48, 48}, {66, 52, 52});
    rock.Renew();
    air.Changed(wall, {66, 48, 48}, {67, 53, 53});
    EXPECT_TRUE(look()) << "in the very picture after a hole was shot";
    EXPECT_FALSE(sight.Sees(Bounds::Around({100, 90, 50}, Vec3(1)))) << "beside what the hole shows";
}

TEST(Sight, SeesALevelAsIfItWereTheFirst)
{
    Rock before({96, 64, 96}, 0.25f, glm::translate(Mat4(1), Vec3(-21.75f, 0.5f, 3))), rock({96, 64, 96}, 0.25f, Mat4(1));
    for (Rock* one : {&before, &rock}) {
        one->Dig({16, 16, 16}, {79, 47, 79}); // whole blocks of 4 m
        one->Renew();
    }
    const auto look = [](AirMap& air, const Rock& at) {
        const int wall = air.Add(at.grid, at.cellSize, at.toWorld);
        air.Refresh();
        Sight sight;
        sight.Look(air, LookAlong(at.PlaceOf({20, 32, 48}), Right));
        air.Remove(wall);
        return sight.BlocksSeen();
    };
    AirMap fresh, used;
    look(used, before);
    EXPECT_EQ(look(used, rock), look(fresh, rock));
}

TEST(Lamplight, FlowsThroughAirAndNoticesNewWays)
{
    // Two rooms of 8 m, eight metres of rock between them.
    Rock rock({112, 48, 48}, 0.25f, Mat4(1));
    rock.Dig({8, 8, 8}, {39, 39, 39});
    rock.Dig({72, 8, 8}, {103, 39, 39});
    rock.Renew();
    AirMap air;
    const int wall = air.Add(rock.grid, rock.cellSize, rock.toWorld);

    LampDescription lamp;
    lamp.id = 1;
    lamp.position = {6, 6, 6};
    lamp.range = 30;
    lamp.light = Vec3(10);
    Lamplight light;
    const auto reaches = [&](Vec3 place) { return light.Choose(Bounds::Around(place, Vec3(1)), 8, 0).pointCount == 1; };
    const auto update = [&](bool lit) {
        air.Refresh();
        light.Update(air, {&lamp, lit ? 1u : 0u});
    };
    const Vec3 here{8, 6, 6}, there{20, 6, 6};
    update(true);
    EXPECT_TRUE(reaches(here));
    EXPECT_FALSE(reaches(there));

    lamp.position.x = 5; // distance alone decides while the lamp moves
    update(true);
    EXPECT_TRUE(reaches(there));
    update(true);
    EXPECT_FALSE(reaches(there));

    rock.Dig({39, 20, 20}, {72, 28, 28});
    rock.Renew();
    air.Changed(wall, {39, 20, 20}, {73, 29, 29});
    update(true);
    EXPECT_TRUE(reaches(there));
    update(false);
    EXPECT_FALSE(reaches(here));
    update(true);
    EXPECT_TRUE(reaches(there));
}
