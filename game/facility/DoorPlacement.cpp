#include "game/facility/DoorPlacement.h"

#include "game/campaign/KeycardDoor.h"
#include "game/common/SeededStream.h"
#include "game/doors/MultiSlidingDoor.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Facility {

using FacilityBuilder::FacilityLayout, FacilityBuilder::Room, FacilityBuilder::RoomType;

namespace {

struct ClearSize {
    float width, height;
    ClearSize(const FacilityBox& box) : width(box.Size()[box.axis == 0 ? 2 : 0]), height(box.Size().y) {}
};

FacilityBox FrameIn(const FacilityBox& corridor, int style, int theme)
{
    const ClearSize clear(corridor);
    return MakeFrameBox(corridor.Center(), corridor.axis, clear.width, clear.height, style, theme);
}

bool AnyWithin(std::span<const Vec3> places, Vec3 p, float distance)
{
    return std::ranges::any_of(places, [&](Vec3 place) { return glm::distance(place, p) < distance; });
}

template <class Door> void AddPlaces(const SceneObject& root, std::vector<Vec3>& places)
{
    for (const auto* door : root.AllInChildren<Door>(true))
        places.push_back(door->Pose().Position());
}

/// A doorway that would be worth a sliding door.
struct Candidate {
    Vec3 place;
    int axis;
    float width, height;
    const Room* room;
    int priority;
};

class DoorPlacer {
public:
    DoorPlacer(SceneObject& root, const FacilityLayout& layout, Sandbox::SectorManager& sectors, Voxels::VoxelWorld& shell)
        : root(root), layout(layout), sectors(sectors), shell(shell)
    {
        AddPlaces<Gameplay::KeycardDoor>(root, keycardDoors);
    }

    /// False where none was planned.
    bool PlaceInFrames()
    {
        bool any = false;
        for (const FacilityBox& box : layout.boxes) {
            const bool jammed = box.theme == FrameTheme::Jammed;
            if (box.kind != BoxKind::DoorFrame || box.style != 0 || !(jammed || box.theme == FrameTheme::Sliding) ||
                AnyWithin(layout.drones, box.Center(), FromDrones))
                continue;
            const ClearSize clear(box);
            Add(box.Center(), box.axis, clear.width, clear.height, RoomBehind(box), "Sector Hall", jammed);
            any = true;
        }
        return any;
    }

    void PlaceAtDenseRooms(size_t minProps)
    {
        constexpr int Most = 2; ///< working ones, and as many jammed
        constexpr int Great = 80;
        for (size_t i = 1; i < layout.rooms.size(); ++i)
            if (const int priority = PriorityOf(layout.rooms[i], minProps))
                Consider(layout.rooms[i], priority);
        std::ranges::stable_sort(candidates, std::greater{}, &Candidate::priority);
        int working = 0, stuck = 0;
        for (const Candidate& c : candidates) {
            const bool works = working == 0 || (working < Most && c.priority >= Great);
            if (!works && stuck == Most)
                continue;
            ++(works ? working : stuck);
            Add(c.place, c.axis, c.width, c.height, c.room, "Hall", !works);
        }
    }

private:
    static constexpr float FromDrones = 4;

    void Add(Vec3 place, int axis, float width, float height, const Room* room, const char* otherwise, bool jammed)
    {
        auto* sector = room ? room->sector : nullptr;
        MultiSlidingDoor::Create(root, place, axis, width, height, &sectors, sector, sector ? sector->name : otherwise, &shell,
                                 jammed);
    }

    const Room* RoomBehind(const FacilityBox& frame) const
    {
        constexpr float Adjoining = 10;
        const Room* nearest = nullptr;
        float best = INFINITY;
        for (size_t i = 1; i < layout.rooms.size(); ++i) {
            const FacilityBox& box = layout.rooms[i].box;
            const Vec3 way = box.Center() - frame.Center();
            const float far = glm::dot(way, way) * (box.Volume().Grown(Adjoining).Touches(frame.Volume()) ? 0.1f : 1);
            if (far < best)
                best = far, nearest = &layout.rooms[i];
        }
        return nearest;
    }

    /// 0: no door for it.
    static int PriorityOf(const Room& room, size_t minProps)
    {
        if (room.type == RoomType::Reactor)
            return 90;
        if (room.type == RoomType::GiantHall)
            return 100;
        if (room.machineHall)
            return 85;
        return room.props.size() >= std::max<size_t>(minProps + 1, 4) ? static_cast<int>(room.props.size()) + 40 : 0;
    }

    void Consider(const Room& room, int priority)
    {
        constexpr float Gap = 0.6f;
        const Bounds around = room.box.Volume().Grown(Gap);
        for (const FacilityBox& corridor : layout.corridors)
            if (const Candidate c = At(room, corridor, priority);
                around.Touches(corridor.Volume()) && Level(corridor) && IsFree(c.place))
                return candidates.push_back(c);
    }

    static bool Level(const FacilityBox& corridor)
    {
        const Vec3 size = corridor.Size();
        return size.y <= std::max(size.x, size.z);
    }

