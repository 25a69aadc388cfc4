#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <string>
#include <vector>

namespace Engine {
class AudioSource;
class LineRenderer;
class Material;
class PointLight;
} // namespace Engine
namespace Korvane::Voxels {
class VoxelWorld;
}
namespace Korvane::Weapons {
class IBlastTarget;
}

namespace Korvane::Gameplay {

class PlayerVitals;

/// High voltage where something live was torn open: a glowing knot on a surface, and a bolt that leaps from it to walls, to
/// drones and to the pilot. It dies down within seconds. Two arcs that see each other join into one bolt, which hurts twice
/// as much.
///
/// How its bolts leap is in ElectricalArcBolts.cpp, what makes arcs in ElectricalArcSources.cpp. A cut conduit also takes the
/// power from all around (PowerOutage.cpp).
class ElectricalArcHazard : public Component {
public:
    static constexpr float Duration = 8, SpawnerDuration = 10, FadeSeconds = 0.6f;
    static constexpr float ShockInterval = 0.35f, ShipDamage = 10;
    static constexpr float ShockRadius = 11, KillRadius = 17; ///< metres; of its first pulse, which kills one drone
    static constexpr float LeapReach = 8, BigReach = 13;
    static constexpr float JoinRadius = 20, JoinedSegmentRadius = 2.4f;
    static constexpr int MaxActive = 8, MaxWithCableEnds = 10;
    static constexpr float SmallScale = 0.45f;
    static constexpr Color ArcColor{0.28f, 0.85f, 1, 1}, ArcCoreColor{0.86f, 0.97f, 1, 1};

    inline static std::vector<Ref<ElectricalArcHazard>> Active; ///< entries may have gone
    static void ResetStatics();

    // ---- What makes arcs --------------------------------------------------------------------------------------------
    /// A hit cut a conduit: both ends where the current leaps out, and the middle of the hole.
    static void ConduitCut(Vec3 endA, Vec3 endB, Vec3 craterCenter);
    static void Spawn(Vec3 worldPos);
    /// Shows an arc that reaches from the conduit to the pilot whom it killed.
    static void LeapToDeadPilot(Vec3 conduit);
    static void SpawnSeveredCableEndpoints(Vec3 endA, Vec3 endB, Vec3 craterCenter);
    /// Out of something that blew up, seated on what lies toward a direction. None where another such arc burns within
    /// `cluster` metres.
    static void FromWreck(Vec3 worldPos, Vec3 toward, float cluster, float reach = 8);
    static void FromSpawner(Vec3 face, Vec3 outward);
    static bool OnHeap(Vec3 above, float seconds, int most); ///< false: so many burn on the heap already
    /// None where another one already burns, or when there are too many.
    static ElectricalArcHazard* Discharge(Vec3 worldPos, float seconds, int bolts, bool small);

    // ---- Power outages ----------------------------------------------------------------------------------------------
    static constexpr float BlackoutHorizRadius = 16.5f, BlackoutVertRadius = 8;

    /// Lamps and glowing trims go out for good, as far as the current finds a way through open air.
    static void TriggerLocalPowerOutage(Vec3 origin);
    static bool IsLocalCorridorReachable(Vec3 origin, Vec3 nudgedOrigin, Vec3 target);
    static bool IsLocalCorridorReachable(Vec3 origin, Vec3 target);
    /// A point in a wall comes out of it, if the wall is thin there.
    static Vec3 NudgeIntoOpenAir(Vec3 p);

    static constexpr float CableThickness = 0.75f; ///< metres
    /// A cable between two places, up to 12 m long, that is live inside.
    static Voxels::VoxelWorld& CreateConduitCable(SceneObject& parent, Vec3 a, Vec3 b);
    inline static std::vector<Ref<PointLight>> CableBeacons; ///< the lamps on all cables; entries may have gone

    // ---- One arc ----------------------------------------------------------------------------------------------------
    Vec3 Root() const; ///< where its bolts begin
    float BoltLength() const;
    bool IsJoined() const { return joinedPartner != nullptr; }
    float Size() const { return size; }

protected:
    void Created() override;
    void Update() override;
    void Destroyed() override;

private:
    struct Lash {
        Ref<LineRenderer> line;
        Vec3 end{0}, side{0}; ///< the side it leans to
        float nextLeap = 0;
    };

    static ElectricalArcHazard& Create(const char* name, Vec3 worldPos, float seconds, int bolts);
    static ElectricalArcHazard* DischargeEndpoint(Vec3 worldPos);
    static bool SparkCableEnd(Vec3 end, Vec3 craterCenter);
    bool Covers(Vec3 worldPos, int bolts, bool small) const;
    void Configure(float seconds, int bolts);
    void ConfigureFuelPod();
    void Shrink();
    void SeatOn(Vec3 toward, float reach);
    void Seat();

    float Strength() const;
    void Shine(float strength);
    void Spit() const;

    // Targets
    static bool HasClearLos(Vec3 from, Vec3 to, const SceneObject* target = nullptr);
    float DistanceToPilot() const; ///< infinite when it cannot reach him, 0 in the way of a joined bolt
    std::vector<Weapons::IBlastTarget*> DronesWithin(float radius) const; ///< live ones in sight, nearest first
    void Shock();
    void Kill(Weapons::IBlastTarget& drone, const std::string& notice) const;
    void Join();
    void Unjoin();

    // Its bolts
    LineRenderer& AddBolt(const std::string& name);
    void UpdateBolts(float strength);
    void Reshape();
    void Aim();
    Vec3 LeapPoint(float reach, Vec3 side) const;
    void Draw(LineRenderer& line, Vec3 to) const;

    float elapsed = 0, duration = Duration;
    float size = 1, leapReach = LeapReach;
    bool fromPod = false, onHeap = false, fromSpawner = false;
    float nextShock = 0, nextSpark = 0; ///< game time
    bool didKillNearest = false;
    float holdsPilotUntil = 0; ///< seconds of its life, during which it still burns at a pilot who is dead

    Ref<PlayerVitals> ship;
    Ref<SceneObject> coreOrb;
    Ref<PointLight> arcLight;
    Ref<AudioSource> arcLoop;

    bool seated = false; ///< on `root`
    Vec3 seatFrom{0}, seatToward{0}, root{0};
    float seatReach = 0;

    Ref<ElectricalArcHazard> joinedPartner;
    bool isJoinSecondary = false; ///< the other one draws the bolt between them

    std::shared_ptr<Material> boltMat;
    Ref<LineRenderer> bolt;
    std::vector<Lash> lashes;
    Vec3 end{0}, leap{0}, snapTarget{0};
    float nextShape = 0, nextLeap = 0, strikeUntil = 0; ///< seconds of its life
};

} // namespace Korvane::Gameplay
