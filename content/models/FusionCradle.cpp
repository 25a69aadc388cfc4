#include "content/models/HangingSpire.h"
#include "content/models/Models.h"

namespace Korvane::Content {

using enum VoxelType;
using namespace HangingSpire;

namespace {

constexpr float Arm = 12; ///< of the clamps, from the axis
constexpr float Planet = 18;

void BuildCrown(VoxelModel& spire)
{
    const Solid seams = Slats(0, -1, 10, 1) | Slats(2, -1, 10, 1);
    spire.Plate(Ring(148, 151.5f, 12.5f, 20) | AllSides(Block({0, 148, -2}, {17, 151, 2}, 0.5f)), PanelLight, Charcoal,
                seams & Ring(0, Roof, 8, 99));
    spire.Paint(Skin(Drum(148, 151.5f, 20)) & Layers(149, 99, 0.5f), TrimCyan);
    spire.Fill(AllCorners(Block({9.5f, 151.5f, 9.5f}, {14.5f, 153, 14.5f}, 0.5f)), MonolithSteel);
    spire.Fill(AllCorners(Block({10.5f, 147.5f, 10.5f}, {13.5f, 152.5f, 13.5f}) | Pipe({2, 164, 2}, {Arm, 151, Arm}, 1)),
               AnchorClamp);
}

/// A shell of armour, open on four sides and at its poles, where one looks into the fire.
void BuildPlanet(VoxelModel& spire)
{
    const Vec3 centre = At(Core.x, Core.y, Core.z);
    const Solid ball = Ball(centre, Planet * M), skin = Skin(ball);
    const Solid seams =
        Slats(1, centre.y - 5, 12, 1) | ((Slats(0, -1, 14, 1) | Slats(2, -1, 14, 1)) & Layers(Core.y - 13.5f, 99, 27));
    spire.Plate(ball, PanelLight, Charcoal, seams);
    spire.Paint(skin & (Block({-99, 103, -99}, {99, 104, 99}) | Block({-99, 84, -99}, {99, 85, 99})), GirderOrange);
    spire.Cut(Ball(centre, (Planet - 2) * M));
    const Solid windows = AllSides(Pipe({6, Core.y, 0}, {22, Core.y, 0}, 9)), poles = Drum(70, 120, 7);
    const Solid rims = AllSides(Pipe({6, Core.y, 0}, {22, Core.y, 0}, 10.5f)) | Drum(70, 120, 8.5f);
    spire.Fill(rims & Grown(ball, 1) & (Grown(ball, 1) - Ball(centre, (Planet - 2.5f) * M)), CoreSteel);
    spire.Cut(windows | poles);
    // Decks inside, and the feeds of the fire.
    for (const float y : {Core.y - 9, Core.y + 8.5f})
        spire.Fill(Ring(y, y + 0.5f, 9, 14.5f), Slate);
    spire.Fill(
        AllSides(Block({8, Core.y - 13, -0.5f}, {13, Core.y - 9, 0.5f}) | Block({8, Core.y + 9, -0.5f}, {13, Core.y + 13, 0.5f})),
        Charcoal);
}

void BuildRing(VoxelModel& spire)
{
    const float y = Core.y - 1.5f;
    const Solid whole = Drum(y, y + 3, 27.5f), ring = whole - Drum(y - 1, y + 4, 23);
    spire.Plate(ring, MonolithSteel, Obsidian, (Slats(0, -1, 8, 1) | Slats(2, -1, 8, 1)) & Drum(0, Roof, 26));
    spire.Paint(Skin(whole) & Layers(y + 1, 99, 1), Obsidian);
    spire.Paint(Skin(whole) & Layers(y + 1, 99, 1) & (Slats(0, 0, 8, 4) | Slats(2, 0, 8, 4)), TrimCyan);
}

/// Four fingers hold the core. They carry weight, so a cut clamp lets them fall with it.
void BuildHand(VoxelModel& spire)
{
    const std::vector<Vec3> finger{At(Arm, 140.5f, Arm), At(15.5f, 128, 15.5f), At(18, 112, 18),
                                   At(17.5f, 94, 17.5f), At(12.5f, 76, 12.5f),  At(5, 60, 5)};
    const Solid bones = AllCorners(Horn(finger, 2.4f * M, 0.8f * M));
    const Solid flesh = AllCorners(Horn(finger, 3.4f * M, 1.6f * M));
    spire.Plate(flesh & (Drum(130, 137, 99) | Drum(115, 126, 99) | Drum(98, 111, 99) | Drum(79, 90, 99)), PanelLight, Charcoal,
                Layers(60, 4, 0.5f));
    for (const float y : {127.5f, 112.5f, 94.0f, 77.0f}) // knuckles
        spire.Fill(AllCorners(Horn(finger, 4 * M, 2.2f * M)) & Drum(y - 1, y + 1, 99), CoreSteel);
    spire.Fill(bones, AnchorClamp);
    spire.Paint(Skin(bones) & Drum(60, 64, 99) & Layers(60, 2, 1), HazardLit);
    spire.Fill(AllCorners(Pipe({17, 101, 17}, {2.5f, 95.5f, 2.5f}, 1)), AnchorClamp);
    AddCore(spire);
}

void BuildStations(VoxelModel& spire)
{
    for (const float side : {-1.0f, 1.0f}) {
        const float x = 25.5f * side;
        const Solid station = Block({x - 4, 95, -5}, {x + 4, 100, 5}, 1);
        spire.Plate(station, PanelLight, Charcoal, Slats(2, -1, 6, 1));
        spire.Paint(Skin(station) & Layers(97, 99, 1), SkyPanel);
        AddBeacon(spire, {x, 92.5f, 0});
    }
    AddBeacon(spire, {0, 92.5f, 25.5f});
    spire.Fill(Block({-1, 95, 24}, {1, 97, 31}), GirderOrange);
    spire.Fill(Block({-0.5f, 84, 29.5f}, {0.5f, 95.5f, 30.5f}), DroneFrame);
    spire.Fill(Block({-2, 81, 28}, {2, 84, 32}, 0.5f), HazardYellow);
    spire.MarkFromOrigin("crane_tip", {0, 94, 28.5f});
}

} // namespace

/// A caught planet in a hand of four fingers, with a ring about it and a fire inside.
VoxelModel FusionCradle()
{
    VoxelModel spire = Begin(148);
    BuildCrown(spire);
    BuildPlanet(spire);
    BuildRing(spire);
    BuildStations(spire);
    BuildHand(spire);
    for (const float x : {-Arm, Arm})
        for (const float z : {-Arm, Arm})
            AddClamp(spire, x, z);
    return spire;
}

} // namespace Korvane::Content
