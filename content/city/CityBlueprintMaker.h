#pragma once
#include <filesystem>

namespace Korvane::Content {

/// Draws up the floating city: the masses that carry it and the small things on their walls, from the tables in CityMasses.cpp,
/// and the picture of its windows.
void MakeCityBlueprint(const std::filesystem::path& folder);

} // namespace Korvane::Content
