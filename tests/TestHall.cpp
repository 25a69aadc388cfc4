#include "tests/TestHall.h"

#include "engine/core/SceneObject.h"
#include "engine/render/Light.h"

using namespace Engine;
using namespace Korvane::Voxels;

namespace {

constexpr Int3 Size{400, 240, 1168};
constexpr float Cell = 0.25f;
constexpr int Margin = 8, HalfWidth = 9, MostLamps = 250;

uint32_t Hash(Int3 p)
{
    uint32_t h = static_cast<uint32_t>(p.x) * 0x9E3779B1u ^ static_cast<uint32_t>(p.y) * 0x85EBCA77u ^
                 static_cast<uint32_t>(p.z) * 0xC2B2AE3Du;
    h ^= h >> 15;
    h *= 0x2C1B3C6Du;
    return h ^ h >> 12;
}

} // namespace

bool TestHall::Box::Touches(const Box& other, int gap) const
{
    return glm::all(glm::lessThan(min - gap, other.max)) && glm::all(glm::greaterThan(max + gap, other.min));
}

template <class F> void TestHall::Each(const Box& box, F&& change)
{
    const Int3 from = glm::max(box.min, Int3(4)), to = glm::min(box.max, Size - 4);
    for (int z = from.z; z < to.z; ++z)
        for (int y = from.y; y < to.y; ++y)
            for (int x = from.x; x < to.x; ++x)
                change(Int3(x, y, z));
}

TestHall::TestHall()
{
    world = &SceneObject::Create("Test Hall").Add<VoxelWorld>();
    world->Init(Size, Connectivity::None, true, false, Cell, true);
    world->AmbientOcclusion = world->GreedyMeshing = true;
    world->ShaderJitter = 1;
    world->Weathering = 0.4f;
    for (int page = 0, pages = (Size.x / 16) * (Size.y / 16) * (Size.z / 16); page < pages; ++page) {
        static const std::vector<uint8_t> rock(4096, static_cast<uint8_t>(VoxelType::DarkRock));
        world->SetPages(page, 1, rock, 0);
    }

    PlaceRooms();
    std::vector<Box> all = rooms;
    all.push_back(hall);
    std::sort(all.begin(), all.end(), [](auto& a, auto& b) { return a.Centre().z < b.Centre().z; });
    for (size_t i = 0; i + 1 < all.size(); ++i)
        Connect(all[i].Centre(), all[i + 1].Centre());
    for (size_t i = 0; i + 3 < all.size(); i += 3)
        Connect(all[i].Centre(), all[i + 3].Centre());

    for (const auto* boxes : {&all, &corridors})
        for (const Box& box : *boxes)
            Line(box);
    for (const auto* boxes : {&all, &corridors})
        for (const Box& box : *boxes)
            Empty(box);
    for (const Box& box : all)
        Furnish(box);
    AddPillars();
    AddLamps();
    ChooseViews();
    world->TrimStorage();
    world->MarkAllDirty();
    world->RebuildDirtyNow();
}

void TestHall::PlaceRooms()
{
    for (int attempt = 0; attempt < 100'000 && rooms.size() < 30; ++attempt) {
        const Int3 size{dice.Range(40, 105), dice.Range(20, 49), dice.Range(40, 105)};
        const Int3 room = Size - size - Margin;
        const Int3 min{dice.Range(Margin, room.x), dice.Range(Margin, room.y), dice.Range(Margin, room.z)};
        const Box box{min, min + size};
        if (!box.Touches(hall, Margin) &&
            std::none_of(rooms.begin(), rooms.end(), [&](auto& other) { return box.Touches(other, Margin); }))
            rooms.push_back(box);
    }
}

void TestHall::Connect(Int3 from, Int3 to)
{
    const Int3 turns[] = {from, {to.x, from.y, from.z}, {to.x, from.y, to.z}, to};
    for (int i = 0; i < 3; ++i)
        corridors.push_back({glm::min(turns[i], turns[i + 1]) - HalfWidth, glm::max(turns[i], turns[i + 1]) + HalfWidth});
}

