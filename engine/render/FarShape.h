#pragma once
#include "engine/render/CellChunk.h"

namespace Engine {

/// A small body's lower level of detail, for when its cells are hardly a pixel large. Grooves and gaps of up to two cells are
/// filled, except in front of what glows, and the look of their floor stays to be seen: with far fewer faces it looks the
/// same. It is made from the body's faces alone.
class FarShape {
public:
    explicit FarShape(const CellChunk& body) : fine(body) {}
    std::shared_ptr<const CellChunk> Make(); ///< none where that saves little, or where the body's faces don't close

private:
    static constexpr int Most = CellChunk::MostJoined;
    using Rows = std::array<uint64_t, Most>;
    using Cube = std::array<Rows, Most>;

    /// What a face covers: from `min` to before `end`, without extent along its axis.
    struct Area {
        Int3 min, end;
        int across, up;
    };

    Area Read(int direction, uint32_t vertex) const;
    const CellLook* LooksOf(uint32_t vertex, const Area& area, int direction) const;
    bool FindSolid();
    void FillGaps();
    void OpenLights();
    uint64_t Filled(int axis, int layer, int row) const;

    void AddFaces(int direction);
    void Paint(CellChunk::Kind kind, int direction, uint32_t vertex);
    void AddLayer(int direction, int layer);
    void AddLights(int kind, int direction);

    const CellChunk& fine;
    Int3 size{0};
    Cube cells;                                         ///< what is solid: bits along x by z and y
    Cube alongX, alongY;                                ///< with gaps filled: the same, and bits along y by z and x
    std::array<std::array<CellLook, Most>, Most> looks; ///< what is seen from one direction so far
    Rows hot;                                           ///< cells of the layer at hand that glow with heat
    std::vector<CellQuad> faces;
    std::shared_ptr<CellChunk> made;
};

} // namespace Engine
