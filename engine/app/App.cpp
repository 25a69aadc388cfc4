#include "engine/app/App.h"

#include "engine/app/Window.h"
#include "engine/audio/AudioDevice.h"
#include "engine/core/Clock.h"
#include "engine/core/Hooks.h"
#include "engine/core/Settings.h"
#include "engine/core/Stage.h"
#include "engine/gui/GuiPass.h"
#include "engine/input/InputDevices.h"
#include "engine/physics/PhysicsWorld.h"
#include "engine/render/RenderWorld.h"

namespace Engine::App {
namespace {

Options options;
bool running = false, quitting = false, drawing = false;
int exitCode = 0;
double lastFrame = 0;

void Draw(const std::function<void()>& gui)
{
    RenderWorld::The().Describe();
    GuiPass::Begin();
    gui();
    GuiPass::End();
    RenderWorld::The().Submit();
}

} // namespace

Event<const std::string&> Loading;

void Start(const Options& with)
{
    options = with;
    running = true;
    quitting = false;
    exitCode = 0;
    Clock::The() = {};
    if (options.settingsFile.empty())
        Engine::Settings::OpenInMemory();
    else
        Engine::Settings::Open(options.settingsFile);
    Window::Resized(options.width, options.height); // holds where no window opens
    const float scale = options.frameSeconds > 0 ? 1 : 0; // runs that repeat exactly give the same pictures, however long they take
    drawing = options.draw && RenderWorld::The().Open({options.width, options.height, options.headless, options.fullscreen, options.title, scale});
    AudioDevice::Open(options.headless);
    InputDevices::Open();
    Hooks::RunLoadHooks();
    lastFrame = Time::Real();
}

void Frame()
{
    Clock& clock = Clock::The();
    Stage& stage = Stage::The();
    PhysicsWorld& physics = PhysicsWorld::The();

    const double real = Time::Real();
    clock.Advance(options.frameSeconds > 0 ? options.frameSeconds : static_cast<float>(real - lastFrame));
    lastFrame = real;

    RunQueuedCalls();
    InputDevices::Read();
    stage.StartNewcomers();

    physics.BeginSteps();
    while (clock.BeginStep()) {
        stage.Call(Phase::FixedUpdate);
        physics.Step(Time::FixedStep);
        clock.EndStep();
    }
    physics.ShowBetween(clock.StepShare());

    stage.Call(Phase::Update);
    stage.ResumeRoutines(Stage::Moment::AfterUpdate);
    stage.Call(Phase::LateUpdate);
    AudioDevice::Update();

    if (drawing) {
        stage.Call(Phase::BeforeRender);
        Draw([&] { stage.Call(Phase::Gui, GuiPass::NextDrawer); });
    }
    if (stage.EndFrame() && drawing)
        Draw([] { Loading(Scenes::Active()); });
}

void Run()
{
    while (!quitting)
        Frame();
}

void Stop()
{
    if (!running)
        return;
    running = false;
    Stage::The().Clear(true);
    Hooks::RunQuitHooks();
    PhysicsWorld::The().Clear();
    InputDevices::Close();
    AudioDevice::Close();
    if (drawing)
        RenderWorld::The().Close();
}

void Quit(int code)
{
    quitting = true;
    exitCode = code;
}
bool IsQuitting() { return quitting; }
int ExitCode() { return exitCode; }
bool IsHeadless() { return options.headless; }
const Options& Settings() { return options; }
bool Screenshot(const std::string& path) { return drawing && RenderWorld::The().Screenshot(path); }

} // namespace Engine::App
