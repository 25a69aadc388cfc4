#pragma once
#include "game/enemies/UlmecSpawnerBeacon.h"
#include "game/enemies/UlmecTier.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/match/NetRules.h"
#include "game/match/SharedFacts.h"
#include "game/pilot/HitKind.h"
#include "game/run/LevelScars.h"
#include "game/voxels/CarveRules.h"

/// All that travels between the pilots of a match. Each message lists its fields once, in the order in which they travel. Two
/// stand elsewhere: `SectorWarp`, and what `Msg::Fire` carries, the shots of game/weapons/Shot.h.
namespace Korvane::Net {

using Gameplay::LevelScars::Scar;

class RemotePilot;

// ---- The room -----------------------------------------------------------------------------------------------------------------

struct Hello {
    static constexpr auto Kind = Msg::Hello;
    int32_t protocol = NetRules::Protocol;
    std::string version, name;
    Side side = Side::Solo;
    void Fields(auto& wire) { wire(protocol, version, name, Byte{side, Side::Neutral}); }
};

struct Welcome {
    static constexpr auto Kind = Msg::Welcome;
    uint8_t slot = 0; ///< the slot of the pilot who is greeted
    void Fields(auto& wire) { wire(Byte{slot, NetRules::MaxPilots - 1}); }
};

struct Refused {
    static constexpr auto Kind = Msg::Refused;
    std::string reason;
    void Fields(auto& wire) { wire(reason); }
};

struct SetSide {
    static constexpr auto Kind = Msg::SetSide;
    Side side = Side::Solo;
    void Fields(auto& wire) { wire(Byte{side, Side::Neutral}); }
};

struct MatchSettings {
    MatchMode mode = MatchMode::Arena;
    Arena arena = Arena::FusionVault;
    bool enemies = true, fullArsenal = true;
    void Fields(auto& wire)
    {
        wire(Byte{mode, MatchMode::CoopCampaign}, Byte{arena, Arena::SphereRotunda}, enemies, fullArsenal);
    }
};

/// One in the room.
struct Pilot {
    uint8_t slot = 0;
    uint64_t client = 0; ///< of the link; 0 for the host
    std::string name = "PILOT";
    Side side = Side::Solo;
    uint16_t kills = 0, deaths = 0;
    Ref<RemotePilot> avatar; ///< in the level; none for this machine's own pilot
    void Fields(auto& wire) { wire(slot, name, Byte{side, Side::Neutral}, kills, deaths); }
};

struct Roster {
    static constexpr auto Kind = Msg::Roster;
    MatchSettings settings;
    std::vector<Pilot> pilots;
    void Fields(auto& wire) { wire(settings, Few(pilots, NetRules::MaxPilots)); }
};

struct Launch {
    static constexpr auto Kind = Msg::Launch;
    MatchSettings settings;
    int32_t seed = 0;
    void Fields(auto& wire)
    {
        auto& [mode, arena, enemies, fullArsenal] = settings; // the seed travels in their midst
        wire(Byte{mode, MatchMode::CoopCampaign}, Byte{arena, Arena::SphereRotunda}, seed, enemies, fullArsenal);
    }
};

struct Notice {
    static constexpr auto Kind = Msg::Notice;
    std::string text;
    void Fields(auto& wire) { wire(text); }
};

struct Voice {
    static constexpr auto Kind = Msg::Voice;
    bool toAll = false;
    uint16_t seq = 0;
    std::span<const std::byte> packet;
    void Fields(auto& wire) { wire(toAll, seq, packet); }
};

// ---- Pilots -------------------------------------------------------------------------------------------------------------------

/// Where a craft is and how it fares.
struct PilotSnapshot {
    static constexpr auto Kind = Msg::PilotState;
    uint16_t seq = 0;
    Vec3 position{0};
    Quat rotation{1, 0, 0, 0};
    Vec3 velocity{0};
    float hull = 1, shield = 1; ///< shares
    bool dead = false;
    void Fields(auto& wire) { wire(seq, position, rotation, velocity, Share{hull}, Share{shield}, dead); }
};

struct Damage {
    static constexpr auto Kind = Msg::Damage;
    uint8_t victim = 0;
    float amount = 0;
    Vec3 from{0};
    Gameplay::HitKind by = Gameplay::HitKind::Bolt;
    void Fields(auto& wire) { wire(victim, Within{amount, 0, NetRules::MostDamage}, from, Byte{by, Gameplay::HitKind::Arc}); }
};

struct Died {
    static constexpr auto Kind = Msg::Died;
    uint8_t killer = Nobody;
    void Fields(auto& wire) { wire(killer); }
};

// ---- Enemies ------------------------------------------------------------------------------------------------------------------

struct EnemyPlace {
    uint16_t enemy = NoEnemy;
    Vec3 position{0};
    Quat rotation{1, 0, 0, 0};
    Gameplay::VoxelDroneAI::State state{};
    void Fields(auto& wire) { wire(enemy, position, rotation, Byte{state, Gameplay::VoxelDroneAI::State::Dead}); }
};
struct EnemyState {
    static constexpr auto Kind = Msg::EnemyState;
    static constexpr size_t Most = 38; ///< in a packet
    std::vector<EnemyPlace> places;
    void Fields(auto& wire) { wire(Few(places)); }
};

/// One that the level did not begin with.
struct EnemyMade {
    static constexpr auto Kind = Msg::EnemyMade;
    uint16_t enemy = NoEnemy;
    Gameplay::UlmecTier tier{};
    Vec3 at{0};
    Quat turn{1, 0, 0, 0};
    /// The last tier hunts in no match.
    void Fields(auto& wire) { wire(enemy, Byte{tier, Gameplay::UlmecTier::EyeCluster}, at, turn); }
};

struct EnemyShot {
    static constexpr auto Kind = Msg::EnemyShot;
    uint16_t enemy = NoEnemy;
    Vec3 at{0}, way{0};
    float speed = 0, harm = 0, ferocity = 0;
    void Fields(auto& wire) { wire(enemy, at, way, Within{speed, 1, 200}, Within{harm, 0, 100}, Within{ferocity, 0, 1.15f}); }
};

struct EnemyDead {
    static constexpr auto Kind = Msg::EnemyDead;
    uint16_t enemy = NoEnemy;
    void Fields(auto& wire) { wire(enemy); }
};

/// Enemies raised the alarm at that place, and the sectors around it turn red.
struct SectorAlarm {
    static constexpr auto Kind = Msg::SectorAlarm;
    Vec3 at{0};
    void Fields(auto& wire) { wire(at); }
};

/// A spawner warns, or something comes out of it.
struct SpawnerSign {
    static constexpr auto Kind = Msg::SpawnerSign;
    Vec3 face{0};
    Gameplay::UlmecSpawnerBeacon::Sign sign{};
    void Fields(auto& wire) { wire(face, Byte{sign, Gameplay::UlmecSpawnerBeacon::Sign::Pop}); }
};

// ---- What is shot away --------------------------------------------------------------------------------------------------------

struct CarveRecord {
    uint16_t enemy = NoEnemy;
    Vec3 a{0}, b{0}; ///< in the enemy's own frame
    float radius = 0, power = 0, hardnessCap = 0;
    Voxels::ShotKind shot{};
    void Fields(auto& wire)
    {
        wire(enemy, a, b, Within{radius, 0, Scar::Widest}, Within{power, 0, 1000}, Within{hardnessCap, 0, Scar::Hardest},
             Byte{shot, Voxels::ShotKind::Mega});
    }
};
struct Carve {
    static constexpr auto Kind = Msg::Carve;
    static constexpr size_t Most = 20; ///< in a packet
    std::vector<CarveRecord> carves;
    void Fields(auto& wire) { wire(Few(carves, Most)); }
};

/// All that a level has lost since it was built, for a machine that took longer to build it.
struct Scars {
    static constexpr auto Kind = Msg::Scars;
    static constexpr size_t Most = 200; ///< in a packet
    uint16_t level = 0;
    std::vector<Scar> holes;
    void Fields(auto& wire) { wire(level, Few(holes)); }
};

// ---- The campaign together ----------------------------------------------------------------------------------------------------

struct Built {
    static constexpr auto Kind = Msg::Built;
    uint16_t level = 0; ///< which stands on the sender's machine now
    void Fields(auto& wire) { wire(level); }
};

struct LevelFact {
    static constexpr auto Kind = Msg::Fact;
    uint16_t level = 0;
    SharedFacts::Fact fact;
    void Fields(auto& wire) { wire(level, fact); }
};

/// A guest leaves a level for another one.
struct Departure {
    static constexpr auto Kind = Msg::Departure;
    uint16_t level = 0;
    std::string scene, spawnId;
    uint8_t sector = 0;
    void Fields(auto& wire) { wire(level, scene, spawnId, sector); }
};

struct SharedLoot {
    static constexpr auto Kind = Msg::SharedLoot;
    std::string name;
    int32_t level = 0;
    void Fields(auto& wire) { wire(name, level); }
};

/// Tells a list that may be too long for one packet in several.
template <class T, class Tell> void InPackets(const std::vector<T>& all, size_t most, Tell tell)
{
    for (size_t first = 0; first < all.size(); first += most) {
        const auto part = std::span(all).subspan(first, std::min(most, all.size() - first));
        tell(std::vector(part.begin(), part.end()));
    }
}

} // namespace Korvane::Net
