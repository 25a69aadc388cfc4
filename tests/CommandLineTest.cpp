#include "game/common/CommandLine.h"
#include "game/debugtools/KeyScript.h"

#include <gtest/gtest.h>

using namespace Korvane;

namespace {

CommandLine Parse(std::vector<const char*> words)
{
    words.insert(words.begin(), "korvane");
    return CommandLine::Parse(static_cast<int>(words.size()), words.data());
}

} // namespace

TEST(CommandLine, ReadsWhatTheToolsPass)
{
    const CommandLine line =
        Parse({"-scene", "Cave", "-size", "640x360", "-pose", "1,2,3,90,-10,0", "-after", "2.5", "-freecamera"});
    EXPECT_EQ(line.scene, "Cave");
    EXPECT_EQ(line.size, Engine::Int2(640, 360));
    EXPECT_EQ(line.pose->degrees, Engine::Vec3(-10, 90, 0));
    EXPECT_FLOAT_EQ(*line.after, 2.5f);
    EXPECT_EQ(line.all.back(), "-freecamera");
    EXPECT_EQ(Parse({"-fullscreen", "Cave"}).scene, "Cave");
    EXPECT_EQ(Parse({"-seed", "2147483646"}).seed, 2147483646); // a float would round it
}

TEST(CommandLine, SaysWhatIsWrong)
{
    for (const auto& words : std::vector<std::vector<const char*>>{{"-scene"},
                                                                   {"-size", "640"},
                                                                   {"-size", "axb"},
                                                                   {"-pose", "1,2,3"},
                                                                   {"-after", "nan"},
                                                                   {"-seed", "2147483648"},
                                                                   {"-sector", "4"},
                                                                   {"-fulscreen"},
                                                                   {"Cave", "2"}})
        EXPECT_THROW(Parse(words), std::invalid_argument) << words[0];
    for (const char* keys : {"W", "W:0", "W:inf", "W+Q:x", "Nothing:1", "F13:1", "Mouse9:1", "Touch5:1", "Touch5x101:1"})
        EXPECT_THROW(DebugTools::KeyScript::Parse(keys), std::invalid_argument) << keys;
    EXPECT_FLOAT_EQ(DebugTools::KeyScript::Parse("W+Shift+Mouse1:2.5,Wait:1,Numpad6+F8+Touch90x7.5:0.5").Length(), 4);
}
