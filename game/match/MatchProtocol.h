#pragma once
#include "game/net/NetBytes.h"

/// What pilots of a match tell each other. A message is its kind, its sender's slot, and what belongs to the kind. Clients talk
/// to the host alone, which passes on what others must see.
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
    Count
};
enum class Side : uint8_t { Solo, Cyan, Gold, Neutral };
enum class MatchMode : uint8_t { Arena, CoopCampaign };
enum class Arena : uint8_t { Facility, FusionVault, TurbineBasilica, SphereRotunda };
enum class FireKind : uint8_t { Bolt, Missile, Boom, Steer, Rail, Cut, Arc };

inline constexpr int Sides = 4, Modes = 2, Arenas = 4;
inline constexpr uint8_t Nobody = 255; ///< no slot
inline constexpr uint16_t NoEnemy = 0xFFFF;

inline ByteWriter Begin(Msg kind, uint8_t from) { return ByteWriter().Put(static_cast<uint8_t>(kind)).Put(from); }

/// Where a craft is and how it fares.
struct PilotSnapshot {
    uint16_t seq = 0;
    Vec3 position{0};
    Quat rotation{1, 0, 0, 0};
    Vec3 velocity{0};
    float hull = 1, shield = 1; ///< shares
    bool dead = false;

    void Write(ByteWriter& to) const
    {
        to.Put(seq).Put(position).Put(rotation).Put(velocity).PutShare(hull).PutShare(shield).Put(dead);
    }
    static PilotSnapshot Read(NetReader& from)
    {
        PilotSnapshot read;
        read.seq = from.Read<uint16_t>();
        read.position = from.Point();
        read.rotation = from.Turn();
        read.velocity = from.Point();
        read.hull = from.Share();
        read.shield = from.Share();
        read.dead = from.Flag();
        return read;
    }
};

} // namespace Korvane::Net
