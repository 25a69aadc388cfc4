#include "game/facility/DoorPlacement.h"
#include "game/fortress/CampaignFacilityBuilder.h"
#include "game/fortress/CampaignGauntletBuilder.h"
#include "game/fortress/GauntletSite.h"
#include "game/fortress/HandMadeLayout.h"
#include "game/pilot/ScanTarget.h"

namespace Korvane::Facility {

using namespace FacilityBuilder;
using enum Gameplay::UlmecTier;

namespace {

/// A straight way north. From the second sector of a planet on there is a shaft in it, in the third a ring room too.
class HandMadeGauntlet {
public:
    HandMadeGauntlet(int seed, int tier)
        : tier(tier), hasShaft(CampaignFacilityBuilder::SectorOf(tier) >= 2),
          hasRing(CampaignFacilityBuilder::SectorOf(tier) == 3)
    {
        layout.seed = seed;
    }

    FacilityLayout Build(SceneObject& root)
    {
        PlanRooms();
        PlanSideWays();
        for (const Room& room : layout.rooms)
            layout.boxes.push_back(room.box);
        layout.boxes.insert(layout.boxes.end(), layout.corridors.begin(), layout.corridors.end());
        PlanDoorways();
        layout.route = {{0, 3.5f, 0}, {0, 3.5f, 75}, {0, 4, last + 10}};
        layout.pathLength = last + 10;

        SeededStream dice(static_cast<uint32_t>(layout.seed) * 6151 + static_cast<uint32_t>(tier) * 997 + 99);
        GauntletSite site(root, layout, tier, dice);
        FurnishFirstLeg(site);
        FurnishEngineHall(site);
        if (hasShaft)
            FurnishShaft(site);
        FurnishLongTunnel(site);
        if (hasRing)
            FurnishRing(site);
        Gameplay::ScanTarget::Create(site.MarkWeakWalls(weakWalls), {27, 5, 75}, Gameplay::ScanKind::Vault,
                                     "SECRET GAUNTLET CACHE");
        for (int i = 0; i < 5; ++i)
            site.AddTrailBeacon({0, 8.2f, 14 + 10 * i});
        for (float z = from + 6; z <= to - 4; z += 11)
            site.AddTrailBeacon({0, 10.2f, z});
        site.AddWays({0, 4.5f, last + 15.5f}, {0, 4, last + 8});
        return std::move(layout);
    }

private:
    void AddRoom(RoomType type, BoxStyle style, BoxShape shape, Vec3 min, Vec3 max, std::vector<Door> doors)
    {
        layout.rooms.push_back({.type = type,
                                .box = {.min = min, .max = max, .style = static_cast<int>(style), .shape = shape},
                                .doors = std::move(doors)});
    }
    void AddCorridor(Vec3 min, Vec3 max)
    {
        layout.corridors.push_back({.min = min, .max = max, .kind = BoxKind::Corridor, .axis = 2, .shape = BoxShape::HexTunnel});
    }

    void PlanRooms()
    {
        constexpr Door North{2, -6.5f, 6.5f, 0, 11}, South{3, -6.5f, 6.5f, 0, 11};
        AddRoom(RoomType::Entrance, BoxStyle::Entrance, BoxShape::Box, {-8, 0, -10}, {8, 10, 8}, {{2, -5.5f, 5.5f, 0, 9}});
        AddRoom(RoomType::EngineRoom, BoxStyle::Engine, BoxShape::Octagon, {-14, -2, 58}, {14, 14, 92},
                {{3, -5.5f, 5.5f, 0, 9}, North, {0, 72, 78, 1, 7}});
        AddRoom(RoomType::ContainmentLab, BoxStyle::Lab, BoxShape::Box, {20, 0, 67}, {34, 11, 83}, {{1, 72, 78, 1, 7}});
        if (hasShaft)
            AddRoom(RoomType::HvacShaft, BoxStyle::Hvac, BoxShape::Octagon, {-14, -12, 92}, {14, 14, 116}, {South, North});
        if (hasRing)
            AddRoom(RoomType::EngineRoom, BoxStyle::Engine, BoxShape::DonutRing, {-13, -1, to}, {13, 15, to + 26},
                    {South, North});
        AddRoom(RoomType::FuelStorage, BoxStyle::Fuel, BoxShape::Dome, {-11, 0, last}, {11, 13, last + 20}, {South});
        AddCorridor({-6, 0, 8}, {6, 10, 58});
        AddCorridor({-7, 0, from}, {7, 12, to});
        if (hasRing)
            AddCorridor({-6.5f, 0, to + 26}, {6.5f, 11, to + 34});
    }

