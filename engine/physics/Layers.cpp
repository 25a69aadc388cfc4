#include "engine/physics/Queries.h"

#include <array>

namespace Engine::Physics {
namespace {

/// For each layer, a bit for every layer that it passes through.
std::array<uint32_t, 32> passing{};

} // namespace

void IgnoreLayers(int a, int b, bool ignore)
{
    auto set = [ignore](int from, int to) { passing[from] = ignore ? passing[from] | 1u << to : passing[from] & ~(1u << to); };
    set(a, b);
    set(b, a);
}

uint32_t LayersMeeting(int layer) { return ~passing[layer]; }

void Ignore(Collider& a, Collider& b, bool ignore) { a.Ignore(b, ignore); }

} // namespace Engine::Physics
