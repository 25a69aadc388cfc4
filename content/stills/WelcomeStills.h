#pragma once
#include <filesystem>

namespace Korvane::Content {

/// Takes the four pictures of the menu. They are kept with the sources, since not every machine that builds can draw.
void TakeWelcomeStills(const std::filesystem::path& folder);

} // namespace Korvane::Content
