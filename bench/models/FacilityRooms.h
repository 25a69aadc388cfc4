#pragma once
#include "game/voxels/VoxelPalette.h"

/// The rooms of the model facility: where their air is, and what their walls, floors and furniture look like.
struct FacilitySpace {
    enum Kind { Room, Corridor, Hall };
    enum Shape { Box, Octagon, Cylinder };
    Engine::Vec3 min, max;
    Kind kind = Room;
    Shape shape = Box;
    int look = 0; ///< of rooms: laboratories, machines, fuel
    int axis = 2; ///< along which a corridor runs

    Engine::Vec3 Centre() const { return (min + max) * 0.5f; }
    Engine::Vec3 Size() const { return max - min; }
    float Distance(Engine::Vec3 place) const;                                               ///< to its air, below 0 within
    Korvane::Voxels::VoxelType Shell(Engine::Vec3 place, float depth) const;                ///< so deep in its wall
    Korvane::Voxels::VoxelType Inside(Engine::Vec3 place) const;                            ///< what stands in its air
    static Korvane::Voxels::VoxelType Prop(int kind, Engine::Int3 cell, Engine::Int3 size); ///< a piece of furniture

private:
    enum Face { Floor, Ceiling, WallX, WallZ };
    Korvane::Voxels::VoxelType RoomShell(Engine::Vec3 place, float depth, Face face) const;
    Korvane::Voxels::VoxelType CorridorShell(Engine::Vec3 place, float depth, Face face) const;
    Korvane::Voxels::VoxelType HallShell(Engine::Vec3 place) const;
    Korvane::Voxels::VoxelType InCorridor(Engine::Vec3 place) const;
    Korvane::Voxels::VoxelType InHall(Engine::Vec3 place) const;
};
