/*
 * Raises a tall twelve-sided chamber out of voxel worlds, with rock branches round it and beams
 * from above. Shell, ceiling and floor are lists of parts that add or cut; one Add finds their
 * bounds and the deepest part at a place, and the other samples the cells in jobs and rebuilds the
 * world at once. Spheres, spire and branches hand their own sample to that second Add. The order
 * of calls counts, since worlds shifts each piece a little further than the last. AddLamps repeats
 * places that the builders fix.
 */
#include "bench/models/Vault.h"

#include "engine/core/Noise.h"
#include "engine/core/SceneObject.h"
#include "engine/jobs/Jobs.h"
#include "engine/render/Light.h"
#include "game/fx/GodRayVolume.h"
#include "game/fx/VolumetricKeyLight.h"
#include "game/sectors/SectorManager.h"

using namespace Engine;
using namespace Korvane::Voxels;
using enum VoxelType;

namespace {

constexpr float Cell = 0.5f;

// Holds for negative values too: Fraction(-0.25) is 0.75, so patterns run on unbroken through a
// part's centre.
float Fraction(float value) { return value - std::floor(value); }
Vec3 Toward(float degrees) { return {std::sin(glm::radians(degrees)), 0, std::cos(glm::radians(degrees))}; }

} // namespace

const Vault::Style Vault::Plate{Pattern::Recess, Graphite, LatticeAmber, Obsidian, Slate, 4};
const Vault::Style Vault::Mass{Pattern::Recess, Obsidian, LatticeAmber, Graphite, Slate, 4};
Vault::Style Vault::Rock(float band) { return {Pattern::Strata, BasaltA, BasaltB, SeamGold, BasaltA, band}; }
Vault::Style Vault::Wall(float pitch) { return {Pattern::Bays, Graphite, Charcoal, Obsidian, Charcoal, pitch}; }
Vault::Style Vault::Sky(float pitch) { return {Pattern::Grid, SkyPanel, Graphite, SeamGold, Charcoal, pitch}; }
Vault::Style Vault::Lit(Type type) { return {Pattern::Glow, type, type, SeamGold, type, 4}; }

float Vault::Part::Distance(Vec3 place) const
{
    const Vec3 from = place - centre, out = glm::abs(from) - half;
    // Here ring is the outer radius and half.x the inner one; half.z plays no part. At radius 60
    // in a ring from 53 to 89 the sides give -29 and -7, so the place is 7 m inside unless top or
    // bottom is nearer.
    if (ring > 0) {
        const float radius = std::hypot(from.x, from.z);
        return std::max({radius - ring, half.x - radius, out.y});
    }
    return glm::length(glm::max(out, Vec3{0})) + std::min(std::max({out.x, out.y, out.z}), 0.0f);
}

