#include "game/city/CityKit.h"

#include "engine/render/Light.h"
#include "engine/render/MeshRenderer.h"
#include "game/city/FloatingCityBlueprint.h"
#include "game/city/RedBeaconFlasher.h"
#include "game/fx/KorvaneMaterials.h"
#include "game/props/FacilityProps.h"
#include "game/voxels/HollowCoreUtility.h"

namespace Korvane::Monuments::FloatingCityBuilder {

using Voxels::VoxelWorld;

const MonumentKit::Style& StyleForId(int styleId)
{
    return styleId == 2 ? Styles::Charcoal : styleId == 4 ? Styles::LightPanel : Styles::Dark;
}

VoxelWorld* BuildMass(City& city, SceneObject& parent, const MonumentKit& kit, const Mass& how)
{
    constexpr int Shell = 2; // cells
    if (kit.Count() == 0)
        return nullptr;
    VoxelWorld* world = kit.BuildWorld(parent, parent.Pose().Position(), parent.Pose().Rotation(), how.voxelSize, true, false,
                                       MonumentKit::MostVoxels, how.wear ? 0.45f : 0, how.wear ? 0.3f : 0);
    if (!world)
        return nullptr;
    if (how.hollowCore)
        Voxels::HollowCoreUtility::StampHollowCore(*world, Shell, false);
    city.report.worlds.push_back(world);
    return world;
}

VoxelWorld* BuildWorldFromZone(City& city, const std::string& name, int zone, bool hollowBoxes, const Mass& how,
                               const std::optional<Bounds>& filter)
{
    constexpr float Thinnest = 0.2f; // half of it
    if (!city.blueprint)
        return nullptr;
    MonumentKit kit(name);
    for (const auto& box : city.blueprint->tier1Boxes) {
        const Vec3 center = (box.min + box.max) * 0.5f, half = (box.max - box.min) * 0.5f;
        if (box.zone == zone && box.isHollowCore == hollowBoxes && (!filter || filter->Contains(center)) &&
            glm::all(glm::greaterThanEqual(half, Vec3{Thinnest})))
            kit.Box(center, NoTurn, half, StyleForId(box.styleId));
    }
    return BuildMass(city, city.root, kit, how);
}

namespace {

SceneObject& Place(SceneObject& parent, const std::string& name, Vec3 localPos)
{
    SceneObject& object = SceneObject::Create(name, parent);
    object.Pose().SetLocalPosition(localPos);
    return object;
}

MeshRenderer& Show(SceneObject& object, const std::shared_ptr<Mesh>& mesh, const std::shared_ptr<Material>& material)
{
    auto& picture = object.Add<MeshRenderer>();
    picture.mesh = mesh;
    picture.material = material;
    picture.castsShadows = false;
    return picture;
}

} // namespace

PointLight& AddPointLight(SceneObject& parent, const std::string& name, Vec3 localPos, Color color, float intensity, float range)
{
    return Place(parent, name, localPos).Add<PointLight>(color, intensity, range);
}

void AddRedBeacon(SceneObject& parent, const std::string& name, Vec3 localPos, float size, float phase)
{
    static const auto Red = FX::KorvaneMaterials::Glow({1, 0.08f, 0.04f, 1}, 4.2f);
    SceneObject& beacon = Place(parent, name, localPos);
    beacon.Pose().SetLocalScale(size);
    Show(beacon, Mesh::Cube(), Red);
    beacon.Add<RedBeaconFlasher>().phase = phase;
}

MeshRenderer& AddEmissiveBox(SceneObject& parent, const std::string& name, Vec3 localPos, Vec3 scale,
                             const std::shared_ptr<Material>& material)
{
    SceneObject& box = Place(parent, name, localPos);
    box.Pose().SetLocalScale(scale);
    return Show(box, Mesh::Cube(), material);
}

SceneObject& AddShield(SceneObject& parent, const std::string& name, Vec3 center, Vec3 scale)
{
    SceneObject& shield = SceneObject::Create(name, parent);
    shield.Pose().SetPosition(center);
    shield.Pose().SetLocalScale(scale);
    Show(shield, Mesh::Sphere(), SharedPurple());
    return shield;
}

const std::shared_ptr<Material>& SharedAmber()
{
    static const auto Amber = FX::KorvaneMaterials::Glow({1, 0.52f, 0.14f, 1}, 2.8f);
    return Amber;
}

const std::shared_ptr<Material>& SharedPurple()
{
    static const auto Purple = FX::KorvaneMaterials::Glow({0.62f, 0.12f, 1, 1}, 3.2f);
    return Purple;
}

VoxelWorld* PlaceProp(City& city, SceneObject& parent, Facility::PropKind kind, int variant, Vec3 floorLocal, float yaw)
{
    const Facility::PropSpec spec{kind, variant, parent.Pose().PointToWorld(floorLocal),
                                  parent.Pose().Rotation() * AngleAxis(yaw, Up)};
    VoxelWorld& prop = Facility::FacilityProps::BuildProp(parent, spec, &city.lamps, false);
    city.report.worlds.push_back(prop);
    ++city.report.factoryPropCount;
    return &prop;
}

} // namespace Korvane::Monuments::FloatingCityBuilder
