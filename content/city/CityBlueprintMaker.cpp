#include "content/city/CityBlueprintMaker.h"

#include "content/city/CityMasses.h"
#include "engine/render/Png.h"
#include "game/common/SeededStream.h"

#include <zlib.h>

#include <fstream>

namespace Korvane::Content {

using namespace Engine;

namespace {

enum Bucket : uint8_t { Hull, PanelWindows, AmberWindows, WhiteLamps, CyanConduits, FirstBeacon };

/// A blueprint as it lies in its file.
class Drawing {
public:
    void Add(const Monuments::FloatingCityBlueprint::Tier1Box& box)
    {
        Put<uint8_t>(boxes, box.zone, box.isHollowCore, box.styleId);
        Put(boxes, box.min);
        Put(boxes, box.max);
        ++boxCount;
    }

    /// A box on a wall: its back, which nobody sees, is left out. `out` is one of the axes; `uvSize`: metres a picture covers.
    void AddDetail(Bucket bucket, int group, Vec3 center, Vec3 half, Vec3 out, Vec3 color, float uvSize = 6)
    {
        Put<uint8_t>(islands, bucket, static_cast<uint8_t>(group));
        Put(islands, center);
        Put<float>(islands, glm::length(half));
        const size_t countAt = islands.size();
        Put<uint16_t>(islands, 0);
        Put<uint32_t>(islands, 0);
        uint16_t corners = 0;
        std::vector<uint16_t> triangles;
        for (int side = 0; side < 6; ++side) {
            Vec3 normal{0};
            normal[side / 2] = side % 2 ? -1.0f : 1.0f;
            if (glm::dot(normal, out) < -0.5f)
                continue;
            const Vec3 u = side / 2 == 1 ? Right : Up, v = glm::cross(normal, u);
            for (const Vec2 corner : {Vec2{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}) {
                const Vec3 from = (u * corner.x + v * corner.y + normal) * half;
                Put(islands, center + from);
                for (int axis = 0; axis < 3; ++axis)
                    Put<int8_t>(islands, static_cast<int8_t>(normal[axis] * 127));
                for (int axis = 0; axis < 3; ++axis)
                    Put<uint8_t>(islands, static_cast<uint8_t>(Clamp01(color[axis]) * 255));
                Put<int16_t>(islands, Fixed(glm::dot(from, v) / uvSize), Fixed(glm::dot(from, u) / uvSize));
            }
            for (const int i : {0, 1, 2, 0, 2, 3}) // clockwise, seen from outside
                triangles.push_back(static_cast<uint16_t>(corners + i));
            corners += 4;
        }
        std::memcpy(&islands[countAt], &corners, sizeof corners);
        const auto count = static_cast<uint32_t>(triangles.size() / 3);
        std::memcpy(&islands[countAt + sizeof corners], &count, sizeof count);
        for (const uint16_t corner : triangles)
            Put(islands, corner);
        ++islandCount;
    }

    void AddPane(Vec3 top, Vec3 across, float height)
    {
        for (const Vec3 corner : {top - across, top + across, top + across - Up * height, top - across - Up * height})
            Put(panes, corner);
        Put(panes, glm::normalize(glm::cross(across, Up)));
        ++paneCount;
    }

    void Write(const std::filesystem::path& path) const
    {
        std::vector<char> whole{'K', 'C', 'B', 'P'};
        Put<uint32_t>(whole, 2, boxCount, islandCount, paneCount);
        for (const auto* part : {&boxes, &islands, &panes})
            whole.insert(whole.end(), part->begin(), part->end());

        std::vector<char> packed{'K', 'C', 'B', 'Z'};
        Put<int32_t>(packed, static_cast<int32_t>(whole.size()));
        const size_t head = packed.size();
        packed.resize(head + compressBound(static_cast<uLong>(whole.size())) + 64);
        z_stream zip{};
        constexpr int AsGzip = 16 + MAX_WBITS;
        deflateInit2(&zip, Z_BEST_COMPRESSION, Z_DEFLATED, AsGzip, 8, Z_DEFAULT_STRATEGY);
        zip.next_in = reinterpret_cast<Bytef*>(whole.data());
        zip.avail_in = static_cast<uInt>(whole.size());
        zip.next_out = reinterpret_cast<Bytef*>(packed.data() + head);
        zip.avail_out = static_cast<uInt>(packed.size() - head);
        const int end = deflate(&zip, Z_FINISH);
        packed.resize(head + zip.total_out);
        deflateEnd(&zip);
        std::ofstream file(path, std::ios::binary);
        file.write(packed.data(), static_cast<std::streamsize>(packed.size()));
        if (end != Z_STREAM_END || !file.flush())
            throw std::runtime_error("the city's blueprint can't be written");
    }

private:
    template <class T, class... More> static void Put(std::vector<char>& into, T value, More... more)
    {
        const auto* bytes = reinterpret_cast<const char*>(&value);
        into.insert(into.end(), bytes, bytes + sizeof value);
        if constexpr (sizeof...(more) > 0)
            Put<T>(into, static_cast<T>(more)...);
    }
    static int16_t Fixed(float v) { return static_cast<int16_t>(std::clamp(v * 4096, -32768.0f, 32767.0f)); }

    std::vector<char> boxes, islands, panes;
    uint32_t boxCount = 0, islandCount = 0, paneCount = 0;
};

/// Covers one wall: bands of windows with machinery between them, pipes, a few lamps.
class Wall {
public:
    Wall(Drawing& drawing, SeededStream& dice, const CityMass& mass, Vec3 out)
        : drawing(drawing), dice(dice), group(mass.detachGroup), out(out)
    {
        const Vec3 half = (mass.box.max - mass.box.min) * 0.5f;
        middle = (mass.box.min + mass.box.max) * 0.5f + out * half;
        up = std::abs(out.y) > 0.5f ? Forward : Up;
        side = glm::cross(up, out);
        width = glm::dot(glm::abs(side), half) - 0.6f;
        height = glm::dot(glm::abs(up), half) - 0.6f;
        if (width < 1 || height < 0.6f)
            return;
        if (mass.dress == CityMass::Windows && std::abs(out.y) < 0.5f)
            PutWindows();
        PutMachinery();
        PutPipes();
    }

private:
    void Put(Bucket bucket, Vec2 at, Vec2 half, float depth, Vec3 color)
    {
        const Vec3 size = glm::abs(side) * half.x + glm::abs(up) * half.y + glm::abs(out) * (depth / 2);
        drawing.AddDetail(bucket, group, middle + side * at.x + up * at.y + out * (depth / 2), size, out, color);
    }

