#pragma once
#include "engine/core/Event.h"
#include "engine/core/Math.h"

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace Engine {

class Material;

/// Light and air of a scene, free to change while it runs.
struct Surroundings {
    Color sky{0.02f, 0.025f, 0.035f, 1}, horizon{0.015f, 0.018f, 0.025f, 1},
        ground{0.01f, 0.01f, 0.012f, 1}; ///< ambient light from above, the side, below
    bool fog = true;
    Color fogColor{0.01f, 0.012f, 0.018f, 1};
    float fogDensity = 0.006f; ///< share lost each metre
    float reflections = 1;
    std::shared_ptr<Material> skyMaterial; ///< seen by cameras that clear to it; none: the fog's colour
};

/// Scenes by name. A scene is a function that places its first objects.
namespace Scenes {

void Register(std::string name, std::function<void()> build);
bool Exists(std::string_view name);
std::vector<std::string> Names();
/// Changes the scene at the end of this frame. An unknown name logs an error that lists the scenes, and changes
/// nothing.
void Load(std::string_view name);
const std::string& Active();
Surroundings& Around();

/// Its objects are created, but none has started. Gets the scene's name.
extern Event<const std::string&> Loaded;

} // namespace Scenes

} // namespace Engine
