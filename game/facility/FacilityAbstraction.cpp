#include "game/facility/FacilityAbstraction.h"

#include "game/building/MonumentKit.h"
#include "game/common/SeededStream.h"
#include "game/power/FacilityEmergency.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Facility {

using namespace FacilityBuilder;
using Monuments::MonumentKit, Monuments::MonumentPattern;
using Voxels::VoxelType, Voxels::VoxelWorld;
using Style = MonumentKit::Style;

namespace {

constexpr Style Monolith(VoxelType skin, VoxelType seam)
{
    return Style::Make(MonumentPattern::Recess, skin, VoxelType::LatticeAmber, seam, VoxelType::Charcoal);
}
constexpr Style Slit(VoxelType light) { return Style::Make(MonumentPattern::Glow, light, light, VoxelType::SeamGold, light); }
constexpr Style ObsidianMonolith = Monolith(VoxelType::Obsidian, VoxelType::Graphite),
                SteelMonolith = Monolith(VoxelType::MonolithSteel, VoxelType::Obsidian);
constexpr Style SlitOfPlanet[] = {Slit(VoxelType::SlitWhite), Slit(VoxelType::MistTeal), Slit(VoxelType::TrimGold)};

bool HasRoomForMonoliths(const Room& room)
{
    using enum BoxShape;
    const Vec3 size = room.box.Size();
    return room.type != RoomType::Entrance && room.box.Style() != BoxStyle::Cathedral &&
           !room.box.IsShapedAs({Dome, Diamond, DonutRing, DoubleDonut, Trapezoid, RingGallery}) && size.x >= 14 &&
           size.z >= 14 && size.y >= 12;
}

/// The way that leads through a door runs on across the whole room.
bool NearDoor(const Room& room, Vec3 place)
{
    constexpr float Aside = 3, Below = 2, Above = 3;
    return std::ranges::any_of(room.doors, [&](const Door& door) {
        const float lateral = place[LateralAxis(door.side)];
        return lateral >= door.latMin - Aside && lateral <= door.latMax + Aside && place.y >= door.yMin - Below &&
               place.y <= door.yMax + Above;
    });
}

/// A row of them hangs from the ceiling; later ones wear a collar and end in a plate of light.
void AddMonoliths(MonumentKit& kit, const FacilityBox& room, int count, const Style* slit, SeededStream& dice)
{
    constexpr float Share = 0.28f, Most = 4.5f, IntoCeiling = 0.25f, Spacing = 0.42f * 0.72f;
    const Vec3 size = room.Size(), middle = room.Center();
    const float height = std::min(Share * size.y, Most), half = std::min(Share * size.z, Most);
    for (int i = 0; i < count; ++i) {
        const float width = 0.75f + 0.4f * dice.Fraction(),
                    aside = Spacing * std::min(size.x, size.z) * (static_cast<float>(i) - static_cast<float>(count - 1) / 2);
        const Vec3 place{middle.x + aside, room.max.y - height / 2 + IntoCeiling, middle.z};
        kit.Box(place, NoTurn, {width, height / 2 + IntoCeiling, half}, i % 2 ? SteelMonolith : ObsidianMonolith);
        if (!slit)
            continue;
        kit.Box(place - 0.42f * height * Up, NoTurn, {1.45f * width, 0.35f, 0.7f * half}, SteelMonolith);
        kit.Box(place - (height / 2 + 0.15f) * Up, NoTurn, {0.45f * width, 0.15f, 0.45f * half}, *slit);
    }
}

/// A further one in a corner, unless it would bar the way from a door.
void AddCornerPendant(MonumentKit& kit, const Room& room, const Style& slit, SeededStream& dice)
{
    constexpr float FromWall = 3.25f, Height = 0.74f, Lowest = 5; // below the ceiling, or its two parts would not meet
    const FacilityBox& box = room.box;
    const bool right = dice.Coin(), front = dice.Coin();
    const Vec3 place{right ? box.max.x - FromWall : box.min.x + FromWall,
                     std::max(box.min.y + Height * box.Size().y, box.max.y - Lowest),
                     front ? box.max.z - FromWall : box.min.z + FromWall};
    if (NearDoor(room, place))
        return;
    kit.Box({place.x, box.max.y - 2, place.z}, NoTurn, {1.25f, 2.5f, 1.25f}, ObsidianMonolith);
    kit.Box(place, NoTurn, {0.95f, 1.6f, 0.95f}, SteelMonolith);
    kit.Box(place - 1.75f * Up, NoTurn, {0.45f, 0.2f, 0.45f}, slit);
}

} // namespace

void FacilityAbstraction::BuildIntrusions(SceneObject& root, const FacilityLayout& layout, int tier, uint32_t seed)
{
    constexpr int First = 2, WithCollars = 4, WithPendants = 5, MostRooms = 7;
    constexpr float CellSize = 0.5f, ShaderJitter = 0.7f, Weathering = 0.35f, Apart = 0.02f;
    if (tier < First)
        return;
    SceneObject& group = SceneObject::Create(fmt::format("ULMEC Monolith Abstractions (T{})", tier), root);
    SeededStream dice(seed ^ static_cast<uint32_t>(tier) * 7919);
    const Style& slit = SlitOfPlanet[std::min((tier - 1) / 3, 2)];
    const bool lastSector = (tier - 1) % 3 == 2;
    int rooms = std::min(tier + 2, MostRooms);
    for (const Room& room : layout.rooms) {
        if (!HasRoomForMonoliths(room))
            continue;
        if (rooms-- == 0)
            break;
        MonumentKit kit(fmt::format("Resonance Monolith T{} ({})", tier, NameOf(room.type)));
        AddMonoliths(kit, room.box, lastSector ? 3 : 2, tier >= WithCollars ? &slit : nullptr, dice);
        if ((tier >= WithPendants || lastSector) && room.box.shape == BoxShape::Box)
            AddCornerPendant(kit, room, slit, dice);
        VoxelWorld* world = kit.BuildWorld(room.sector ? *room.sector->contentRoot : group, Zero, NoTurn, CellSize, false, false,
                                           MonumentKit::MostVoxels, ShaderJitter, Weathering);
        if (!world)
            continue;
        world->Nudge({Apart, -Apart, Apart}); // else its faces and the ceiling's flicker through each other
        if (FacilityEmergency::Active()) {
            world->BackupPower = true;
            world->MarkAllDirty();
            world->RebuildDirtyNow();
        }
    }
}

} // namespace Korvane::Facility
