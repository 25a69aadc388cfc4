#pragma once
#include "game/vault/AncientFusionVaultBuilder.h"
#include "game/vault/FusionVaultAtmosphere.h"

namespace Engine {
class SpotLight;
}
namespace Korvane::Gameplay {
class ExtractionDoor;
class MissionController;
} // namespace Korvane::Gameplay

/// The stages in which a vault is built. AncientFusionVaultBuilder.cpp calls them in their order, on which results depend.
namespace Korvane::Monuments::AncientFusionVaultBuilder {

/// One of the halls that a vault may have.
struct Hall {
    using Stage = void(SceneObject& root, Report& R);

    const char* name;
    FusionVaultAtmosphere::Ambient ambient;
    SpotLight& (*light)(SceneObject& root, Report& R); ///< returns its key light
    Stage *shell, *ceiling, *interior;
};
extern const Hall FusionHall, TurbineBasilica, SphereRotunda;

SpotLight& LightFusionHall(SceneObject& root, Report& R);
SpotLight& LightTurbineBasilica(SceneObject& root, Report& R);
SpotLight& LightSphereRotunda(SceneObject& root, Report& R);

/// The basilica is parted by walls: its escape route goes through their doors.
void LeadOutOfNave(VaultBranches::Layout& layout);

void BuildVault(SceneObject& root, Report& R); ///< above the ceiling, in all halls
/// Height on its walls, above the ways into the wings, which open at another place in each vault.
inline constexpr float OverDoorways = VaultBranches::FacilityFloor + 10;
void BuildSpire(SceneObject& root, Report& R, bool campaignMode);
void BuildProceduralSpire(SceneObject& root, Report& R); ///< in its place when no model was found; without a core
void BuildBranches(SceneObject& root, Report& R, bool campaignMode);

// Ways in.
void BuildEntry(SceneObject& root, Report& R);
void BuildCampaignArrivalBay(SceneObject& root, Report& R);
void BuildRingArrival(SceneObject& root, Report& R);
bool OnRing(const Report& R); ///< the campaign's pilots arrive on the ring, not in the bay above the ceiling
Vec3 ArrivalPoint(const Report& R);

// What makes one level of all pieces.
void MarkTunnelMouths(SceneObject& root, const Report& R);
void SolidWalls(SceneObject& root);      ///< only near tunnel mouths they can be shot open
void SeatPiecesApart(SceneObject& root); ///< pieces that overlap would flicker
void SealOpenAir(SceneObject& root, Report& R);

void PlaceVaultConduitCables(SceneObject& root, const Report& R);
void SpawnDrones(SceneObject& root, Report& R, bool campaignMode);

// The way out.
Gameplay::ExtractionDoor* SealDoor(SceneObject& root, const VaultBranches::Layout& layout);
/// An ambush on the escape route, and rubble across it.
void Breakout(SceneObject& root, const VaultBranches::Layout& layout, Gameplay::MissionController& mission);

} // namespace Korvane::Monuments::AncientFusionVaultBuilder
