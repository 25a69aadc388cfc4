#pragma once
#include "engine/core/Component.h"
#include "game/common/Korvane.h"

namespace Korvane::Monuments {

/// Mist that creeps over the hive's floors and pools below its mother. Stands on the level root.
class HiveMist : public Component {
public:
    static void ResetStatics();

protected:
    void Enabled() override;
    void Disabled() override { ResetStatics(); }
};

} // namespace Korvane::Monuments
