#include "game/Game.h"

#include "engine/core/Scenes.h"
#include "game/Korvane.h"

namespace Korvane {

void Register()
{
    static bool done = false;
    if (done)
        return;
    done = true;
    // Order matters only where a number says so: layers first, then what forgets the run before.
}

} // namespace Korvane
