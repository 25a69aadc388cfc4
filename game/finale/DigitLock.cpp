#include "game/finale/DigitLock.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/gui/TextMesh.h"
#include "engine/physics/BoxCollider.h"
#include "game/finale/VolatileCore.h"
#include "game/fx/GlowPart.h"

namespace Korvane::Gameplay {
namespace {

constexpr Vec3 PlateSize{1.6f, 2.1f, 0.35f};
constexpr float DigitSize = 1.7f; ///< metres: read from the other side of the sump
constexpr float InFront = 0.2f;
constexpr float Brightness = 3; ///< of the digit: the core glares right behind it

} // namespace

DigitLock& DigitLock::Create(SceneObject& parent, VolatileCore& owner, int index, Vec3 localPos, Quat localRot)
{
    SceneObject& object = SceneObject::Create(fmt::format("Digit Lock {}", index + 1), parent);
    object.Pose().SetLocalPose(localPos, localRot);
    object.Add<BoxCollider>().Set(Zero, PlateSize);
    auto& lock = object.Add<DigitLock>();
    lock.owner = owner;
    lock.index = index;

    const auto plate = Material::Create("Unlit", "Digit Lock");
    plate->Set("_BaseColor", Color{0.02f, 0.025f, 0.035f, 1});
    FX::GlowPart{.name = "Plate", .size = PlateSize}.AddTo(object, plate);

    SceneObject& digit = SceneObject::Create("Digit", object);
    digit.Pose().SetLocalPose({0, 0.1f, InFront}, AngleAxis(180, Up)); // read from outside
    lock.label = digit.Add<TextMesh>();
    lock.label->size = DigitSize;
    lock.bar = FX::GlowPart{.name = "Status", .size = {1.2f, 0.16f, 0.06f}, .at = {0, -0.82f, InFront}}.AddTo(
        object, FX::KorvaneMaterials::Glow(Color{1}, 1));
    lock.Refresh(owner.Shown[index], owner.IsRight(index));
    return lock;
}

void DigitLock::Refresh(int digit, bool right)
{
    label->Write(std::to_string(digit));
    label->SetColor(right ? Color{1, 0.8f, 0.35f, 1} : Color{0.75f, 0.9f, 1, 1}, Brightness);
    bar->overrides.Set("_Color", right ? Color{1, 0.72f, 0.25f, 1} : Color{1, 0.08f, 0.04f, 1});
    bar->overrides.Set("_Intensity", right ? 4 : 3);
}

void DigitLock::OnShot(Vec3 /*point*/, Vec3 /*direction*/)
{
    if (Time::Now() - lastShot < ShotsApart)
        return;
    lastShot = Time::Now();
    if (owner)
        owner->Step(index);
}

} // namespace Korvane::Gameplay
