/*
 * Lays out rooms and corridors on a grid and turns them into one voxel world with lamps, doors and
 * furniture. Plan and Connect collect boxes in spaces, Build has jobs sample those boxes cell by
 * cell into the shell, and AddLamps and Furnish then probe that shell for walls and free floor.
 * Layout and furniture draw from the one seeded dice, so a draw added early on changes what comes
 * after it. The index into spaces carries meaning: the hall is 0, rooms follow, and corridors come
 * last.
 */
#include "bench/models/Facility.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/jobs/Jobs.h"
#include "engine/render/Light.h"
#include "engine/render/ShaderValues.h"

using namespace Engine;
using namespace Korvane::Voxels;

namespace {

constexpr float Cell = 0.25f, Storey = 14, Pitch = 32; ///< metres
constexpr Int3 Grid{5, 3, 7};                          ///< rooms that have a place

/// Every lamp of the level beats, as a facility's lamps do.
class Beat : public Component {
public:
    // Filled by AddWallLamp alone; door, prop and hall lights are not in it and do not follow the
    // pulse.
    std::vector<Ref<Light>> lamps;

private:
    void Update() override
    {
        const float pulse = 1.4f + 1.4f * std::sin(Time::SinceSceneLoad() * 2.9f);
        ShaderGlobals().Set("_KvnBeat", pulse - 1);
        for (const Ref<Light>& lamp : lamps)
            if (lamp)
                lamp->Dim("beat", pulse);
    }
};

PointLight& AddPoint(SceneObject& root, Vec3 at, Color color, float intensity, float range)
{
    SceneObject& object = SceneObject::Create("Lamp", root);
    object.Pose().SetPosition(at);
    auto& light = object.Add<PointLight>();
    light.color = color;
    light.intensity = intensity;
    light.range = range;
    return light;
}

} // namespace

// Beat must be on the root before AddLamps, which looks it up there, and Build must have set shell
// before AddLamps and Furnish query it. The flush comes last so that it takes in the repainted
// lamp cells and the props.
Facility::Facility(SceneObject& in) : root(in)
{
    root.Add<Beat>();
    Plan();
    Build();
    AddLamps();
    Furnish();
    VoxelWorld::FlushAllDirtyNow();
}

void Facility::Plan()
{
    // Holds for each place the index of its space, or -1 for none. The hall covers 3 by 2 by 3
    // places, which leaves 87 of the 105 to roll for.
    int taken[Grid.z][Grid.y][Grid.x];
    std::fill_n(&taken[0][0][0], Grid.x * Grid.y * Grid.z, -1);
    spaces.push_back({{-44, 0, 82}, {44, 26, 170}, FacilitySpace::Hall});
    for (int z = 3; z <= 5; ++z)
        for (int y = 0; y <= 1; ++y)
            for (int x = 1; x <= 3; ++x)
                taken[z][y][x] = 0;
    const auto place = [](int x, int y, int z) {
        return Vec3(Pitch * static_cast<float>(x - Grid.x / 2), Storey * static_cast<float>(y),
                    Pitch * static_cast<float>(z) - 2);
    };
    for (int z = 0; z < Grid.z; ++z)
        for (int y = 0; y < Grid.y; ++y)
            for (int x = 0; x < Grid.x; ++x) {
                if (taken[z][y][x] >= 0 || dice.Chance(0.2f))
                    continue;
                taken[z][y][x] = static_cast<int>(spaces.size());
                const Vec3 half{dice.Range(9.0f, 12.0f), 0, dice.Range(9.0f, 12.0f)}, at = place(x, y, z);
                const auto shape = static_cast<FacilitySpace::Shape>(dice.Range(0, 3));
                spaces.push_back({at - half, at + half + Up * 12.0f, FacilitySpace::Room, shape, dice.Range(0, 3)});
            }
    // Counts the hall too: rooms are 1 to rooms - 1, and corridors start at index rooms.
    rooms = spaces.size();
    for (int z = 0; z < Grid.z; ++z)
        for (int y = 0; y < Grid.y; ++y)
            for (int x = 0; x < Grid.x; ++x)
                for (const int axis : {0, 2}) {
                    // Looks only one place onward along x or z, so a pair is met once and storeys
                    // are never linked.
                    const Int3 next = Int3{x, y, z} + Int3{axis == 0, 0, axis == 2};
                    if (next.x == Grid.x || next.z == Grid.z)
                        continue;
                    const int a = taken[z][y][x], b = taken[next.z][next.y][next.x];
                    // a != b keeps the hall from being linked to itself. The spaces are passed as
                    // copies because Connect appends to the vector, which may move its elements
                    // and leave references dangling.
                    if (a >= 0 && b >= 0 && a != b && dice.Chance(0.75f))
                        Connect(FacilitySpace(spaces[a]), FacilitySpace(spaces[b]), place(x, y, z), axis);
                }
}

