#include "engine/render/CellRaster.h"

#include <algorithm>
#include <map>

namespace Engine {
namespace {

constexpr uint32_t FacesPerBatch = 768;

} // namespace

void CellRaster::Begin(const CellPicture& picture, int number, const ViewDescription& eye, Int2 to)
{
    view = number;
    size = looked = to;
    isSharp = false;
    Start(picture, eye);
}

void CellRaster::BeginSharp(const CellPicture& picture, int number, const ViewDescription& eye, Int2 to,
                            std::vector<MeshShape> among)
{
    view = number;
    size = to;
    looked = 2 * size;
    isSharp = true;
    shapes = std::move(among);
    Start(picture, eye);
}

void CellRaster::Start(const CellPicture& picture, const ViewDescription& eye)
{
    work = Jobs::Schedule([this, &picture, eye] {
        Gather(picture);
        Look(picture, eye);
    });
}

/// Notes all faces, from near to far, and the marks of what is lit alike.
void CellRaster::Gather(const CellPicture& picture)
{
    marks.clear();
    runs.clear();
    std::map<Mark, uint32_t> known;
    for (uint32_t i = picture.views[view].first; i < picture.views[view].end; ++i) {
        const CellPicture::Chunk& chunk = picture.chunks[i];
        for (const CellChunk::Kind faces : {CellChunk::Plain, CellChunk::Hot, CellChunk::Special}) {
            if (!chunk.Shows(faces))
                continue;
            const Mark mark{chunk.ShownAs(faces), chunk.lamps, chunk.body};
            const auto [number, isNew] = known.try_emplace(mark, static_cast<uint32_t>(marks.size()));
            if (isNew)
                marks.push_back(mark);
            for (uint32_t run = chunk.runs[faces]; run < chunk.runs[faces + 1]; ++run) {
                const BatchRange range = picture.runs[run];
                runs.push_back({&chunk.faces->vertices[range.first], (range.end - range.first) / 4, i, chunk.body, number->second,
                                chunk.faces->skin.data()});
            }
        }
    }
}

void CellRaster::Look(const CellPicture& picture, const ViewDescription& eye)
{
    tiles = (looked + Int2{TileWidth, TileHeight} - 1) / Int2{TileWidth, TileHeight};
    pixels.resize(static_cast<size_t>(size.x) * size.y);
    endless = -eye.nearest / (eye.farthest - eye.nearest);
    nearest = -endless * eye.farthest;
    if (isSharp) {
        edges.Resize(size);
        meshes.Take(shapes, eye, looked, endless, nearest);
    }

    const Vec2 half = Vec2(looked) * 0.5f, zoom(eye.projection[0][0], eye.projection[1][1]);
    const glm::dvec3 right = glm::dvec3(eye.right) / (static_cast<double>(zoom.x) * half.x),
                     up = glm::dvec3(eye.up) / (static_cast<double>(zoom.y) * half.y);
    const glm::dvec3 first = glm::dvec3(eye.forward) + right * (0.5 - half.x) + up * (0.5 - half.y);
    grids.clear(), rays.clear();
    for (const CellPicture::Body& body : picture.bodies) {
        const Mat3 turn(body.toWorld);
        const glm::dmat3 toCells = glm::inverse(glm::dmat3(turn));
        const glm::dvec3 ray = toCells * first, rightward = toCells * right, upward = toCells * up;
        Grid& grid = grids.emplace_back();
        grid.eye = toCells * (glm::dvec3(eye.position) - glm::dvec3(body.toWorld[3]));
        for (int axis = 0; axis < 3; ++axis)
            rays.push_back({ray[axis], rightward[axis], upward[axis]});
        grid.right = eye.right * turn * (half.x * zoom.x);
        grid.up = eye.up * turn * (half.y * zoom.y);
        grid.ahead = eye.forward * turn;
    }

    uint32_t sum = 0, batchCount = 0;
    for (uint32_t run = 0; run < runs.size(); ++batchCount) {
        if (batches.size() == batchCount)
            batches.emplace_back();
        Batch& batch = batches[batchCount];
        batch.firstRun = run, batch.firstFace = sum;
        while (run < runs.size() && sum - batch.firstFace < FacesPerBatch)
            sum += runs[run++].faces;
        batch.endRun = run;
    }
    batches.resize(batchCount);
    faces.resize(sum);
    marked.resize(static_cast<size_t>(tiles.x) * tiles.y);
    Jobs::For(static_cast<int>(batchCount), 1, [this](int batch) { Sort(batches[batch]); });
    Jobs::For(tiles.x * tiles.y, 1, [this](int tile) { Fill(tile); });
    Merge();
    if (isSharp)
        edges.Choose();
}

void CellRaster::Finish(std::span<const Kept> kept, std::span<Pixel> to)
{
    Wait();
    Jobs::ForRange(static_cast<int>(pixels.size()), 1 << 14, [&](int first, int end) {
        for (int i = first; i < end; ++i) {
            Pixel pixel = pixels[i];
            if (pixel.mark > 0) {
                const Kept& chunk = kept[pixel.wear >> 16];
                pixel.skin = (pixel.skin & ~SkinBits) | ((pixel.skin + chunk.skin) & SkinBits);
                pixel.wear = (pixel.wear & 0xFFFF) | chunk.palette << 16;
            }
            to[i] = pixel;
        }
    });
}

void CellRaster::StayBehind(std::span<const float> others)
{
    Wait();
    for (size_t i = 0; i < pixels.size(); ++i)
        if (others[i] >= pixels[i].depth)
            pixels[i] = {.depth = others[i]};
}

/// Finds where faces may show, and in which tiles.
void CellRaster::Sort(Batch& batch)
{
    uint32_t end = batch.firstFace;
    for (uint32_t run = batch.firstRun; run < batch.endRun; ++run) {
        const bool isSpecial = marks[runs[run].mark].kind == CellChunk::Special;
        for (uint32_t corner = 0; corner < runs[run].faces * 4; corner += 4) {
            Face& face = faces[end];
            if (!Place(runs[run].body, &runs[run].corners[corner], isSpecial, face))
                continue;
            face.run = run, face.corner = corner;
            ++end;
        }
    }

    batch.starts.assign(static_cast<size_t>(tiles.x) * tiles.y + 1, 0);
    const auto each = [&](auto&& visit) {
        for (uint32_t face = batch.firstFace; face < end; ++face) {
            const auto [from, to] = std::pair(faces[face].covers.from, faces[face].covers.to);
            for (int y = from.y / TileHeight; y <= (to.y - 1) / TileHeight; ++y)
                for (int x = from.x / TileWidth; x <= (to.x - 1) / TileWidth; ++x)
                    visit(face, batch.starts[x + static_cast<size_t>(y) * tiles.x]);
        }
    };
    each([](uint32_t, uint32_t& start) { ++start; });
    uint32_t sum = 0;
    for (uint32_t& start : batch.starts)
        sum += std::exchange(start, sum);
    batch.order.resize(sum);
    each([&](uint32_t face, uint32_t& start) { batch.order[start++] = face; });
    for (size_t i = batch.starts.size(); i-- > 1;) // each has moved to the next one's place
        batch.starts[i] = batch.starts[i - 1];
    batch.starts[0] = 0;
}

/// False for a face that no pixel's middle shows.
bool CellRaster::Place(uint32_t body, const CellVertex* corners, bool isSpecial, Face& face) const
{
    const Grid& grid = grids[body];
    const Vec3 a(corners[0].Cell()), b(corners[2].Cell());
    const int normal = (corners[0].face & 7) / 2, u = CellQuad::Across[normal], v = CellQuad::Up[normal];
    const glm::dvec3 exact = glm::dvec3(a + b) * 0.5 - grid.eye;
    const Vec3 middle(exact);
    const float away = std::abs(middle[normal]);
    if (away < 1e-4f)
        return false; // seen from its edge
    // Where faces meet, rounding leaves pixels that belong to neither: every face reaches a small part of a pixel beyond its
    // cells.
    const float overlap = (away + std::abs(middle[u]) + std::abs(middle[v])) * 5e-6f;
    face.halfAcross = std::abs(b[u] - a[u]) * 0.5f + overlap;
    face.halfAlong = std::abs(b[v] - a[v]) * 0.5f + overlap;

    const float x = glm::dot(grid.right, middle), y = glm::dot(grid.up, middle), w = glm::dot(grid.ahead, middle);
    std::array<Vec3, 4> shown;
    for (int i = 0; i < 4; ++i) {
        const float across = (i == 1 || i == 2 ? 1.0f : -1.0f) * face.halfAcross, along = (i < 2 ? -1.0f : 1.0f) * face.halfAlong;
        shown[i] = {x + grid.right[u] * across + grid.right[v] * along, y + grid.up[u] * across + grid.up[v] * along,
                    w + grid.ahead[u] * across + grid.ahead[v] * along};
    }
    face.covers = Footprint::Of(shown, looked);
    if (face.covers.IsEmpty())
        return false;
    const Int2 first(face.covers.from);

    // The way to the plane times the ray, less the middle's place times what `near` is.
    const auto begin = [&](int axis, double times, double less) {
        const Slope<double>&ray = rays[body * 3 + axis], &toPlane = rays[face.plane];
        const Slope<double> slope{ray.at * times - toPlane.at * less, ray.right * times - toPlane.right * less,
                                  ray.up * times - toPlane.up * less};
        return Slope<float>{static_cast<float>(slope.At(first.x, first.y)), static_cast<float>(slope.right),
                            static_cast<float>(slope.up)};
    };
    face.plane = body * 3 + normal;
    face.side = exact[normal] > 0 ? 1 : -1;
    face.across = begin(u, std::abs(exact[normal]), exact[u] * face.side);
    face.along = begin(v, std::abs(exact[normal]), exact[v] * face.side);
    constexpr float Above = 2e-4f; // of the distance: what lies over other faces must not flicker
    constexpr int LiesAbove = 64;  // in `CellVertex::face`
    face.depth = nearest / away * (isSpecial && corners[0].face & LiesAbove ? 1 + Above : 1);
    return true;
}

/// Joins neighbouring blocks with the same mark: first in rows, then rows of the same width.
void CellRaster::Merge()
{
    all.clear();
    for (const auto& some : marked)
        all.insert(all.end(), some.begin(), some.end());
    std::sort(all.begin(), all.end());
    parts.clear();
    size_t first = 0; // of this mark
    for (size_t i = 0; i < all.size();) {
        const size_t begin = i++;
        while (i < all.size() && all[i] == all[i - 1] + 1)
            ++i;
        const auto mark = static_cast<uint32_t>(all[begin] >> 32);
        const Int2 from{all[begin] & 0xFFFF, all[begin] >> 16 & 0xFFFF}, to{from.x + static_cast<int>(i - begin), from.y + 1};
        if (first < parts.size() && parts[first].mark != mark)
            first = parts.size();
        const auto below = std::find_if(parts.begin() + static_cast<ptrdiff_t>(first), parts.end(), [&](const Part& part) {
            return part.to.y == from.y && part.from.x == from.x && part.to.x == to.x;
        });
        if (below != parts.end())
            ++below->to.y;
        else
            parts.push_back({mark, from, to});
    }
    for (Part& part : parts) {
        part.from *= Block;
        part.to = glm::min(part.to * Block, size);
    }
}

} // namespace Engine
