#include "game/building/MonumentFill.h"

#include "engine/core/Angles.h"
#include "game/building/RockShapes.h"
#include "game/voxels/ChunkCells.h"

#include <cfloat>

namespace Korvane::Monuments {
namespace {

using Building::BoxSdf;
using Entry = MonumentKit::Entry;
using Voxels::VoxelType;

float BoxSdf(Vec2 p, Vec2 half)
{
    const Vec2 q = glm::abs(p) - half;
    return glm::length(glm::max(q, Vec2{0})) + std::min(std::max(q.x, q.y), 0.0f);
}

/// By how much a taper is wider or narrower there than at its foot.
float TaperWidth(const Entry& m, float y)
{
    const float t = m.a.y > 0 ? Clamp01(y / m.a.y) : 1;
    return 1 + (m.a.w - 1) * t;
}

float ShapeSdf(const Entry& m, Vec3 p)
{
    switch (m.shape) {
    case MonumentShape::Box: return BoxSdf(p, Vec3(m.a));
    case MonumentShape::Taper: {
        const float half = m.a.y / 2, width = TaperWidth(m, p.y);
        return BoxSdf(p - Vec3{0, half, 0}, Vec3{m.a.x * width, half, m.a.z * width});
    }
    case MonumentShape::Ring: return BoxSdf(Vec2{std::sqrt(p.x * p.x + p.y * p.y) - m.a.x, p.z}, Vec2{m.a.y, m.a.z});
    case MonumentShape::Tube: return glm::length(p - Vec3{0, std::clamp(p.y, 0.0f, m.a.y), 0}) - m.a.x;
    case MonumentShape::Sphere: return glm::length(p) - m.a.x;
    case MonumentShape::Torus: {
        const float out = std::sqrt(p.x * p.x + p.z * p.z) - m.a.x;
        return std::sqrt(out * out + p.y * p.y) - m.a.y;
    }
    default: return std::max(BoxSdf(p, Vec3(m.a)), -BoxSdf(Vec2(p), Vec2(m.b)));
    }
}

/// Below 0 inside.
float Sdf(const Entry& m, Vec3 p)
{
    const float shape = ShapeSdf(m, p);
    return Vec3(m.clip) == Zero ? shape : std::max(shape, glm::dot(Vec3(m.clip), p) - m.clip.w);
}

/// The two faces of a shape that a point inside lies closest to, and where on the nearer one.
struct Faces {
    enum Axis { X, Y, Z, Cut };

    float nearest = FLT_MAX, second = FLT_MAX;
    int axis = Cut;
    Vec2 uv{0};
    bool inner = false; ///< of a ring: toward its middle

    Faces(const Entry& m, Vec3 p)
    {
        Vec3 deep{FLT_MAX};
        const Vec3 inside = Vec3(m.a) - glm::abs(p);
        switch (m.shape) {
        case MonumentShape::Box: deep = inside; break;
        case MonumentShape::Frame: {
            deep = inside;
            const Vec2 hole = glm::abs(Vec2(p)) - Vec2(m.b);
            if (hole.y < 0 && hole.x > 0)
                deep.x = std::min(deep.x, hole.x);
            if (hole.x < 0 && hole.y > 0)
                deep.y = std::min(deep.y, hole.y);
            break;
        }
        case MonumentShape::Taper: {
            const float half = m.a.y / 2, width = TaperWidth(m, p.y);
            deep = {m.a.x * width - std::abs(p.x), half - std::abs(p.y - half), m.a.z * width - std::abs(p.z)};
            break;
        }
        case MonumentShape::Ring: {
            const float out = std::sqrt(p.x * p.x + p.y * p.y);
            inner = out < m.a.x;
            deep = {m.a.y - std::abs(out - m.a.x), FLT_MAX, m.a.z - std::abs(p.z)};
            break;
        }
        default: break;
        }
        for (int i = 0; i < 3; ++i)
            Consider(deep[i], i);
        if (Vec3(m.clip) != Zero)
            Consider(m.clip.w - glm::dot(Vec3(m.clip), p), Cut);

        if (m.shape == MonumentShape::Ring)
            uv = {m.a.x * Atan2(p.y, p.x), p.z};
        else
            uv = axis == X ? Vec2{p.z, p.y} : axis == Y ? Vec2{p.x, p.z} : axis == Z ? Vec2{p.x, p.y} : Vec2{p.x + p.z, p.y};
    }

private:
    void Consider(float distance, int of)
    {
        if (distance < nearest) {
            second = nearest;
            nearest = distance;
            axis = of;
        } else if (distance < second) {
            second = distance;
        }
    }
};

/// Which of its style's four materials a cell inside a shape takes.
class Shading {
public:
    Shading(const Entry& m, Vec3 p, float depth, float voxel)
        : s(m.style), m(m), p(p), face(m, p), depth(depth), voxel(voxel), cell(1.01f * voxel)
    {
    }

