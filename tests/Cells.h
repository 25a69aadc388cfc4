#pragma once
#include "engine/core/SceneObject.h"
#include "engine/physics/CellCollider.h"

/// Calls `visit` for every cell of a grid.
template <class Visit> void EachCell(Engine::Int3 cells, Visit&& visit)
{
    for (int z = 0; z < cells.z; ++z)
        for (int y = 0; y < cells.y; ++y)
            for (int x = 0; x < cells.x; ++x)
                visit(Engine::Int3{x, y, z});
}

/// Sets every cell: solid where `solid` answers true, otherwise air.
template <class Solid> void FillCells(Engine::SolidityGrid& grid, Solid&& solid)
{
    using Engine::Int3;
    EachCell(grid.Chunks(), [&](Int3 chunk) {
        Engine::ChunkMask mask{};
        EachCell(glm::min(grid.Cells() - chunk * 16, Int3{16}), [&](Int3 cell) {
            if (solid(chunk * 16 + cell))
                mask[cell.y | cell.z << 4] |= static_cast<uint16_t>(1 << cell.x);
        });
        grid.SetMask(chunk, mask);
    });
}

template <class Solid> void FillCells(Engine::CellCollider& collider, Solid&& solid)
{
    FillCells(collider.Grid(), solid);
    collider.Renewed(Engine::Int3{0}, collider.Grid().Cells() - 1);
}

template <class Solid>
Engine::CellCollider& MakeCells(Engine::SceneObject& object, Engine::Int3 cells, float cellSize, Solid&& solid)
{
    Engine::CellCollider& collider = object.Add<Engine::CellCollider>();
    collider.Resize(cells, cellSize);
    FillCells(collider, solid);
    return collider;
}