    // ---- Pipes, and hidden ways around what is dangerous ------------------------------------------------------------

    void AddPipe(Vec3 start, Vec3 end, float radius, int banding) { layout.boxes.push_back(Pipe(start, end, radius, banding)); }
    void AddDuct(Vec3 min, Vec3 max, int axis) { layout.boxes.push_back(Duct(min, max, axis)); }
    void AddSeal(Vec3 min, Vec3 max)
    {
        layout.boxes.push_back(Seal(min, max, 0));
        layout.shortcutSeals.push_back(layout.boxes.back().Center());
        layout.hasShortcut = true;
    }
    void AddGrate(Vec3 min, Vec3 max, int axis, const char* label)
    {
        layout.boxes.push_back(Grate(min, max, axis));
        layout.grateCenter = layout.boxes.back().Center();
        layout.hasGrate = true;
        weakWalls.Add(layout.grateCenter, 1, label);
    }

    void PlanSideWays()
    {
        AddPipe({-4, 8, 18}, {-4, 8, 50}, 0.65f, 1);
        AddDuct({-16, 1, 14}, {-7.5f, 7, 19}, 0);
        AddDuct({-16, 1, 14}, {-10, 7, 52}, 2);
        AddDuct({-16, 1, 47}, {-5.8f, 7, 52}, 0);
        AddSeal({-7.6f, 0.5f, 13.5f}, {-5.4f, 7.5f, 19.5f});
        AddGrate({-16, 1, 32.75f}, {-10, 7, 33.25f}, 2, "GRATE");

        AddPipe({-9.5f, 11, 61}, {-9.5f, 11, 89}, 0.85f, 0);
        AddPipe({9.5f, 11, 61}, {9.5f, 11, 89}, 0.85f, 1);
        AddDuct({15.5f, 1, 72}, {20.2f, 7, 78}, 0);
        AddSeal({13.4f, 0.5f, 71.5f}, {15.6f, 7.5f, 78.5f});
        if (hasShaft) {
            AddPipe({-11, -10, 96}, {-11, 12, 96}, 0.75f, 1);
            AddDuct({-3, -11, 64}, {3, -4, 92.2f}, 2);
            AddGrate({-3, -11, 78}, {3, -4, 78.5f}, 2, "SUMP GRATE");
        }

        AddPipe({4.5f, 9.6f, from + 10}, {4.5f, 9.6f, to - 8}, 0.7f, 1);
        AddDuct({6.8f, 2, from + 7}, {17, 8, from + 13}, 0);
        AddDuct({11, 2, from + 7}, {17, 8, to - 5}, 2);
        AddDuct({8.5f, 2, to - 11}, {17, 8, to - 5}, 0);
        AddGrate({10.75f, 2, from + 7}, {11.25f, 8, from + 13}, 0, "GRATE");
        AddSeal({6.4f, 1.5f, to - 11.5f}, {8.6f, 8.5f, to - 4.5f});
        AddDuct({-16, 3, from + 14}, {-6.8f, 9, from + 20}, 0);
        AddDuct({-16, 3, from + 14}, {-10, 9, to + 10}, 2);
        AddDuct({-16, 3, to + 4}, {-10.8f, 9, to + 10}, 0);
        AddGrate({-8.5f, 3, from + 14}, {-8, 9, from + 20}, 0, "VENT GRATE");
        AddGrate({-12.5f, 3, to + 4}, {-12, 9, to + 10}, 0, "VENT GRATE");
    }

    void PlanDoorways()
    {
        layout.boxes.push_back(MakeFrameBox({0, 5, 9.2f}, 2, 12, 10));
        layout.AddSlab(layout.corridors[0], {0, 5, 56}, 2, BoxKind::Bulkhead);
        layout.boxes.push_back(MakeFrameBox({0, 6, from + 1.5f}, 2, 14, 12, 1));
        layout.boxes.push_back(MakeFrameBox({0, 6, to - 1.5f}, 2, 14, 12, 0));
        if (!hasRing)
            return;
        for (const Vec3 half : {Vec3{3.5f, 11.5f, 3.5f}, Vec3{7.5f, 10.5f, 2}, Vec3{2, 10.5f, 7.5f}}) // through its middle
            layout.boxes.push_back({.min = {-half.x, -1, ring - half.z},
                                    .max = {half.x, half.y, ring + half.z},
                                    .style = static_cast<int>(BoxStyle::Engine)});
    }

