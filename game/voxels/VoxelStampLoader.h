#pragma once
#include "game/voxels/VoxelStamp.h"
#include "game/voxels/VoxelWorld.h"

#include <cstddef>
#include <optional>
#include <span>

/// Brings hand-made voxel models into the game. They are written by `content/` at build time.
namespace Korvane::Voxels::VoxelStampLoader {

/// Reads a model from the resources ("Stamps/player_ship"). One that is missing or broken is logged, and none comes
/// back. Each call reads the file anew.
std::optional<VoxelStamp> Load(std::string_view resourcePath);

/// Throws std::runtime_error that names the fault.
VoxelStamp Parse(std::span<const std::byte> bytes);

/// A world of the model's cells, meshed and solid. Hung from its top it looks the same, but lies upside down in its
/// grid, so that `Connectivity::Ground` holds its upper end.
VoxelWorld& CreateWorld(SceneObject* parent, std::string name, const VoxelStamp& s, Connectivity mode, bool hangFromTop = false,
                        float shaderJitter = 0, float weathering = 0);

} // namespace Korvane::Voxels::VoxelStampLoader
