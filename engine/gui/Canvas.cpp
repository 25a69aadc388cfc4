#include "engine/gui/Canvas.h"

#include "engine/gui/Gui.h"
#include "engine/render/Texture.h"

#include <utility>

namespace Engine {
namespace {

/// White, half seen through within its rim.
std::shared_ptr<Texture> Disc()
{
    constexpr int Size = 256;
    constexpr float Radius = Size / 2 - 1, Rim = 3; // texels
    std::vector<uint32_t> texels(Size * Size);
    for (int i = 0; i < Size * Size; ++i) {
        const float inwards = Radius - glm::length(Vec2{i % Size, i / Size} + 0.5f - Size / 2.0f);
        const float alpha = Clamp01(inwards) * (1 - 0.5f * Clamp01(inwards - Rim));
        texels[i] = static_cast<uint32_t>(255 * alpha) << 24 | 0xFFFFFF;
    }
    return Texture::Create({Size, Size}, {}, std::as_bytes(std::span(texels)));
}

} // namespace

Canvas::Control& Canvas::Add(Control control) { return controls.emplace_back(std::move(control)); }

void Canvas::Fit(Vec2 screen, const Rect& safePart)
{
    constexpr Vec2 Sheet{1920, 1080};
    scale = std::sqrt(screen.x / Sheet.x * screen.y / Sheet.y); // width and height count alike
    safe = safePart;
}

Rect Canvas::Area(const Control& control) const
{
    const Rect frame = control.on ? Area(*control.on) : safe;
    const Vec2 frameSize{frame.width, frame.height};
    const Vec2 size = control.size * scale + control.stretch * frameSize;
    const Vec2 centre{frame.x + control.anchor.x * frameSize.x + control.position.x * scale,
                      frame.y + (1 - control.anchor.y) * frameSize.y - control.position.y * scale};
    return {centre.x - size.x / 2, centre.y - size.y / 2, size.x, size.y};
}

const Canvas::Control* Canvas::Topmost(Vec2 at) const
{
    for (auto control = controls.rbegin(); control != controls.rend(); ++control)
        if (control->shown && control->onFinger && Area(*control).Contains(at))
            return &*control;
    return nullptr;
}

void Canvas::Tell(const Grip& grip, const TouchPoint& touch) const
{
    const Rect area = Area(*grip.control);
    const Vec2 fromCentre = touch.position - Vec2{area.x + area.width / 2, area.y + area.height / 2};
    const Vec2 moved = touch.position - grip.last;
    grip.control->onFinger({touch.phase, Vec2{fromCentre.x, -fromCentre.y} / scale, {moved.x, -moved.y}});
}

void Canvas::Touch(const std::vector<TouchPoint>& touches)
{
    for (const TouchPoint& touch : touches) {
        if (touch.phase == TouchPoint::Phase::Began)
            if (const Control* control = Topmost(touch.position))
                grips.push_back({touch.id, control, touch.position});
        const auto grip = std::ranges::find(grips, touch.id, &Grip::finger);
        if (grip == grips.end())
            continue;
        const Grip before = *grip;
        grip->last = touch.position;
        if (touch.phase == TouchPoint::Phase::Ended)
            grips.erase(grip);
        Tell(before, touch); // last, since it may open a menu that lets all fingers go
    }
}

void Canvas::LetGo()
{
    for (const Grip& grip : std::exchange(grips, {}))
        Tell(grip, {grip.finger, grip.last, TouchPoint::Phase::Ended});
}

void Canvas::Draw()
{
    const float point = Gui::Scale(), points = scale / point;
    for (const Control& control : controls) {
        if (!control.shown)
            continue;
        const Rect pixels = Area(control);
        const Rect area{pixels.x / point, pixels.y / point, pixels.width / point, pixels.height / point};
        if (control.color.a > 0)
            DrawShape(control, area, 2 * points);
        if (!control.label.empty())
            Gui::Label(area, control.label, {.size = Round(control.labelSize * points), .anchor = Anchor::Centre});
    }
}

/// On dark glass, so that the label reads before a lamp. While a finger is on it, it lights up.
void Canvas::DrawShape(const Control& control, const Rect& area, float thickness)
{
    constexpr Color Glass{0.01f, 0.04f, 0.07f, 0.4f};
    const auto denser = [](Color color) { return Color{Vec3(color), std::min(2 * color.a, 1.0f)}; };
    const bool held = control.onFinger && std::ranges::find(grips, &control, &Grip::control) != grips.end();
    const Color color = held ? denser(control.color) : control.color;
    if (control.round) {
        if (!disc)
            disc = Disc();
        Gui::Picture(area, disc, Gui::Fit::Stretch, denser(Glass));
        return Gui::Picture(area, disc, Gui::Fit::Stretch, denser(color));
    }
    Gui::Box(area, Glass);
    Gui::Box(area, color);
    Gui::Edge(area, denser(color), thickness);
}

} // namespace Engine
