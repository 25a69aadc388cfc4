#pragma once
#include "game/vault/AncientFusionVaultBuilder.h"

namespace Engine {
class SpotLight;
}
namespace Korvane::Gameplay {
class ExtractionDoor;
class MissionController;
} // namespace Korvane::Gameplay

/// The stages in which a vault is built. AncientFusionVaultBuilder.cpp calls them in their order, on which results depend.
namespace Korvane::Monuments::AncientFusionVaultBuilder {

// The three halls. Each lights itself first and returns its key light.
SpotLight& BuildLighting(SceneObject& root, Report& R);
void BuildShell(SceneObject& root, Report& R);
void BuildCeiling(SceneObject& root, Report& R);
void BuildSump(SceneObject& root, Report& R);

SpotLight& BuildLightingVariant2(SceneObject& root, Report& R);
void BuildShellVariant2(SceneObject& root, Report& R);
void BuildCeilingVariant2(SceneObject& root, Report& R);
void BuildInteriorVariant2(SceneObject& root, Report& R);
void BuildSumpVariant2(SceneObject& root, Report& R);

/// The second hall is parted by walls: its escape route goes through their doors.
void LeadOutOfNave(VaultBranches::Layout& layout);

SpotLight& BuildLightingVariant3(SceneObject& root, Report& R);
void BuildShellVariant3(SceneObject& root, Report& R);
void BuildCeilingVariant3(SceneObject& root, Report& R);
void BuildInteriorVariant3(SceneObject& root, Report& R);
void BuildSumpVariant3(SceneObject& root, Report& R);

void BuildVault(SceneObject& root, Report& R); ///< above the ceiling, in all halls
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
