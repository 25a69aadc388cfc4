#pragma once
#include <filesystem>

namespace Korvane::Content {

/// Synthesises every sound of the game and writes the bank. Throws when one of them comes out unfit to be heard.
void MakeSoundBank(const std::filesystem::path& folder);

} // namespace Korvane::Content
