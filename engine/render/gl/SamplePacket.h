#pragma once
#include "engine/render/gl/Rehearsal.h"

#include <cstddef>
#include <span>
#include <vector>

namespace Engine {

/// A sample as bytes, for another process of the same program. Pixels stay behind: how a texture is read asks for programs of its
/// own, what it shows doesn't.
std::vector<std::byte> Pack(const Rehearsal::Sample& sample);
Rehearsal::Sample Unpack(std::span<const std::byte> packet);

} // namespace Engine
