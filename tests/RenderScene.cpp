#include "tests/RenderScene.h"

#include "engine/core/Scenes.h"

using namespace Engine;

RenderScene::RenderScene() : camera(SceneObject::Create("Camera").Add<Camera>()), surface(Material::Create("Lit", "Surface"))
{
    camera.main = true;
    Scenes::Around() = {};
}

MeshRenderer& RenderScene::Box(Vec3 centre, Vec3 size, Color color, Color emission)
{
    auto& box = SceneObject::Create("Box").Add<MeshRenderer>();
    box.mesh = Mesh::Cube();
    box.material = surface;
    box.overrides.Set("_BaseColor", color);
    box.overrides.Set("_EmissionColor", emission);
    box.Pose().SetPosition(centre);
    box.Pose().SetLocalScale(size);
    return box;
}

LineRenderer& RenderScene::Beam(Vec3 from, Vec3 to, float width, Color color)
{
    auto& beam = SceneObject::Create("Beam").Add<LineRenderer>();
    beam.material = Material::Create("Korvane/HDRBeam", "Beam");
    beam.material->Set("_Color", color);
    beam.material->Set("_Intensity", 6);
    beam.points = {from, to};
    beam.width = width;
    beam.roundCaps = true;
    return beam;
}

PointLight& RenderScene::Lamp(Vec3 place, Color color, float intensity, float range)
{
    auto& lamp = SceneObject::Create("Lamp").Add<PointLight>();
    lamp.Pose().SetPosition(place);
    lamp.color = color;
    lamp.intensity = intensity;
    lamp.range = range;
    return lamp;
}
