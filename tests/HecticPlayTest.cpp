#include "engine/core/Random.h"
#include "engine/core/Scenes.h"
#include "engine/physics/Queries.h"
#include "game/common/KorvaneLayers.h"
#include "game/flight/ShipFlightController.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Engine;

/// A pilot who presses random keys for a minute of game time.
TEST(HecticPlay, LeavesNoErrorAndNoCraftInsideTheRock)
{
    constexpr Key Keys[] = {Key::W,      Key::A,      Key::S,       Key::D,       Key::Q,       Key::E,         Key::Z,
                            Key::X,      Key::H,      Key::F,       Key::C,       Key::Space,   Key::LeftShift, Key::Digit1,
                            Key::Digit2, Key::Digit3, Key::Numpad2, Key::Numpad4, Key::Numpad5, Key::Numpad6,   Key::Numpad8};
    constexpr MouseButton Buttons[] = {MouseButton::Left, MouseButton::Right};
    Play play(false, 1 / 60.0f);
    Random random(7);
    Scenes::Load("BlastSandbox");
    play.Frames(3);
    const auto& craft = *FindFirst<Korvane::Flight::ShipFlightController>();
    const size_t complaints = play.Complaints().size();
    for (int frame = 0; frame < 3600; ++frame) {
        if (random.Chance(0.2f))
            Input::Press(Keys[random.Range(0, static_cast<int>(std::size(Keys)))], random.Chance(0.5f));
        if (random.Chance(0.1f))
            Input::Press(Buttons[random.Range(0, 2)], random.Chance(0.5f));
        Input::MoveMouse({random.Range(-30.0f, 30.0f), random.Range(-30.0f, 30.0f)});
        play.Frame();
        const Vec3 at = craft.Pose().Position();
        ASSERT_TRUE(std::isfinite(at.x + at.y + at.z + craft.Speed() + craft.Orientation().w)) << frame;
        ASSERT_FALSE(Physics::Overlaps(at, 0.35f, Korvane::KorvaneLayers::StructureMask)) << frame;
    }
    EXPECT_EQ(play.Complaints().size(), complaints) << play.Complaints().back();
}
