#include "game/debugtools/KeyScript.h"

#include "engine/window/Window.h"

#include <charconv>
#include <fmt/format.h>
#include <map>
#include <stdexcept>

namespace Korvane::DebugTools {
namespace {

using Engine::Key, Engine::MouseButton;

const std::map<std::string_view, Key> NamedKeys = {
    {"Shift", Key::LeftShift}, {"Control", Key::LeftControl}, {"Alt", Key::LeftAlt}, {"Space", Key::Space},
    {"Escape", Key::Escape},   {"Enter", Key::Enter},         {"Tab", Key::Tab},     {"Up", Key::Up},
    {"Down", Key::Down},       {"Left", Key::Left},           {"Right", Key::Right}, {"[", Key::LeftBracket},
    {"]", Key::RightBracket},
};

constexpr std::string_view Touch = "Touch";

/// The number behind a key's family name, or −1.
int NumberAfter(std::string_view family, std::string_view name)
{
    int number = -1;
    if (name.starts_with(family))
        std::from_chars(name.data() + family.size(), name.data() + name.size(), number);
    return number;
}

Key KeyNamed(std::string_view name)
{
    const auto from = [](Key first, int by) { return static_cast<Key>(static_cast<int>(first) + by); };
    if (const auto found = NamedKeys.find(name); found != NamedKeys.end())
        return found->second;
    if (name.size() == 1 && name[0] >= 'A' && name[0] <= 'Z')
        return from(Key::A, name[0] - 'A');
    if (name.size() == 1 && name[0] >= '0' && name[0] <= '9')
        return from(Key::Digit0, name[0] - '0');
    if (const int number = NumberAfter("Numpad", name); number >= 0 && number <= 9)
        return from(Key::Numpad0, number);
    if (const int number = NumberAfter("F", name); number >= 1 && number <= 12)
        return from(Key::F1, number - 1);
    throw std::invalid_argument(fmt::format("there is no key \"{}\"", name));
}

/// "90x75" as shares of the window.
Engine::Vec2 Place(std::string_view text)
{
    Engine::Vec2 percent{-1};
    const char* const end = text.data() + text.size();
    const auto across = std::from_chars(text.data(), end, percent.x);
    if (across.ptr != end && *across.ptr == 'x' && std::from_chars(across.ptr + 1, end, percent.y).ptr == end && percent.x >= 0 &&
        percent.x <= 100 && percent.y >= 0 && percent.y <= 100)
        return percent / 100.0f;
    throw std::invalid_argument(fmt::format("\"{}\" is no place for a finger", text));
}

/// Takes the part before the next `mark` off the text.
std::string_view Cut(std::string_view& text, char mark)
{
    const size_t at = text.find(mark);
    const std::string_view part = text.substr(0, at);
    text = at == std::string_view::npos ? std::string_view{} : text.substr(at + 1);
    return part;
}

} // namespace

KeyScript KeyScript::Parse(std::string_view text)
{
    KeyScript script;
    while (!text.empty()) {
        std::string_view seconds = Cut(text, ','), names = Cut(seconds, ':');
        Group group;
        if (std::from_chars(seconds.data(), seconds.data() + seconds.size(), group.seconds).ec != std::errc() ||
            !(group.seconds > 0 && std::isfinite(group.seconds)))
            throw std::invalid_argument(fmt::format("\"{}\" needs seconds above 0 behind a colon", names));
        while (!names.empty()) {
            const std::string_view name = Cut(names, '+');
            if (name.starts_with(Touch))
                group.fingers.push_back(Place(name.substr(Touch.size())));
            else if (const int button = NumberAfter("Mouse", name); button >= 1 && button <= 3)
                group.buttons.push_back(static_cast<MouseButton>(button - 1));
            else if (name != "Wait")
                group.keys.push_back(KeyNamed(name));
        }
        script.groups.push_back(std::move(group));
    }
    return script;
}

float KeyScript::Length() const
{
    float length = 0;
    for (const Group& group : groups)
        length += group.seconds;
    return length;
}

void KeyScript::Play(float seconds)
{
    const int count = static_cast<int>(groups.size());
    int now = 0;
    for (; now < count && seconds >= groups[now].seconds; ++now)
        seconds -= groups[now].seconds;
    if (now == held)
        return;
    if (held >= 0 && held < count)
        Hold(groups[held], false);
    if (now < count)
        Hold(groups[now], true);
    held = now;
}

void KeyScript::Hold(const Group& group, bool down)
{
    for (const Key key : group.keys)
        Engine::Input::Press(key, down);
    for (const MouseButton button : group.buttons)
        Engine::Input::Press(button, down);
    for (size_t i = 0; i < group.fingers.size(); ++i)
        Engine::Input::FeedTouch({.id = static_cast<int64_t>(i),
                                  .position = group.fingers[i] * Engine::Vec2{Engine::Window::Width(), Engine::Window::Height()},
                                  .phase = down ? Engine::TouchPoint::Phase::Began : Engine::TouchPoint::Phase::Ended});
}

} // namespace Korvane::DebugTools
