#include "engine/core/Scenes.h"
#include "engine/render/ShaderValues.h"
#include "game/monuments/MonumentGardenBuilder.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Korvane;

TEST(MonumentGarden, StandsWholeUnderASkyThatGoesWithIt)
{
    Play play;
    const auto haze = [] { return ShaderGlobals().Vector("_KvnHazeParams").x; };
    const auto before = Scenes::Around().skyMaterial;
    SceneObject& root = SceneObject::Create("Level");
    const auto built = Monuments::MonumentGardenBuilder::BuildAll(root);
    EXPECT_EQ(built.worlds.size(), 28u);
    EXPECT_EQ(built.silhouettes, 14);
    for (const auto& column : built.columns)
        EXPECT_TRUE(column.blade && column.tower && column.arc && column.tube) << column.label;
    EXPECT_GT(haze(), 0);
    root.DestroyNow();
    EXPECT_EQ(haze(), 0);
    EXPECT_EQ(Scenes::Around().skyMaterial, before);
    EXPECT_TRUE(play.Complaints().empty());
}
