#include "engine/core/Noise.h"
#include "engine/core/Random.h"

#include <glm/gtc/noise.hpp>
#include <gtest/gtest.h>

using namespace Engine;

TEST(Noise, TablesGiveTheNoiseOfTheFormula)
{
    Random dice{7};
    float farthest = 0;
    int high = 0, rich = 0;
    constexpr int Count = 200'000;
    for (int i = 0; i < Count; ++i) {
        const Vec3 p = dice.InUnitSphere() * 600.0f;
        const float noise = Noise::Simplex(p);
        farthest = std::max(farthest, std::abs(noise - glm::simplex(p)));
        high += noise > 0.8f;
        rich += noise > 0.42f;
    }
    EXPECT_LT(farthest, 1e-5f);
    // Ore in caves depends on these shares.
    EXPECT_NEAR(high / double{Count}, 0.0048, 0.001);
    EXPECT_NEAR(rich / double{Count}, 0.148, 0.005);
}
