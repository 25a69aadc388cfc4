#pragma once
#include "engine/core/SceneObject.h"
#include "game/common/Korvane.h"

#include <filesystem>
#include <functional>
#include <string>

namespace Korvane::Content {

/// A picture taken in the real game, with the real renderer, of a scene that was staged for it.
struct Still {
    std::string name; ///< of its file
    Int2 size{0};     ///< pixels; it is drawn larger, so that its edges come out smooth
    std::string scene;
    Vec3 eye{0}, target{0, 0, 1};
    float fieldOfView = 50, roll = 0;              ///< degrees
    float seconds = 0.2f;                          ///< seconds that the scene plays before the picture is taken
    float softEdge = 0;                            ///< pixels over which it fades to nothing at its rim
    std::function<void(SceneObject& stage)> stage; ///< adds the staged objects to the scene
};

/// Writes it into the folder; throws std::runtime_error where nothing can be drawn.
void Take(const Still& still, const std::filesystem::path& folder);

} // namespace Korvane::Content
