#include "game/fx/BlastBoard.h"

#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshRenderer.h"
#include "game/fx/FlashPopFx.h"
#include "game/fx/KorvaneMaterials.h"

namespace Korvane::FX {

namespace {

constexpr float MostOfTheWay = 0.4f;

}

BlastBoard::BlastBoard(SceneObject& blast, std::string name, Vec3 place, Look itsLook) : look(std::move(itsLook)), at(place)
{
    auto& board = SceneObject::Create(std::move(name), blast).Add<MeshRenderer>();
    renderer = board;
    board.mesh = FlashPopFx::Quad();
    board.material = KorvaneMaterials::Explosion();
    board.castsShadows = board.receivesShadows = false;
    board.overrides.Set("_Tint", look.tint);
    board.overrides.Set("_Mode", static_cast<int>(look.kind));
    board.overrides.Set("_Seed", EffectRandom().Range(0.0f, 10.0f));
    board.SetEnabled(false);
    roll = look.kind == Kind::Fireball ? EffectRandom().Range(0.0f, 360.0f) : 0;
}

void BlastBoard::Step(float time, const Camera* eye)
{
    if (!renderer)
        return;
    const float age = (time - look.born) / look.life;
    const bool shows = age >= 0 && age < 1 && eye;
    renderer->SetEnabled(shows);
    if (!shows)
        return;
    const Vec3 way = eye->Pose().Position() - at;
    const float far = std::max(glm::length(way), 0.01f);
    Transform& pose = renderer->Pose();
    pose.SetPose(at + way / far * std::min(look.lift, MostOfTheWay * far),
                 LookRotation(-way, eye->Pose().Up()) * AngleAxis(roll, Forward));
    pose.SetLocalScale(std::max(look.size(age), 0.01f));
    renderer->overrides.Set("_Age", age);
    renderer->overrides.Set("_Power", look.power(age));
}

float BlastBoard::Out(float x, float power) { return 1 - std::pow(1 - Clamp01(x), power); }

BlastBoard::Course BlastBoard::Swelling(float diameter)
{
    return [=](float age) { return (1 + 0.12f * age) * 1.3f * diameter * (0.35f + 0.65f * Out(2.2f * age, 3)); };
}

BlastBoard::Course BlastBoard::Halo(float diameter)
{
    return [=](float age) { return 1.5f * diameter * (0.45f + 0.55f * Out(2 * age, 2)); };
}

} // namespace Korvane::FX
