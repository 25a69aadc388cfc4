#pragma once
#include <filesystem>

namespace Korvane::Content {

/// Makes the picture that smoke and fire are painted with: four billowing puffs, each marched through once, here, so that
/// the game only looks up how a puff takes light from each side.
///
/// Red and green: which side of the puff faces light from the right and from above, 0.5 for neither. Blue: how much of
/// what burns in its middle shows through. Alpha: how dense it is.
void MakePuffs(const std::filesystem::path& folder);

} // namespace Korvane::Content
