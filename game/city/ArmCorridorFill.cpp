#include "game/city/ArmCorridorFill.h"

namespace Korvane::Monuments {

using enum Voxels::VoxelType;
using Voxels::VoxelType;

namespace {

bool Band(float v, float period, float width) { return glm::mod(v, period) < width; }
VoxelType Stripe(float t, float period) { return glm::fract(t / period) < 0.5f ? HazardYellow : HazardBlack; }
VoxelType DoorStripe(float t, float period) { return glm::fract(t / period) < 0.5f ? HazardLit : HazardBlack; }

} // namespace

ArmCorridorFill::Spot ArmCorridorFill::Look(Vec3 p)
{
    Spot s{p.x, p.y, p.z};
    s.v = p.y - Wall;
    s.n = std::abs(p.x - Width / 2);
    s.number = static_cast<int>(std::floor(p.z / 6));
    s.bay = p.z - 6 * std::floor(p.z / 6);
    s.rib = s.bay < 0.75f;
    s.side = std::min(p.x - Wall, Width - Wall - p.x);
    s.low = std::max(p.y - (Height - Wall), Wall - p.y);
    s.beside = std::max(p.x - (Width - Wall), Wall - p.x);
    s.deep = std::max(s.low, s.beside);
    return s;
}

VoxelType ArmCorridorFill::At(Vec3 p) const
{
    const Spot s = Look(p);
    const float fromAirlock = std::abs(s.t - airlockZ), fromObstacle = std::abs(s.t - obstacleZ);
    if (s.v >= Inner && fromAirlock < 3.4f && s.n < 3.9f)
        return s.n < 3.4f ? Air : fromAirlock > 3.15f ? TrimCyan : CoreSteel;
    if (s.t >= length - 2)
        return EndPlug(s);
    if (s.deep >= 0.5f)
        return Shell(s);
    if (s.deep >= 0) {
        if (s.low < s.beside || s.low <= 0)
            return SideWall(s);
        return s.y < Wall ? Floor(s) : Ceiling(s);
    }
    if (obstacle == Obstacle::BlastDoor && fromObstacle < 1)
        return BlastDoor(s, fromObstacle);
    if (obstacle == Obstacle::Grate && fromObstacle < 0.75f)
        return Grate(s, fromObstacle);
    if (s.t < 2 || fromAirlock < 5 || (obstacle != Obstacle::None && fromObstacle < 2.2f))
        return Air;
    return Passage(s);
}

VoxelType ArmCorridorFill::EndPlug(const Spot& s)
{
    const float in = std::min(std::min(s.x, s.y), std::min(Width - s.x, Height - s.y));
    if (in <= 0.5f)
        return s.rib ? Graphite : Obsidian;
    if (in >= 2)
        return s.n < 1 ? AccentStrip : CoreSteel;
    return s.rib ? ReinforcedMetal : Concrete;
}

VoxelType ArmCorridorFill::Shell(const Spot& s)
{
    const float in = std::min(std::min(s.x, Width - s.x), std::min(s.y, Height - s.y));
    if (in <= 0.5f) {
        if (s.rib)
            return Graphite;
        const bool outside = s.x < 0.5f || s.x > Width - 0.5f;
        if (outside && s.y >= 3.5f && s.y <= Height - 3 && s.bay >= 2 && s.bay <= 4.5f && s.number % 2 == 0)
            return SpireWindows;
        return in <= 0.25f ? Obsidian : Graphite;
    }
    const bool inWall = s.beside >= s.low && std::abs(s.v - Inner / 2) < 0.13f;
    const bool inFloor = s.beside < s.low && s.y < Wall && s.n < 0.13f;
    if (s.deep >= 1 && s.deep < 1.25f && (inWall || inFloor))
        return Conduit;
    return s.rib ? ReinforcedMetal : Concrete;
}

VoxelType ArmCorridorFill::Floor(const Spot& s)
{
    if (s.n < 0.75f)
        return Charcoal;
    if (s.n < 3.25f)
        return Band(s.t, 0.5f, 0.25f) ? FloorPlate : Obsidian;
    if (s.n < 3.5f)
        return s.deep < 0.25f && Band(s.t, 3, 0.25f) ? GlowingOre : CoreSteel;
    return Band(s.t, 6, 0.25f) ? Obsidian : Charcoal;
}

VoxelType ArmCorridorFill::Ceiling(const Spot& s)
{
    if (s.bay < 1.25f || s.bay > 5.5f)
        return Charcoal;
    if (s.n < 0.9f && s.deep < 0.25f && std::abs(s.bay - 3.35f) < 0.9f)
        return LightPanel;
    if (s.n >= 2.5f && s.n < 3)
        return Stripe(s.t + s.x - 2, 0.9f);
    const bool bright = std::abs(s.bay - 4.75f) < 0.3f || std::abs(s.bay - 2) < 0.3f || std::abs(s.n - 1.75f) < 0.4f;
    return bright ? PanelLight : Charcoal;
}

VoxelType ArmCorridorFill::SideWall(const Spot& s)
{
    constexpr float Middle = Inner / 2, Reach = Middle - 2.5f < 0.8f ? 0.8f : Middle - 2.5f;
    const bool surface = s.deep < 0.25f;
    if (s.v < 1.5f)
        return Charcoal;
    if (s.v < 1.75f && surface)
        return PanelLight;
    if (s.bay < 1.25f || s.bay > 5.25f || s.v < 2 || s.v > Inner - 1.5f) {
        if (s.v >= 1.75f && s.v < 2 && s.bay >= 1.25f && s.bay <= 5 && surface)
            return Conduit;
        return s.v > Inner - 1.5f ? Charcoal : PanelDark;
    }
    // A panel: a lamp in every third, a frame, a bright band, and a cross in its middle.
    if (surface && s.number % 3 == 1 && s.v >= 2.75f && s.v < 3.5f && std::abs(s.bay - 3.25f) < 0.26f)
        return EmergencyLamp;
    if (s.bay > 4.95f || s.bay < 1.55f || s.v < 2.3f || s.v > Inner - 1.8f)
        return Obsidian;
    if (s.bay < 1.85f || s.bay > 4.65f || s.v > Inner - 2.25f || s.v < 2.75f)
        return PanelLight;
    const float a = std::abs((s.v - Middle) / Reach), b = std::abs((s.bay - 3.25f) / 1.4f);
    return a < 0.18f || b < 0.18f || std::abs(b - a) < 0.22f ? CoreSteel : Obsidian;
}

VoxelType ArmCorridorFill::BlastDoor(const Spot& s, float off)
{
    const float corner = s.side + std::min(s.v, Inner - s.v), high = std::abs(s.v - Inner / 2);
    const bool face = off > 0.72f;
    if (s.v < 0.5f || s.side < 1 || s.v > Inner - 1 || corner < 3) { // its frame
        if (s.n < 2.25f && face && s.v > Inner - 0.95f && s.v <= Inner - 0.55f)
            return SkyPanel;
        if (s.side >= 0.3f && s.side < 0.7f && s.v >= 1.5f && s.v < 3.5f && face && glm::fract((s.v - 1.5f) / 0.65f) < 0.5f)
            return SkyPanel;
        if (!face)
            return ReinforcedMetal;
        return s.side < 0.75f || corner < 3.3f ? CoreSteel : PanelLight;
    }
    if (!face)
        return s.n < 0.2f ? CoreSteel : CrackedConcrete;
    constexpr float HalfLeaf = (Width - 4) / 2;
    if (s.n < 0.14f)
        return Obsidian;
    if (high >= 0.75f || s.n >= HalfLeaf - 1.5f)
        return PanelLight;
    return std::abs(high - 0.75f) < 0.26f || s.n > HalfLeaf - 1.76f ? CoreSteel : DoorStripe(s.v + s.x - 2, 1);
}

VoxelType ArmCorridorFill::Grate(const Spot& s, float off)
{
    const float corner = Inner - s.v + s.side;
    if (s.v < 0.5f || s.side < 1 || s.v > Inner - 1 || corner < 2) { // its frame
        if (off <= 0.5f)
            return ReinforcedMetal;
        if (s.v > Inner - 0.95f && s.v <= Inner - 0.55f && s.n < 1.5f)
            return SkyPanel;
        return s.v > 0.75f && s.side < 0.75f && s.v < Inner - 1 && corner >= 2.25f ? PanelLight : CoreSteel;
    }
    const bool bar = off < 0.26f && (glm::fract((s.x - 2) / 0.75f) < 0.34f || glm::fract(s.v / 0.75f) < 0.34f);
    return bar ? ReinforcedMetal : Air;
}

VoxelType ArmCorridorFill::Passage(const Spot& s)
{
    const float corner = Inner - s.v + s.side;
    if (s.n < 0.5f && s.v < 0.5f && (s.n < 0.25f || s.v < 0.25f)) { // a rail on the floor
        if (Band(s.t, 1.5f, 0.25f))
            return Obsidian;
        if (s.v < 0.25f && std::abs(s.bay - 3) < 0.22f)
            return Conduit;
        return s.v >= 0.25f && s.n < 0.25f ? TrimCyan : CoreSteel;
    }
    if (s.v >= Inner - 0.75f && s.v < Inner - 0.25f && s.n < 0.38f) // and one below the ceiling
        return s.rib ? CoreSteel : s.n < 0.26f ? Conduit : Air;

    const float console = std::clamp(1.25f - 0.55f * s.v, 0.25f, 1.25f);
    if (s.v < 1.5f && s.side < console) {
        const bool front = s.side >= console - 0.28f;
        if (s.rib)
            return front ? CoreSteel : Charcoal;
        if (s.v >= 1 && s.v < 1.25f && front)
            return AccentStrip;
        return s.bay >= 1.25f && s.bay <= 5 && s.v >= 0.25f && s.v < 1 && front ? ServerWall : Charcoal;
    }
    if (s.v > Inner - 1.5f && corner < 2) { // the chamfer below the ceiling
        if (s.rib)
            return CoreSteel;
        if (std::min(std::abs(s.bay - 2.25f), std::abs(s.bay - 4.5f)) < 0.38f && s.v >= Inner - 1 && s.v < Inner - 0.75f)
            return TrimGold;
        return glm::fract(s.t / 0.75f) < 0.28f ? Obsidian : PanelDark;
    }
    if (!s.rib)
        return Air;
    const bool middle = s.bay >= 0.25f && s.bay < 0.5f;
    if (s.side < 0.75f) {
        if (middle && s.number % 2 && s.v >= 1.5f && s.v < Inner - 1.5f && s.side >= 0.5f)
            return Conduit;
        if (s.side >= 0.25f && s.side < 0.5f && s.bay >= 0.5f && s.v >= 2 && s.v <= Inner - 1.75f)
            return LightPanel;
        return s.side >= 0.5f ? CoreSteel : Charcoal;
    }
    if (s.v <= Inner - 0.75f && corner >= 2.6f)
        return Air;
    if (middle && s.n < 1.25f && s.v <= Inner - 0.5f)
        return PanelLight;
    return s.v <= Inner - 0.5f ? CoreSteel : Charcoal;
}

} // namespace Korvane::Monuments