    // ---- What waits -------------------------------------------------------------------------------------------------

    void FurnishFirstLeg(GauntletSite& site)
    {
        constexpr Vec3 Head{4.5f, 9, 3.2f};
        site.AddCrusher({-4.5f, 5, 22}, {1.5f, 5, 22}, 3.2f, 0, Head);
        site.AddCrusher({4.5f, 5, 38}, {-1.5f, 5, 38}, 3, 1.5f, Head);
        site.AddBeam({0, 9.2f, 30}, Forward, 48, 1.7f, 0.2f);
        site.AddBeam({0, 9.2f, 48}, Forward, 50, 2, 1.9f);
        site.AddSpawner({5.2f, 5.5f, 34}, Turned(-90), {Scout, Stalker});
        site.AddEnemy(Scout, {-2.5f, 4.5f, 28});
        site.AddEnemy(Scout, {2.5f, 5.5f, 46});
        site.AddEnemy(Stalker, {-13, 4, 24});
        site.AddCache({-13, 3.5f, 42});
    }

    void FurnishEngineHall(GauntletSite& site)
    {
        if (tier > 1)
            site.AddBeam({0, 13, 75}, Right, 52, 2.1f, 0.9f);
        site.AddSpawner({-13.1f, 8.5f, 75}, Turned(90), {Scout, Stalker});
        site.AddSpawner({13.1f, 8.5f, 75}, Turned(-90), {Scout, Stalker});
        site.AddEnemy(Stalker, {-7, 7, 70});
        site.AddEnemy(tier < 4 ? Stalker : Sentinel, {7, 8, 82});
        site.AddShard({0, 6, 75});
        // the lab behind its seal
        site.AddShard({29, 4.5f, 75});
        site.AddCache({26, 3.5f, 71});
        site.AddCache({26, 3.5f, 79});
        site.AddProtector(Sentinel, {29, 4.5f, 75}, {24, 5.5f, 75}, Turned(-90));
        site.AddEnemy(Stalker, {29, 6, 79});
    }

    void FurnishShaft(GauntletSite& site)
    {
        site.AddShard({0, -7.5f, 104});
        site.AddCache({0, -7.5f, 97});
        site.AddEnemy(Stalker, {-8, -6, 104});
        site.AddEnemy(Sentinel, {8, 6, 104});
        site.AddBeam({0, 13.2f, 104}, Right, 44, 1.9f, 0.5f);
    }

    void FurnishLongTunnel(GauntletSite& site)
    {
        site.AddCrusher({0, 11, from + 16}, {0, 4, from + 16}, 2.6f, 0.4f, {12, 5, 3.2f});
        site.AddCrusher({-5, 6, from + 36}, {2, 6, from + 36}, 2.5f, 1.4f, {5.5f, 11, 3.2f});
        site.AddBeam({-6.2f, 6, from + 26}, Up, 44, 2.2f, 0.5f, Right);
        site.AddBeam({6.2f, 6, from + 46}, Up, 44, 2.4f, 2.1f, Left);
        site.AddSpawner({-6.2f, 6.5f, from + 40}, Turned(90), {Stalker, Sentinel});
        site.AddEnemy(Stalker, {0, 6.5f, from + 28});
        site.AddEnemy(tier > 5 ? Archon : Sentinel, {0, 5.5f, last + 8});
        site.AddEnemy(Stalker, {14, 5, from + 29});
        site.AddJumpScare({-11, 6.5f, from + 32});
        site.AddCache({14, 4.5f, from + 38});
        site.AddCache({-13, 5.5f, from + 42});
    }

    void FurnishRing(GauntletSite& site)
    {
        site.AddShard({0, 4.5f, ring});
        site.AddEnemy(Sentinel, {-8, 6, ring - 6});
        site.AddEnemy(Archon, {8, 7, ring + 6});
        site.AddBeam({0, 14.2f, ring}, Forward, 46, 2.3f, 0.3f);
    }

    FacilityLayout layout;
    WeakWalls weakWalls;
    const int tier;
    const bool hasShaft, hasRing;
    const float from = hasShaft ? 116.0f : 92.0f, to = from + 56; ///< the long tunnel
    const float ring = to + 13;                                   ///< the ring room's middle
    const float last = hasRing ? to + 34 : to;                    ///< where the last room begins
};

} // namespace

FacilityLayout CampaignGauntletBuilder::BuildHandMade(SceneObject& root, int seed, int tier)
{
    return HandMadeGauntlet(seed, tier).Build(root);
}

} // namespace Korvane::Facility