    VoxelType Of() const
    {
        const float period = std::max(s.scale, 4 * voxel);
        switch (s.pattern) {
        case MonumentPattern::Seams: return Edges();
        case MonumentPattern::Lattice: return Lattice(period);
        case MonumentPattern::TubeWindows: return TubeWindows(period);
        case MonumentPattern::Glow: return depth < std::max(cell, 0.5f) ? s.accent : s.core;
        case MonumentPattern::RibInner: return Ribs(period);
        case MonumentPattern::GroundGrid: return GroundGrid(period);
        case MonumentPattern::Recess:
        case MonumentPattern::Bays:
        case MonumentPattern::Slits: return Plates(std::max(s.scale, 6 * voxel));
        case MonumentPattern::Strata: return Strata(period);
        default: return Skin();
        }
    }

private:
    VoxelType Skin() const { return depth < 2 * cell ? s.material : s.core; }
    VoxelType Edges() const { return depth < cell && face.second < cell ? s.seam : Skin(); }
    bool OnSide() const { return face.axis == Faces::X || face.axis == Faces::Z; }

    /// Sunk fields with a lit floor.
    VoxelType Lattice(float period) const
    {
        const float bar = std::max(cell / period, 0.16f), u = glm::fract(face.uv.x / period), v = glm::fract(face.uv.y / period);
        if (face.axis == Faces::Y || u <= bar || u >= 1 - bar || v <= bar || v >= 1 - bar || face.second <= period / 2)
            return Edges();
        const float sunk = std::max(voxel, 0.22f * period);
        return depth < sunk ? VoxelType::Air : depth < sunk + 1.5f * voxel ? s.accent : s.core;
    }

    VoxelType TubeWindows(float period) const
    {
        if (depth < std::max(cell, 0.3f)) {
            if (p.z / m.a.x > 0.9f)
                return s.seam;
            const float aside = std::abs(p.x) / std::max(m.a.x, 0.001f);
            if (aside > 0.62f && aside < 0.9f && glm::fract(p.y / period) < 0.6f)
                return s.accent;
        }
        return Skin();
    }

    VoxelType Ribs(float period) const
    {
        if (depth < cell && !face.inner && face.second < cell)
            return s.seam;
        if (depth < cell && face.inner && face.axis == Faces::X && glm::fract(face.uv.x / period) < 0.2f)
            return s.accent;
        return Skin();
    }

    VoxelType GroundGrid(float period) const
    {
        const float line = std::max(cell, 0.5f) / period;
        const bool onLine = glm::fract(p.x / period) < line || glm::fract(p.z / period) < line;
        return depth < cell && face.axis == Faces::Y && onLine ? s.accent : Skin();
    }

    /// Bevelled plates, which may have bays or slits with light in them.
    VoxelType Plates(float length) const
    {
        if (depth < cell && face.second < cell)
            return VoxelType::Air;
        if (depth < 2 * cell && face.second < 2 * cell)
            return s.seam;
        if (s.pattern == MonumentPattern::Bays && OnSide() && face.second > 0.45f * length) {
            const Vec2 at = face.uv / length, within = at - glm::floor(at);
            const float deep = std::max(2 * voxel, 0.14f * length);
            if (std::abs(within.x - 0.5f) < 0.11f && std::abs(within.y - 0.5f) < 0.44f) {
                if (depth < deep)
                    return VoxelType::Air;
                const bool lit = (Floor(at.y) - Floor(at.x) - 1) % 4 == 0;
                if (depth < deep + 1.5f * voxel)
                    return lit && std::abs(within.x - 0.5f) < std::max(0.75f * voxel / length, 0.03f) ? s.accent : s.seam;
            }
        }
        if (s.pattern == MonumentPattern::Slits && OnSide() && face.second > 4 * voxel &&
            glm::fract(p.y / length) < std::max(cell, 0.2f) / length) {
            if (depth < 2.01f * voxel)
                return VoxelType::Air;
            const float row = std::floor(p.y / length);
            if (depth < 3.51f * voxel)
                return glm::fract((face.uv.x + 13.7f * row) / (3.3f * length)) < 0.18f ? s.accent : s.seam;
        }
        return Skin();
    }

