#include "content/models/HangingSpire.h"
#include "content/models/Models.h"
#include "engine/core/Angles.h"

namespace Korvane::Content {

using enum VoxelType;
using namespace HangingSpire;

namespace {

constexpr float Column = 11.5f; ///< of the clamps and the rods under them, from the axis

/// A ring of upright blades about the axis, each twisted by some degrees from its foot to its top.
Solid Blades(int count, float from, float to, float inner, float outer, float twist, float thick)
{
    const float apart = 2 * glm::pi<float>() / static_cast<float>(count), foot = At(0, from, 0).y, height = (to - from) * M;
    return {[=](Vec3 p) {
                const float up = (p.y - foot) / height, r = glm::length(Vec2{p.x, p.z});
                const float blade = (Atan2(p.x, p.z) + glm::radians(twist) * up) / apart;
                const float aside = std::abs(blade - std::round(blade)) * apart * r;
                return std::max({aside - thick * M / 2, inner * M - r, r - outer * M, (std::abs(up - 0.5f) - 0.5f) * height});
            },
            Drum(from, to, outer).reach};
}

/// Thin lines that divide a round body into plates.
Solid Seams(int count) { return Blades(count, 0, Roof, 0, 99, 0, 0.5f); }

void AddWheel(VoxelModel& spire, float from, float to, float hub, float rim, int blades)
{
    spire.Fill(Blades(blades, from, to, hub - 1, rim - 0.5f, 24, 1), MonolithSteel);
    const float middle = std::floor(from + to) / 2;
    const Solid tyre = Drum(middle - 1.5f, middle + 1.5f, rim), groove = Skin(tyre) & Layers(middle - 0.5f, 99, 1);
    spire.Fill(Ring(middle - 1.5f, middle + 1.5f, rim - 1.5f, rim), CoreSteel);
    spire.Paint(groove, Obsidian);
    spire.Paint(groove & Blades(2 * blades, from, to, 0, 99, 0, 1), TrimCyan);
    spire.Plate(Drum(from - 0.5f, to + 0.5f, hub), CoreSteel, Obsidian, Layers(from + 1, 2.5f, 0.5f));
}

/// A ring on the mast, held by stays. It stays above when all else falls.
void BuildCrown(VoxelModel& spire)
{
    spire.Plate(Ring(148, 151.5f, 12.5f, 19) | AllSides(Block({0, 148, -2}, {16, 151, 2}, 0.5f)), Charcoal, Graphite,
                Seams(24) & Ring(0, Roof, 8, 99));
    spire.Fill(AllCorners(Block({9, 151.5f, 9}, {14, 153, 14}, 0.5f)), CoreSteel);
    spire.Fill(AllCorners(Block({10, 147.5f, 10}, {13, 152.5f, 13}) | Pipe({2, 163, 2}, {Column, 151, Column}, 1)), AnchorClamp);
}

/// Three wheels on a shaft that gets wider toward the fire.
void BuildCompressor(VoxelModel& spire)
{
    spire.Plate(Horn({At(0, 138, 0), At(0, 107, 0)}, 4.5f * M, 8 * M), Charcoal, Obsidian, Layers(100, 3, 0.5f));
    AddWheel(spire, 134, 138, 6, 16, 12);
    AddWheel(spire, 122, 128, 7, 23, 20);
    AddWheel(spire, 110, 114, 8.5f, 18, 16);
}

/// The fire burns between ribs that bulge like those of a barrel.
void BuildChamber(VoxelModel& spire)
{
    for (const float y : {104.0f, 80.5f}) {
        spire.Plate(Drum(y, y + 3, 12), CoreSteel, Obsidian, Seams(16) & Ring(0, Roof, 7, 99));
        spire.Paint(Skin(Drum(y, y + 3, 12)) & Layers(y + 1, 99, 0.5f), TrimCyan);
    }
    spire.Cut(Drum(80, 108, 5));
    const std::vector<Vec3> bulge{At(10, 105, 0), At(13, 99, 0), At(13.5f, 94, 0), At(12.5f, 88, 0), At(9, 82, 0)};
    spire.Fill(AllSides(Horn(bulge, 0.9f * M, 0.9f * M)), MonolithSteel);
    for (const float y : {88.5f, 99.0f})
        spire.Fill(Ring(y, y + 0.5f, 12, 13), CoreSteel);
}

/// The whole load path, from the clamps down to the core.
void BuildRods(VoxelModel& spire)
{
    for (const float y : {118.5f, 131.0f, 137.5f})
        spire.Fill(AllCorners(Drum(y, y + 1.5f, 99) &
                              Block({Column - 2.25f, y, Column - 2.25f}, {Column + 2.25f, y + 1.5f, Column + 2.25f}, 0.5f)),
                   CoreSteel);
    const std::vector<Vec3> rod{At(Column, 141, Column), At(Column, 109, Column), At(7.5f, 105, 7.5f), At(8.5f, 95, 8.5f),
                                At(7, 82, 7)};
    spire.Fill(AllCorners(Horn(rod, 1.6f * M, 1.1f * M) | Pipe({8.5f, 100, 8.5f}, {2.5f, 96, 2.5f}, 0.8f)), AnchorClamp);
    AddCore(spire);
}

/// Petals about a plug, as the fire leaves them.
void BuildNozzle(VoxelModel& spire)
{
    const Solid plug = Horn({At(0, 82, 0), At(0, 60, 0)}, 6.5f * M, 0.5f * M);
    spire.Fill(plug, Charcoal);
    spire.Paint(Skin(plug) & Layers(61, 3, 0.5f), TrimCyan);
    const Solid petals =
        Horn({At(0, 82, 0), At(0, 70, 0)}, 12.5f * M, 9 * M) - Horn({At(0, 83, 0), At(0, 69, 0)}, 11.5f * M, 8 * M);
    spire.Fill(petals & Drum(71, 81, 99) & Blades(12, 70, 82, 0, 99, 0, 4.5f), PanelLight);
    spire.Paint(petals & Drum(71, 72, 99), GirderOrange);
    spire.Fill(Ring(75, 76, 6, 11) & Blades(12, 70, 82, 0, 99, 0, 1), CoreSteel);
}

/// Boxes of machinery on the widest wheel, from which drones come, and a crane for its blades.
void BuildNacelles(VoxelModel& spire)
{
    for (const float side : {-1.0f, 1.0f}) {
        const float x = 21 * side;
        const Solid nacelle = Block({x - 4, 116, -4}, {x + 4, 123.5f, 4}, 1);
        spire.Plate(nacelle, PanelLight, Charcoal, Slats(2, -1, 6, 1));
        spire.Paint(Skin(nacelle) & Layers(119, 99, 1), TrimCyan);
        AddBeacon(spire, {x, 116, 0});
    }
    AddBeacon(spire, {0, 110, 15});
    const Solid arm = Block({-1, 130, 14}, {1, 132, 30});
    spire.Fill((arm - Block({-2, 130.5f, 14}, {2, 131.5f, 29.5f})) | (arm & Slats(2, -1, 6, 1)), GirderOrange);
    spire.Fill(Block({-1, 126, 19}, {1, 130.5f, 21}), CoreSteel);
    spire.Fill(Block({-0.5f, 119, 28}, {0.5f, 130.5f, 29}), DroneFrame);
    spire.Fill(Block({-2, 116, 26.5f}, {2, 119, 30.5f}, 0.5f), HazardYellow);
    spire.MarkFromOrigin("crane_tip", {0, 129.5f, 25});
}

} // namespace

/// A jet as tall as a tower, stood on its nose: three wheels of blades, and under them the fire.
VoxelModel FusionTurbine()
{
    VoxelModel spire = Begin(148);
    BuildCrown(spire);
    BuildCompressor(spire);
    BuildChamber(spire);
    BuildNozzle(spire);
    BuildNacelles(spire);
    BuildRods(spire);
    for (const float x : {-Column, Column})
        for (const float z : {-Column, Column})
            AddClamp(spire, x, z);
    return spire;
}

} // namespace Korvane::Content
