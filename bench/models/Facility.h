#pragma once
#include "bench/models/FacilityRooms.h"
#include "engine/core/Random.h"
#include "game/voxels/VoxelWorld.h"

/// A facility as large as the campaign's will be: a round hall of 88 m with galleries and racks, forty rooms on three
/// floors, corridors, doors, furniture, and some 400 lamps that beat. Always the same.
class Facility {
public:
    explicit Facility(Engine::SceneObject& root);

private:
    struct Door {
        Engine::Vec3 at;
        int axis;
    };
    void Plan();
    void Connect(const FacilitySpace& from, const FacilitySpace& to, Engine::Vec3 at, int axis);
    void Build();
    void Fill(int chunk, Engine::Int3 cells, std::span<uint8_t> page) const;
    void AddLamps();
    void AddWallLamp(Engine::Vec3 from, Engine::Vec3 way, float intensity, float range);
    void Furnish();
    void AddProp(Engine::Vec3 floor, Engine::Quat turn, Engine::Int3 size, int kind);

    Engine::SceneObject& root;
    Engine::Random dice{7};
    std::vector<FacilitySpace> spaces;
    std::vector<Door> doors;
    size_t rooms = 0; ///< they come first among the spaces
    Engine::Vec3 origin{0};
    Korvane::Voxels::VoxelWorld* shell = nullptr;
};
