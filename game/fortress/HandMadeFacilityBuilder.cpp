/*
 * Builds one of three hand-made levels, chosen by tier. Plan turns the rooms, corridors and
 * features due at that tier into a layout and measures it; Build then makes the site from it and
 * adds furniture, locks, keycards, beacons and targets. Plans name rooms by id while the layout
 * uses indexes, and the rooms map leads from one to the other. Random choices take their seeds
 * from tier and seed, so the same pair gives the same numbers.
 */
#include "game/fortress/HandMadeFacilityBuilder.h"

#include "game/campaign/KeycardDoor.h"
#include "game/facility/FacilityStructures.h"
#include "game/fortress/CampaignFacilityBuilder.h"
#include "game/fortress/HandMadeLayout.h"
#include "game/fortress/HandMadeSite.h"
#include "game/lamps/TrailBeacon.h"
#include "game/pilot/ScanTarget.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Facility {

using namespace Gameplay;
using FacilityBuilder::FacilityLayout, FacilityBuilder::RoomType;

// The style field carries the radius in quarter units, at least 1: a radius of 0.5 gives 2, while
// 0.1 rounds to 0 and is raised to 1.
FacilityBox Pipe(Vec3 start, Vec3 end, float radius, int banding)
{
    return {.min = start, .max = end, .kind = BoxKind::Pipe, .axis = banding, .style = std::max(Round(4 * radius), 1)};
}

uint32_t HandMadeLayout::Seed::For(int tier, int seed) const
{
    // Unsigned, so that large or negative seeds wrap round where signed numbers would overflow.
    // With ofTier 100, ofSeed 7 and plus 3, tier 2 and seed 5 give 238.
    return static_cast<uint32_t>(tier) * static_cast<uint32_t>(ofTier) +
           static_cast<uint32_t>(seed) * static_cast<uint32_t>(ofSeed) + static_cast<uint32_t>(plus);
}

namespace {

// Good for one build, since Build moves the layout out at the end. The plan is held by reference
// and must outlive the object.
class HandMadeFacility {
public:
    HandMadeFacility(const HandMadeLayout& plan, int seed, int tier) : plan(plan), seed(seed), tier(tier) { layout.seed = seed; }

    FacilityLayout Build(SceneObject& root)
    {
        Plan();
        const int planet = CampaignFacilityBuilder::PlanetOf(tier);
        // Needs Plan to have run, which sets chamber and fills the layout. Planets count from 1.
        FacilitySite site(root, layout, {chamber, plan.balconies.For(tier, seed), plan.variants[planet - 1]});
        for (const FacilityBuilder::Room& room : layout.rooms)
            if (room.type != RoomType::Reactor)
                room.sector->wakeMargin -= plan.wakesLater;
        SeededStream dice(plan.furniture.For(tier, seed));
        site.Dress(dice, planet, tier);
        for (const auto& [doorId, door, card, lockId, room, pedestals] : plan.locks) {
            KeycardDoor::Create(root, doorId, door.color, door.center, door.axis, door.width, door.height, &site.shell);
            // Locks have no starting tier, so a card's room must be built at each tier that uses
            // the plan; at() throws for an id that was skipped.
            site.PlaceKeycard(rooms.at(room), door.color, card, lockId, pedestals);
        }
        site.FurnishLater();
        plan.furnish(HandMadeSite(site, rooms, tier));
        LayTrail(site);
        site.HangDoors();
        SceneObject& markers = site.MarkTargets(weakWalls);
        for (const HandMadeLayout::Secret& secret : plan.secrets)
            ScanTarget::Create(markers, secret.place, ScanKind::Vault, secret.label);
        site.Wake();
        // The gates use the last room built, so the order of rooms in the plan matters.
        site.AddGates(layout.rooms.back().box);
        site.BeginMission(fmt::format("SECTOR {:02} {}", tier, plan.name));
        // A member is not moved on return by itself; without std::move the layout would be copied.
        return std::move(layout);
    }

private:
    void Plan()
    {
        for (const HandMadeLayout::Room& room : plan.rooms)
            if (tier >= room.fromTier)
                AddRoom(room);
        for (const HandMadeLayout::Corridor& corridor : plan.corridors)
            if (tier >= corridor.fromTier)
                AddCorridor(corridor);
        for (const HandMadeLayout::Feature& feature : plan.features)
            if (tier >= feature.fromTier)
                AddFeature(feature.box);
        for (const FacilityBuilder::Room& room : layout.rooms)
            layout.boxes.push_back(room.box);
        layout.boxes.insert(layout.boxes.end(), layout.corridors.begin(), layout.corridors.end());

        std::vector<KeyDoor> keyDoors;
        for (const HandMadeLayout::Lock& lock : plan.locks)
            keyDoors.push_back(lock.door);
        StampCampaignCorridorDoors(layout, keyDoors, plan.doorways.For(tier, seed));
        // Build hands the site the same balcony seed; change both together or the two will
        // disagree.
        CathedralBuilder::AddLayoutBoxes(layout, layout.rooms[chamber], plan.balconies.For(tier, seed));
        FacilityStructures::PlanLayoutBoxes(layout);
        layout.route = plan.route;
        layout.pathLength = plan.pathLength;
        // Comes last, because the size is taken from the boxes gathered above.
        layout.Measure();
    }

