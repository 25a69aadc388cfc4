#include "game/doors/DoorLeaf.h"

#include "engine/core/SceneObject.h"
#include "engine/physics/BoxCollider.h"
#include "engine/render/CellRenderer.h"
#include "engine/render/Light.h"
#include "game/lamps/FacilityLight.h"
#include "game/lamps/PropFillLightCuller.h"
#include "game/power/FacilityEmergency.h"
#include "game/voxels/BakedCells.h"

namespace Korvane::Facility {
namespace {

using enum Voxels::VoxelType;
using Voxels::VoxelType;

constexpr float Cell = 0.25f;
constexpr int Layers = 5; ///< the first and the last are its two faces

/// A cell of a leaf, in metres.
struct Spot {
    float G, D; ///< from its lower edge; from where the two leaves meet
    float W, H; ///< of the leaf
    bool face;  ///< else inside
    int row;
    bool right;
};

/// Two pictures share the way from size to object.
template <class Shape>
SciFiDoorMesh::Leaf Build(SceneObject& parent, const std::string& name, float width, float height, bool right, Shape&& shape)
{
    const int columns = std::clamp(Round(width / Cell), 6, 40), rows = std::clamp(Round(height / Cell), 10, 56);
    const float W = Cell * columns, H = Cell * rows;
    SceneObject& object = SceneObject::Create(name, parent);
    auto& blocker = object.Add<BoxCollider>();
    blocker.Set(Zero, {W, H, 0.75f * Layers * Cell});

    SceneObject& picture = SceneObject::Create("VoxelMesh", object);
    picture.Pose().SetLocalPosition({-W / 2, -H / 2, -Layers * Cell / 2});
    Voxels::BakeCells(
        picture, {columns, rows, Layers}, Cell,
        [&](Voxels::ChunkCells& chunk) {
            chunk.Each([&](Int3 c) {
                const float fromMeeting = right ? Cell * (c.x + 0.5f) : Cell * (columns - 0.5f - c.x);
                return shape(Spot{Cell * (c.y + 0.5f), fromMeeting, W, H, c.z == 0 || c.z == Layers - 1, c.y, right});
            });
        },
        [](Voxels::VoxelWorld& model) {
            model.ShaderJitter = 1;
            model.Weathering = 0.22f;
            model.BackupPower = FacilityEmergency::Active();
        });
    return {object, blocker};
}

VoxelType StyleA(const Spot& s, VoxelType lamp, VoxelType groove)
{
    const float middle = s.H / 2, u = std::abs(s.G - middle),
                edge = std::min(0.42f * s.W, 1.65f) + 0.55f * std::max(u - 0.85f, 0.0f);
    if (s.G + s.D > s.W + s.H - 1.35f || (s.D > s.W - 1 && s.G < s.D - s.W + 1))
        return Air;
    if (u <= 1.2f && s.D <= 0.75f) { // the lock
        if (s.D < 0.16f || s.D > 0.52f || u > 0.96f)
            return CoreSteel;
        return s.face && s.G > middle + 0.42f && s.G < middle + 0.75f ? lamp : HullWhite;
    }
    if (s.D < edge) {
        if (u < 0.65f) {
            if (s.face)
                return Air;
            return s.D >= 0.95f && s.D <= 2.15f && u >= 0.22f && u < 0.48f ? groove : Obsidian;
        }
        if (s.face && s.D >= 0.28f && s.D <= 1.95f && u >= 1 && u <= 2.45f)
            return HullWhite;
        if (s.face && s.D < 0.14f)
            return Air;
        return s.D < 0.18f ? Charcoal : PanelLight;
    }
    if (s.face && s.D >= s.W - 1.35f && s.D <= s.W - 0.65f && u <= 1.35f)
        return s.row % 2 == 0 ? Obsidian : CoreSteel;
    return s.face && s.D >= 2.15f && s.D <= s.W - 0.85f && u <= 1.75f ? HullWhite : PanelLight;
}

VoxelType StyleD(const Spot& s, VoxelType key)
{
    const float l = 0.52f * s.H, G = s.G, D = s.D, W = s.W;
    if (G + D > W + s.H - 1.55f)
        return Air;
    if (!s.face && D < 0.16f)
        return Obsidian;
    if (!s.face && G < 0.85f)
        return Charcoal;
    if (D >= 0.08f && G >= l - 1.25f && G <= l - 0.65f && D <= std::min(W - 0.5f, 1.95f))
        return s.right && s.face && G >= l - 1.05f && G <= l - 0.82f ? key : HullWhite;
    if (s.right) {
        if (D >= 0.32f && G >= l - 0.45f && G <= l + 1.15f && D <= std::min(W - 0.4f, 1.45f)) { // the reader
            const bool window = D >= 0.56f && D <= 1.18f && G >= l - 0.2f && G <= l + 0.9f;
            return !window ? CoreSteel : s.face ? Air : key;
        }
        if (s.face && D >= 1.58f && G >= l - 0.15f && G <= l + 0.75f && D <= std::min(W - 0.35f, 2.12f))
            return Obsidian;
    } else if (s.face) {
        if (D >= 1.15f && G >= l - 0.15f && G <= l + 0.75f && D <= std::min(W - 0.4f, 1.55f))
            return CoreSteel;
        if (D >= 0.4f && G >= l + 0.15f && G <= l + 0.42f && D <= std::min(W - 0.4f, 2.05f))
            return key;
    }
    if (s.face && D >= 0.16f && D <= std::min(W - 0.45f, 2.45f) && std::abs(G - l) + D < 3.45f)
        return HullWhite;
    const bool striped =
        std::abs((G - l - 1.1f) - 0.85f * (D - 2.4f)) < 0.42f || std::abs((G - l + 1.5f) + 0.85f * (D - 2.4f)) < 0.42f;
    return !s.face && D >= 2 && striped ? PanelDark : PanelLight;
}

} // namespace

SciFiDoorMesh::Leaf SciFiDoorMesh::CreateStyleALeaf(SceneObject& parent, const std::string& name, float leafWidth,
                                                    float leafHeight, bool rightSide, bool jammed)
{
    return Build(parent, name, leafWidth, leafHeight, rightSide,
                 [=](const Spot& s) { return StyleA(s, jammed ? FaultyLamp : TrimCyan, jammed ? FaultyLamp : PanelDark); });
}

SciFiDoorMesh::Leaf SciFiDoorMesh::CreateStyleDKeycardLeaf(SceneObject& parent, const std::string& name, float leafWidth,
                                                           float leafHeight, bool rightSide, VoxelType keyGlow)
{
    return Build(parent, name, leafWidth, leafHeight, rightSide, [=](const Spot& s) { return StyleD(s, keyGlow); });
}

PointLight& SciFiDoorMesh::AddHeaderWashLight(SceneObject& parent, Voxels::VoxelWorld* shell, Vec3 doorCenter, float doorHeight,
                                              int axis, bool jammedFaulty, const Color* tintOverride)
{
    const bool emergency = FacilityEmergency::Active();
    SceneObject& object = SceneObject::Create(jammedFaulty ? "Jammed Door Header Light" : "Door Header Wash Light", parent);
    object.Pose().SetPosition(doorCenter + Up * (doorHeight / 2 - 1.15f));
    auto& light = object.Add<PointLight>();
    light.color = jammedFaulty ? Color{1, 0.52f, 0.32f, 1} : emergency ? Color{1, 0.62f, 0.36f, 1} : Color{1, 0.8f, 0.54f, 1};
    light.intensity = jammedFaulty ? 3.2f : emergency ? 2.4f : 3.8f;
    light.range = emergency ? 9.5f : 12;
    if (tintOverride)
        light.color = *tintOverride;
    if (shell) {
        auto& fixture = object.Add<FacilityLight>();
        fixture.Bind(*shell, doorCenter + Up * (doorHeight / 2 - 0.75f), axis == 0 ? Vec3{1.2f, 1, 2.2f} : Vec3{2.2f, 1, 1.2f});
        if (jammedFaulty)
            fixture.Pulse();
    }
    PropFillLightCuller::Register(light);
    return light;
}

} // namespace Korvane::Facility
