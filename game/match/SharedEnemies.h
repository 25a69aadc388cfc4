#pragma once
#include "engine/core/Math.h"
#include "engine/core/Ref.h"
#include "game/match/Messages.h"

#include <functional>
#include <set>
#include <vector>

namespace Engine {
class SceneObject;
}

namespace Korvane::Net {

/// The enemies of a level. The host thinks for all of them; on other machines they are moved as it says. All build the same ones
/// in the same order, so a number names an enemy everywhere. Those that come later are made by the host, and then by the others.
class SharedEnemies {
public:
    using Enemies = std::vector<Ref<Gameplay::VoxelDroneAI>>;
    using Send = std::function<void(const ByteWriter&)>;

    explicit SharedEnemies(Send toOthers) : send(std::move(toOthers)) {}

    // ---- From level to level ------------------------------------------------------------------------------------------------
    void Leave(); ///< what is heard from now on is of the next level
    void Register(SceneObject& level, uint16_t levelNumber, bool areWanted);
    void CatchUp(); ///< with what others have heard while this machine built the level

    const Enemies& All() const { return all; }
    auto begin() const { return all.begin(); }
    auto end() const { return all.end(); }
    int Alive() const;
    float LayoutChecksum() const;
    const std::set<uint16_t>& Fallen() const { return fallen; }
    uint16_t NumberOf(const Gameplay::VoxelDroneAI* drone) const; ///< `NoEnemy` for none of them
    Gameplay::VoxelDroneAI* Find(uint16_t number) const;

    // ---- What happens here --------------------------------------------------------------------------------------------------
    void OnMade(Gameplay::VoxelDroneAI& drone, Gameplay::UlmecTier tier);
    void OnFired(const SceneObject* owner, Vec3 at, Vec3 way, float speed, float harm, float ferocity) const;
    void OnKilled(const Gameplay::VoxelDroneAI& drone);
    void SendState() const;
    void Move(); ///< where the host has them

    // ---- What others say ----------------------------------------------------------------------------------------------------
    void HearMade(const EnemyMade& made);
    void HearSign(const SpawnerSign& heard) const;
    void HearAlarm(const SectorAlarm& alarm) const;
    void HearShot(const EnemyShot& shot) const;
    void HearState(const EnemyState& heard);
    bool HearDead(uint16_t number); ///< false: it was known

private:
    struct Track {
        Vec3 position{0}, velocity{0};
        Quat rotation{1, 0, 0, 0};
        float at = 0;
        bool known = false;
    };

    /// Only the host's word counts for enemies: the link tells the host which pilot speaks, and guests accept such messages from
    /// the host alone.
    void Tell(const auto& message) const { send(Pack(message, Nobody)); }
    void Add(Gameplay::VoxelDroneAI* drone);
    void MakeLate();
    void Fell(uint16_t number) const;

    Send send;
    Enemies all;
    std::vector<Track> tracks;   ///< one for each
    uint16_t first = 0;          ///< number of the first one
    std::set<uint16_t> fallen;   ///< also in a level that others have built and this machine has not
    std::vector<EnemyMade> late; ///< not here yet
    Ref<SceneObject> level;      ///< none until all of it is ready
};

} // namespace Korvane::Net
