#pragma once

namespace Korvane::Levels {

/// Tells the engine of all level scenes by name.
void RegisterScenes();

/// The scene a fresh start opens.
inline constexpr const char* FirstScene = "BlastSandbox";

} // namespace Korvane::Levels
