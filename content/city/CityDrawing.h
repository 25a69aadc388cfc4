#pragma once
#include "game/city/FloatingCityBlueprint.h"
#include "game/common/SeededStream.h"

#include <filesystem>

namespace Korvane::Content {

/// The city's blueprint as it lies in its file.
class CityDrawing {
public:
    enum Bucket : uint8_t { Hull, PanelWindows, AmberWindows, WhiteLamps, CyanConduits, FirstBeacon };

    void Add(const Monuments::FloatingCityBlueprint::Tier1Box& box);
    /// A box on a wall, its front first. Its back, which nobody sees, is left out, and so are the sides of a thin one. `out` is
    /// one of its axes and points away from the wall.
    void AddDetail(Bucket bucket, int group, Vec3 center, Vec3 half, Vec3 out, Vec3 color, Quat turn = NoTurn);
    void AddBeacon(int group, Vec3 center, float half, Vec3 out, Quat turn = NoTurn);
    void AddPane(Vec3 top, Vec3 across, float height);
    void Write(const std::filesystem::path& path) const;

private:
    std::vector<char> boxes, islands, panes;
    uint32_t boxCount = 0, islandCount = 0, paneCount = 0;
    int beaconCount = 0;
};

inline constexpr float PlateJoint = 0.09f; ///< metres between a plate's edge and the middle of the gap to the next

/// The paint of a plate: mostly greys, here and there rust.
Vec3 Coat(SeededStream& dice);

} // namespace Korvane::Content
