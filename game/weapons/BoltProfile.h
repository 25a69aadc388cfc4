#pragma once
#include "engine/core/Math.h"
#include "engine/render/Material.h"
#include "game/blast/WeaponPalette.h"
#include "game/common/Korvane.h"

#include <memory>

namespace Korvane::Weapons {

/// How one kind of plasma bolt flies, looks and hits.
struct BoltProfile {
    float speed = 55;
    float fireInterval = 0.09f; ///< seconds
    float craterRadius = 0.55f;
    int debris = 8;
    bool heavy = false; ///< bursts into a crater; else a light pulse
    float streakLength = 2.4f;
    float glowWidth = 0.16f, glowIntensity = 5;
    float coreWidth = 0.045f, coreIntensity = 11;
    float lightIntensity = 3.5f, lightRange = 5.5f;
    float life = 6; ///< seconds
    Color glowColor = WeaponPalette::Aura;
    bool twin = false; ///< a second streak beside the first
    float ribbon = 0;  ///< length of a thin trail; 0: none

    std::shared_ptr<Material> glowMat, coreMat; ///< shared by all bolts of the kind

    void EnsureMaterials();
};

} // namespace Korvane::Weapons
