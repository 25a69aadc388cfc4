#include "game/campaign/WeaponPickup.h"

#include "engine/core/SceneObject.h"
#include "game/fx/GlowPart.h"

namespace Korvane::Gameplay {
namespace {

using FX::GlowPart;
using Look = const std::shared_ptr<Material>&;

void AddMissiles(SceneObject& icon, Look own, Look white, int count, float size)
{
    for (int i = 0; i < count; ++i) {
        const Vec3 at{0.4f * (i - (count - 1) * 0.5f), 0, 0};
        GlowPart{.size = size * Vec3{0.17f, 0.75f, 0.17f}, .at = at}.AddTo(icon, own);
        GlowPart{.size = Vec3{size * 0.13f}, .at = at + size * Vec3{0, 0.45f, 0}, .turn = AngleAxis(45, Up)}.AddTo(icon, white);
        GlowPart{.size = size * Vec3{0.34f, 0.12f, 0.05f}, .at = at - size * Vec3{0, 0.34f, 0}}.AddTo(icon, white);
    }
}

void AddGun(SceneObject& icon, Look own, Look white)
{
    GlowPart{.size = {0.14f, 0.14f, 1.65f}}.AddTo(icon, white);
    for (int ring = 0; ring < 4; ++ring)
        GlowPart{.size = {0.46f, 0.46f, 0.1f}, .at = {0, 0, -0.5f + 0.33f * ring}, .turn = AngleAxis(22.0f * ring, Forward)}
            .AddTo(icon, own);
}

void AddChevrons(SceneObject& icon, Look own, Look white)
{
    GlowPart{.size = Vec3{0.34f}, .at = {0, -0.35f, 0}, .turn = Euler(45, 0, 45)}.AddTo(icon, white);
    for (const float height : {0.1f, 0.44f})
        for (const float side : {-1.0f, 1.0f})
            GlowPart{.size = {0.58f, 0.13f, 0.13f}, .at = {0.22f * side, height, 0}, .turn = AngleAxis(-40 * side, Forward)}
                .AddTo(icon, own);
}

} // namespace

void WeaponPickup::BuildIcon()
{
    using FX::KorvaneMaterials::Glow;
    const auto own = Glow(color, 2.3f), white = Glow(Color{1}, 2), ring = Glow(color, 1.8f);
    icon = SceneObject::Create("Icon", Object());
    if (loot.IsMissile())
        AddMissiles(*icon, own, white, std::clamp(loot.amount, 1, 3), loot.id == Weapons::UpgradeId::Mega ? 1.6f : 1);
    else if (loot.IsGun())
        AddGun(*icon, own, white);
    else
        AddChevrons(*icon, own, white);

    halo = SceneObject::Create("Holo Ring", Object());
    for (int bar = 0; bar < 4; ++bar) {
        const Quat turn = AngleAxis(90.0f * bar, Up);
        GlowPart{.name = "Bar", .size = {1.15f, 0.06f, 0.06f}, .at = turn * Vec3{0, -0.82f, 0.65f}, .turn = turn}.AddTo(*halo,
                                                                                                                        ring);
    }
}

} // namespace Korvane::Gameplay
