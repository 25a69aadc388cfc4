#pragma once
#include <filesystem>

namespace Korvane::Content {

/// Builds every voxel model and writes it as a stamp file into "Stamps". Throws when one can't be read back.
void MakeModels(const std::filesystem::path& folder);

} // namespace Korvane::Content
