#include "game/halls/GiantHallBuilder.h"

#include "engine/render/Light.h"
#include "game/building/BuildingKit.h"
#include "game/facility/FacilityStructures.h"
#include "game/facility/SpaceShape.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Facility {

using Voxels::VoxelWorld;

namespace {

constexpr Color GrowWhite{1, 0.9f, 0.7f, 1}, TankCyan{0.45f, 1, 0.92f, 1}, FurnaceAmber{1, 0.56f, 0.2f, 1};

/// A place in a hall as its furniture is laid out: about its middle, above its floor.
struct Spot {
    float degrees, radius, height;
};

void LightGarden(SceneObject& lights, const FacilityBox& hall, const AlarmLamps& lamps)
{
    constexpr float BelowCeiling = 3.6f;
    const float height = hall.Size().y;
    SceneObject& sun = SceneObject::Create("Hall Lamp", lights);
    sun.Pose().SetPose(GiantHallBuilder::Point(hall, 0, 0, height - BelowCeiling), LookRotation(Down, Forward));
    auto& spot = sun.Add<SpotLight>();
    spot.color = GrowWhite;
    spot.intensity = 46;
    spot.range = height + 8;
    spot.outerAngle = 118;
    spot.innerAngle = 70;
    spot.shadows = true;
    lamps.Add(spot);
    for (const float degrees : {30.0f, 150.0f, 270.0f}) // beside the tanks
        lamps.Add(Building::AddLight(lights, "Hall Lamp", GiantHallBuilder::Point(hall, degrees, 7.5f, 9), TankCyan, 5, 13));
}

void LightFurnaces(SceneObject& lights, const FacilityBox& hall, const AlarmLamps& lamps)
{
    const float radius = HallMeasures(hall).drum + 3, high = hall.Size().y - 7;
    for (const Spot spot : {Spot{45, radius, 6}, Spot{135, radius, high}, Spot{225, radius, 6}, Spot{315, radius, high}})
        lamps.Add(Building::AddLight(lights, "Hall Lamp", GiantHallBuilder::Point(hall, spot.degrees, spot.radius, spot.height),
                                     FurnaceAmber, 9, 20));
}

/// Room for an enemy: no solid cell within a metre each way.
bool Open(const VoxelWorld& shell, Vec3 p)
{
    for (const float x : {-1.0f, 0.0f, 1.0f})
        for (const float y : {-1.0f, 0.0f, 1.0f})
            for (const float z : {-1.0f, 0.0f, 1.0f})
                if (shell.ContainsSolidAtWorld(p + Vec3{x, y, z}))
                    return false;
    return true;
}

} // namespace

Vec3 GiantHallBuilder::Point(const FacilityBox& hall, float degrees, float radius, float height)
{
    const Vec3 centre = hall.Center();
    const float angle = glm::radians(degrees);
    return {centre.x + std::cos(angle) * radius, hall.min.y + height, centre.z + std::sin(angle) * radius};
}

void GiantHallBuilder::Seal(VoxelWorld& shell, const FacilityBox& hall, const std::vector<Vec3>& mouths, float mouthHalfWidth)
{
    constexpr float Beyond = 3, MouthReach = 3.75f, AroundDrum = 2.5f, BeforeWall = 0.75f;
    const HallMeasures measures(hall);
    const float inner = hall.Style() == BoxStyle::HallDrum ? measures.drum + AroundDrum : 0;
    shell.AddSolidZone(hall.Volume().Grown(Beyond), mouths, mouthHalfWidth + MouthReach, hall.Center(), inner,
                       measures.radius - BeforeWall, hall.min.y, hall.max.y);
}

std::vector<VoxelWorld*> GiantHallBuilder::Dress(SceneObject& content, const FacilityBox& hall, const AlarmLamps& lamps,
                                                 SeededStream& dice)
{
    constexpr float DeckWidth = 5, Width = 3;
    constexpr int Buried = 2, Quadrants[] = {0, 2, 1, 3}; ///< opposite bridges first
    const HallMeasures measures(hall);
    const float outer = measures.radius - DeckWidth;
    const int count = dice.Range(2, 5), first = dice.Range(0, 4);
    std::vector<VoxelWorld*> bridges;
    std::vector<Bounds> placed;
    for (int i = 0; i < count; ++i) {
        const float degrees = 45 + 90 * static_cast<float>((Quadrants[i] + first) % 4);
        const Vec3 start = Point(hall, degrees, outer, measures.deck),
                   end = Point(hall, degrees, measures.landing, measures.deck);
        VoxelWorld& bridge = FacilityStructures::Catwalk(content, {.start = start,
                                                                   .dir = Normalised(end - start),
                                                                   .length = outer - measures.landing,
                                                                   .width = Width,
                                                                   .buriedStart = Buried,
                                                                   .buriedEnd = Buried});
        bridge.Object().SetName("Hall Bridge");
        FacilityStructures::SeatApart(bridge, placed);
        bridges.push_back(&bridge);
    }
    SceneObject& lights = SceneObject::Create("Hall Lights", content);
    (hall.Style() == BoxStyle::HallBrain ? LightGarden : LightFurnaces)(lights, hall, lamps);
    return bridges;
}

void GiantHallBuilder::Posts(const VoxelWorld& shell, const FacilityBox& hall, std::vector<Vec3>& hunters,
                             std::vector<Vec3>& ambush)
{
    const HallMeasures measures(hall);
    const float top = hall.Size().y, deck = measures.deck;
    const auto take = [&](std::vector<Vec3>& posts, size_t most, std::initializer_list<Spot> spots) {
        for (const Spot spot : spots)
            if (const Vec3 place = Point(hall, spot.degrees, spot.radius, spot.height); posts.size() < most && Open(shell, place))
                posts.push_back(place);
    };
    const float between = (measures.radius + measures.centre - 5) / 2; // the deck and what stands in the middle
    take(hunters, 3,
         {{75, between, top - 7}, {195, between, 9}, {315, between, top - 9}, {255, between, 10}, {135, between, top - 8}});
    const float wall = measures.radius - 2.5f;
    take(ambush, 4, {{30, wall, 8}, {120, wall, 9}, {210, wall, 8}, {300, wall, 9}, {60, wall, 8}, {240, wall, 8}});
    take(ambush, 6, {{150, wall, deck + 3.5f}, {330, wall, deck + 3.5f}, {60, wall, deck + 3.5f}});
    const float around = measures.centre + 4;
    if (hall.Style() == BoxStyle::HallBrain)
        take(ambush, 8, {{100, 15, 7}, {280, 15, 7}, {190, 9, 11}, {10, 9, 11}, {140, around, 4}, {320, around, 4}});
    else
        take(ambush, 8, {{135, around, 4}, {315, around, top - 5}, {225, around, 5}, {45, around, top - 6}});
}

} // namespace Korvane::Facility
