#pragma once
#include "engine/core/Listed.h"
#include "game/doors/DoorLeaf.h"
#include "game/run/RunRecords.h"

#include <array>

namespace Korvane::Gameplay {

class PlayerVitals;
class ScanTarget;

/// Opens for a pilot who holds the keycard of its colour, and stays open.
class KeycardDoor : public Listed<KeycardDoor> {
public:
    static constexpr auto& Active = All;

    std::string doorId; ///< the run remembers the door by it
    KeycardColor requiredColor = KeycardColor::Blue;
    float openRadius = 9;

    /// `axis`: the way through, 0 for x. Without a shell the parent's terrain is taken.
    static KeycardDoor& Create(SceneObject& parent, const std::string& doorId, KeycardColor color, Vec3 center, int axis,
                               float width, float height, Voxels::VoxelWorld* shell);
    bool IsUnlocked() const { return unlocked; }
    bool OpensForPilot() const; ///< now, or once the pilot comes near

protected:
    void Update() override;

private:
    Routine SlideOpen();
    void SetOpenImmediate();
    void Place(float share);

    std::array<Facility::SciFiDoorMesh::Leaf, 2> leaves; ///< left, right
    float leafWidth = 0;
    Ref<PointLight> glow;
    Ref<ScanTarget> scan;
    Ref<PlayerVitals> vitals;
    bool unlocked = false, opening = false;
    float nextHintTime = -10;
};

} // namespace Korvane::Gameplay
