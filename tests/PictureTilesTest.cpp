#include "engine/render/PictureTiles.h"
#include "engine/core/Random.h"

#include <gtest/gtest.h>

using namespace Engine;

TEST(PictureTiles, AreCoveredOnceByTheirRectangles)
{
    Random dice(7);
    for (int round = 0; round < 200; ++round) {
        PictureTiles tiles;
        int wanted[PictureTiles::Rows][PictureTiles::Columns]{}, found[PictureTiles::Rows][PictureTiles::Columns]{};
        for (int i = 0; i < round % 6; ++i) {
            const Vec2 from{dice.Range(-1.5f, 1.2f), dice.Range(-1.5f, 1.2f)},
                to = from + Vec2{dice.Range(0.0f, 0.8f), dice.Range(0.0f, 0.8f)};
            tiles.Add(from, to);
            for (int y = 0; y < PictureTiles::Rows; ++y)
                for (int x = 0; x < PictureTiles::Columns; ++x) {
                    const Vec2 size = 2.0f / Vec2{PictureTiles::Columns, PictureTiles::Rows}, corner = Vec2{x, y} * size - 1.0f;
                    if (from.x < corner.x + size.x && to.x >= corner.x && from.y < corner.y + size.y && to.y >= corner.y)
                        wanted[y][x] = 1;
                }
        }
        tiles.Each([&](Int2 from, Int2 to) {
            for (int y = from.y; y < to.y; ++y)
                for (int x = from.x; x < to.x; ++x)
                    ++found[y][x];
        });
        for (int y = 0; y < PictureTiles::Rows; ++y)
            for (int x = 0; x < PictureTiles::Columns; ++x)
                ASSERT_EQ(found[y][x], wanted[y][x]) << round << ": " << x << ", " << y;
    }
}

TEST(PictureTiles, WhatHasNoPlaceCoversNone)
{
    PictureTiles tiles;
    for (const Vec2 nowhere : {Vec2{NAN, 0}, {0, NAN}}) {
        tiles.Add(nowhere, {0.5f, 0.5f});
        tiles.Add({-0.5f, -0.5f}, nowhere);
    }
    tiles.Each([](Int2, Int2) { FAIL(); });
}
