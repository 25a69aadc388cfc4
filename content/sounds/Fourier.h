#pragma once
#include <complex>
#include <vector>

namespace Korvane::Content {

/// The spectrum of samples, in place; their number must be a power of two. Backward it gives the samples again.
void FourierTransform(std::vector<std::complex<float>>& values, bool backward = false);

/// `sound` as heard through `response`. In a loop the end rings on at the start.
std::vector<float> Convolve(const std::vector<float>& sound, const std::vector<float>& response, bool endless);

} // namespace Korvane::Content