VoxelType Vault::Part::Look(Vec3 place, float depth) const
{
    const Vec3 from = place - centre;
    // Close to one side a place is on a face, close to two it is on an edge, so the second
    // distance is kept as well as the axis of the nearest.
    float nearest = 1e9f, second = 1e9f; // to the sides
    int axis = 3;
    const auto consider = [&](float distance, int of) {
        if (distance < nearest)
            second = nearest, nearest = distance, axis = of;
        else
            second = std::min(second, distance);
    };
    Vec2 on;
    if (ring > 0) {
        const float middle = (ring + half.x) / 2;
        consider((ring - half.x) / 2 - std::abs(std::hypot(from.x, from.z) - middle), 0);
        consider(half.y - std::abs(from.y), 2);
        on = {middle * std::atan2(from.z, from.x), from.y};
    } else {
        for (int i = 0; i < 3; ++i)
            consider(half[i] - std::abs(from[i]), i);
        on = axis == 0 ? Vec2{from.z, from.y} : axis == 1 ? Vec2{from.x, from.z} : Vec2{from.x, from.y};
    }

    // With a side on a cell border, cell centres lie 0.25, 0.75 and 1.25 m deep, so depth < One is
    // one layer and 2 * One two; the extra hundredth absorbs rounding.
    constexpr float One = 1.01f * Cell;
    const VoxelType skin = depth < 2 * One ? style.material : style.core;
    const float pitch = std::max(style.scale, 6 * Cell);
    switch (style.pattern) {
    case Pattern::Glow: return depth < One ? style.accent : style.core;
    case Pattern::Grid: {
        const bool line = std::min(Fraction(from.x / style.scale), Fraction(from.z / style.scale)) < One / style.scale;
        return depth < One && axis == 1 && line ? style.accent : skin;
    }
    case Pattern::Strata: {
        // The sine shifts the bands by up to 0.35 of their height, 0.84 m for a scale of 2.4, so
        // the layers do not run level.
        const float height = from.y + 0.35f * style.scale * std::sin(0.031f * from.x + 0.017f * from.z);
        return depth >= 2 * One ? style.core : Fraction(height / style.scale) < 0.42f ? style.accent : style.material;
    }
    case Pattern::Bays:
    case Pattern::Recess: break;
    }
    // Only Bays and Recess come this far. The outermost row along an edge goes, and the row behind
    // it shows as a seam.
    if (second < One && depth < One)
        return Air;
    if (second < 2 * One && depth < 2 * One)
        return style.seam;
    // Both are 0 in the middle of a bay and 0.5 at its border. With a pitch of 6 the slot is 1.32
    // m wide, 5.28 m tall and 1 m deep, and second keeps it 2.7 m off the edges.
    const float across = std::abs(Fraction(on.x / pitch) - 0.5f), up = std::abs(Fraction(on.y / pitch) - 0.5f);
    if (style.pattern == Pattern::Bays && axis != 1 && second > 0.45f * pitch && across < 0.11f && up < 0.44f) {
        const float deep = std::max(2 * Cell, 0.14f * pitch);
        if (depth < deep)
            return Air;
        if (depth < deep + 1.5f * Cell)
            return across < 0.03f ? style.accent : style.seam;
    }
    return skin;
}

// The sample gets the middle of a cell in the piece's own space, before at and turn apply. It runs
// in several jobs at once, so it may only read what it shares; each job writes one slice of z.
VoxelWorld& Vault::Add(std::string name, Vec3 at, Quat turn, Bounds box, bool inRock, const Sample& sample)
{
    SceneObject& object = SceneObject::Create(std::move(name), root);
    const Vec3 apart = Vec3{0.018f, 0.02f, 0.016f} * static_cast<float>(worlds++); // pieces that touch must not flicker
    object.Pose().SetPose(at + turn * box.min + apart, turn);
    auto& world = object.Add<VoxelWorld>();
    const Int3 dims(glm::ceil((box.max - box.min) / Cell));
    world.Init(dims, Connectivity::None, inRock, false, Cell);
    world.AmbientOcclusion = world.GreedyMeshing = true;
    world.ShaderJitter = 1;
    world.Weathering = 0.45f;
    const auto cells = world.VoxelData();
    Jobs::For(dims.z, 1, [&](int z) {
        for (int y = 0; y < dims.y; ++y)
            for (int x = 0; x < dims.x; ++x)
                cells[x + (y + static_cast<size_t>(z) * dims.y) * dims.x] =
                    static_cast<uint8_t>(sample(box.min + (Vec3(x, y, z) + 0.5f) * Cell));
    });
    world.MarkAllDirty();
    world.RebuildDirtyNow();
    return world;
}

void Vault::Add(std::string name, Vec3 at, Quat turn, const std::vector<Part>& parts)
{
    Bounds box;
    // Cuts only take away, so they do not widen the box; the extra cell leaves a rim of air round
    // the parts.
    for (const Part& part : parts)
        if (!part.cut) {
            const Vec3 half = part.ring > 0 ? Vec3{part.ring, part.half.y, part.ring} : part.half;
            box.Add(Bounds{part.centre - half - Cell, part.centre + half + Cell});
        }
    Add(std::move(name), at, turn, box, false, [&](Vec3 place) {
        // With nearest starting at 0, places outside the parts are air, and among overlapping
        // parts the deepest one gives the look.
        float nearest = 0, cut = 1e9f;
        const Part* of = nullptr;
        for (const Part& part : parts) {
            const float distance = part.Distance(place);
            if (part.cut)
                cut = std::min(cut, distance);
            else if (distance < nearest)
                nearest = distance, of = &part;
        }
        // The wall of a cut counts as a surface too: 3 m inside a part but 0.25 m from a cut gives
        // a depth of 0.25, the first layer of skin.
        return !of || cut < 0 ? Air : of->Look(place, std::min(cut, -nearest));
    });
}