// The corridor takes its floor and its line across from at, and its length from the two boxes.
// With from ending at x = -54 and to starting at -42 it runs from -57 to -39, and the door stands
// at -48.
void Facility::Connect(const FacilitySpace& from, const FacilitySpace& to, Vec3 at, int axis)
{
    constexpr float Into = 3; // round rooms stand back from their boxes
    FacilitySpace corridor{at, at + Up * 9.0f, FacilitySpace::Corridor, FacilitySpace::Box, 0, axis};
    corridor.min[axis] = from.max[axis] - Into;
    corridor.max[axis] = to.min[axis] + Into;
    corridor.min[2 - axis] -= 5;
    corridor.max[2 - axis] += 5;
    at[axis] = corridor.Centre()[axis];
    spaces.push_back(corridor);
    doors.push_back({at, axis});
}

void Facility::Build()
{
    Bounds all;
    for (const FacilitySpace& space : spaces)
        all.Add(Bounds{space.min, space.max});
    // The margin of 3 m holds the 2 m of wall that Fill puts round the air. A height of 46 m gives
    // 184 cells and, rounded up, 12 pages.
    origin = glm::floor(all.min - 3.0f);
    const Int3 dims(glm::ceil((all.max + 3.0f - origin) / Cell)), pages = (dims + 15) / 16;

    SceneObject& object = SceneObject::Create("Facility", root);
    object.Pose().SetPosition(origin);
    shell = &object.Add<VoxelWorld>();
    shell->Init(dims, Connectivity::None, true, false, Cell, true);
    shell->AmbientOcclusion = shell->GreedyMeshing = shell->BackupPower = true;
    shell->ShaderJitter = 1;
    shell->Weathering = 0.22f;
    constexpr int Batch = 1024;
    const int count = pages.x * pages.y * pages.z;
    // One buffer serves batch after batch, which bounds the memory; SetPages must be done with it
    // on return, as the next batch overwrites it. Each job writes only its own page, so the jobs
    // need no lock.
    std::vector<uint8_t> cells(static_cast<size_t>(Batch) * VoxelStore::PageCells);
    for (int first = 0; first < count; first += Batch) {
        const int some = std::min(Batch, count - first);
        Jobs::For(some, 1, [&](int i) {
            Fill(first + i, dims,
                 std::span(cells).subspan(static_cast<size_t>(i) * VoxelStore::PageCells, VoxelStore::PageCells));
        });
        shell->SetPages(first, some, cells, 0);
    }
    shell->TrimStorage();
    shell->MarkAllDirty();
}

