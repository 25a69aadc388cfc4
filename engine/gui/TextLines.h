#pragma once
#include "engine/gui/Gui.h"

#include <vector>

namespace Engine {

struct TextLine {
    std::string_view text;
    float width = 0;
};

/// Cuts text at its line ends and, where `width` is above 0, between words so that it fits; a word that is too long for
/// a line is cut where it must be.
void BreakLines(std::string_view text, const TextStyle& style, float width, std::vector<TextLine>& lines);

} // namespace Engine