    static Candidate At(const Room& room, const FacilityBox& corridor, int priority)
    {
        const Vec3 size = corridor.Size();
        const int axis = corridor.axis == 1 ? (size.x >= size.z ? 0 : 2) : corridor.axis;
        Vec3 place = corridor.Center();
        place[axis] = (place[axis] < room.box.Center()[axis] ? room.box.min : room.box.max)[axis];
        return {place, axis, std::clamp(size[2 - axis], 7.0f, 16.0f), std::clamp(size.y, 6.0f, 12.0f), &room, priority};
    }

    bool IsFree(Vec3 place) const
    {
        constexpr float FromOthers = 5.5f, FromSlabs = FromOthers + 3, FromStart = 12;
        return glm::length(Vec2{place.x, place.z}) >= FromStart && !AnyWithin(keycardDoors, place, FromOthers) &&
               std::ranges::none_of(candidates, [&](const Candidate& c) { return glm::distance(c.place, place) < FromOthers; }) &&
               !AnyWithin(layout.drones, place, FromDrones) && std::ranges::none_of(layout.boxes, [&](const FacilityBox& box) {
                   return box.IsBarrier() && glm::distance(box.Center(), place) < FromSlabs;
               });
    }

    SceneObject& root;
    const FacilityLayout& layout;
    Sandbox::SectorManager& sectors;
    Voxels::VoxelWorld& shell;
    std::vector<Vec3> keycardDoors;
    std::vector<Candidate> candidates;
};

} // namespace

FacilityBox MakeFrameBox(Vec3 center, int axis, float clearWidth, float clearHeight, int style, int theme, float thickness)
{
    constexpr float Least = 5;
    Vec3 size{std::max(clearWidth, Least)};
    size[axis] = thickness;
    size.y = std::max(clearHeight, Least);
    return {.min = center - size / 2.0f,
            .max = center + size / 2.0f,
            .kind = BoxKind::DoorFrame,
            .axis = axis,
            .style = style,
            .theme = theme};
}

void StampCampaignCorridorDoors(FacilityLayout& layout, std::span<const KeyDoor> keyDoors, uint32_t seed)
{
    constexpr int KeycardStyle = 3, MostJammed = 2;
    constexpr float Apart = 6, LeastForBulkhead = 5.5f;
    std::vector<Vec3> taken;
    for (const KeyDoor& door : keyDoors) {
        layout.boxes.push_back(
            MakeFrameBox(door.center, door.axis, door.width, door.height, KeycardStyle, static_cast<int>(door.color) + 1));
        taken.push_back(door.center);
    }
    for (const FacilityBox& box : layout.boxes)
        if (box.kind == BoxKind::Bulkhead || box.kind == BoxKind::Grate)
            taken.push_back(box.Center());

    SeededStream dice(seed);
    bool sliding = false;
    int jammed = 0;
    for (const FacilityBox& corridor : layout.corridors) {
        const Vec3 c = corridor.Center();
        if (AnyWithin(taken, c, Apart))
            continue;
        const bool atStart = std::abs(c.x) < 2 && c.z > 4 && c.z < 18 && c.y < 10;
        if (atStart || !sliding) {
            layout.boxes.push_back(FrameIn(corridor, 0, atStart ? FrameTheme::Plain : FrameTheme::Sliding));
            sliding |= !atStart;
        } else if (jammed < MostJammed && dice.Fraction() < 0.38f) {
            layout.boxes.push_back(FrameIn(corridor, 0, FrameTheme::Jammed));
            ++jammed;
        } else if (corridor.Size()[corridor.axis] >= LeastForBulkhead && dice.Fraction() < 0.5f) {
            layout.AddSlab(corridor, c, 2, BoxKind::Bulkhead);
        } else {
            layout.boxes.push_back(FrameIn(corridor, dice.Coin() ? 0 : 1, FrameTheme::Plain));
        }
    }
}

void PlaceForDenseRooms(SceneObject& root, const FacilityLayout& layout, Sandbox::SectorManager& sectors, int minProps,
                        Voxels::VoxelWorld& shell)
{
    DoorPlacer placer(root, layout, sectors, shell);
    if (!placer.PlaceInFrames())
        placer.PlaceAtDenseRooms(static_cast<size_t>(minProps));
}

void PlaceShellDoorLights(SceneObject& root, Voxels::VoxelWorld& shell, const FacilityLayout& layout)
{
    constexpr float Apart = 4;
    std::vector<Vec3> taken;
    AddPlaces<Gameplay::KeycardDoor>(root, taken);
    AddPlaces<MultiSlidingDoor>(root, taken);
    SceneObject& lights = SceneObject::Create("Door Frame Lights", root);
    for (const FacilityBox& box : layout.boxes) {
        if (!(box.IsBarrier() || box.kind == BoxKind::DoorFrame) || AnyWithin(taken, box.Center(), Apart))
            continue;
        taken.push_back(box.Center());
        SciFiDoorMesh::AddHeaderWashLight(lights, &shell, box.Center(), box.Size().y, box.axis, box.theme == FrameTheme::Jammed);
    }
}

} // namespace Korvane::Facility
