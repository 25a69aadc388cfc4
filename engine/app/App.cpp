#include "engine/app/App.h"

#include "engine/audio/AudioDevice.h"
#include "engine/core/Clock.h"
#include "engine/core/Hooks.h"
#include "engine/core/Log.h"
#include "engine/core/Settings.h"
#include "engine/core/Stage.h"
#include "engine/gui/GuiPass.h"
#include "engine/input/InputDevices.h"
#include "engine/physics/PhysicsWorld.h"
#include "engine/render/RenderWorld.h"
#include "engine/window/Window.h"

#include <chrono>
#ifdef __GLIBC__
#include <malloc.h>
#endif
#include <thread>

namespace Engine::App {
namespace {

Options options;
bool running = false, drawing = false;
int exitCode = 0;
double lastFrame = 0;
FrameTimes times{};

/// Measures the pieces of a frame, one after the other.
class Stopwatch {
public:
    /// Milliseconds since the last call.
    float Lap()
    {
        const double now = Time::Real(), since = now - last;
        last = now;
        return static_cast<float>(since * 1000);
    }

private:
    double last = Time::Real();
};

bool Rests() { return !Window::HasFocus() && MayRest && MayRest(); }

void Draw(Stopwatch& watch, const std::function<void()>& gui)
{
    RenderWorld::The().Describe();
    times.describe = watch.Lap();
    GuiPass::Begin();
    gui();
    GuiPass::End();
    times.gui = watch.Lap();
    RenderWorld::The().Submit(GuiPass::Drawn());
    times.submit = watch.Lap();
}

} // namespace

Event<const std::string&> Loading;
std::function<bool()> MayRest;

void Start(const Options& with)
{
#ifdef __GLIBC__
    // Keep freed memory, since the next frame needs as much again: handing it back to the system costs up to 40 ms a frame,
    // because fetched pages are cleared first. Large blocks are mapped on their own, so that the rest stays within one heap,
    // which glibc would otherwise drop as soon as it is empty.
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    mallopt(M_MMAP_THRESHOLD, 4 << 20);
#endif
    options = with;
    running = true;
    Window::CloseSoon(false);
    exitCode = 0;
    Clock::The() = {};
    if (options.settingsFile.empty())
        Settings::OpenInMemory();
    else
        Settings::Open(options.settingsFile);
    GuiPass::Drawn().Clear();                       // of an earlier run
    Window::Resized(options.width, options.height); // holds where no window opens
    drawing = options.draw && RenderWorld::The().Open({.width = options.width,
                                                       .height = options.height,
                                                       .headless = options.headless,
                                                       .fullscreen = options.fullscreen,
                                                       .title = options.title,
                                                       .scale = options.scale,
                                                       .getsReady = options.frameSeconds <= 0});
    AudioDevice::Open(options.headless);
    InputDevices::Open(options.headless);
    Hooks::RunLoadHooks();
    lastFrame = Time::Real();
}

void Frame()
{
    Clock& clock = Clock::The();
    Stage& stage = Stage::The();
    PhysicsWorld& physics = PhysicsWorld::The();
    Stopwatch watch;

    const double real = Time::Real();
    clock.rests = Rests();
    clock.Advance(options.frameSeconds > 0 ? options.frameSeconds : static_cast<float>(real - lastFrame));
    lastFrame = real;

    RunQueuedCalls();
    InputDevices::Read();
    stage.StartNewcomers();
    times.input = watch.Lap();

    physics.BeginSteps();
    while (clock.BeginStep()) {
        stage.Call(Phase::FixedUpdate);
        physics.Step(Time::FixedStep);
        clock.EndStep();
    }
    physics.ShowBetween(clock.StepShare());
    times.steps = watch.Lap();

    stage.Call(Phase::Update);
    stage.ResumeRoutines(Stage::Moment::AfterUpdate);
    stage.Call(Phase::LateUpdate);
    AudioDevice::Update();
    times.update = watch.Lap();

    if (drawing) {
        stage.Call(Phase::BeforeRender);
        Draw(watch, [&] { stage.Call(Phase::Gui, GuiPass::NextDrawer); });
    }
    if (stage.EndFrame() && drawing) {
        RenderWorld::The().ExpectScene();
        Draw(watch, [] { Log::Guard("The loading picture", [] { Loading(Scenes::Active()); }); });
    }
    times.end = watch.Lap();
}

void Run()
{
    // Usually vertical sync limits the frame rate. Where it doesn't, this loop must, or the machine would heat up for frames that
    // nobody sees. It runs a little faster than the screen, and slowly while another window has the focus.
    constexpr double Spare = 1.05, RateUnfocused = 15;
    constexpr double StillSeconds = 0.5; // between two frames while the game rests; a hidden window gets none
    constexpr auto Nap = std::chrono::milliseconds(50);
    for (double due = Time::Real(); !IsQuitting();) {
        if (Rests() && (Window::IsHidden() || Time::Real() < lastFrame + StillSeconds)) {
            std::this_thread::sleep_for(Nap);
            InputDevices::Read();
            continue;
        }
        Frame();
        const bool flies = Window::HasFocus() || (MayRest && !MayRest());
        const double shortest = 1 / (flies ? Window::RefreshRate() * Spare : RateUnfocused), now = Time::Real();
        due = std::max(due + shortest, now - shortest); // a late frame may be followed by an early one
        if (due > now)
            std::this_thread::sleep_for(std::chrono::duration<double>(due - now));
    }
}

void Stop()
{
    if (!running)
        return;
    running = false;
    Stage::The().Clear(true);
    Hooks::RunQuitHooks();
    Settings::Finish(); // first, because some drivers crash when they close
    PhysicsWorld::The().Clear();
    InputDevices::Close();
    AudioDevice::Close();
    if (drawing)
        RenderWorld::The().Close();
}

void Quit(int code)
{
    Window::CloseSoon();
    exitCode = code;
}
bool IsQuitting() { return Window::IsClosing(); }
int ExitCode() { return exitCode; }
const FrameTimes& LastFrame() { return times; }
bool IsHeadless() { return options.headless; }
bool IsDrawing() { return drawing; }
const std::vector<std::string>& Arguments() { return options.arguments; }
bool Screenshot(const std::string& path) { return drawing && RenderWorld::The().Screenshot(path); }

} // namespace Engine::App
