#include "game/lamps/TrailBeacon.h"

#include "engine/core/Hooks.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/render/Light.h"
#include "engine/render/MeshRenderer.h"
#include "game/fx/KorvaneMaterials.h"
#include "game/power/FacilityEmergency.h"

namespace Korvane::Sandbox {
namespace {

struct Size {
    float edge, range, light, glow;
};
constexpr Size Usual{0.24f, 7.5f, 3.2f, 2.35f}, Exit{0.6f, 14, 6.5f, 3.2f};

constexpr float StepOfWave = 0.55f; // radians from one beacon to the next
constexpr float DegreesPerSecond = 40;

std::shared_ptr<Material> sharedMat;

} // namespace

bool TrailBeacon::Reverse = false;

void TrailBeacon::ResetStatics()
{
    Reverse = false;
    sharedMat = nullptr;
}
static const Hooks::Anew atLoad(TrailBeacon::ResetStatics);

TrailBeacon& TrailBeacon::Create(SceneObject& parent, Vec3 position, int index, bool exit, Color tint, float scale)
{
    using namespace Facility;
    if (!sharedMat)
        sharedMat = FX::KorvaneMaterials::Glow(Amber, 2.4f);
    const Size& size = exit ? Exit : Usual;

    SceneObject& object = SceneObject::Create(exit ? "Exit Beacon" : fmt::format("Trail Beacon {}", index), parent);
    object.Pose().SetPose(position, Euler(45, 37.0f * index, 45));
    object.Pose().SetLocalScale(size.edge * scale);
    auto& cube = object.Add<MeshRenderer>();
    cube.mesh = FX::KorvaneMaterials::UnitCube();
    cube.material = sharedMat;
    cube.castsShadows = false;
    const float brightness = size.light * FacilityEmergency::BeaconPower();
    object.Add<PointLight>(Lerp(tint, Color{1}, 0.25f), brightness, size.range * scale * FacilityEmergency::BeaconReach());

    auto& beacon = object.Add<TrailBeacon>();
    beacon.index = index;
    beacon.baseIntensity = size.glow;
    beacon.lightIntensity = brightness;
    beacon.tintColor = tint;
    return beacon;
}

void TrailBeacon::Started()
{
    cube = Object().Get<MeshRenderer>();
    glow = Object().Get<Light>();
    if (cube)
        cube->overrides.Set("_Color", tintColor);
}

void TrailBeacon::Update()
{
    const float phase = index * StepOfWave, time = Time::Now();
    const float crest = 0.5f + 0.5f * std::sin(Reverse ? time * 4.2f + phase : time * 2.4f - phase);
    const float shine = 0.55f + 0.45f * crest * crest;
    if (cube)
        cube->overrides.Set("_Intensity", shine * baseIntensity);
    if (glow)
        glow->intensity = (0.65f + 0.35f * shine) * lightIntensity;
    Pose().SetRotation(AngleAxis(DegreesPerSecond * Time::Delta(), Up) * Pose().Rotation());
}

} // namespace Korvane::Sandbox
