#include "game/debugtools/Recorder.h"

#include "engine/app/App.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/jobs/Jobs.h"
#include "engine/physics/Queries.h"
#include "engine/render/Camera.h"
#include "engine/render/RenderWorld.h"
#include "engine/window/Window.h"
#include "game/debugtools/KeyScript.h"
#include "game/flight/ShipFlightController.h"
#include "game/pilot/PlayerVitals.h"
#include "game/sectors/SectorManager.h"

#include <algorithm>
#include <barrier>
#include <ctime>
#include <filesystem>
#include <fmt/format.h>
#include <numeric>
#include <span>
#include <thread>

namespace Korvane::DebugTools {
namespace {

using namespace Engine;

/// Open air in the largest regions of a level, where there is most to see; nothing where a level has none.
std::vector<Vec3> Sights()
{
    constexpr size_t Most = 4;
    constexpr float Room = 2; ///< metres of air around the craft
    std::vector<Vec3> sights;
    auto* regions = FindFirst<Sandbox::SectorManager>();
    if (!regions)
        return sights;
    std::vector<Bounds> largest;
    for (const auto& region : regions->Sectors())
        largest.push_back(region->bounds);
    const auto volume = [](const Bounds& of) { return of.Size().x * of.Size().y * of.Size().z; };
    std::ranges::stable_sort(largest, std::greater(), volume);
    for (size_t i = 0; i < largest.size() && sights.size() < Most; ++i)
        for (const float height : {0.5f, 0.35f, 0.65f, 0.2f, 0.8f}) {
            const Vec3 at = largest[i].min + largest[i].Size() * Vec3(0.5f, height, 0.5f);
            regions->RefreshNow(at); // its furniture counts
            if (!Physics::Overlaps(at, Room)) {
                sights.push_back(at);
                break;
            }
        }
    return sights;
}

/// Measures how late threads wake on this machine, since frames cannot be steadier than that. On a virtual machine, all cores
/// together may be late by ten milliseconds several times a second.
void PrintSteadiness()
{
    constexpr int Rounds = 300;
    constexpr double Seconds = 0.006; ///< about as long as all cores draw a picture
    std::barrier meeting(Jobs::Workers() + 1);
    std::vector<std::jthread> cores;
    for (int core = 0; core < Jobs::Workers(); ++core)
        cores.emplace_back([&] {
            for (int round = 0; round < Rounds; ++round) {
                meeting.arrive_and_wait();
                for (const double from = Time::Real(); Time::Real() - from < Seconds;) {}
                meeting.arrive_and_wait();
            }
        });
    std::vector<double> took;
    for (int round = 0; round < Rounds; ++round) {
        const double began = Time::Real();
        meeting.arrive_and_wait();
        meeting.arrive_and_wait();
        took.push_back((Time::Real() - began) * 1000);
    }
    std::ranges::sort(took);
    fmt::print("this machine by itself, {:.0f} ms on all cores: median {:.1f} ms, 95 % {:.1f}, 99 % {:.1f}\n", Seconds * 1000,
               took[Rounds / 2], took[Rounds * 95 / 100], took[Rounds * 99 / 100]);
}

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
    for (int picture = 0; picture < 4; ++picture) // in the second, all that the level may draw gets ready
        App::Frame();
    if (line.pose)
        Place(*line.pose);
    KeyScript keys = KeyScript::Parse(line.keys.empty() ? UsualFlight : line.keys);
    const std::vector<Vec3> sights = line.pose ? std::vector<Vec3>{} : Sights();
    Gameplay::PlayerVitals::Invincible = true; // a wreck sees little
    const double began = Time::Real();
    struct Measured {
        App::FrameTimes game;
        RenderWorld::Statistics picture;
    };
    std::vector<Measured> frames;
    const std::clock_t processor = std::clock();
    size_t seen = 0;
    while (Time::Real() - began < line.seconds && !App::IsQuitting()) {
        const auto flown = static_cast<float>(Time::Real() - began);
        if (seen < sights.size() && flown >= line.seconds * static_cast<float>(seen) / static_cast<float>(sights.size())) {
            Place({sights[seen++], Vec3{0}});
            App::Frame(); // wakes the sleeping rooms there: in a real flight they never wake all at once
            App::Frame();
        }
        keys.Play(std::fmod(flown, keys.Length()));
        App::Frame();
        frames.push_back({App::LastFrame(), RenderWorld::The().LastStatistics()});
    }
    const double busy = 1000.0 * static_cast<double>(std::clock() - processor) / CLOCKS_PER_SEC;
    std::sort(frames.begin(), frames.end(), [](auto& a, auto& b) { return a.game.Total() < b.game.Total(); });
    const auto at = [&](double share) -> const Measured& {
        return frames[static_cast<size_t>(share * static_cast<double>(frames.size() - 1))];
    };
    fmt::print("{} frames in {:.1f} s at {}x{}\n", frames.size(), line.seconds, Window::Width(), Window::Height());
    fmt::print("median {:.1f} ms, 95 % {:.1f}, 99 % {:.1f}, worst {:.1f}; processor time {:.0f} ms a frame\n",
               at(0.5).game.Total(), at(0.95).game.Total(), at(0.99).game.Total(), at(1).game.Total(),
               busy / static_cast<double>(frames.size()));
    // Single frames mislead: one may make up for several steps, or wait for another's picture.
    for (const auto& [name, from, to] :
         {std::tuple{"frames about the median", 0.45, 0.55}, std::tuple{"the slowest hundredth", 0.99, 1.0}}) {
        const std::span<const Measured> part(&at(from), &at(to) + 1);
        const auto mean = [&](auto&& of) {
            const auto add = [&](double sum, const Measured& frame) { return sum + static_cast<double>(of(frame)); };
            return std::accumulate(part.begin(), part.end(), 0.0, add) / static_cast<double>(part.size());
        };
        const auto game = [&](float App::FrameTimes::*of) { return mean([&](auto& frame) { return frame.game.*of; }); };
        const auto picture = [&](auto of) { return mean([&](auto& frame) { return frame.picture.*of; }); };
        using Times = App::FrameTimes;
        using Picture = RenderWorld::Statistics;
        fmt::print(
            "{}: input and starts {:.1f}, steps {:.1f}, updates {:.1f}, describing {:.1f}, GUI {:.1f}, waiting for the picture "
            "before {:.1f}, destruction and loading {:.1f}; the picture: {:.1f} to hand over, {:.1f} until it stood, {:.0f} "
            "draws, {:.0f} vertices, scale {:.2f}\n",
            name, game(&Times::input), game(&Times::steps), game(&Times::update), game(&Times::describe), game(&Times::gui),
            game(&Times::submit), game(&Times::end), picture(&Picture::draw), picture(&Picture::finish), picture(&Picture::draws),
            picture(&Picture::vertices), picture(&Picture::scale));
    }
    PrintSteadiness();
}

} // namespace Korvane::DebugTools
