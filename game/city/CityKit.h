#pragma once
#include "game/building/MonumentKit.h"
#include "game/city/FloatingCityBuilder.h"
#include "game/power/AlarmLamps.h"
#include "game/props/PropSpec.h"

#include <optional>

namespace Engine {
class Material;
class MeshRenderer;
class PointLight;
} // namespace Engine
namespace Korvane::Monuments {
struct FloatingCityBlueprint;
}

/// Everything that the steps of the city's builder share: styles, masses from the blueprint, lamps, beacons and boxes of light.
namespace Korvane::Monuments::FloatingCityBuilder {

/// A city while it is built. Steps add to it, and later ones build on what earlier ones left.
struct City {
    SceneObject& root;
    Report& report;
    Gameplay::FloatingCityMission& mission;
    const FloatingCityBlueprint* blueprint; ///< none: only what code builds
    Facility::AlarmLamps lamps;
    std::vector<Ref<SceneObject>> detachableRoots; ///< platforms whose details fall with them
};

namespace Styles {
using Style = MonumentKit::Style;
using Cell = Voxels::VoxelType;

// Its darkest masses still answer a lamp: obsidian shows nothing but a hole in the evening sky.
inline constexpr Style Dark =
    Style::Make(MonumentPattern::Recess, Cell::MonolithDark, Cell::LatticeAmber, Cell::MonolithDark, Cell::Obsidian);
inline constexpr Style Charcoal =
    Style::Make(MonumentPattern::Recess, Cell::MonolithDark, Cell::LatticeAmber, Cell::Charcoal, Cell::Obsidian);
inline constexpr Style Steel =
    Style::Make(MonumentPattern::Solid, Cell::Charcoal, Cell::LatticeAmber, Cell::Obsidian, Cell::Obsidian);
inline constexpr Style LightPanel =
    Style::Make(MonumentPattern::Solid, Cell::PanelLight, Cell::LatticeAmber, Cell::Obsidian, Cell::Obsidian);
} // namespace Styles
const MonumentKit::Style& StyleForId(int styleId);

/// How a mass is made of cells. Without `wear` its colours are even.
struct Mass {
    float voxelSize = 0.5f;
    bool hollowCore = false; ///< only its shell can be shot away
    bool wear = true;
};
/// Stands at the parent's own place and turn; none for an empty kit.
Voxels::VoxelWorld* BuildMass(City& city, SceneObject& parent, const MonumentKit& kit, const Mass& how);
/// A zone's boxes, those with a hollow core or the others; only those whose middle lies within `filter`, if there is one.
Voxels::VoxelWorld* BuildWorldFromZone(City& city, const std::string& name, int zone, bool hollowBoxes, const Mass& how,
                                       const std::optional<Bounds>& filter = {});

PointLight& AddPointLight(SceneObject& parent, const std::string& name, Vec3 localPos, Color color, float intensity, float range);
void AddRedBeacon(SceneObject& parent, const std::string& name, Vec3 localPos, float size, float phase);
MeshRenderer& AddEmissiveBox(SceneObject& parent, const std::string& name, Vec3 localPos, Vec3 scale,
                             const std::shared_ptr<Material>& material);
/// A flattened ball of light around what can't be shot yet.
SceneObject& AddShield(SceneObject& parent, const std::string& name, Vec3 center, Vec3 scale);
const std::shared_ptr<Material>& SharedAmber();
const std::shared_ptr<Material>& SharedPurple();

// ---- The steps, in their order ------------------------------------------------------------------------------------------
void BuildCentralCitadel(City& city);
void BuildSpireAndMissionCore(City& city);
void BuildLowerColumnAndCraneDomes(City& city);
void BuildMainArms(City& city);
void BuildExtraArms(City& city);

// ---- Pieces that several steps place ------------------------------------------------------------------------------------
struct Dome {
    std::string name;
    Vec3 origin; ///< in its parent
    float radius;
    bool isMainObjective = false;
    std::vector<Ref<MeshRenderer>> conduits; ///< cables that lead to its virus
    int seedOffset = 0;

    float CellSize() const { return isMainObjective ? 0.5f : 0.65f; }
};
void BuildForestDome(City& city, SceneObject& parent, const Dome& dome);
void BuildDomeShellPanes(SceneObject& parent, float radius, float deckY, float domeHeight, bool underConstruction, float turn);
void BuildUnderConstructionDome(City& city, const std::string& name, Vec3 origin, float radius, float turn);
void BuildAirlockTube(City& city, SceneObject& arm, const std::string& tag, float z, float roofY, float topY);
void BuildDetachablePlatform(City& city, SceneObject& arm, const std::string& tag, Vec3 neckStart, float side);
void BuildWingA2Detachable(City& city);
void SpawnVolatileFuelCanister(City& city, SceneObject& parent, Vec3 floorLocal);
Voxels::VoxelWorld* PlaceProp(City& city, SceneObject& parent, Facility::PropKind kind, int variant, Vec3 floorLocal, float yaw);

} // namespace Korvane::Monuments::FloatingCityBuilder
