#pragma once
#include "engine/core/SceneObject.h"
#include "game/audio/SoundId.h"
#include "game/common/Korvane.h"

#include <span>
#include <string_view>

/// All levels of the game. To add one is a row in LevelTable.cpp and a builder.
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
    std::string_view scene, title;
    const Air* air;
    Vec3 start; ///< of the craft, looking along +z; what has spawn points moves it on
    Setting setting;
    SoundId ambience;
    bool isCampaign, openSky;
    bool lightVolume; ///< the widest levels have a sun instead: one grid would be too coarse for them
    bool juggernaut;  ///< hunts the pilot who lingers
    const char* root; ///< name of the object that the whole level hangs under
    void (*build)(SceneObject& root, int seed);
};

std::span<const Level> AllLevels();
const Level& LevelOf(Layout layout);

} // namespace Korvane::Levels
