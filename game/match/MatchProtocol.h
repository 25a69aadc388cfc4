#pragma once
#include "game/net/NetBytes.h"

/// The messages between the pilots of a match. Each is its kind, its sender's slot, and the fields of that kind. Clients talk to
/// the host alone, which passes on everything that others must see.
namespace Korvane::Net {

enum class Msg : uint8_t {
    Hello,
    Welcome,
    Refused,
    SetSide,
    Roster,
    Launch,
    Built,
    Notice,
    PilotState,
    Fire,
    Carve,
    Damage,
    Died,
    EnemyState,
    EnemyShot,
    EnemyDead,
    Voice,
    SectorWarp,
    SharedLoot,
    Fact,
    Departure,
    EnemyMade,
    Scars,
    SectorAlarm,
    SpawnerSign,
    Count
};
enum class Side : uint8_t { Solo, Cyan, Gold, Neutral };
enum class MatchMode : uint8_t { Arena, CoopCampaign };
enum class Arena : uint8_t { Facility, FusionVault, TurbineBasilica, SphereRotunda };
enum class FireKind : uint8_t { Bolt, Missile, Boom, Steer, Rail, Cut, Arc };

inline constexpr int Sides = 4, Arenas = 4;
inline constexpr uint8_t Nobody = 255; ///< no slot
inline constexpr uint16_t NoEnemy = 0xFFFF;

inline ByteWriter Begin(Msg kind, uint8_t from) { return ByteWriter().Put(static_cast<uint8_t>(kind)).Put(from); }

/// One of Messages.h.
template <class Message> ByteWriter Pack(const Message& message, uint8_t from) { return Begin(Message::Kind, from).Put(message); }

} // namespace Korvane::Net
