#pragma once

namespace Korvane {

/// Tells the engine of everything the game brings: what runs before the first scene, and the scenes by name. Once a
/// program.
void Register();

} // namespace Korvane
