/*
 * Fades and switches registered lights by their distance from the eye. All of them share one list
 * and one driver component, which Register creates when there is none; each LateUpdate handles the
 * next slice of the list, and RefreshAllNow does the whole at once. Since Refresh switches near
 * lights on, a lamp that is to stay dark must first be unregistered.
 */
#include "game/lamps/PropFillLightCuller.h"

#include "engine/core/Hooks.h"
#include "engine/core/SceneObject.h"
#include "engine/render/Light.h"
#include "game/common/Eye.h"
#include "game/common/LevelInfo.h"

namespace Korvane::Facility {
namespace {

constexpr std::string_view Distance = "distance"; ///< under this name it dims them

std::vector<Ref<Light>> lights;
Ref<PropFillLightCuller> driver;
size_t cursor = 0;

/// From the last to the first: one that is gone gives its place to the last.
void Refresh(size_t from, size_t to)
{
    const Camera* eye = Eye::Now();
    // Going down, the light moved into a gap comes either from a place this pass has already
    // handled or from beyond its range, so none in the range is missed.
    for (size_t i = std::min(to, lights.size()); i-- > from;) {
        Light* light = lights[i].Get();
        if (!light) {
            lights[i] = lights.back();
            lights.pop_back();
            continue;
        }
        // Without an eye the distance counts as 0, which leaves the lights on at full strength.
        const float away = eye ? glm::distance(light->Pose().Position(), eye->Pose().Position()) : 0;
        light->SetEnabled(away < PropFillLightCuller::CullMeters);
        constexpr float FadeMeters = PropFillLightCuller::CullMeters - PropFillLightCuller::FadeStartMeters;
        const bool alarm = LevelInfo::Current().isEscaping; // then it has the lamps
        // Full up to 45 metres and 0 from 55 on; at 50 metres it is (55 - 50) / 10 = 0.5.
        light->Dim(Distance, alarm ? 1 : Clamp01((PropFillLightCuller::CullMeters - away) / FadeMeters));
    }
}

} // namespace

void PropFillLightCuller::Register(Light& light)
{
    lights.push_back(light);
    if (driver && !driver->IsCondemned())
        return;
    // The driver hangs on the topmost object, so it does not vanish with the prop whose light
    // happened to come first.
    SceneObject* root = &light.Object();
    while (root->Parent())
        root = root->Parent();
    driver = SceneObject::Create("PropFillLightCuller", root).Add<PropFillLightCuller>();
}

void PropFillLightCuller::Unregister(Light& light)
{
    std::erase_if(lights, [&](const Ref<Light>& known) { return !known || known == &light; });
}

void PropFillLightCuller::RefreshAllNow() { Refresh(0, lights.size()); }

void PropFillLightCuller::ResetStatics()
{
    lights.clear();
    driver = nullptr;
    cursor = 0;
}
static const Hooks::Anew atLoad(PropFillLightCuller::ResetStatics);

void PropFillLightCuller::LateUpdate()
{
    constexpr size_t Least = 8;
    if (cursor >= lights.size())
        cursor = 0;
    // Rounded up so that four frames cover the list: 41 lights make slices of 11. Up to 32 lights
    // go in slices of 8. The end may pass the list; Refresh() cuts it off, and the next frame
    // starts again at 0.
    const size_t end = cursor + std::max(Least, (lights.size() + 3) / 4);
    Refresh(cursor, end);
    cursor = end;
}

} // namespace Korvane::Facility
