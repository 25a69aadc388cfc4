#include "game/campaign/SignalLost.h"
#include "engine/core/Time.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshRenderer.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Korvane::Gameplay;
using namespace Engine;

TEST(SignalLost, WalksToTheEyeThenWhiteThenBlack)
{
    Play play(true);
    SceneObject::Create("Eye").Add<Camera>().main = true;
    SignalLost& lost = SignalLost::Begin({0, 0, 60});
    EXPECT_EQ(lost.Blasts(), 1) << "at once";
    EXPECT_EQ(&SignalLost::Begin(Zero), &lost);
    Time::SetScale(0); // a pause must not stop it

    const auto& screen = *FindObject("Signal Screen")->Get<MeshRenderer>();
    const struct {
        float age;
        int blasts;
        bool screen, black;
        float white, noise, title;
    } course[] = {
        {0.3f, 2, false, false, 0, 0, 0},        {0.7f, 5, false, false, 0, 0, 0},   {0.95f, 6, true, false, 0.5f, 0, 0},
        {1.3f, 6, true, false, 1, 0, 0},         {1.55f, 6, true, true, 0.5f, 1, 0}, {2, 6, true, true, 0, 1, 0},
        {2.525f, 6, true, true, 0, 0.5f, 0.15f}, {3, 6, true, true, 0, 0, 1},
    };
    for (const auto& at : course) {
        while (lost.Age() < at.age - 0.008f)
            play.Frame();
        EXPECT_EQ(lost.Blasts(), at.blasts) << at.age;
        EXPECT_EQ(screen.IsEnabled(), at.screen) << at.age;
        EXPECT_EQ(lost.IsBlack(), at.black) << at.age;
        EXPECT_NEAR(lost.White(), at.white, 0.1f) << at.age;
        EXPECT_NEAR(lost.Static(), at.noise, 0.05f) << at.age;
        EXPECT_NEAR(lost.TitleShown(), at.title, 0.05f) << at.age;
    }
    lost.Remove();
    EXPECT_EQ(SignalLost::Current(), nullptr);
}
