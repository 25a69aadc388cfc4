/*
 * Reads a voxel model from bytes and builds a world from it. `Parse` takes header, cells and
 * markers from one reader, in the order in which they lie, and reports bad data by throwing.
 * `Load` fetches the bytes and turns such a fault into a log entry and an empty result.
 * `CreateWorld` copies a model's cells into a new world, upright or with the grid turned over.
 */
#include "game/voxels/VoxelStampLoader.h"

#include "engine/core/ByteReader.h"
#include "engine/core/Log.h"
#include "engine/core/Resources.h"
#include "engine/core/SceneObject.h"

#include <algorithm>
#include <climits>

namespace Korvane::Voxels::VoxelStampLoader {

namespace {

// Never returns, so code after a failed check can rely on what was checked.
template <class... Args> [[noreturn]] void Fail(fmt::format_string<Args...> text, Args&&... args)
{
    throw std::runtime_error(fmt::format(text, std::forward<Args>(args)...));
}

Vec3 ReadVector(ByteReader& in)
{
    // Separate declarations fix the order of the reads as x, y, z; arguments of a function call
    // could be evaluated in any order.
    const auto x = in.Read<float>(), y = in.Read<float>(), z = in.Read<float>();
    return {x, y, z};
}

bool IsFinite(Vec3 v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }

void ReadHeader(ByteReader& in, VoxelStamp& stamp)
{
    constexpr int Version = 1;
    if (in.Text(4) != "KVN1")
        Fail("not a KVN1 stamp");
    if (const auto version = in.Read<uint16_t>(); version != Version)
        Fail("unsupported version {}", version);
    in.Take(2); // reserved

    for (int axis = 0; axis < 3; ++axis)
        stamp.dims[axis] = in.Read<int32_t>();
    stamp.voxelSize = in.Read<float>();
    stamp.origin = ReadVector(in);
    const auto [x, y, z] = std::array<int64_t, 3>{stamp.dims.x, stamp.dims.y, stamp.dims.z};
    // Computed in 64 bits, and x * y is bounded before z comes in, so no product overflows. A grid
    // of 65536 by 65536 by 1 has 4294967296 cells and is refused, where 32 bits would wrap to 0.
    const bool fits = x > 0 && y > 0 && z > 0 && x * y <= INT_MAX && x * y * z <= INT_MAX; // cells have int indices
    if (!fits || !(stamp.voxelSize > 0) || !std::isfinite(stamp.voxelSize) || !IsFinite(stamp.origin))
        Fail("bad header");
}

void ReadCells(ByteReader& in, VoxelStamp& stamp)
{
    struct Run {
        uint16_t length;
        uint8_t type;
    };
    const int64_t cells = static_cast<int64_t>(stamp.dims.x) * stamp.dims.y * stamp.dims.z;
    // A negative count becomes 0 and then fails below, since no runs can't cover a grid of at
    // least one cell.
    const auto count = static_cast<size_t>(std::max(in.Read<int32_t>(), 0));
    // A run takes 3 bytes in the data, two for its length and one for its type. Dividing what
    // remains, rather than multiplying the count, can't overflow, and the test comes before `runs`
    // takes memory.
    if (count > in.Remaining() / 3)
        throw ByteReader::EndOfData();

    // The grid takes its memory only when the runs fill it: a few bytes can't ask for gigabytes.
    std::vector<Run> runs(count);
    int64_t covered = 0;
    for (Run& run : runs) {
        run.length = in.Read<uint16_t>();
        run.type = in.Read<uint8_t>();
        // A length ends at 65535, so longer stretches need several runs: 100000 equal cells are
        // 65535 and 34465.
        if (covered + run.length > cells)
            Fail("runs overflow the grid");
        // Keeps out bytes that name no `VoxelType`, so that `VoxelStamp::At` can cast without a
        // check.
        if (run.type >= VoxelPalette::Count)
            Fail("unknown VoxelType {}", run.type);
        covered += run.length;
    }
    // Too few cells are refused as well, so the fill below writes each cell exactly once.
    if (covered != cells)
        Fail("runs cover {} of {} voxels", covered, cells);

    stamp.voxels.resize(cells);
    auto to = stamp.voxels.begin();
    for (const Run& run : runs)
        to = std::fill_n(to, run.length, run.type);
}

void ReadMarkers(ByteReader& in, VoxelStamp& stamp)
{
    // A count of zero or less means no markers. No memory is reserved from the count; the list
    // grows only with markers that were really read.
    for (auto left = in.Read<int32_t>(); left > 0; --left) {
        VoxelStamp::Marker marker;
        marker.name = in.Text(in.Read<uint8_t>());
        marker.position = ReadVector(in);
        if (!IsFinite(marker.position))
            Fail("marker '{}' has no place", marker.name);
        stamp.markers.push_back(std::move(marker));
    }
}

} // namespace

VoxelStamp Parse(std::span<const std::byte> bytes)
{
    ByteReader in(bytes);
    VoxelStamp stamp;
    // The header goes first because it sets `dims`, from which `ReadCells` knows how many cells to
    // expect. The sections carry no offsets, so each starts where the one before it stopped.
    ReadHeader(in, stamp);
    ReadCells(in, stamp);
    ReadMarkers(in, stamp);
    return stamp;
}

std::optional<VoxelStamp> Load(std::string_view path)
{
    const auto bytes = Resources::Load(path);
    if (!bytes) {
        Log::Warning("[Korvane] Voxel stamp '{}' not found in Resources.", path);
        return {};
    }
    // A damaged model costs only itself: the caller gets an empty result, as for a missing one,
    // and the log tells the two apart.
    try {
        return Parse(*bytes);
    } catch (const std::exception& fault) {
        Log::Error("[Korvane] Voxel stamp '{}' is unreadable: {}", path, fault.what());
        return {};
    }
}

VoxelWorld& CreateWorld(SceneObject* parent, std::string name, const VoxelStamp& s, Connectivity mode, bool hangFromTop,
                        float shaderJitter, float weathering)
{
    SceneObject& object = SceneObject::Create(std::move(name), parent);
    VoxelWorld& world = object.Add<VoxelWorld>();
    // `Init` has to come before `VoxelData`, as it gives the grid its size. The copies below need
    // `s.voxels` to hold exactly as many cells as `dims` says, which `Parse` ensures.
    world.Init(s.dims, mode, false, false, s.voxelSize);
    world.ShaderJitter = shaderJitter;
    world.Weathering = weathering;
    world.AmbientOcclusion = world.GreedyMeshing = true;

    const std::span<uint8_t> cells = world.VoxelData();
    if (!hangFromTop) {
        std::ranges::copy(s.voxels, cells.begin());
        object.Pose().SetPose(s.origin, NoTurn);
    } else { // half a turn about x reverses the order of the rows
        // Reversing whole rows flips y and z but keeps x: with 2 rows in y and 3 in z, row 0 goes
        // to row 5.
        const size_t row = s.dims.x;
        for (size_t at = 0; at < cells.size(); at += row)
            std::copy_n(s.voxels.begin() + at, row, cells.end() - at - row);
        // The half turn undoes the flip, so the model looks the same and stands in the same place,
        // but the grid's y = 0 is now its top. The pose moves to the opposite corner in y and z,
        // from which the turned grid reaches back to `origin`.
        object.Pose().SetPose(s.origin + Vec3{0, s.dims.y, s.dims.z} * s.voxelSize, Quat{0, 1, 0, 0});
    }
    // The cells were written straight into the grid, so the world must be told that they changed
    // before it can rebuild.
    world.MarkAllDirty();
    world.RebuildDirtyNow();
    return world;
}

} // namespace Korvane::Voxels::VoxelStampLoader
