#include "game/halls/HallAtmosphere.h"
#include "game/common/MatchInfo.h"

#include "engine/core/Hooks.h"
#include "engine/core/SceneObject.h"
#include "engine/render/ShaderValues.h"

namespace Korvane::Facility {

HallAtmosphere& HallAtmosphere::Create(SceneObject& root, const FacilityBox& hall)
{
    constexpr Color Garden{0.03f, 0.055f, 0.045f, 1}, Furnace{0.07f, 0.04f, 0.018f, 1};
    auto& air = root.Add<HallAtmosphere>();
    air.box = hall.Volume().Grown(1);
    air.color = hall.Style() == BoxStyle::HallBrain ? Garden : Furnace;
    air.Apply();
    return air;
}

void HallAtmosphere::Apply() const
{
    if (!IsActive() || MatchInfo::Current().active) // pilots of a match must see each other
        return ResetStatics();
    if (box.IsEmpty())
        return;
    ShaderGlobals().Set("_KvnHallMin", Vec4(box.min, Near));
    ShaderGlobals().Set("_KvnHallMax", Vec4(box.max, Far));
    ShaderGlobals().Set("_KvnHallHaze", Vec4(Vec3(color), Most));
}

void HallAtmosphere::ResetStatics() { ShaderGlobals().Set("_KvnHallHaze", Vec4{0}); }
static const Hooks::Anew atLoad(HallAtmosphere::ResetStatics);

} // namespace Korvane::Facility
