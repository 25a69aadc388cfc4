#include "game/city/FloatingCityBlueprint.h"

#include "engine/core/ByteReader.h"
#include "engine/core/Log.h"
#include "engine/core/Resources.h"

#include <zlib.h>

#include <optional>

namespace Korvane::Monuments {
namespace {

constexpr uint32_t Magic = 'K' | 'C' << 8 | 'B' << 16 | 'P' << 24, Version = 2;
constexpr size_t BoxBytes = 27, IslandBytes = 24, PaneBytes = 60, VertexBytes = 22, TriangleBytes = 6;

std::optional<FloatingCityBlueprint> cached;

/// Unpacks a gzip stream of `length` bytes, no more and no less.
std::vector<std::byte> Unzip(std::span<const std::byte> stream, size_t length)
{
    constexpr int AsGzip = 16 + MAX_WBITS;
    constexpr size_t BestRatio = 1032; // no stream unpacks to more than that
    if (length > stream.size() * BestRatio)
        throw std::runtime_error("the stream is too short for its length");
    std::vector<std::byte> unpacked(length);
    z_stream zip{};
    zip.next_in = reinterpret_cast<Bytef*>(const_cast<std::byte*>(stream.data()));
    zip.avail_in = static_cast<uInt>(stream.size());
    zip.next_out = reinterpret_cast<Bytef*>(unpacked.data());
    zip.avail_out = static_cast<uInt>(length);
    if (inflateInit2(&zip, AsGzip) != Z_OK)
        throw std::runtime_error("it can't be unpacked");
    const int end = inflate(&zip, Z_FINISH);
    inflateEnd(&zip);
    if (end != Z_STREAM_END || zip.avail_out != 0)
        throw std::runtime_error("the packed data is damaged");
    return unpacked;
}

Vec3 ReadPoint(ByteReader& file)
{
    Vec3 p;
    for (int axis = 0; axis < 3; ++axis)
        p[axis] = file.Read<float>();
    if (constexpr float Farthest = 1e5f; !(glm::length(p) < Farthest)) // also what is no number
        throw std::runtime_error("a place lies nowhere");
    return p;
}

FloatingCityBlueprint::Vertex ReadVertex(ByteReader& file)
{
    FloatingCityBlueprint::Vertex vertex;
    vertex.position = ReadPoint(file);
    for (int axis = 0; axis < 3; ++axis)
        vertex.normal[axis] = static_cast<float>(file.Read<int8_t>()) / 127;
    const float length = glm::length(vertex.normal);
    vertex.normal = length > 1e-4f ? vertex.normal / length : Up;
    for (int i = 0; i < 3; ++i)
        vertex.color[i] = file.Read<uint8_t>();
    vertex.color[3] = 255;
    for (int i = 0; i < 2; ++i)
        vertex.uv[i] = static_cast<float>(file.Read<int16_t>()) / 4096;
    return vertex;
}

void ReadIsland(ByteReader& file, FloatingCityBlueprint& into)
{
    FloatingCityBlueprint::Tier2Island island{.bucket = file.Read<uint8_t>(), .detachGroup = file.Read<uint8_t>()};
    island.center = ReadPoint(file);
    island.radius = file.Read<float>();
    island.vertOffset = static_cast<int>(into.vertices.size());
    island.triOffset = static_cast<int>(into.indices.size());
    island.vertCount = file.Read<uint16_t>();
    const auto triangles = file.Read<uint32_t>();
    if (triangles > file.Remaining() / TriangleBytes)
        throw ByteReader::EndOfData();
    island.triCount = static_cast<int>(triangles);

    for (int i = 0; i < island.vertCount; ++i)
        into.vertices.push_back(ReadVertex(file));
    bool whole = std::isfinite(island.radius);
    for (int i = 0; i < 3 * island.triCount; ++i) {
        into.indices.push_back(file.Read<uint16_t>());
        whole &= into.indices.back() < island.vertCount;
    }
    if (whole)
        return into.tier2Islands.push_back(island);
    into.vertices.resize(island.vertOffset);
    into.indices.resize(island.triOffset);
}

} // namespace

FloatingCityBlueprint FloatingCityBlueprint::Parse(std::span<const std::byte> data)
{
    std::vector<std::byte> unpacked;
    if (data.size() >= 8 && std::memcmp(data.data(), "KCBZ", 4) == 0) {
        ByteReader head(data.subspan(4));
        const auto length = head.Read<int32_t>();
        if (length < 0)
            throw std::runtime_error("its length is below 0");
        unpacked = Unzip(data.subspan(8), static_cast<size_t>(length));
        data = unpacked;
    }
    ByteReader file(data);
    const auto magic = file.Read<uint32_t>();
    if (magic != Magic)
        throw std::runtime_error(fmt::format("Unexpected blueprint magic 0x{:08X}", magic));
    const auto version = file.Read<uint32_t>(), boxes = file.Read<uint32_t>(), islands = file.Read<uint32_t>(),
               panes = file.Read<uint32_t>();
    if (version != Version)
        throw std::runtime_error(fmt::format("Unsupported FloatingCityBlueprint version {}", version));
    if (boxes * uint64_t{BoxBytes} + islands * uint64_t{IslandBytes} + panes * uint64_t{PaneBytes} > file.Remaining())
        throw ByteReader::EndOfData(); // before anything is made room for

    FloatingCityBlueprint made;
    made.tier1Boxes.reserve(boxes);
    for (uint32_t i = 0; i < boxes; ++i) {
        Tier1Box box{file.Read<uint8_t>(), file.Read<uint8_t>() != 0, file.Read<uint8_t>()};
        box.min = ReadPoint(file);
        box.max = ReadPoint(file);
        made.tier1Boxes.push_back(box);
    }
    made.tier2Islands.reserve(islands);
    made.vertices.reserve(file.Remaining() / VertexBytes);
    for (uint32_t i = 0; i < islands; ++i)
        ReadIsland(file, made);
    for (uint32_t i = 0; i < panes; ++i) {
        SuspendedPane pane;
        for (Vec3& corner : pane.corners)
            corner = ReadPoint(file);
        pane.normal = ReadPoint(file);
        made.suspendedPanes.push_back(pane);
    }
    return made;
}

const FloatingCityBlueprint* FloatingCityBlueprint::LoadCached()
{
    if (cached)
        return &*cached;
    const auto file = Resources::Load("FloatingCityBlueprint");
    if (!file) {
        Log::Error("Missing Resources/FloatingCityBlueprint.bytes");
        return nullptr;
    }
    try {
        cached = Parse(*file);
    } catch (const std::exception& fault) {
        Log::Error("The floating city's blueprint can't be used, and the city is built without it: {}", fault.what());
        return nullptr;
    }
    return &*cached;
}

void FloatingCityBlueprint::ClearCache() { cached.reset(); }

} // namespace Korvane::Monuments
