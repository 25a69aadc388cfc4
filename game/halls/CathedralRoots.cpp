#include "game/halls/CathedralChamber.h"

#include "engine/core/Transform.h"
#include "game/voxels/CellBox.h"
#include "game/voxels/ChunkCells.h"
#include "game/voxels/VoxelWorld.h"

// What runs from the cathedral's hanging core into the pit: white roots, or the pipes of another machine.
namespace Korvane::Facility {

using CathedralBuilder::PitDepth, CathedralBuilder::PitHalf;
using Voxels::CellBox, Voxels::ChunkCells;

namespace {

constexpr float StartHeight = 12.6f; ///< within the foot of the core

Vec3 Dir(float degrees) { return {std::cos(glm::radians(degrees)), 0, std::sin(glm::radians(degrees))}; }

struct Bezier {
    Vec3 a, b, c, d;

    Vec3 At(float t) const
    {
        const float s = 1 - t;
        return s * s * s * a + 3 * s * s * t * b + 3 * s * t * t * c + t * t * t * d;
    }
    float Length() const
    {
        constexpr int Chords = 32;
        float length = 0;
        for (int i = 0; i < Chords; ++i)
            length += glm::distance(At(static_cast<float>(i) / Chords), At(static_cast<float>(i + 1) / Chords));
        return length;
    }
};

/// Balls along a line, so close that they make one body.
template <class Stamp> void Curve(std::vector<Stamp>& stamps, const Bezier& line, float fromRadius, float toRadius)
{
    constexpr float Spacing = 0.09f;
    const int count = std::max(Ceil(line.Length() / Spacing), 2);
    for (int i = 0; i <= count; ++i) {
        const float t = static_cast<float>(i) / static_cast<float>(count);
        stamps.push_back({line.At(t), fromRadius + (toRadius - fromRadius) * t});
    }
}

} // namespace

void CathedralChamber::BuildRoots()
{
    const int count = dice.Range(7, 10);
    const float first = dice.Range(0.0f, 360.0f);
    for (int i = 0; i < count; ++i) {
        Growth cluster;
        const float degrees = first + 360 * static_cast<float>(i) / static_cast<float>(count) + dice.Range(-6.0f, 6.0f);
        for (const float strand : {-1.0f, 0.0f, 1.0f})
            GrowStrand(cluster, degrees + strand * dice.Range(9.0f, 14.0f));
        RootWorld(cluster, i, {"Root Cluster", VoxelType::RootWhite, VoxelType::Air});
    }
}

/// Down to the floor, with a branch; where either lands, it creeps on outward.
void CathedralChamber::GrowStrand(Growth& cluster, float degrees)
{
    constexpr float Thin = 0.3f;
    const float landing = degrees + dice.Range(-10.0f, 10.0f);
    const Vec3 out = Dir(degrees), way = Dir(landing);
    const Vec3 start = middle + StartHeight * Up + out * dice.Range(4.1f, 4.6f);
    const Vec3 foot = Landing(way, dice.Range(7.5f, 12.2f));
    const float drop = dice.Range(4.0f, 7.0f), bulge = dice.Range(0.5f, 1.2f), lift = dice.Range(2.0f, 3.5f),
                back = dice.Range(2.5f, 4.5f), thick = dice.Range(0.55f, 0.72f);
    const Bezier line{start, start + out * bulge - drop * Up, foot - way * back + lift * Up, foot};
    Curve(cluster.stamps, line, thick, Thin);

    const float at = dice.Range(0.45f, 0.7f), side = dice.Coin() ? 1.0f : -1.0f;
    const Vec3 aside = Dir(landing + side * dice.Range(15.0f, 30.0f));
    const Vec3 fork = line.At(at), tip = Landing(aside, dice.Range(6.5f, 11.0f));
    Curve(cluster.stamps, Bezier{fork, fork + 1.5f * aside - 1.2f * Up, tip - 1.5f * aside + 2.0f * Up, tip},
          0.75f * (thick + (Thin - thick) * at), 0.24f);
    cluster.anchors.insert(cluster.anchors.end(), {foot, tip});
    GrowTendril(cluster, foot, way);
    GrowTendril(cluster, tip, aside);
}

void CathedralChamber::GrowTendril(Growth& cluster, Vec3 from, Vec3 way)
{
    constexpr float Furthest = 12.4f, Above = 0.4f;
    const float bend = 0.2f * dice.Range(-0.8f, 0.8f);
    const Vec3 off{from.x - middle.x, 0, from.z - middle.z};
    const Vec3 end =
        Landing(Normalised(off + bend * Vec3{way.z, 0, -way.x}), std::min(glm::length(off) + dice.Range(1.2f, 2.8f), Furthest));
    Curve(cluster.stamps, Bezier{from, from + 0.6f * way + Above * Up, end - 0.5f * way + Above * Up, end}, 0.26f, 0.18f);
}

/// Trunks that arch up under the ceiling before they come down, or feeders that run straight to the floor.
void CathedralChamber::BuildVariantPipes()
{
    const bool trunks = variant == CathedralVariant::MasterHvac;
    const Substance substance = trunks ? Substance{"HVAC Trunk", VoxelType::MonolithSteel, VoxelType::MistTeal}
                                       : Substance{"Fuel Feeder", VoxelType::Charcoal, VoxelType::HazardYellow};
    const int count = trunks ? 4 : 6;
    for (int i = 0; i < count; ++i) {
        const Vec3 way = Dir((trunks ? 45.0f : 0.0f) + 360 * static_cast<float>(i) / static_cast<float>(count));
        const Vec3 start = middle + StartHeight * Up + 4.55f * way, foot = Landing(way, trunks ? 11.5f : 10.0f);
        const Vec3 over = trunks ? Vec3{middle.x, top - 3, middle.z} + 15.0f * way : start + 2.2f * way - 4.5f * Up;
        Growth pipe{.anchors = {foot}};
        Curve(pipe.stamps, Bezier{start, over, foot - 2.5f * way + 3.0f * Up, foot}, trunks ? 0.95f : 0.78f,
              trunks ? 0.72f : 0.56f);
        RootWorld(pipe, i, substance);
    }
}

void CathedralChamber::RootWorld(const Growth& growth, int index, const Substance& substance)
{
    constexpr float BelowPit = 0.5f, IntoFloor = 0.01f, AnchorAbove = 0.3f;
    constexpr int BandEvery = 8;
    Bounds reach;
    for (const Stamp& stamp : growth.stamps)
        reach.Add(Bounds::Around(stamp.center, Vec3{stamp.radius}));
    for (const Vec3 anchor : growth.anchors)
        reach.Add(Bounds::Around(anchor, Vec3{Vs}));
    const Vec3 corner{std::floor(reach.min.x / Vs) * Vs, pitFloor - BelowPit, std::floor(reach.min.z / Vs) * Vs};
    const auto cellOf = [=](Vec3 place) { return Floor((place - corner) / Vs); };

    VoxelWorld& world = NewPiece(fmt::format("{} {}", substance.name, index), corner, NoTurn,
                                 Int3(glm::ceil((reach.max - corner) / Vs)) + 1, ConduitShade);
    world.ShaderJitter = 0.7f;
    if (coreWorld)
        coreWorld->Pose().ToLocal(); // is worked out when first asked for, and now all cores ask
    world.Fill([&](ChunkCells& chunk) {
        const auto placeOf = [&](Int3 cell) { return corner + (Vec3(cell) + 0.5f) * Vs; };
        bool touched = false;
        for (const auto& [center, radius] : growth.stamps)
            CellBox{glm::max(cellOf(center - radius), chunk.min), glm::min(cellOf(center + radius), chunk.end - 1)}.Each(
                [&](Int3 cell) {
                    const Vec3 off = placeOf(cell) - center;
                    if (glm::dot(off, off) > radius * radius)
                        return;
                    chunk.Set(cell, substance.body);
                    touched = true;
                });
        if (touched)
            chunk.Each([&](Int3 cell) {
                const Vec3 place = placeOf(cell);
                if (chunk.Get(cell) == VoxelType::Air || place.y < Surface(place.x, place.z) - IntoFloor || InCore(place))
                    return VoxelType::Air;
                return substance.band != VoxelType::Air && cell.y % BandEvery == 0 ? substance.band : substance.body;
            });
        for (const Vec3 anchor : growth.anchors) { // from the lowest layer, which holds it all
            const Int3 head = cellOf(anchor + AnchorAbove * Up);
            chunk.Box({head.x, 0, head.z}, head + 1, substance.body);
        }
    });
    world.ResolveConnectivity({.cold = true}); // takes stray cells away, which would fall at the first hit
}

float CathedralChamber::Surface(float x, float z) const
{
    const float inside = PitHalf - std::max(std::abs(x - middle.x), std::abs(z - middle.z));
    return floor - std::clamp(0.5f * std::floor(inside), 0.0f, PitDepth);
}

/// A place on the floor about so far from the middle, not on the edge of a terrace.
Vec3 CathedralChamber::Landing(Vec3 way, float radius) const
{
    constexpr float Edge = 0.25f, Aside = 0.35f, Furthest = 12.2f, Above = 0.22f;
    Vec3 off = way * radius;
    const float across = std::max(std::abs(off.x), std::abs(off.z)), past = across - std::floor(across);
    if (past < Edge || past > 1 - Edge)
        off = way * std::min(radius + (past < 0.5f ? Aside : -Aside), Furthest);
    const auto toCell = [](float x) { return (std::floor(x / Vs) + 0.5f) * Vs; };
    const float x = toCell(middle.x + off.x), z = toCell(middle.z + off.z);
    return {x, Surface(x, z) + Above, z};
}

/// Or so close to it that their faces would lie in one plane.
bool CathedralChamber::InCore(Vec3 place) const
{
    constexpr float Close = 0.09f;
    if (!coreWorld)
        return false;
    const auto solid = [&](Vec3 by) { return coreWorld->ContainsSolidAtWorld(place + by); };
    return solid(Zero) || solid({Close, 0, 0}) || solid({-Close, 0, 0}) || solid({0, Close, 0}) || solid({0, -Close, 0}) ||
           solid({0, 0, Close}) || solid({0, 0, -Close});
}

} // namespace Korvane::Facility