    VoxelType Strata(float period) const
    {
        if (depth >= 2 * cell)
            return s.core;
        const float y = p.y + 0.35f * period * std::sin(0.031f * p.x + 0.017f * p.z) + 0.08f * period * std::sin(0.11f * p.z);
        return glm::fract(y / period) < 0.42f ? s.accent : s.material;
    }

    const MonumentKit::Style& s;
    const Entry& m;
    Vec3 p;
    Faces face;
    float depth, voxel, cell;
};

} // namespace

MonumentFill::MonumentFill(const MonumentKit& kit, Vec3 position, Quat rotation, float voxelSize, bool alignGrid, bool clipGround)
    : voxelSize(voxelSize)
{
    const Quat gridRotation = alignGrid ? rotation : NoTurn;
    const Mat4 toGrid = glm::mat4_cast(glm::conjugate(gridRotation) * rotation);
    Vec3 min{FLT_MAX}, max{-FLT_MAX};
    for (const Entry& entry : kit.Entries()) {
        const Mat4 place = toGrid * entry.localToKit;
        Vec3 from{FLT_MAX}, to{-FLT_MAX};
        for (int corner = 0; corner < 8; ++corner) {
            const Vec3 local{corner & 1 ? entry.boundsMax.x : entry.boundsMin.x,
                             corner & 2 ? entry.boundsMax.y : entry.boundsMin.y,
                             corner & 4 ? entry.boundsMax.z : entry.boundsMin.z};
            const Vec3 at(place * Vec4(local, 1));
            from = glm::min(from, at);
            to = glm::max(to, at);
        }
        if (entry.op == MonumentKit::Op::Union) {
            min = glm::min(min, from);
            max = glm::max(max, to);
        }
        prims.push_back({glm::inverse(place), from, to, &entry});
    }
    if (min.x > max.x) // nothing that adds
        min = max = Zero;
    origin = min - voxelSize;
    if (!alignGrid && clipGround)
        origin.y = std::max(origin.y, -position.y);
    dims = glm::max(Int3(glm::ceil((max + voxelSize - origin) / voxelSize)), Int3{1});
    worldRotation = gridRotation;
    worldPosition = position + gridRotation * origin;
}

void MonumentFill::Fill(Voxels::ChunkCells& chunk) const
{
    const Vec3 from = origin + voxelSize * (Vec3(chunk.min) - 1.0f), to = origin + voxelSize * (Vec3(chunk.end) + 1.0f);
    const Vec3 middle = (from + to) * 0.5f;
    const float reach = glm::distance(from, to) / 2;
    std::array<const Prim*, MostNear> near;
    size_t count = 0;
    bool any = false;
    for (const Prim& prim : prims) {
        if (glm::any(glm::greaterThan(prim.boundsMin, to)) || glm::any(glm::lessThan(prim.boundsMax, from)))
            continue;
        // The box around a long slanted shape touches nearly every chunk, the shape itself few. Cuts shade what lies near them,
        // and the sides of a taper may be nearer than its distance tells.
        if (prim.entry->op == MonumentKit::Op::Union && prim.entry->shape != MonumentShape::Taper &&
            Sdf(*prim.entry, Vec3(prim.toLocal * Vec4(middle, 1))) > reach)
            continue;
        near[count++] = &prim;
        any |= prim.entry->op == MonumentKit::Op::Union;
        if (count == MostNear)
            break;
    }
    if (any)
        chunk.Each([&](Int3 cell) { return Sample(origin + voxelSize * (Vec3(cell) + 0.5f), {near.data(), count}); });
}

Voxels::VoxelType MonumentFill::Sample(Vec3 p, std::span<const Prim* const> near) const
{
    float best = FLT_MAX, cut = FLT_MAX;
    const Entry* owner = nullptr;
    Vec3 at{0};
    for (const Prim* prim : near) {
        const Vec3 local(prim->toLocal * Vec4(p, 1));
        const float distance = Sdf(*prim->entry, local);
        if (prim->entry->op == MonumentKit::Op::Subtract) {
            cut = std::min(cut, distance);
        } else if (distance < best) {
            best = distance;
            owner = prim->entry;
            at = local;
        }
    }
    if (!owner || best >= 0 || cut < 0)
        return VoxelType::Air;
    return Shading(*owner, at, std::min(cut, -best), voxelSize).Of();
}

} // namespace Korvane::Monuments
