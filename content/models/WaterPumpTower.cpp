#include "content/models/Models.h"

namespace Korvane::Content {

using enum VoxelType;

namespace {

constexpr int Buried = 2;
constexpr Int3 Size{80, 140, 80};
constexpr float M = 4; ///< cells in a metre; all that follows is in metres above the floor and from the tower's axis

Vec3 At(float x, float height, float z) { return {x * M, height * M + Buried - Size.y / 2, z * M}; }
Solid Drum(float from, float to, float radius) { return Octagon(At(0, from, 0), radius * M, (to - from) * M); }
Solid Ring(float from, float to, float inner, float outer) { return Drum(from, to, outer) - Drum(from - 1, to + 1, inner); }
Solid Pipe(Vec3 from, Vec3 to, float radius) { return Rod(from, to, radius * M); }
Solid OnFourSides(const Solid& right)
{
    const Solid both = BothSides(right);
    return both | Turned(both, Zero, {0, 90, 0});
}
Solid OnFourCorners(const Solid& right) { return Turned(OnFourSides(right), Zero, {0, 45, 0}); }
Solid Skin(const Solid& solid) { return solid - Grown(solid, -1); }
Solid Layers(float from, float every, float height) { return Slats(1, At(0, from, 0).y, every * M, height * M); }

/// A stepped plinth and the casing of the pump, with water behind its slits. Four pipes draw from the pit.
void BuildFoot(VoxelModel& tower)
{
    tower.Fill(Drum(-0.5f, 1, 6.75f), Charcoal);
    tower.Paint(Ring(0.75f, 1, 6.25f, 6.75f) & (Slats(0, 0, 8, 4) | Slats(2, 0, 8, 4)), HazardLit);
    tower.Fill(Drum(1, 3, 5.75f), CoreSteel);
    const Solid casing = Drum(3, 8, 5);
    tower.Plate(casing, HullWhite, Charcoal, Layers(3, 1.25f, 0.25f));
    tower.Paint(Skin(casing) & Drum(4.25f, 6.75f, 6) & (Slats(0, -1, 6, 2) | Slats(2, -1, 6, 2)), Water);

    tower.Fill(OnFourSides(Horn({At(4, 5.5f, 0), At(8, 5.5f, 0), At(9, 4.5f, 0), At(9, -0.5f, 0)}, 0.95f * M, 0.95f * M)),
               PanelLight);
    tower.Fill(
        OnFourSides(Pipe(At(5.5f, 5.5f, 0), At(6.25f, 5.5f, 0), 1.35f) | Pipe(At(7.25f, 5.5f, 0), At(7.75f, 5.5f, 0), 1.25f)),
        CoreSteel);
    tower.Paint(OnFourSides(Pipe(At(6.5f, 5.5f, 0), At(6.75f, 5.5f, 0), 1.25f)), TrimCyan);
}

/// The heart that must be shot out, in a cage that lets shots through.
void BuildHeart(VoxelModel& tower)
{
    tower.Fill(Drum(11, 19, 2.3f), DataCore);
    for (const float end : {8.0f, 20.5f}) {
        tower.Fill(Drum(end, end + 1, 5), CoreSteel);
        tower.Paint(Skin(Drum(end, end + 1, 5)) & Drum(end + 0.5f, end + 0.75f, 6), TrimCyan);
    }
    tower.Fill(Drum(9, 10, 3.75f) | Drum(10, 11, 3) | Drum(19, 20, 3) | Drum(20, 20.5f, 3.75f), MonolithSteel);
    const Solid rib = Box(At(3.9f, 8, -0.4f), At(4.65f, 21, 0.4f));
    tower.Fill(OnFourSides(rib) | OnFourCorners(rib), MonolithSteel);
    tower.Fill(Ring(12.5f, 13, 3.9f, 4.75f) | Ring(17, 17.5f, 3.9f, 4.75f), CoreSteel);
}

/// Water rises in four tubes of glass.
void BuildRisers(VoxelModel& tower)
{
    constexpr float Off = 6.5f;
    tower.Fill(OnFourCorners(Pipe(At(Off, 0.5f, 0), At(Off, 31, 0), 0.5f)), FuelMistCyan);
    for (const float height : {1.0f, 8.25f, 14.5f, 20.75f, 26.0f, 30.0f})
        tower.Fill(OnFourCorners(Pipe(At(Off, height, 0), At(Off, height + 0.75f, 0), 0.85f)), CoreSteel);
    for (const float height : {8.25f, 20.75f, 26.0f})
        tower.Fill(OnFourCorners(Box(At(1.5f, height, -0.25f), At(Off, height + 0.5f, 0.25f))), CoreSteel);
}

/// They feed a ring that shines down into the hall.
void BuildCrown(VoxelModel& tower)
{
    tower.Plate(Drum(21.5f, 31, 2), PanelLight, Charcoal, Layers(22, 2, 0.25f));
    tower.Paint(Skin(Drum(21.5f, 31, 2)) & (Slats(0, -1, 99, 2) | Slats(2, -1, 99, 2)), TrimCyan);
    tower.Fill(OnFourSides(Box(At(1.5f, 31, -0.6f), At(7, 32.25f, 0.6f), 1)), CoreSteel);
    const Solid tank = Ring(30.5f, 33, 5.75f, 9);
    tower.Fill(tank, HullWhite);
    tower.Paint(Skin(tank) & Layers(30.5f, 1, 0.25f), Charcoal);
    tower.Paint(Ring(30.5f, 30.75f, 6.5f, 8.25f), Water);
    tower.Paint(Ring(31.5f, 31.75f, 8.75f, 9) | Ring(31.5f, 31.75f, 5.75f, 6), TrimCyan);
    tower.Fill(Drum(31, 33.5f, 2.75f), MonolithSteel);
    tower.Fill(Drum(33.5f, 34.25f, 1.75f), CoreSteel);
}

} // namespace

VoxelModel WaterPumpTower()
{
    VoxelModel tower(Size, 1 / M);
    BuildFoot(tower);
    BuildHeart(tower);
    BuildRisers(tower);
    BuildCrown(tower);
    tower.MarkFromOrigin("core", {0, 15, 0});
    tower.StandOnOrigin(Buried);
    return tower;
}

} // namespace Korvane::Content
