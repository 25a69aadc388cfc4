#pragma once
#include <cstdint>
#include <map>

namespace Engine {

/// Deals out stretches of one large buffer and takes them back.
class BufferSpace {
public:
    static constexpr uint32_t None = ~0u;

    /// Where a free stretch begins; `None`: the buffer must grow first.
    uint32_t Take(uint32_t count);
    void GiveBack(uint32_t first, uint32_t count);
    void Grow(uint32_t toSize);
    uint32_t Size() const { return size; }
    void Clear();

private:
    std::map<uint32_t, uint32_t> holes; ///< where they begin, and their length; neighbours are always joined
    uint32_t size = 0;
};

} // namespace Engine