Vault::Vault(SceneObject& in) : root(in)
{
    BuildShell();
    BuildCollector();
    BuildInside();
    for (int i = 0; i < 15; ++i)
        AddBranch(i);
    AddLamps();
}

void Vault::BuildShell()
{
    for (int i = 0; i < 12; ++i) {
        // Panels stand 30 degrees apart with their middle 88 m out. Their outer faces at 92 m need
        // a half width of 24.7 to meet, and 26.15 makes them overlap; the ribs at x = 22.5 cover
        // the joints on the inside.
        const Vec3 out = Toward(30.0f * static_cast<float>(i));
        std::vector<Part> parts{{{0, -54.5f, 0}, {26.15f, 32, 4}, Rock(2.4f)},
                                {{0, 33, 0}, {26.15f, 56, 4}, Wall(6)},
                                {{22.5f, -52.5f, 6}, {3.5f, 34, 4}, Mass},
                                {{22.5f, 31.5f, 4.75f}, {2.6f, 50, 2.75f}, Mass},
                                {{22.5f, 82.25f, 3.5f}, {1.8f, 3.75f, 1.5f}, Mass}};
        for (const float x : {-6.0f, 6.0f}) {
            parts.push_back({{x, -56.5f, 4.25f}, {3, 0.5f, 0.25f}, Lit(LatticeAmber)});
            parts.push_back({{x, -14.5f, 4.25f}, {3, 0.5f, 0.25f}, Lit(SlitWhite)});
        }
        // Eight of the twelve panels get a niche; the cut ends 1.75 m before the panel's back, so
        // it does not break through.
        if (i % 3)
            parts.push_back({{-4, -71.25f, 1}, {5, 6.75f, 3.25f}, Plate, true});
        Add("Shell Panel", out * 88.0f + Up * 78.5f, LookRotation(-out), parts);
        const Vec3 between = Toward(30.0f * static_cast<float>(i) + 15);
        Add("Girder", between * 67.0f + Up * 162.4f, LookRotation(between),
            {{{0, 0, 0}, {0.6f, 2.5f, 19.5f}, Plate},
             {{0, -2.2f, 0}, {1.6f, 0.4f, 19.5f}, Mass},
             {{0, 2.2f, 0}, {1.6f, 0.4f, 19.5f}, Mass}});
    }
}

void Vault::BuildCollector()
{
    // The cuts reach 3.8 m up and down against 3.5 for the slab, so they pierce both faces. An
    // inner radius of -1 makes the first one a full disc, as no radius falls below it.
    std::vector<Part> ceiling{{{0, 168.5f, 0}, {90, 3.5f, 90}, Plate},
                              {{0, 168.75f, 0}, {-1, 3.8f, 0}, Plate, true, 30},
                              {{52, 168.75f, 36}, {4, 3.8f, 4}, Plate, true},
                              {{42, 168.75f, -44}, {4, 3.8f, 4}, Plate, true}};
    for (int i = 0; i < 5; ++i) {
        const auto step = static_cast<float>(i);
        // Going down, the rings get thinner from both sides: 30 to 48 m at the top, 37 to 41.6 at
        // the bottom.
        ceiling.push_back(
            {{0, 162.5f - 5 * step, 0}, {30 + 1.75f * step, 2.5f, 0}, i % 2 ? Plate : Mass, false, 48 - 1.6f * step});
    }
    Add("Ceiling", Zero, NoTurn, ceiling);
    // These are the middles of the two square cuts, and the walls leave the same 8 m open; cuts,
    // wells and the vent spots in AddLamps have to move together.
    for (const Vec3 at : {Vec3{52, 0, 36}, Vec3{42, 0, -44}})
        Add("Vent Well", at, NoTurn,
            {{{4.75f, 178.75f, 0}, {0.75f, 7.25f, 5.5f}, Plate},
             {{-4.75f, 178.75f, 0}, {0.75f, 7.25f, 5.5f}, Plate},
             {{0, 178.75f, 4.75f}, {4, 7.25f, 0.75f}, Plate},
             {{0, 178.75f, -4.75f}, {4, 7.25f, 0.75f}, Plate},
             {{0, 186.75f, 0}, {5.5f, 0.75f, 5.5f}, Plate},
             {{0, 185.5f, 0}, {4, 0.5f, 4}, Sky(2)}});
    Add("Collector", Zero, NoTurn,
        {{{46, 197, 0}, {2, 25.5f, 48}, Wall(5)},
         {{-46, 197, 0}, {2, 25.5f, 48}, Wall(5)},
         {{0, 197, 46}, {44, 25.5f, 2}, Wall(5)},
         {{0, 197, -46}, {44, 25.5f, 2}, Wall(5)},
         {{0, 225, 0}, {48, 3, 48}, Plate},
         {{0, 221.5f, 0}, {44, 0.5f, 44}, Sky(4)}});
}

