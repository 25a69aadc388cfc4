#pragma once
#include "content/models/VoxelModel.h"

namespace Korvane::Content {

/// The pilot's breach quad-drone: 3.2 m across, four ducted fans about an armoured hull with one green eye.
VoxelModel PlayerShip();

/// The mother ship: 47 m of armour over a comb in which 54 of those drones wait. Stands on its legs.
VoxelModel PlayerDropship();

VoxelModel UlmecScout();
VoxelModel UlmecStalker();
VoxelModel UlmecSentinel();
VoxelModel UlmecArchon();
VoxelModel UlmecFusionBoss();
VoxelModel UlmecHiveMother();

/// 34 m of pump about a glowing heart. Stands in the pit of a server cathedral.
VoxelModel WaterPumpTower();

/// The three spires that hang in fusion vaults, 166 m from roof to tip.
VoxelModel FusionSpire();
VoxelModel FusionTurbine();
VoxelModel FusionCradle();

} // namespace Korvane::Content
