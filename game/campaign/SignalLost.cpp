#include "game/campaign/SignalLost.h"

#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/gui/Gui.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshRenderer.h"
#include "engine/window/Window.h"
#include "game/audio/KorvaneAudio.h"
#include "game/flight/ShipFlightController.h"
#include "game/fx/DroneDeathFx.h"
#include "game/fx/FlashPopFx.h"
#include "game/fx/FxSystem.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {
namespace {

constexpr float WhiteFrom = 0.75f, BlackFrom = 1.45f; // seconds

} // namespace

SignalLost* SignalLost::Current() { return FindFirst<SignalLost>(); }

SignalLost& SignalLost::Begin(Vec3 centre)
{
    if (SignalLost* running = Current())
        return *running;
    SceneObject& object = SceneObject::Create("Signal Lost", Voxels::VoxelWorld::FragmentParent.Get()); // ends with its level
    auto& lost = object.Add<SignalLost>();
    lost.centre = centre;
    lost.eye = Camera::Main();
    lost.QueueBlasts();
    if (lost.eye)
        lost.BuildScreen();
    lost.Step(0);
    return lost;
}

void SignalLost::Remove() { Object().Destroy(); }

// ---- The blasts -----------------------------------------------------------------------------------------------------

void SignalLost::QueueBlasts()
{
    constexpr float Times[] = {0.2f, 0.38f, 0.53f, 0.65f, 0.75f}, Along[] = {0.25f, 0.45f, 0.62f, 0.76f, 0.9f};
    blasts.push_back({0, 0, 24, Zero});
    for (int i = 0; i < 5; ++i) {
        const float nearer = static_cast<float>(i);
        blasts.push_back({Times[i], Along[i], 16 - 1.6f * nearer, EffectRandom().InUnitSphere() * (10 - 1.8f * nearer)});
    }
}

void SignalLost::Step(float seconds)
{
    age += seconds;
    for (size_t i = blasts.size(); i-- > 0;)
        if (age >= blasts[i].time) {
            const Blast due = blasts[i];
            blasts.erase(blasts.begin() + static_cast<std::ptrdiff_t>(i));
            Fire(due);
        }
}

void SignalLost::Fire(const Blast& blast)
{
    constexpr float BeforeTheEye = 7; // metres
    ++fired;
    const Vec3 target = eye ? eye->Pose().Position() + eye->Pose().Forward() * BeforeTheEye : centre;
    const Vec3 point = Lerp(centre, target, blast.along) + blast.aside;
    FX::DroneDeathFx::Next = 0;
    FX::DroneDeathFx::Play(point, blast.size, NoTurn, &Object());
    FX::FxSystem::Flash(
        point, {.color = {1, 0.82f, 0.55f, 1}, .intensity = 60 + 4 * blast.size, .range = 40 * blast.size, .seconds = 0.7f});
    FX::FxSystem::Sparks(point, Up, {.count = 60, .color = {1, 0.55f, 0.15f, 1}, .speed = {10, 50}, .spread = 2.6f});
    const bool last = blast.along > 0.85f;
    if (fired == 1 || last)
        KorvaneAudio::Play2D(SoundId::ReactorBlast);
    if (auto* ship = eye ? eye->Object().GetInParents<Flight::ShipFlightController>() : nullptr)
        ship->AddShake(2 * blast.along + 1.4f);
}

// ---- The picture ----------------------------------------------------------------------------------------------------

float SignalLost::WhiteRamp() const { return (age - WhiteFrom) / 0.4f; }
bool SignalLost::IsBlack() const { return age >= BlackFrom; }
float SignalLost::White() const { return Clamp01(IsBlack() ? 1 - (age - BlackFrom) / 0.2f : WhiteRamp()); }
float SignalLost::Static() const { return IsBlack() ? Clamp01(1 - (age - 2.3f) / 0.45f) : 0; }
float SignalLost::TitleShown() const { return Clamp01((age - 2.45f) * 2); }

void SignalLost::BuildScreen()
{
    screen = SceneObject::Create("Signal Screen", Object()).Add<MeshRenderer>();
    screen->mesh = FX::FlashPopFx::Quad();
    screen->material = Material::Create("Korvane/SignalStatic", "Signal Screen");
    screen->castsShadows = screen->receivesShadows = false;
    screen->order = 1; // over what the cockpit still shows
    screen->SetEnabled(false);
}

void SignalLost::Update() { Step(Time::UnscaledDelta()); }

void SignalLost::BeforeRender()
{
    constexpr float Margin = 1.5f, PatternsASecond = 24;
    if (!screen || !eye)
        return;
    const bool shows = WhiteRamp() > 0;
    screen->SetEnabled(shows);
    if (!shows)
        return;
    const Transform& from = eye->Pose();
    const float away = std::max(2 * eye->nearest, 0.2f), height = 2 * away * std::tan(glm::radians(eye->fieldOfView) / 2);
    const float aspect = static_cast<float>(Window::Width()) / static_cast<float>(std::max(Window::Height(), 1));
    screen->Pose().SetPose(from.Position() + from.Forward() * away, from.Rotation());
    screen->Pose().SetLocalScale({Margin * height * aspect, Margin * height, 1});
    screen->overrides.Set("_White", White());
    screen->overrides.Set("_Black", IsBlack() ? 1 : 0);
    screen->overrides.Set("_Static", Static());
    screen->overrides.Set("_Seed", std::fmod(std::floor(PatternsASecond * age), 97.0f));
}

void SignalLost::Gui()
{
    constexpr float Size = 0.092f, AboveMiddle = 0.041f; // shares of the picture's height
    const float shown = TitleShown();
    const bool flickersOut = shown < 1 && std::fmod(13 * age, 1.0f) >= 0.35f + 0.6f * shown;
    if (shown <= 0 || flickersOut || !eye)
        return;
    const float height = Gui::Height();
    Gui::Label({0, -AboveMiddle * height, Gui::Width(), height}, Title,
               {.size = Round(Size * height), .bold = true, .anchor = Anchor::Centre, .color = {1, 0.2f, 0.14f, shown}});
}

} // namespace Korvane::Gameplay
