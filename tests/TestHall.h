#pragma once
#include "engine/core/Random.h"
#include "game/voxels/VoxelWorld.h"

/// A level for measurements and pictures: 30 rooms, the corridors between them, and a hall of 88 × 26 × 75 m with pillars and
/// catwalks; about 6,000 chunks with faces and 250 lamps. Always the same.
class TestHall {
public:
    TestHall();

    /// An eye in a corner of a room, looking across it.
    struct View {
        Engine::Vec3 eye, target;
    };
    std::vector<View> hallViews, roomViews;
    Korvane::Voxels::VoxelWorld* world = nullptr;
    int lamps = 0;

private:
    struct Box {
        Engine::Int3 min, max;
        Engine::Int3 Size() const { return max - min; }
        Engine::Int3 Centre() const { return (min + max) / 2; }
        bool Touches(const Box& other, int gap) const;
    };
    void PlaceRooms();
    void Connect(Engine::Int3 from, Engine::Int3 to);
    void Line(const Box& room);
    void Empty(const Box& room);
    void Furnish(const Box& room);
    void AddPillars();
    void AddCatwalk(Engine::Int3 from, int length, int axis);
    void AddLamp(Engine::Int3 cell, int strength);
    void AddLamps();
    void ChooseViews();
    template <class F> void Each(const Box& box, F&& change);

    Engine::Random dice{12345};
    Box hall{{24, 50, 440}, {376, 154, 740}};
    std::vector<Box> rooms, corridors;
};