    void PutWindows()
    {
        constexpr float Storey = 4.5f;
        for (float y = -height + 2; y < height - 1; y += Storey)
            for (float x = -width; x < width - 1.5f;) { // in runs, with dark stretches between them
                const float run = std::min(dice.Range(2.5f, 9.0f), width - x);
                const float roll = dice.Fraction();
                if (roll < 0.62f && run > 1.5f)
                    Put(roll < 0.4f ? AmberWindows : PanelWindows, {x + run / 2, y}, {run / 2 - 0.3f, 0.42f}, 0.12f,
                        roll < 0.4f ? Vec3{1, 0.62f, 0.28f} * dice.Range(0.35f, 0.8f) : Vec3{0.75f, 0.82f, 0.9f});
                x += run;
            }
    }

    void PutMachinery()
    {
        constexpr float Area = 13; // square metres a piece
        const int count = static_cast<int>(4 * width * height / Area);
        for (int i = 0; i < count; ++i) {
            const bool large = dice.Below(7) == 0;
            const Vec2 half = large ? Vec2{dice.Range(1.0f, 2.6f), dice.Range(0.8f, 2.0f)}
                                    : Vec2{dice.Range(0.25f, 0.9f), dice.Range(0.2f, 0.7f)};
            const Vec2 room{std::max(width - half.x, 0.0f), std::max(height - half.y, 0.0f)};
            const Vec2 at{dice.Range(-room.x, room.x), dice.Range(-room.y, room.y)};
            const float shade = dice.Range(0.35f, 0.8f);
            Put(Hull, at, half, large ? dice.Range(0.5f, 1.1f) : dice.Range(0.15f, 0.6f),
                Vec3{shade, shade * 1.02f, shade * 1.08f});
            if (large && dice.Below(3) == 0)
                Put(WhiteLamps, at + Vec2{0, half.y + 0.25f}, {0.3f, 0.1f}, 0.3f, {0.9f, 0.95f, 1});
        }
    }

