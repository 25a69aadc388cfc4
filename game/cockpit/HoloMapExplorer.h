#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <array>
#include <memory>
#include <unordered_map>
#include <unordered_set>

namespace Engine {
class Component;
class Texture;
class Transform;
struct Hit;
} // namespace Engine

namespace Korvane::Gameplay {

/// All that the maps know: what the pilot has seen with this craft. Walls are kept as cells of a coarse grid, things one by one.
class HoloMapExplorer {
public:
    static constexpr float CellSize = 2, SightRange = 60; ///< metres
    static constexpr int TexSize = 128;

    HoloMapExplorer() { Reset(); }
    void Reset();

    bool IsSpotted(const Component& c) const { return spotted.contains(IdOf(c)); }
    void MarkSpotted(const Component& c) { spotted.insert(IdOf(c)); }
    /// Marks it as spotted if an eye there sees that point of it.
    void CheckEntityVisibility(Vec3 camPos, Vec3 camFwd, const Component& c, Vec3 worldPos, float maxDist = SightRange);

    /// Call it every frame: a few rays, never twice the same, that cover the whole view within a second or two.
    void SampleLineOfSight(const Transform& eye);

    /// The outlines of what was seen about the craft: bright on its own level, fainter above and below. The last row lies
    /// `mapRange` metres ahead; `ahead` is level and of unit length.
    const std::shared_ptr<Texture>& UpdateSliceTexture(Vec3 shipPos, Vec3 ahead, float mapRange);

    /// Heights between which something was seen, at least 12 m up and down from here.
    void GetElevationRange(float currentY, float& minY, float& maxY) const;

    static Int3 WorldToCell(Vec3 worldPos) { return Floor(worldPos / CellSize); }

private:
    enum class Storey : uint8_t { None, Level, Above, Below, BeyondRim };
    using Grid = std::array<Storey, TexSize * TexSize>;

    static uint64_t IdOf(const Component& c);
    static uint64_t BandKey(int cx, int cz, int band);
    void Learn(const Hit& hit);
    Storey StoreyAt(Int2 column, int shipCell) const;
    void Classify(Vec3 shipPos, Vec3 ahead, float mapRange);
    void CloseGaps(int most);
    void Paint();

    /// Seen cells: a column's heights from 64 · band up, one bit each, so that a whole storey is one look-up.
    std::unordered_map<uint64_t, uint64_t> columns;
    int lowest, highest; ///< seen cells
    std::unordered_set<uint64_t> spotted;
    uint32_t rayCursor = 0; ///< rays cast so far

    Grid storeys;
    std::array<std::array<uint8_t, 4>, TexSize * TexSize> pixels;
    std::shared_ptr<Texture> sliceTex;
};

} // namespace Korvane::Gameplay
