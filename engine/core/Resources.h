#pragma once
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

/// Files that come with the game, found by path without ending ("Stamps/player_ship").
namespace Engine::Resources {

void SetRoot(const std::string& folder);
const std::string& Root();
/// The whole file, or none when it is missing. Paths that would leave the root find nothing.
std::optional<std::vector<std::byte>> Load(std::string_view path);
/// The file's place on disk, or an empty string.
std::string Find(std::string_view path);

} // namespace Engine::Resources
