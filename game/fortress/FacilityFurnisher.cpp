#include "game/fortress/FacilityFurnisher.h"

#include "game/campaign/KeycardDoor.h"
#include "game/fortress/GeneratedLayout.h"
#include "game/pilot/ScanTarget.h"

// Rooms. The halls are in FacilityFurnisherHalls.cpp.
namespace Korvane::Facility {

using namespace Gameplay;
using enum UlmecTier;

namespace {

bool IsWide(const GenRoom& room) { return room.cellMin.x < room.cellMax.x || room.cellMin.z < room.cellMax.z; }
bool IsTall(const GenRoom& room) { return room.cellMin.y < room.cellMax.y; }

bool HasFlatCeiling(const FacilityBox& box)
{
    return box.shape == BoxShape::Box || box.shape == BoxShape::Octagon || box.shape == BoxShape::HexTunnel ||
           box.shape == BoxShape::Cylinder;
}

} // namespace

FacilityFurnisher::Stage FacilityFurnisher::StageOf(int room) const
{
    const auto at = std::ranges::find(plan.path, room);
    const int count = static_cast<int>(plan.path.size());
    return {at == plan.path.end() ? -1 : static_cast<int>(at - plan.path.begin()), (count - 2) / 2, count - 2};
}

UlmecTier FacilityFurnisher::Pick()
{
    struct Odds {
        float first, second; // draws below the first give the first kind, and so on
        Tier kinds[3];
    };
    constexpr Odds ByToughness[] = {{0.35f, 0.85f, {Scout, Stalker, Sentinel}},
                                    {0.2f, 0.65f, {Scout, Stalker, Sentinel}},
                                    {0.45f, 0.85f, {Stalker, Sentinel, Archon}}};
    const Odds& odds = ByToughness[std::clamp(Toughness(), 1, 3) - 1];
    const float drawn = dice.Fraction();
    return odds.kinds[(drawn >= odds.first) + (drawn >= odds.second)];
}

void FacilityFurnisher::AddArmory(const RoomSite& site, Vec3 at, int rack)
{
    using enum Weapons::UpgradeId;
    constexpr Weapons::UpgradeId BySector[3][2] = {{Arc, Quad}, {Rail, Cutter}, {Rail, Arc}};
    site.AddArmory(at, fmt::format("{}_rack{}", LevelId(), rack), BySector[std::clamp(plan.sector, 1, 3) - 1][rack]);
}

// ---- Locks ----------------------------------------------------------------------------------------------------------

void FacilityFurnisher::PlaceLocks()
{
    std::array<char, 3> letters{'a', 'a', 'a'}; // further doors of a colour are told apart by one
    for (const bool loops : {false, true})
        for (const GenLink& link : plan.links) {
            if (link.lockColour < 0 || link.loop != loops)
                continue;
            std::string id = fmt::format("{}_door{}", LevelId(), link.lockColour);
            if (loops)
                id += ++letters[link.lockColour];
            KeycardDoor::Create(level.root, id, static_cast<KeycardColor>(link.lockColour), link.doorCenter, link.Axis(),
                                link.doorWidth, link.doorHeight, nullptr);
        }
    for (int i = 0; i < static_cast<int>(plan.rooms.size()); ++i)
        if (plan.rooms[i].role == GenRole::Key)
            PlaceKeycard(plan.rooms[i], i);
}

void FacilityFurnisher::PlaceKeycard(const GenRoom& room, int index)
{
    constexpr float Height = 3.5f, ToPedestals = 4.5f;
    const RoomSite site(level, index);
    keys[room.key] = site.Floor(Height);
    std::vector<Vec3> pedestals;
    for (const float z : {-ToPedestals, ToPedestals})
        for (const float x : {-ToPedestals, ToPedestals})
            pedestals.push_back(site.Floor() + Vec3{x, 0, z});
    level.PlaceKeycard(index, static_cast<KeycardColor>(room.key), keys[room.key], fmt::format("lock_{}_{}", LevelId(), room.key),
                       pedestals);
}

// ---- Rooms ----------------------------------------------------------------------------------------------------------

void FacilityFurnisher::FurnishRooms()
{
    for (int i = 0; i < static_cast<int>(plan.rooms.size()); ++i)
        FurnishRoom(i);
}

void FacilityFurnisher::FurnishRoom(int index)
{
    const RoomSite site(level, index);
    const GenRoom& room = plan.rooms[index];
    if (index == plan.giant)
        return FurnishGiantHall(site);
    if (index == plan.hall)
        return FurnishMachineHall(site);
    switch (room.role) {
    case GenRole::Cache: return FurnishCache(site);
    case GenRole::Secret: return FurnishSecret(site);
    case GenRole::Key: return FurnishKeyRoom(site, room);
    case GenRole::Path: return FurnishPath(site, room, StageOf(index));
    default: return;
    }
}

void FacilityFurnisher::FurnishCache(const RoomSite& site)
{
    site.AddEnemy(Pick(), site.OpenPoint(1, 5));
    site.AddEnemy(Pick(), site.OpenPoint(5, 6));
    site.AddCache(site.OpenPoint(3, 3));
    level.AddShard(site.OutOfFurniture(site.OpenPoint(7, 4)));
}

void FacilityFurnisher::FurnishSecret(const RoomSite& site)
{
    const Vec3 shard = site.OutOfFurniture(site.OpenPoint(0, 4));
    level.AddShard(shard);
    site.AddCache(site.OpenPoint(4, 3));
    site.AddProtector(Sentinel, shard, site.OpenPoint(2, 6));
    ScanTarget::Create(site.root, shard, ScanKind::Vault,
                       fmt::format("SECRET VAULT {}", static_cast<char>('A' + secrets++ % 26)));
}

void FacilityFurnisher::FurnishKeyRoom(const RoomSite& site, const GenRoom& room)
{
    const auto color = static_cast<KeycardColor>(room.key);
    const Vec3 key = keys[room.key];
    const bool blue = color == KeycardColor::Blue, gold = color == KeycardColor::Gold;
    site.AddProtector(Sentinel, key, site.OpenPoint(1, 6));
    site.AddProtector(blue ? Stalker : gold && plan.sector > 1 ? Archon : Sentinel, key, site.OpenPoint(5, 7));
    if (gold)
        site.AddProtector(Stalker, key, site.OpenPoint(3, 5));
    site.AddSpawner(blue ? std::vector{Scout, Stalker} : std::vector{Stalker, Sentinel});
    if (!blue && !IsTall(room))
        site.AddBeam({key.x, site.Box().max.y - 1, key.z}, gold ? Right : Forward, 44, 1.9f, 0.3f * static_cast<float>(room.key));
    site.AddCache(site.OpenPoint(7, 2.5f));
}

void FacilityFurnisher::FurnishPath(const RoomSite& site, const GenRoom& room, Stage stage)
{
    const bool first = stage.IsFirst();
    const int quota = !first && GeneratedLayout::IsBig(room) ? 3 : 2;
    bool cabled = false;
    for (int placed = FurnishSpots(site, room, stage, quota, cabled); placed < quota; ++placed) {
        Vec3 at = site.OpenPoint(2 * placed + 1, 1.5f * static_cast<float>(placed) + 4);
        site.LiftOverProps(at);
        site.AddEnemy(first ? Scout : Pick(), at);
    }
    if (first || stage.IsMiddle())
        AddArmory(site, site.OpenPoint(0, 3), first ? 0 : 1);
    const bool pressed = AddPress(site, room, stage), aside = pressed && room.cellMin.x < room.cellMax.x; // of its way
    if (stage.index % 2 == 0)
        site.AddCache(site.OpenPoint(aside ? 2 : 4, 3));
    if (stage.IsLast())
        level.AddShard(site.OutOfFurniture(site.OpenPoint(6, 6)));
    if (!pressed && !cabled && !IsTall(room) && stage.index % 3 == 0 && HasFlatCeiling(site.Box()))
        site.AddConduit(site.Floor());
}

/// What the room's piece asks for; answers with the number of enemies.
int FacilityFurnisher::FurnishSpots(const RoomSite& site, const GenRoom& room, Stage stage, int quota, bool& cabled)
{
    using LevelPieces::SpotKind;
    constexpr int MostSpawners = 3;
    int placed = 0;
    bool cached = false;
    if (room.piece < 0)
        return 0;
    for (const LevelPieces::Spot& spot : LevelPieces::All[room.piece].spots) {
        std::optional<Vec3> at = LevelPieces::Place(site.Box(), spot);
        if (!at)
            continue;
        if (spot.kind == SpotKind::Enemy && placed <= quota && site.LiftOverProps(*at)) {
            const Tier wanted = spot.tier == Archon && Toughness() <= 2 ? Sentinel : spot.tier;
            site.AddEnemy(stage.IsFirst() ? Scout : wanted, *at);
            ++placed;
        } else if (spot.kind == SpotKind::Spawner && stage.index >= 3 && spawnerSpots < MostSpawners) {
            site.AddSpawner({Scout, spot.tier});
            ++spawnerSpots;
        } else if (spot.kind == SpotKind::Cache && !std::exchange(cached, true) && stage.index > 0 && stage.index % 2 == 1) {
            site.AddCache(*at);
        } else if (spot.kind == SpotKind::Cable && stage.index >= 2 && !IsTall(room) && HasFlatCeiling(site.Box())) {
            site.AddConduit(*at);
            cabled = true;
        }
    }
    return placed;
}

/// A block that slams across a wide room.
bool FacilityFurnisher::AddPress(const RoomSite& site, const GenRoom& room, Stage stage)
{
    constexpr float Height = 6, Stroke = 6;
    constexpr Vec3 Swept{3.75f, 6, 9.25f};
    const bool alongZ = room.cellMin.x < room.cellMax.x;
    const Vec3 middle = site.Floor(Height), reach = (alongZ ? Forward : Right) * Stroke;
    if (presses >= (stage.index <= stage.half ? 1 : 2) || !IsWide(room) || stage.index < 2 ||
        !site.IsFreeOfEnemies(Bounds::Around(middle, alongZ ? Swept : Vec3{Swept.z, Swept.y, Swept.x})))
        return false;
    site.AddCrusher(middle - reach, middle + reach, 2.7f, 0.4f);
    ++presses;
    return true;
}

} // namespace Korvane::Facility