    void PutPipes()
    {
        const int count = static_cast<int>(width / 7);
        for (int i = 0; i < count; ++i) {
            const float x = dice.Range(-width, width), length = dice.Range(0.3f, 0.95f) * height;
            const bool lit = dice.Below(6) == 0;
            Put(lit ? CyanConduits : Hull, {x, dice.Range(-height + length, height - length)}, {lit ? 0.1f : 0.22f, length},
                lit ? 0.2f : 0.45f, lit ? Vec3{0.1f, 0.7f, 0.85f} : Vec3{0.5f, 0.5f, 0.54f});
        }
    }

    Drawing& drawing;
    SeededStream& dice;
    int group;
    Vec3 out, middle{0}, up{0}, side{0};
    float width = 0, height = 0;
};

void AddBeacons(Drawing& drawing, const CityMass& mass, int& number)
{
    if (mass.dress != CityMass::Windows)
        return;
    const auto& [min, max] = std::pair(mass.box.min, mass.box.max);
    for (const Vec2 corner : {Vec2{min.x, min.z}, {max.x, min.z}, {max.x, max.z}, {min.x, max.z}})
        drawing.AddDetail(static_cast<Bucket>(FirstBeacon + number++ % 12), mass.detachGroup, {corner.x, max.y + 0.3f, corner.y},
                          Vec3{0.25f}, Up, {1, 1, 1});
}

/// Rows of windows, some of them lit.
void PaintWindows(const std::filesystem::path& path)
{
    constexpr int Edge = 128, Across = 16, Down = 8;
    SeededStream dice(41);
    Picture picture{{Edge, Edge}, std::vector<uint8_t>(static_cast<size_t>(Edge) * Edge * 4, 255)};
    float lit[Across * Down];
    for (float& window : lit)
        window = dice.Below(5) < 2 ? dice.Range(0.45f, 1.0f) : 0.04f;
    for (int y = 0; y < Edge; ++y)
        for (int x = 0; x < Edge; ++x) {
            const int w = Edge / Across, h = Edge / Down, inX = x % w, inY = y % h;
            const bool frame = inX < 1 || inX >= w - 1 || inY < 3 || inY >= h - 3;
            const float light = frame ? 0.01f : lit[y / h * Across + x / w];
            uint8_t* pixel = &picture.pixels[(static_cast<size_t>(y) * Edge + x) * 4];
            pixel[0] = static_cast<uint8_t>(255 * light);
            pixel[1] = static_cast<uint8_t>(225 * light);
            pixel[2] = static_cast<uint8_t>(190 * light);
        }
    if (!Png::Write(path.string(), picture))
        throw std::runtime_error("the city's windows can't be written");
}

} // namespace

void MakeCityBlueprint(const std::filesystem::path& folder)
{
    Drawing drawing;
    SeededStream dice(20);
    int beacons = 0;
    for (const CityMass& mass : CityMasses()) {
        drawing.Add(mass.box);
        if (mass.dress == CityMass::Bare)
            continue;
        for (const Vec3 out : {Right, Left, Forward, Back, Up, Down})
            Wall(drawing, dice, mass, out);
        AddBeacons(drawing, mass, beacons);
    }
    for (int i = 0; i < 5; ++i) { // glass on its way to the domes, below their crossbars
        drawing.AddPane({-18.0f - 4.5f * static_cast<float>(i), -78, 0}, {0, 0, 1.8f}, 3.2f);
        drawing.AddPane({0, -113.5f, -14.0f - 3.5f * static_cast<float>(i)}, {1.8f, 0, 0}, 3.2f);
    }
    drawing.Write(folder / "FloatingCityBlueprint.bytes");
    PaintWindows(folder / "FloatingCityPanelEmissive.png");
}

} // namespace Korvane::Content
