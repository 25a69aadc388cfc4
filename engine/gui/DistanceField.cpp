#include "engine/gui/DistanceField.h"

namespace Engine {
namespace {

constexpr float Far = 1e9f;

/// Squared distances along one line, from those of its pixels: the lower envelope of a parabola over each (Felzenszwalb and
/// Huttenlocher).
class LineTransform {
public:
    explicit LineTransform(int longest) : value(longest), place(longest), from(longest + 1) {}

    void operator()(float* line, int count, int stride)
    {
        for (int i = 0; i < count; ++i)
            value[i] = line[i * stride];
        int last = 0;
        place[0] = 0;
        from[0] = -Far;
        for (int i = 1; i < count; ++i) {
            float meet;
            while ((meet = Meet(place[last], i)) <= from[last] && last > 0)
                --last;
            ++last;
            place[last] = i;
            from[last] = meet;
        }
        from[last + 1] = Far;
        for (int i = 0, at = 0; i < count; ++i) {
            while (from[at + 1] < static_cast<float>(i))
                ++at;
            const auto apart = static_cast<float>(i - place[at]);
            line[i * stride] = apart * apart + value[place[at]];
        }
    }

private:
    float Meet(int a, int b) const
    {
        return (value[b] - value[a] + static_cast<float>(b * b - a * a)) / static_cast<float>(2 * (b - a));
    }

    std::vector<float> value;
    std::vector<int> place;
    std::vector<float> from;
};

void Spread(std::vector<float>& squares, Int2 size)
{
    LineTransform transform(std::max(size.x, size.y));
    for (int x = 0; x < size.x; ++x)
        transform(&squares[x], size.y, size.x);
    for (int y = 0; y < size.y; ++y)
        transform(&squares[static_cast<size_t>(y) * size.x], size.x, 1);
}

} // namespace

std::vector<uint8_t> DistanceField(std::span<const uint8_t> coverage, Int2 size, int reach)
{
    const Int2 whole = size + 2 * reach;
    const auto pixels = static_cast<size_t>(whole.x) * whole.y;
    std::vector<float> out(pixels, Far), in(pixels, 0.0f);
    for (int y = 0; y < size.y; ++y)
        for (int x = 0; x < size.x; ++x) {
            // A pixel that is covered in part has the edge within it.
            const float share = coverage[static_cast<size_t>(y) * size.x + x] / 255.0f, beyond = 0.5f - share;
            const size_t at = static_cast<size_t>(y + reach) * whole.x + x + reach;
            out[at] = share <= 0 ? Far : std::max(beyond, 0.0f) * std::max(beyond, 0.0f);
            in[at] = share >= 1 ? Far : std::max(-beyond, 0.0f) * std::max(-beyond, 0.0f);
        }
    Spread(out, whole);
    Spread(in, whole);
    std::vector<uint8_t> distances(pixels);
    for (size_t i = 0; i < pixels; ++i) {
        const float within = std::sqrt(in[i]) - std::sqrt(out[i]);
        distances[i] = static_cast<uint8_t>(std::clamp(127.5f + 127.5f * within / static_cast<float>(reach), 0.0f, 255.0f));
    }
    return distances;
}

} // namespace Engine
