#include "content/pictures/PuffMaker.h"

#include "engine/core/Math.h"
#include "engine/core/Noise.h"
#include "engine/jobs/Jobs.h"
#include "engine/render/Png.h"

namespace Korvane::Content {

using namespace Engine;

namespace {

constexpr int Edge = 128, TilesAcross = 2;     ///< pixels of one puff; puffs in a row
constexpr float ViewDepth = 9, LightDepth = 4; ///< how quickly a puff swallows sight and light, over its whole width

/// A ball of smoke in a box of Edge³ cells, lumpy at three sizes, clear of the box's sides.
class Puff {
public:
    explicit Puff(float seed) : density(static_cast<size_t>(Edge) * Edge * Edge)
    {
        Jobs::For(Edge, 1, [&](int z) {
            for (int y = 0; y < Edge; ++y)
                for (int x = 0; x < Edge; ++x)
                    density[Place(x, y, z)] = Dense((Vec3(Int3{x, y, z}) + 0.5f) * (2.0f / Edge) - 1.0f, seed);
        });
    }

    void Paint(Picture& picture, Int2 corner) const
    {
        const std::vector<float> right = Lit({1, 0, 0}), left = Lit({-1, 0, 0}), above = Lit({0, 1, 0}), below = Lit({0, -1, 0});
        Jobs::For(Edge, 1, [&](int y) {
            for (int x = 0; x < Edge; ++x) {
                float clear = 1, sideways = 0, upward = 0, glow = 0;
                for (int z = 0; z < Edge; ++z) {
                    const size_t at = Place(x, y, z);
                    const float seen = clear * (1 - std::exp(-density[at] * (ViewDepth / Edge)));
                    const Vec3 from = (Vec3(Int3{x, y, z}) + 0.5f) * (2.0f / Edge) - 1.0f;
                    sideways += seen * (right[at] - left[at]);
                    upward += seen * (above[at] - below[at]);
                    glow += seen * Smooth((0.85f - glm::length(from)) / 0.6f);
                    clear -= seen;
                }
                const float covered = std::max(1 - clear, 1e-4f);
                const Vec4 pixel{0.5f + 0.5f * sideways / covered, 0.5f + 0.5f * upward / covered, glow / covered, 1 - clear};
                uint8_t* into =
                    &picture.pixels[(static_cast<size_t>(corner.y + Edge - 1 - y) * picture.size.x + corner.x + x) * 4];
                for (int i = 0; i < 4; ++i)
                    into[i] = static_cast<uint8_t>(Round(Clamp01(pixel[i]) * 255));
            }
        });
    }

private:
    static size_t Place(int x, int y, int z) { return (static_cast<size_t>(z) * Edge + y) * Edge + x; }

    static float Dense(Vec3 at, float seed)
    {
        const float far = glm::length(at);
        if (far > 0.98f)
            return 0;
        float billow = 0, size = 1, strength = 0.5f;
        for (int octave = 0; octave < 4; ++octave, size *= 2.1f, strength *= 0.5f)
            billow += strength * std::abs(Noise::Simplex(at * (size * 1.3f) + seed + static_cast<float>(octave) * 17.0f));
        return Clamp01((0.42f + billow * 1.15f - far) / 0.2f) * Clamp01((0.98f - far) / 0.15f);
    }

    /// How much light from one side reaches each cell.
    std::vector<float> Lit(Int3 from) const
    {
        std::vector<float> lit(density.size());
        const int axis = from.x ? 0 : 1, sign = from.x + from.y;
        Jobs::For(Edge, 1, [&](int z) {
            for (int row = 0; row < Edge; ++row) {
                float light = 1;
                for (int step = 0; step < Edge; ++step) {
                    const int along = sign > 0 ? Edge - 1 - step : step;
                    const size_t at = axis == 0 ? Place(along, row, z) : Place(row, along, z);
                    lit[at] = light;
                    light *= std::exp(-density[at] * (LightDepth / Edge));
                }
            }
        });
        return lit;
    }

    std::vector<float> density;
};

} // namespace

void MakePuffs(const std::filesystem::path& folder)
{
    Picture picture{Int2{Edge * TilesAcross}};
    picture.pixels.resize(static_cast<size_t>(picture.size.x) * picture.size.y * 4);
    for (int i = 0; i < TilesAcross * TilesAcross; ++i)
        Puff(static_cast<float>(i) * 31.7f).Paint(picture, Int2{i % TilesAcross, i / TilesAcross} * Edge);
    const std::filesystem::path pictures = folder / "Pictures";
    std::filesystem::create_directories(pictures);
    if (!Png::Write((pictures / "puffs.png").string(), picture, true))
        throw std::runtime_error("the picture of puffs could not be written");
}

} // namespace Korvane::Content