// Pages are numbered with x fastest, then y, then z: with 4 by 3 by 2 pages, chunk 17 is page {1,
// 1, 1} and starts at cell 16 on each axis.
void Facility::Fill(int chunk, Int3 dims, std::span<uint8_t> page) const
{
    const Int3 pages = (dims + 15) / 16, first = Int3{chunk % pages.x, chunk / pages.x % pages.y, chunk / pages.x / pages.y} * 16;
    const Bounds here{origin + Vec3(first) * Cell, origin + Vec3(first + 16) * Cell};
    std::vector<const FacilitySpace*> near;
    // Grown by the same 2 m at which distance starts below; a smaller margin would drop spaces
    // whose walls reach into this page and leave breaks at page borders.
    for (const FacilitySpace& space : spaces)
        if (here.Touches({space.min - 2.0f, space.max + 2.0f}))
            near.push_back(&space);
    std::fill(page.begin(), page.end(), static_cast<uint8_t>(VoxelType::Concrete));
    if (near.empty())
        return;
    const Int3 end = glm::min(first + 16, dims);
    for (int z = first.z; z < end.z; ++z)
        for (int y = first.y; y < end.y; ++y)
            for (int x = first.x; x < end.x; ++x) {
                const Vec3 place = origin + (Vec3(x, y, z) + 0.5f) * Cell;
                const FacilitySpace* nearest = nullptr;
                // Cells 2 m or more from air stay concrete. Where spaces overlap the lowest
                // distance wins, so the air of a corridor, below 0, opens the wall of a room,
                // which is 0 or more there. On a tie the earlier space keeps the cell.
                float distance = 2;
                for (const FacilitySpace* space : near)
                    if (const float to = space->Distance(place); to < distance)
                        distance = to, nearest = space;
                if (nearest)
                    page[VoxelStore::Within(x, y, z)] =
                        static_cast<uint8_t>(distance >= 0 ? nearest->Shell(place, distance) : nearest->Inside(place));
            }
}

/// Five cells of a wall that glow, and the light before them.
void Facility::AddWallLamp(Vec3 from, Vec3 way, float intensity, float range)
{
    constexpr float Reach = 6;
    // No lamp is made when the start lies in something solid, nor when the way meets nothing
    // within Reach, as at the mouth of a corridor.
    if (shell->ContainsSolidAtWorld(from))
        return;
    const Vec3 along = way.x != 0 ? Forward : Right;
    for (float far = Cell / 2; far <= Reach; far += Cell) {
        const Vec3 place = from + way * far;
        if (!shell->ContainsSolidAtWorld(place))
            continue;
        for (int i = -2; i <= 2; ++i)
            if (const Int3 cell = shell->WorldToVoxel(place + along * (static_cast<float>(i) * Cell));
                shell->Get(cell) != VoxelType::Air)
                shell->Repaint(cell, VoxelType::EmergencyLamp);
        root.Get<Beat>()->lamps.push_back(AddPoint(root, place - way * 0.9f, {1, 0.16f, 0.06f, 1}, intensity, range));
        return;
    }
}

void Facility::AddLamps()
{
    for (size_t i = 1; i < rooms; ++i) {
        const FacilitySpace& room = spaces[i];
        for (const Vec3 way : {Left, Right, Back, Forward})
            AddWallLamp(room.Centre() - Up * 1.5f + way * 5.0f, way, 7.7f, 15.6f);
        AddWallLamp({room.Centre().x, room.max.y - 1, room.Centre().z}, Up, 13, 23);
    }
    for (size_t i = rooms; i < spaces.size(); ++i) {
        const FacilitySpace& corridor = spaces[i];
        Vec3 at = corridor.Centre();
        at.y = corridor.max.y - 1;
        // An 18 m corridor gets three lamps, at 3, 9 and 15 m, which fall between the frames at
        // the start of each 6 m.
        for (at[corridor.axis] = corridor.min[corridor.axis] + 3; at[corridor.axis] < corridor.max[corridor.axis] - 1;
             at[corridor.axis] += 6)
            AddWallLamp(at, Up, 9, 14.3f);
    }
    const FacilitySpace& hall = spaces[0];
    const Vec3 floor = hall.Centre() * Vec3(1, 0, 1);
    SceneObject& object = SceneObject::Create("Hall Lamp", root);
    object.Pose().SetPose(floor + Up * 22.4f, LookRotation(Down, Forward));
    auto& spot = object.Add<SpotLight>();
    spot.color = {1, 0.9f, 0.7f, 1};
    spot.intensity = 46;
    spot.range = 34;
    spot.outerAngle = 118;
    spot.innerAngle = 70;
    spot.shadows = true;
    for (int i = 0; i < 4; ++i) {
        const float angle = glm::radians(45 + 90.0f * static_cast<float>(i));
        AddPoint(root, floor + Vec3(std::cos(angle) * 14, i % 2 ? 19 : 6, std::sin(angle) * 14), {1, 0.56f, 0.16f, 1}, 9, 20);
    }
    ShaderGlobals().Set("_KvnHallMin", Vec4(hall.min - 1.0f, 26));
    ShaderGlobals().Set("_KvnHallMax", Vec4(hall.max + 1.0f, 84));
    ShaderGlobals().Set("_KvnHallHaze", Vec4(0.07f, 0.04f, 0.018f, 0.3f));
}

