#include "content/models/Models.h"

namespace Korvane::Content {

using enum VoxelType;

/// One eye under a hood, between blades raised like a diving hawk's wings: a V with a spark in it, and gone.
VoxelModel UlmecScout()
{
    VoxelModel scout({20, 14, 18}, 0.125f);
    constexpr struct {
        Vec3 from, to;
    } Wing[] = {{{2, -1, -3}, {4, 1, 4}}, {{4, 0, -4}, {6, 1, 3}},  {{5, 1, -5}, {7, 2, 2}},
                {{6, 2, -6}, {8, 3, 0}},  {{7, 3, -7}, {9, 4, -2}}, {{8, 4, -8}, {9, 6, -5}}};
    for (const auto& [from, to] : Wing) {
        scout.Fill(BothSides(Box(from, to)), CoreSteel);
        scout.Paint(BothSides(Box({from.x, from.y, to.z - 1}, to)), MonolithSteel); // a bare edge in front
    }
    const Solid hull = SideView({{-7, -1}, {-7, 1}, {-4, 2}, {4, 2}, {6, 1}, {6, -2}, {3, -3}, {-3, -3}}) &
                       BothSides(TopView({{-1, 7}, {2, 7}, {3, 4}, {3, -3}, {2, -7}, {-1, -7}}));
    scout.Plate(hull, MonolithDark, DroneFrame, Box({-9, -1, -9}, {9, 0, 9}) | Box({-9, -9, 0}, {9, 9, 1}));
    scout.Fill(BothSides(Box({0, 1, 2}, {3, 3, 7}) | Box({0, 1, 7}, {2, 2, 8})), CoreSteel); // the hood
    scout.Paint(BothSides(Box({0, 2, 2}, {1, 3, 7})), RobotArmor);
    scout.Fill(BothSides(Box({0, -2, 5}, {2, 1, 7})), DroneFrame);
    scout.Fill(Box({-1, -1, 5}, {1, 1, 7}), SpawnerRed);
    scout.Fill(BothSides(Box({2, -3, 3}, {3, -2, 8})), DroneFrame); // a gun on either side of the chin

    scout.Cut(Box({-1, 1, -5}, {1, 4, 1}));
    scout.Fill(Box({-1, -1, -5}, {1, 1, 1}), RobotCore);
    scout.Fill(BothSides(Box({1, -1, -8}, {2, 1, -6})), DroneFrame);

    scout.Mark("core", {0, 0, 0});
    scout.Mark("eye", {0, 0, 10});
    scout.Mark("thruster", {0, 0, -10});
    scout.Mark("muzzle", {-2.5f, -2.5f, 8.5f});
    scout.Mark("muzzle", {2.5f, -2.5f, 8.5f});
    scout.TurnAround();
    return scout;
}

} // namespace Korvane::Content
