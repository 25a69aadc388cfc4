#pragma once
#include "engine/core/SceneObject.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "engine/render/LineRenderer.h"
#include "engine/render/MeshRenderer.h"

/// A dark hall of boxes with lamps, a few beams, sparks and smoke: the scene for tests and benchmarks of drawing.
struct RenderScene {
    RenderScene();
    Engine::MeshRenderer& Box(Engine::Vec3 centre, Engine::Vec3 size, Engine::Color color,
                              Engine::Color emission = Engine::Color{0});
    Engine::LineRenderer& Beam(Engine::Vec3 from, Engine::Vec3 to, float width, Engine::Color color);
    Engine::PointLight& Lamp(Engine::Vec3 place, Engine::Color color, float intensity, float range);

    Engine::Camera& camera;
    std::shared_ptr<Engine::Material> surface;
};
