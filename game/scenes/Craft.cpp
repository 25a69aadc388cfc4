#include "game/scenes/Craft.h"

#include "engine/audio/Sound.h"
#include "engine/physics/Bodies.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "game/flight/FlareLauncher.h"
#include "game/flight/ShipFlightController.h"
#include "game/gameplay/campaign/PlayerVitals.h"
#include "game/gameplay/campaign/ScannerPing.h"
#include "game/gameplay/cockpit/CockpitHud.h"
#include "game/gameplay/cockpit/NavRadar.h"

namespace Korvane::Levels {
namespace {

constexpr float HullRadius = 0.45f, Mass = 3;

Light& AddHeadlight(SceneObject& cockpit)
{
    SceneObject& lamp = SceneObject::Create("Headlight", cockpit);
    lamp.Pose().SetLocalPosition({0, -0.25f, 0.3f}); // below the eye, so that edges throw a shadow one sees
    auto& light = lamp.Add<SpotLight>();
    light.color = {0.85f, 0.93f, 1, 1};
    light.intensity = 14;
    light.range = 42;
    light.innerAngle = 26;
    light.outerAngle = 66;
    return light;
}

} // namespace

SceneObject& PlaceCraft(Vec3 position, Quat rotation, bool openSky)
{
    SceneObject& craft = SceneObject::Create("Player Craft");
    craft.Pose().SetPose(position, rotation);
    auto& body = craft.Add<SweptBody>();
    body.radius = HullRadius;
    body.mass = Mass;
    auto& flares = craft.Add<Flight::FlareLauncher>();
    flares.ownerCollider = craft.Get<Collider>();
    auto& flight = craft.Add<Flight::ShipFlightController>();
    flight.flares = flares;

    SceneObject& cockpit = SceneObject::Create("Cockpit", craft);
    flight.cockpit = cockpit;
    flight.headlight = AddHeadlight(cockpit);
    auto& camera = cockpit.Add<Camera>();
    camera.main = true;
    camera.clear = openSky ? Camera::Clear::Sky : Camera::Clear::Color;
    cockpit.Add<AudioListener>();
    cockpit.Add<Gameplay::NavRadar>();
    cockpit.Add<Gameplay::CockpitHud>();

    craft.Add<Gameplay::PlayerVitals>();
    craft.Add<Gameplay::ScannerPing>();
    return craft;
}

} // namespace Korvane::Levels
