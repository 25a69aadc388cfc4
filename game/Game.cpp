#include "game/Game.h"

#include "engine/core/Scenes.h"
#include "game/Korvane.h"
#include "game/audio/KorvaneAudio.h"
#include "game/audio/ProceduralAudio.h"
#include "game/controls/Pad.h"
#include "game/controls/PadRumble.h"

namespace Korvane {

void Register()
{
    static bool done = false;
    if (done)
        return;
    done = true;
    // Order matters only where a number says so: layers first, then what forgets the run before.
    Hooks::AtLoad(0, Controls::Pad::Reset);
    Hooks::AtLoad(0, KorvaneAudio::ResetStatics);
    Hooks::AtLoad(0, Gameplay::ProceduralAudio::ResetStatics);
    Controls::PadRumble::StopOnQuit();
}

} // namespace Korvane
