#include "content/models/HangingSpire.h"

namespace Korvane::Content::HangingSpire {

using enum VoxelType;

Solid Profile(std::vector<Vec2> corners, float halfWidth)
{
    for (Vec2& corner : corners)
        corner = Vec2(At(corner.x, corner.y, 0));
    return FrontView(std::move(corners)) & Block({-99, 0, -halfWidth}, {99, Roof, halfWidth});
}

/// Thin where it comes through the ceiling, so that the light of the upper vault falls past it.
VoxelModel Begin(float mastFoot)
{
    constexpr float Radius = 5.5f;
    VoxelModel spire(Cells, 1 / M);
    spire.StandAt(Corner);

    const Solid shaft = Drum(mastFoot, Roof, Radius);
    spire.Plate(shaft, Charcoal, Obsidian, Layers(mastFoot, 6, 0.5f));
    spire.Cut(Ring(mastFoot + 1, Roof - 3, 3, Radius - 1.5f));
    for (float y = mastFoot + 6; y < Roof - 4; y += 12) // bulkheads
        spire.Fill(Drum(y, y + 1, Radius), Graphite);
    const auto groove = [&](float deep) {
        return AllSides(Block({Radius - deep, mastFoot + 3, -0.5f}, {Radius + 1, Roof - 6, 0.5f}));
    };
    spire.Paint(groove(1) & Layers(mastFoot, 6, 3), LatticeAmber);
    spire.Cut(groove(0.5f));
    for (const float y : {158.0f, 176.0f, 195.0f, 207.0f}) { // cuffs
        spire.Fill(Ring(y, y + 2.5f, Radius - 1, Radius + 0.5f), CoreSteel);
        spire.Paint(Skin(Drum(y, y + 2.5f, Radius + 0.5f)) & Layers(y + 1, 99, 0.5f), Obsidian);
    }
    spire.Fill(Drum(Roof - 3, Roof, 9), CoreSteel);
    spire.Fill(Drum(Roof - 5, Roof - 3, 7), Charcoal);
    spire.Fill(Drum(mastFoot, Roof, 2.5f), AnchorClamp);
    return spire;
}

/// Two jaws about a link of steel. The link is as wide as two bolt holes, so that nobody cuts it by accident.
void AddClamp(VoxelModel& spire, float x, float z)
{
    const auto block = [&](float half, float from, float to, float chamfer = 0) {
        return Block({x - half, ClampHeight + from, z - half}, {x + half, ClampHeight + to, z + half}, chamfer);
    };
    const auto ends = [&](float half, float from, float to) { return block(half, -to, -from) | block(half, from, to); };
    const Solid link = block(2, -3, 3, 0.5f), jaws = ends(3, 2.5f, 3.5f);
    const Solid stripes = Slats(0, At(x, 0, 0).x - 1, 4, 2) | Slats(2, At(0, 0, z).z - 1, 4, 2);
    spire.Fill(jaws | ((ends(3, 1, 3) - block(2.5f, -3, 3)) - stripes), CoreSteel); // with teeth
    spire.Paint(jaws & ends(4, 2.5f, 3) & stripes, HazardLit);
    spire.Fill(link | ends(1.5f, 2.5f, 3.5f), AnchorClamp);
    spire.Paint(Skin(link) & block(3, -0.5f, 0.5f), HullCrimson);
    spire.Paint(Skin(link) & ends(3, 1, 1.5f), Obsidian);
    spire.MarkFromOrigin("anchor", {x, ClampHeight, z});
}

void AddCore(VoxelModel& spire)
{
    constexpr float Radius = 5;
    const Vec3 centre = At(Core.x, Core.y, Core.z);
    const Solid shell = Ball(centre, (Radius + 0.5f) * M);
    spire.Fill(shell & (Slats(0, -1, 999, 2) | Slats(1, centre.y - 1, 999, 2) | Slats(2, -1, 999, 2)), CoreSteel);
    spire.Fill(Ball(centre, Radius * M), DataCore);
    spire.MarkFromOrigin("fusion_core", Core);
}

void AddBeacon(VoxelModel& spire, Vec3 ceiling)
{
    constexpr float HalfThick = 0.5f;
    const Vec3 at = ceiling - Vec3{0, HalfThick, 0};
    spire.Fill(Block(at - Vec3{2, 0.25f, 2.5f}, at + Vec3{2, 0.75f, 2.5f}) -
                   Block(at - Vec3{1.25f, 1, 1.75f}, at + Vec3{1.25f, 0.5f, 1.75f}),
               Obsidian);
    spire.MarkFromOrigin("beacon", at);
}

} // namespace Korvane::Content::HangingSpire
