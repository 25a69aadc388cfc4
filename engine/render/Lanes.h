#pragma once
#include <cstdint>
#include <cstring>

namespace Engine {

#pragma GCC diagnostic ignored "-Wpsabi" // functions that hand these on are always inlined

// Eight numbers that the processor works on at once.
inline constexpr int Lanes = 8;
typedef float Floats __attribute__((vector_size(Lanes * sizeof(float)), may_alias));
typedef int32_t Ints __attribute__((vector_size(Lanes * sizeof(int32_t)), may_alias)); ///< comparisons yield −1 for true

} // namespace Engine
