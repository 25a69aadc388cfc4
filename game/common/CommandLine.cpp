#include "game/common/CommandLine.h"

#include "engine/app/App.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <fmt/format.h>
#include <limits>
#include <stdexcept>

namespace Korvane {
namespace {

/// Numbers between marks ("1,2,3" or "1280x720"), exactly as many as asked for.
std::vector<float> Numbers(const std::string& option, const std::string& text, char mark, size_t count)
{
    std::vector<float> numbers;
    const char *at = text.data(), *end = at + text.size();
    while (numbers.size() < count) {
        float number = 0;
        const auto [rest, error] = std::from_chars(at, end, number);
        if (error != std::errc() || !std::isfinite(number))
            break;
        numbers.push_back(number);
        at = rest;
        if (at == end || *at != mark)
            break;
        ++at;
    }
    if (numbers.size() != count || at != end)
        throw std::invalid_argument(
            fmt::format("{} takes {} numbers with '{}' between them, not \"{}\"", option, count, mark, text));
    return numbers;
}

// Of the test that plays a match by itself.
constexpr std::string_view MatchSwitches[]{"-online", "-coop", "-quick", "-collapse"},
    MatchValues[]{"-netautotest", "-screens", "-side", "-port", "-connect", "-arena", "-profile"};

bool IsOneOf(std::span<const std::string_view> names, std::string_view word)
{
    return std::ranges::any_of(names, [&](std::string_view name) { return CommandLine::SameWord(name, word); });
}

constexpr int LargestSeed = std::numeric_limits<int>::max();

int Whole(const std::string& option, const std::string& text, int most)
{
    int number = 0;
    const auto [rest, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || rest != text.data() + text.size() || number < 1 || number > most)
        throw std::invalid_argument(fmt::format("{} takes a whole number from 1 to {}, not \"{}\"", option, most, text));
    return number;
}

} // namespace

CommandLine CommandLine::Parse(int count, const char* const* words)
{
    CommandLine line;
    line.all.assign(words + 1, words + count);
    for (size_t i = 0; i < line.all.size(); ++i) {
        const std::string& option = line.all[i];
        if (!option.starts_with('-')) {
            if (!line.scene.empty())
                throw std::invalid_argument(fmt::format("\"{}\" is one word too many", option));
            line.scene = option;
            continue;
        }
        const auto next = [&]() -> const std::string& {
            if (i + 1 >= line.all.size())
                throw std::invalid_argument(fmt::format("{} needs a value behind it", option));
            return line.all[++i];
        };
        const auto number = [&] { return Numbers(option, next(), ',', 1)[0]; };
        if (option == "-scene")
            line.scene = next();
        else if (option == "-picture")
            line.picture = next();
        else if (option == "-series")
            line.series = static_cast<int>(std::clamp(number(), 1.0f, 10000.0f));
        else if (option == "-after")
            line.after = std::max(0.0f, number());
        else if (option == "-keys")
            line.keys = next();
        else if (option == "-seed")
            line.seed = Whole(option, next(), LargestSeed);
        else if (option == "-planet")
            line.planet = Whole(option, next(), LargestSeed);
        else if (option == "-sector")
            line.sector = Whole(option, next(), 3);
        else if (option == "-server")
            next(); // which the match looks for
        else if (option == "-fullscreen")
            line.fullscreen = true;
        else if (option == "-touch")
            line.touch = true;
        else if (option == "-frametimes")
            line.frametimes = true;
        else if (option == "-seconds")
            line.seconds = std::max(0.1f, number());
        else if (option == "-scale")
            line.scale = std::clamp(number(), 0.1f, 1.0f);
        else if (option == "-size") {
            const auto size = Numbers(option, next(), 'x', 2);
            line.size = {static_cast<int>(std::clamp(size[0], 16.0f, 7680.0f)),
                         static_cast<int>(std::clamp(size[1], 16.0f, 4320.0f))};
        } else if (option == "-pose") {
            const auto pose = Numbers(option, next(), ',', 6);
            line.pose = {{pose[0], pose[1], pose[2]}, {pose[4], pose[3], pose[5]}};
        } else if (option == "--help" || option == "-help" || option == "-h")
            line.help = true;
        else if (IsOneOf(MatchValues, option)) {
            line.matchTest |= SameWord(option, "-netautotest");
            if (i + 1 < line.all.size())
                ++i;
        } else if (option != "-freecamera" && !IsOneOf(MatchSwitches, option)) // which the levels look for
            throw std::invalid_argument(fmt::format("there is no option \"{}\"", option));
    }
    return line;
}

bool CommandLine::SameWord(std::string_view a, std::string_view b)
{
    return std::ranges::equal(
        a, b, {}, [](unsigned char c) { return std::tolower(c); }, [](unsigned char c) { return std::tolower(c); });
}

bool CommandLine::Has(std::string_view name)
{
    return std::ranges::any_of(Engine::App::Arguments(), [&](const std::string& word) { return SameWord(word, name); });
}

std::string CommandLine::Value(std::string_view name)
{
    const auto& words = Engine::App::Arguments();
    const auto found = std::ranges::find_if(words, [&](const std::string& word) { return SameWord(word, name); });
    return found == words.end() || found + 1 == words.end() ? "" : *(found + 1);
}

std::string CommandLine::Usage(const std::vector<std::string>& scenes)
{
    return fmt::format("Usage: ./play [SCENE] [-fullscreen] [-size WIDTHxHEIGHT] [-server NAME]\nScenes: {}.\n"
                       "docs/tools.md tells the options for those who build the game.\n",
                       fmt::join(scenes, ", "));
}

} // namespace Korvane
