#pragma once
#include <cmath>

namespace Engine {

// The library's float versions differ in the last bit between processors, for up to one argument in a hundred, which is enough
// to change a cell. Rounded from double they are the same everywhere, so code that builds levels uses these. `std::sin`, `cos`,
// `exp`, `log`, `pow` and `sqrt` are the same everywhere as they are.

inline float Atan2(float y, float x) { return static_cast<float>(std::atan2(static_cast<double>(y), static_cast<double>(x))); }
inline float Asin(float x) { return static_cast<float>(std::asin(static_cast<double>(x))); }
inline float Acos(float x) { return static_cast<float>(std::acos(static_cast<double>(x))); }
inline float Tan(float x) { return static_cast<float>(std::tan(static_cast<double>(x))); }
inline float Tanh(float x) { return static_cast<float>(std::tanh(static_cast<double>(x))); }

} // namespace Engine
