#include "game/campaign/ExtractionDoor.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/physics/Queries.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "game/audio/KorvaneAudio.h"
#include "game/common/Colors.h"
#include "game/common/KorvaneLayers.h"
#include "game/fx/GlowPart.h"
#include "game/pilot/ScanTarget.h"

namespace Korvane::Gameplay {
namespace {

constexpr const char *SealedLabel = "EXTRACTION - SEALED", *OpenLabel = "EXTRACTION";
constexpr float LabelRange = 45, OpenSeconds = 1.1f, Travel = 7.5f;
constexpr float RingFull = 9, BayFull = 16; ///< the lamps' intensity once it is open
constexpr int MarkCount = 16;

} // namespace

ExtractionDoor& ExtractionDoor::Create(SceneObject& parent, Vec3 at, Vec3 facing, Vec3 side, SceneObject* left,
                                       SceneObject* right, Vec3 portal, float dim)
{
    SceneObject& object = SceneObject::Create("Extraction Door", parent);
    object.Pose().SetPose(at, LookRotation(facing));
    auto& door = object.Add<ExtractionDoor>();
    door.left = left;
    door.right = right;
    for (SceneObject* leaf : {left, right})
        if (leaf)
            leaf->SetParent(&object);
    door.side = side;
    door.dim = dim;
    door.leftFrom = left ? left->Pose().Position() : Zero;
    door.rightFrom = right ? right->Pose().Position() : Zero;

    const auto look = FX::KorvaneMaterials::Glow(Colors::Safe, 1);
    for (int i = 0; i < MarkCount; ++i) {
        const float angle = glm::two_pi<float>() * (i + 0.5f) / MarkCount;
        auto& mark = FX::GlowPart{.name = "Mark",
                                  .size = {0.22f, 0.5f, 0.12f},
                                  .at = {2.6f * std::cos(angle), 2.6f * std::sin(angle), -0.85f},
                                  .turn = AngleAxis(glm::degrees(angle), Forward)}
                         .AddTo(object, look);
        if (SceneObject* leaf = std::cos(angle) < 0 ? left : right) // they slide away with it
            mark.Object().SetParent(leaf);
        door.segments.push_back(mark);
    }
    door.ringGlow = door.NewLight(at - facing * 2.2f, 12);
    door.bayLight = door.NewLight(portal + Up * 3.0f, 20);
    door.Mark = ScanTarget::Create(object, at - facing * 1.5f, ScanKind::Exit, SealedLabel);
    door.Show(0);
    return door;
}

Light& ExtractionDoor::NewLight(Vec3 at, float range)
{
    SceneObject& lamp = SceneObject::Create("Door Light", Object());
    lamp.Pose().SetPosition(at);
    return lamp.Add<PointLight>(Colors::Safe, 0, range);
}

void ExtractionDoor::Show(float open)
{
    const float share = Clamp01(open);
    ringGlow->intensity = RingFull * (dim + (1 - dim) * share);
    bayLight->intensity = BayFull * (1 - dim) * share;
    for (const auto& segment : segments)
        if (segment)
            segment->overrides.Set("_Intensity", 0.55f + 1.45f * share);
}

void ExtractionDoor::Open()
{
    if (std::exchange(IsOpen, true))
        return;
    if (Mark)
        Mark->label = OpenLabel;
    openedAt = Time::Now();
    KorvaneAudio::PlayAt(SoundId::GateOpen, Pose().Position());
}

void ExtractionDoor::Update()
{
    if (!IsOpen)
        LookForPilot();
    else if (openedAt >= 0)
        Slide();
}

/// Shows the door's marker as long as the pilot can see it.
void ExtractionDoor::LookForPilot()
{
    constexpr float LookSeconds = 0.2f;
    const Camera* eye = Camera::Main();
    if (!eye || !Mark)
        return;
    const Vec3 from = eye->Pose().Position(), to = Mark->Position();
    if (glm::distance(from, to) > LabelRange) {
        inSight = false;
    } else if (Time::Now() >= nextSight) {
        nextSight = Time::Now() + LookSeconds;
        inSight = !Physics::Line(from, to, KorvaneLayers::WallMask);
    }
    if (inSight)
        Mark->KeepVisible();
}

void ExtractionDoor::Slide()
{
    const float done = Clamp01((Time::Now() - openedAt) / OpenSeconds), share = Smooth(done);
    if (left)
        left->Pose().SetPosition(leftFrom - side * (share * Travel));
    if (right)
        right->Pose().SetPosition(rightFrom + side * (share * Travel));
    Show(share);
    if (done < 1)
        return;
    for (const auto& leaf : {left, right})
        if (leaf)
            leaf->Destroy();
    segments.clear();
    openedAt = -1;
}

} // namespace Korvane::Gameplay