void Vault::BuildInside()
{
    Add("Sump", Zero, NoTurn,
        {{{0, -10, 0}, {90, 5, 90}, Rock(2)},
         {{0, -2.5f, 0}, {53, 2.5f, 0}, Plate, false, 89},
         {{0, -3.75f, 0}, {50, 1.25f, 0}, Mass, false, 53}});
    for (const Vec2 sphere : {Vec2{200, 19}, Vec2{45, 15}, Vec2{155, 9}}) {
        const float angle = sphere.x, radius = sphere.y;
        Add("Pressure Sphere", Toward(angle) * 34.0f - Up * 8.0f, Euler(22, angle, 0),
            {Vec3{-radius - 0.5f}, Vec3{radius + 0.5f}}, false, [&](Vec3 place) {
                return glm::length(place) > radius    ? Air
                       : std::abs(place.y) < 1        ? LatticeAmber
                       : Fraction(place.y / 5) < 0.1f ? Obsidian
                                                      : Graphite;
            });
    }
    Add("Spire", {0, 85, 0}, NoTurn, {{-14, 0, -14}, {14, 137, 14}}, false, [](Vec3 place) {
        // Swells from 4 to 12 m and back about every 35 m, which stays within the 14 m of the box.
        const float radius = std::hypot(place.x, place.z), wide = 4 + 8 * std::abs(std::sin(place.y * 0.09f));
        if (radius > wide)
            return Air;
        return radius > wide - 0.6f && Fraction(place.y / 6) < 0.17f ? SpireWindows
               : radius > wide - 1                                   ? MonolithDark
                                                                     : CoreSteel;
    });
}

/// Rock with a winding tunnel and a cavern, in an upright box that overlaps its neighbours'.
void Vault::AddBranch(int number)
{
    // Five heights in steps of 26 m repeat while the direction turns by 24 degrees, so 15 branches
    // close the circle.
    const float angle = 24.0f * static_cast<float>(number) + 5, height = 8 + 26.0f * static_cast<float>(number % 5);
    const Vec3 out = Toward(angle), aside{out.z, 0, -out.x}, middle = glm::floor(out * 138.0f + Up * height);
    std::vector<Vec3> way{out * 90.0f + Up * height};
    for (int i = 1; i <= 6; ++i)
        way.push_back(out * (90.0f + 15 * static_cast<float>(i)) + aside * dice.Range(-25.0f, 25.0f) +
                      Up * (height + dice.Range(-7.0f, 7.0f)));
    const Vec3 seed{dice.Range(0.0f, 1000.0f), dice.Range(0.0f, 1000.0f), dice.Range(0.0f, 1000.0f)}, half{52, 22, 52};
    VoxelWorld& branch = Add("Branch", Zero, NoTurn, {middle - half, middle + half}, true, [&](Vec3 place) {
        if (std::hypot(place.x, place.z) < 93)
            return Air;
        float from = glm::distance(place, way[4]) - 14;
        for (size_t i = 0; i + 1 < way.size(); ++i)
            from = std::min(from, DistanceToSegment(place, way[i], way[i + 1]) - 5);
        // The noise shifts the wall by about 0.9 m at most, so testing from < 2 first skips the
        // costly call where it could not matter.
        if (from < 2 && from + 0.9f * Noise::Simplex((place + seed) * 0.16f) < 0)
            return Air;
        // Half the spacing of the branches is 12 degrees, so 16 lets neighbours overlap by 4 on
        // each side.
        if (Angle(Normalised(Vec3{place.x, 0, place.z}), out) > 16)
            return Air; // its neighbours' rock
        return from < 3 && Noise::Simplex((place + seed) * 0.32f) > 0.8f ? GlowingOre : DarkRock;
    });
    Korvane::Sandbox::SectorManager::Attach(root).Register("Branch", branch.WorldBounds(), 36, {}, &branch);
}