void TestHall::Line(const Box& room)
{
    constexpr VoxelType Plates[] = {VoxelType::Concrete,        VoxelType::Concrete,  VoxelType::Concrete,
                                    VoxelType::Concrete,        VoxelType::PanelDark, VoxelType::FloorPlate,
                                    VoxelType::CrackedConcrete, VoxelType::PanelLight};
    Each({room.min - 2, room.max + 2}, [&](Int3 p) {
        if (world->Get(p) != VoxelType::DarkRock)
            return;
        const bool seam = (p.x & 31) == 0 || (p.y & 31) == 0 || (p.z & 31) == 0;
        world->SetRaw(p, seam ? VoxelType::Charcoal : Plates[Hash(p >> 3) % 8]);
    });
}

void TestHall::Empty(const Box& room)
{
    Each(room, [&](Int3 p) { world->SetRaw(p, VoxelType::Air); });
}

/// Boxes and plates fixed to floor, walls and ceiling.
void TestHall::Furnish(const Box& room)
{
    constexpr VoxelType Things[] = {VoxelType::PanelDark,    VoxelType::ReinforcedMetal, VoxelType::FloorPlate,
                                    VoxelType::GirderOrange, VoxelType::Concrete,        VoxelType::CoreSteel,
                                    VoxelType::HazardYellow};
    const Int3 size = room.Size();
    const int area = 2 * (size.x * size.z + size.y * (size.x + size.z));
    for (int i = 0; i < area / 110; ++i) {
        const int axis = dice.Range(0, 3);
        const bool farSide = dice.Chance(0.5f);
        Int3 extent{dice.Range(1, 13), dice.Range(1, 13), dice.Range(1, 13)};
        extent[axis] = dice.Range(1, 5);
        extent[(axis + 2) % 3] = dice.Range(1, 7);
        Int3 min{dice.Range(room.min.x, room.max.x), dice.Range(room.min.y, room.max.y), dice.Range(room.min.z, room.max.z)};
        min[axis] = farSide ? room.max[axis] - extent[axis] : room.min[axis];
        const VoxelType type = dice.Chance(0.05f) ? VoxelType::Conduit : Things[dice.Range(0, 7)];
        Int3 behind = min;
        behind[axis] += farSide ? extent[axis] : -1;
        if (world->Get(behind) != VoxelType::Air)
            Each({min, glm::min(min + extent, room.max)}, [&](Int3 p) { world->SetRaw(p, type); });
    }
}

void TestHall::AddPillars()
{
    for (int z = hall.min.z + 40; z < hall.max.z - 20; z += 56)
        for (int x = hall.min.x + 36; x < hall.max.x - 20; x += 56)
            Each({{x, hall.min.y, z}, {x + 8, hall.max.y, z + 8}}, [&](Int3 p) {
                const Int3 in = p - Int3(x, 0, z);
                const bool edge = (in.x % 7 == 0) && (in.z % 7 == 0);
                if (!edge || (p.y & 7) >= 6)
                    world->SetRaw(p, (p.y & 15) == 0 ? VoxelType::GirderOrange : VoxelType::ReinforcedMetal);
            });
    for (int i = 0; i < 4; ++i) {
        AddCatwalk({hall.min.x, hall.min.y + 28 + i * 16, hall.min.z + 60 + i * 56}, hall.Size().x, 0);
        AddCatwalk({hall.min.x + 60 + i * 70, hall.min.y + 36 + (i & 1) * 24, hall.min.z}, hall.Size().z, 2);
    }
    for (const Box& room : rooms)
        if (room.Size().y > 30)
            AddCatwalk({room.min.x, room.Centre().y - 6, room.min.z + 8}, room.Size().x, 0);
}

/// A floor seven cells wide with a railing on both sides.
void TestHall::AddCatwalk(Int3 from, int length, int axis)
{
    constexpr int Width = 7;
    Int3 size{Width, 5, Width};
    size[axis] = length;
    Each({from, from + size}, [&](Int3 p) {
        const Int3 in = p - from;
        const int across = in[2 - axis];
        const bool side = across == 0 || across == Width - 1;
        if (in.y == 0)
            world->SetRaw(p, VoxelType::FloorPlate);
        else if (side && (in.y == 4 || (in[axis] & 7) == 0))
            world->SetRaw(p, in.y == 4 ? VoxelType::GirderOrange : VoxelType::CoreSteel);
    });
}