    void AddRoom(const HandMadeLayout::Room& from)
    {
        const int index = static_cast<int>(layout.rooms.size());
        // Rooms skipped at a tier shift those after them. If the second room starts at tier 3, the
        // third gets index 1 at tier 1.
        rooms[from.id] = index;
        // Without a reactor chamber stays 0, the first room.
        if (from.type == RoomType::Reactor)
            chamber = index;
        FacilityBuilder::Room& room = layout.rooms.emplace_back();
        room.type = from.type;
        room.box = {.min = from.min,
                    .max = from.max,
                    .axis = from.axis,
                    .style = static_cast<int>(from.style),
                    .shape = tier > 1 ? from.shape : from.firstShape};
        for (const HandMadeLayout::Door& door : from.doors)
            if (tier >= door.fromTier)
                room.doors.push_back(door);
    }

    void AddCorridor(const HandMadeLayout::Corridor& from)
    {
        constexpr float BulkheadThickness = 2;
        const FacilityBox corridor{
            .min = from.min, .max = from.max, .kind = BoxKind::Corridor, .axis = from.axis, .shape = BoxShape::HexTunnel};
        layout.corridors.push_back(corridor);
        // An empty value does not equal Grate, so it falls through both tests and leaves the
        // corridor open. Kinds other than a grate become a slab across the middle.
        if (from.barred == BoxKind::Grate)
            weakWalls.AddGrate(layout, corridor, corridor.Center());
        else if (from.barred)
            layout.AddSlab(corridor, corridor.Center(), BulkheadThickness, *from.barred);
    }

    void AddFeature(const FacilityBox& box)
    {
        layout.boxes.push_back(box);
        if (box.kind == BoxKind::Duct)
            layout.shortcutDuct = true;
        if (box.kind == BoxKind::Shortcut) {
            layout.hasShortcut = true;
            layout.shortcutSeals.push_back(box.Center());
        }
        // Shortcut seals are all kept in a list, but of several grates only the last stays in
        // grateCenter. Each one still goes to weakWalls.
        if (box.kind == BoxKind::Grate) {
            layout.hasGrate = true;
            layout.grateCenter = box.Center();
            weakWalls.Add(box.Center(), 1, "VENT GRATE");
        }
    }

    void LayTrail(const FacilitySite& site)
    {
        constexpr float BesideDoor = 1.8f;
        SceneObject& trail = SceneObject::Create("Trail Beacons", site.root);
        for (Vec3 place : plan.trail) {
            // A beacon that would stand in something solid moves 1.8 toward x = 0: 6 becomes 4.2,
            // and -6 becomes -4.2.
            if (site.shell.ContainsSolidAtWorld(place))
                place.x += place.x < 0 ? BesideDoor : -BesideDoor;
            Sandbox::TrailBeacon::Create(trail, place, layout.beacons++, false);
        }
    }

    const HandMadeLayout& plan;
    const int seed, tier;
    FacilityLayout layout;
    WeakWalls weakWalls;
    std::map<int, int> rooms; ///< by id: their place in the layout
    int chamber = 0;
};

} // namespace

FacilityLayout HandMadeFacilityBuilder::BuildAll(SceneObject& root, int seed, int tier)
{
    // Listed by sector, which must be 1 to 3 for the index to stay inside the array.
    const HandMadeLayout* plans[] = {&HandMadeLayout1, &HandMadeLayout2, &HandMadeLayout3};
    return HandMadeFacility(*plans[CampaignFacilityBuilder::SectorOf(tier) - 1], seed, tier).Build(root);
}

} // namespace Korvane::Facility