void Vault::AddLamps()
{
    const auto point = [&](Vec3 at, Color color, float intensity, float range) {
        SceneObject& object = SceneObject::Create("Lamp", root);
        object.Pose().SetPosition(at);
        auto& light = object.Add<PointLight>();
        light.color = color;
        light.intensity = intensity;
        light.range = range;
    };
    const Color gold{1, 0.74f, 0.42f, 1}, ember{1, 0.3f, 0.1f, 1}, amber{1, 0.55f, 0.18f, 1};
    // A unit vector 17 degrees off the vertical. From the key light at 214 m down to the opening
    // at 165 it drifts 15 m along -x, so a beam that starts at x = 15 passes through the middle.
    const Vec3 down{-0.2923717f, -0.9563048f, 0};
    const auto spot = [&](Vec3 at, float intensity, float range, float angle) -> SpotLight& {
        SceneObject& object = SceneObject::Create("Spot", root);
        object.Pose().SetPose(at, LookRotation(down, Forward));
        auto& light = object.Add<SpotLight>();
        light.color = gold;
        light.intensity = intensity;
        light.range = range;
        light.outerAngle = angle;
        light.innerAngle = angle * 0.55f;
        light.shadows = true;
        return light;
    };
    using Korvane::FX::GodRayVolume;
    Korvane::FX::VolumetricKeyLight::Attach(&spot({15, 214, 0}, 50000, 290, 76));
    for (const Vec2 vent : {Vec2{52, 36}, Vec2{42, -44}}) {
        spot({vent.x, 184.5f, vent.y}, 16000, 250, 32);
        GodRayVolume::Create(root, {vent.x, 164.7f, vent.y}, {7.5f, 7.5f}, down, 172, 0.3f, gold, 0.22f, 2.2f);
    }
    GodRayVolume::Create(root, {0, 165, 0}, {28, 28}, down, 195, 0.24f, gold, 0.24f, 1.8f);
    GodRayVolume::Create(root, {0, 165, 0}, {13, 13}, down, 195, 0.14f, gold, 0.34f, 2.6f);
    // One loop serves four sets of lamps, which end at 4, 48, 36 and 60.
    for (int i = 0; i < 60; ++i) {
        const auto number = static_cast<float>(i);
        if (i < 4)
            point(Toward(45 + 90 * number) * 40.0f + Up * 200.0f, gold, 62, 45);
        if (i < 48)
            point(Toward(7.5f * number) * 80.0f + Up * (10 + 40 * static_cast<float>(i % 4)), ember, 12, 26);
        if (i < 36)
            point(Toward(10 * number) * 50.0f - Up * 3.0f, amber, 15, 13.5f);
        // Fifteen directions times four distances, from 96 to 150 m; the whole-number division i /
        // 15 picks the distance. Direction and height repeat the formulas of AddBranch and must
        // change with them.
        point(Toward(24 * static_cast<float>(i % 15) + 5) * (96 + 18 * static_cast<float>(i / 15)) +
                  Up * (8 + 26 * static_cast<float>(i % 5)),
              amber, 9, 16);
    }
}