// The caller gives the middle of the footprint, while cells are laid from the object's corner, so
// the pose steps back by half the size, turned: 14 cells make 1.75 m. This counts on the default
// cell size of Init being equal to Cell.
void Facility::AddProp(Vec3 floor, Quat turn, Int3 size, int kind)
{
    SceneObject& object = SceneObject::Create("Prop", root);
    object.Pose().SetPose(floor - turn * (Vec3(size.x, 0, size.z) * (Cell / 2)), turn);
    auto& world = object.Add<VoxelWorld>();
    world.Init(size, Connectivity::Ground);
    world.AmbientOcclusion = world.GreedyMeshing = world.TechGlitch = true;
    world.ShaderJitter = 0.7f;
    world.Weathering = 0.18f;
    for (int z = 0; z < size.z; ++z)
        for (int y = 0; y < size.y; ++y)
            for (int x = 0; x < size.x; ++x)
                world.SetRaw(x, y, z, FacilitySpace::Prop(kind, {x, y, z}, size));
    world.MarkAllDirty();
}

void Facility::Furnish()
{
    struct Kind {
        Int3 size;
        int look;
        float glow;
    };
    constexpr Kind Kinds[] = {
        {{14, 30, 14}, 0, 5.6f}, {{26, 24, 12}, 1, 3.1f}, {{18, 9, 9}, 2, 3.1f}, {{32, 6, 10}, 2, 3.1f}, {{12, 12, 12}, 1, 0}};
    for (const Door& door : doors) {
        AddPoint(root, door.at + Up * 7.8f, {1, 0.62f, 0.36f, 1}, 2.4f, 9.5f);
        for (const float side : {-3.6f, 3.6f}) { // two leaves, open
            Vec3 at = door.at;
            // The leaves stand 3.6 m to each side of the corridor's middle line; at 31 cells, or
            // 7.75 m, they end just below the height of the lamp.
            at[2 - door.axis] += side;
            AddProp(at, door.axis == 0 ? Euler(0, 90, 0) : NoTurn, {5, 31, 5}, 1);
        }
    }
    for (size_t i = 1; i < rooms; ++i)
        for (int piece = 0; piece < 5; ++piece) {
            const FacilitySpace& room = spaces[i];
            const Kind& kind = Kinds[dice.Range(0, 5)];
            // Keeps the middle of a piece 5 m inside the box. In a cylinder with half sizes of 9
            // and 12 it is at most 4 and 7 m out, or 8.1 m, still within the radius of 9.
            const Vec3 free = room.Size() * 0.5f - 5.0f;
            const Vec3 at{room.Centre().x + dice.Range(-1.0f, 1.0f) * free.x, room.min.y,
                          room.Centre().z + dice.Range(-1.0f, 1.0f) * free.z};
            if (shell->ContainsSolidAtWorld(at + Up * 0.5f))
                continue;
            AddProp(at, NoTurn, kind.size, kind.look);
            if (kind.glow > 0)
                AddPoint(root, at + Up * 4.0f, {0.28f, 0.9f, 1, 1}, kind.glow, 14);
        }
}
