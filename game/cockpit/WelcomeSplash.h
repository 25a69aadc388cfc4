#pragma once
#include "game/cockpit/MenuSheet.h"

#include <memory>

namespace Engine {
class Texture;
}

namespace Korvane::Gameplay {

/// The title picture: eases in, holds, and is wiped away strip by strip to show the menu behind it.
class WelcomeSplash {
public:
    static constexpr float EnterSeconds = 0.55f, HoldSeconds = 2.1f, WipeSeconds = 0.85f;

    void Begin(); ///< there is none without its picture
    void Advance(float seconds);
    void Skip();  ///< to the wipe
    void Press(); ///< an impatient player: skips to the wipe, then ends that, too
    bool IsActive() const { return active; }
    bool IsClosing() const { return closing; }
    void Draw(const MenuSheet& sheet) const;

private:
    void DrawBackdrop(const MenuSheet& sheet, float t) const;
    void DrawSparkles(const MenuSheet& sheet, float t) const;
    void DrawTitle(const MenuSheet& sheet, float t) const;

    std::shared_ptr<Texture> picture;
    bool active = false, closing = false;
    float elapsed = 0, closeElapsed = 0;
};

} // namespace Korvane::Gameplay
