#include "game/match/CallSign.h"

#include "engine/gui/Font.h"
#include "engine/gui/Glyphs.h"

#include <locale>

namespace Korvane::Net {
namespace {

/// Classifies letters of all scripts, whatever the machine's language.
const std::locale& Scripts()
{
    static const std::locale scripts = [] {
        try {
            return std::locale(std::locale::classic(), "C.UTF-8", std::locale::ctype);
        } catch (const std::runtime_error&) {
            return std::locale::classic();
        }
    }();
    return scripts;
}

bool IsLetter(char32_t sign)
{
    using Engine::Font;
    return std::isalnum(static_cast<wchar_t>(sign), Scripts()) &&
           (sign < 0x80 || (Font::Get(false).Shows(sign) && Font::Get(true).Shows(sign)));
}

} // namespace

std::string CallSign::Spell(std::string_view typed)
{
    constexpr int Longest = 16;
    std::string name;
    for (int length = 0; !typed.empty() && length < Longest;) {
        const char32_t sign = std::toupper(static_cast<wchar_t>(Engine::Glyphs::Next(typed)), Scripts());
        if (!IsLetter(sign) && sign != '-' && sign != '_' && (sign != ' ' || name.empty()))
            continue;
        Engine::Glyphs::Append(name, sign);
        ++length;
    }
    return name;
}

} // namespace Korvane::Net
