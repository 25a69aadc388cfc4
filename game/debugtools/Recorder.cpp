#include "game/debugtools/Recorder.h"

#include "engine/app/App.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/render/Camera.h"
#include "engine/render/RenderWorld.h"
#include "game/debugtools/KeyScript.h"
#include "game/flight/ShipFlightController.h"

#include <algorithm>
#include <ctime>
#include <filesystem>
#include <fmt/format.h>

namespace Korvane::DebugTools {
namespace {

using namespace Engine;

std::string Numbered(const std::string& path, int number)
{
    const std::filesystem::path file(path);
    return (file.parent_path() / fmt::format("{}-{}{}", file.stem().string(), number, file.extension().string())).string();
}

} // namespace

void Place(const CommandLine::Pose& pose)
{
    const Camera* camera = Camera::Main();
    if (!camera)
        return;
    const Quat rotation = Euler(pose.degrees);
    if (auto* craft = camera->Object().GetInParents<Flight::ShipFlightController>())
        craft->ResetPose(pose.position, rotation);
    else
        camera->Pose().SetPose(pose.position, rotation);
}

bool RecordPictures(const CommandLine& line)
{
    KeyScript keys = KeyScript::Parse(line.keys);
    const float length = line.after.value_or(std::max(keys.Length(), 1.0f));
    App::Frame(); // builds the level
    App::Frame();
    if (line.pose)
        Place(*line.pose);
    const float began = Time::Unscaled();
    for (int number = 1; number <= line.series; ++number) {
        const float due = length * static_cast<float>(number) / static_cast<float>(line.series);
        do {
            keys.Play(Time::Unscaled() - began);
            App::Frame();
        } while (Time::Unscaled() - began < due && !App::IsQuitting());
        if (!App::Screenshot(line.series == 1 ? line.picture : Numbered(line.picture, number)))
            return false;
    }
    return true;
}

void MeasureFrames(const CommandLine& line)
{
    App::Frame();
    App::Frame();
    if (line.pose)
        Place(*line.pose);
    KeyScript keys = KeyScript::Parse(line.keys.empty() ? UsualFlight : line.keys);
    const double began = Time::Real();
    struct Measured {
        App::FrameTimes game;
        RenderWorld::Statistics picture;
    };
    std::vector<Measured> frames;
    const std::clock_t processor = std::clock();
    while (Time::Real() - began < line.seconds && !App::IsQuitting()) {
        keys.Play(std::fmod(static_cast<float>(Time::Real() - began), keys.Length()));
        App::Frame();
        frames.push_back({App::LastFrame(), RenderWorld::The().LastStatistics()});
    }
    const double busy = 1000.0 * static_cast<double>(std::clock() - processor) / CLOCKS_PER_SEC;
    std::sort(frames.begin(), frames.end(), [](auto& a, auto& b) { return a.game.Total() < b.game.Total(); });
    const auto at = [&](double share) -> const Measured& {
        return frames[static_cast<size_t>(share * static_cast<double>(frames.size() - 1))];
    };
    fmt::print("{} frames in {:.1f} s at {}x{}\n", frames.size(), line.seconds, App::Width(), App::Height());
    fmt::print("median {:.1f} ms, 95 % {:.1f}, 99 % {:.1f}, worst {:.1f}; processor time {:.0f} ms a frame\n",
               at(0.5).game.Total(), at(0.95).game.Total(), at(0.99).game.Total(), at(1).game.Total(),
               busy / static_cast<double>(frames.size()));
    for (const auto& [name, share] : {std::pair{"median", 0.5}, std::pair{"worst", 1.0}}) {
        const auto& [game, picture] = at(share);
        fmt::print(
            "the {} frame: input and starts {:.1f}, steps {:.1f}, updates {:.1f}, describing {:.1f}, GUI {:.1f}, waiting for the picture "
            "before {:.1f}, destruction and loading {:.1f}; the picture: {:.1f} to hand over, {:.1f} until it stood, {} draws, {} vertices, scale {:.2f}\n",
            name, game.input, game.steps, game.update, game.describe, game.gui, game.submit, game.end, picture.draw,
            picture.finish, picture.draws, picture.vertices, picture.scale);
    }
}

} // namespace Korvane::DebugTools
