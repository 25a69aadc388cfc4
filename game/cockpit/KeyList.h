#pragma once
#include "game/common/Korvane.h"

#include <string>
#include <string_view>

namespace Korvane::Gameplay {

/// A list like "WASD thrust  Q/E down/up" that may go on in a next line, but never between a key and what it does: only where two
/// spaces stand, or before a bracket.
inline std::string KeyList(std::string_view text)
{
    constexpr std::string_view NoBreak = "\u00A0", Breaks = " (";
    std::string list;
    for (size_t i = 0; i < text.size(); ++i) {
        const bool isBetween = i > 0 && text[i - 1] != ' ' && Breaks.find(text[std::min(i + 1, text.size() - 1)]) == Breaks.npos;
        list += text[i] == ' ' && isBetween ? NoBreak : text.substr(i, 1);
    }
    return list;
}

} // namespace Korvane::Gameplay
