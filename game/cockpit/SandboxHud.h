#pragma once
#include "engine/core/Component.h"
#include "game/common/Korvane.h"

namespace Korvane::Weapons {
class LaserWeapon;
}

namespace Korvane::Sandbox {

/// The blast range's overlay: weapon, frame rate, debris and which key does what.
class SandboxHud : public Component {
protected:
    void Started() override;
    void Update() override;
    void Gui() override;

private:
    Ref<Weapons::LaserWeapon> weapon;
    float fps = 60;
};

} // namespace Korvane::Sandbox