void TestHall::AddLamp(Int3 cell, int strength)
{
    struct Kind {
        VoxelType cells;
        Vec3 color;
    };
    static constexpr Kind Kinds[] = {{VoxelType::HallLight, {1, 0.86f, 0.62f}},
                                     {VoxelType::SkyPanel, {1, 0.8f, 0.55f}},
                                     {VoxelType::CoreGlow, {0.6f, 0.82f, 1}},
                                     {VoxelType::EmergencyLamp, {1, 0.12f, 0.08f}}};
    const uint32_t roll = Hash(cell) % 16;
    const Kind& kind = Kinds[roll < 8 ? 0 : roll < 12 ? 1 : roll < 15 ? 2 : 3];
    Each({cell - Int3(3, 1, 3), cell + Int3(3, 0, 3)}, [&](Int3 p) { world->SetRaw(p, kind.cells); });

    SceneObject& object = SceneObject::Create("Lamp", world->Object());
    object.Pose().SetLocalPosition((Vec3(cell) - Vec3(0, 3, 0)) * Cell);
    PointLight& light = object.Add<PointLight>();
    light.color = Color(kind.color, 1);
    light.intensity = 3 + 2.5f * static_cast<float>(strength);
    light.range = 8 + 2.5f * static_cast<float>(strength);
    ++lamps;
}

void TestHall::AddLamps()
{
    for (int i = 0; i < 6; ++i)
        for (int k = 0; k < 5; ++k)
            AddLamp({hall.min.x + 30 + i * 58, hall.max.y, hall.min.z + 30 + k * 60}, 6);
    for (int i = 0; i < 5; ++i)
        for (int k = 0; k < 4; ++k)
            AddLamp({hall.min.x + 60 + i * 58, hall.min.y + 40, hall.min.z + 60 + k * 60}, 3);
    const auto light = [&](const Box& box, int spacing, int strength) {
        const Int3 count = glm::max(box.Size() / spacing, Int3(1));
        for (int x = 0; x < count.x; ++x)
            for (int z = 0; z < count.z; ++z) {
                const Int3 at{box.min.x + (2 * x + 1) * box.Size().x / (2 * count.x), box.max.y,
                              box.min.z + (2 * z + 1) * box.Size().z / (2 * count.z)};
                if (lamps < MostLamps && world->Get(at) != VoxelType::Air)
                    AddLamp(at, strength);
            }
    };
    for (const Box& room : rooms)
        light(room, 30, dice.Range(1, 5));
    for (const Box& corridor : corridors)
        light(corridor, 30, dice.Range(0, 3));
}

void TestHall::ChooseViews()
{
    const auto at = [](float x, float y, float z) { return Vec3(x, y, z) * Cell; };
    const Vec3 min(hall.min), max(hall.max), middle = (min + max) * 0.5f;
    hallViews = {{at(min.x + 12.5f, max.y - 12.5f, min.z + 12.5f), at(max.x, min.y + 20, max.z)},
                 {at(max.x - 14.5f, min.y + 20, max.z - 14.5f), at(min.x, min.y + 60, min.z)},
                 {at(middle.x + 20.5f, min.y + 55, min.z + 34.5f), at(middle.x, min.y + 40, max.z)},
                 {at(min.x + 100.5f, min.y + 20.5f, min.z + 90), at(max.x, max.y, min.z + 200)}};
    for (size_t i = 0; i < rooms.size(); i += 2) {
        const Vec3 from(rooms[i].min), to(rooms[i].max);
        const bool left = i & 2, back = i & 4;
        const View view{at(left ? from.x + 9.5f : to.x - 9.5f, Lerp(from.y, to.y, 0.6f), back ? from.z + 9.5f : to.z - 9.5f),
                        at(left ? to.x : from.x, Lerp(from.y, to.y, 0.4f), back ? to.z : from.z)};
        if (world->Get(Int3(view.eye / Cell)) == VoxelType::Air)
            roomViews.push_back(view);
    }
}
