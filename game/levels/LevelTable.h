#pragma once
#include "engine/core/SceneObject.h"
#include "game/audio/SoundId.h"
#include "game/common/Korvane.h"
#include "game/common/LevelOrder.h"

#include <span>
#include <string_view>

/// All levels of the game. To add one is a row in LevelTable.cpp and a builder.
namespace Korvane::Gameplay {
struct Guide;
}

namespace Korvane::Levels {

enum class Layout {
    BlastSandbox,
    TunnelPrototype,
    FacilityPrototype,
    MonumentGarden,
    AncientFusionVault,
    CampaignHub,
    CampaignFacility,
    CampaignGauntlet,
    CampaignFusionCore,
    CampaignHive,
    CampaignFloatingCity
};

enum class Setting {
    Open,
    Facility,  ///< on backup power
    FusionRoom ///< dark, but for what the fusion core lights
};

/// How the air looks: ambient light from above, the side and below, and what distance fades into.
struct Air {
    Color sky, horizon, ground, fog;
    float fogDensity;
};

struct Level {
    Layout layout;
    std::string_view scene, title, name; ///< the last is what pilots call it
    const Air* air;
    Vec3 start; ///< of the craft; what has spawn points moves it on
    Setting setting;
    SoundId ambience;
    bool isCampaign, openSky;
    bool lightVolume; ///< the widest levels have a sun instead: one grid would be too coarse for them
    bool juggernaut;  ///< hunts the pilot who lingers
    const char* root; ///< name of the object that the whole level hangs under
    void (*build)(SceneObject& root, const LevelOrder& order);

    const Gameplay::Guide* guide = nullptr; ///< tells the way through the campaign

    Vec3 ahead = Forward;   ///< where the craft looks at first
    float farthest = 1000;  ///< metres that one sees
    float fieldOfView = 79; ///< vertical, degrees
};

std::span<const Level> AllLevels();
const Level& LevelOf(Layout layout);

} // namespace Korvane::Levels
