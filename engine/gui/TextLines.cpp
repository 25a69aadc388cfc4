#include "engine/gui/TextLines.h"

#include "engine/gui/Glyphs.h"

namespace Engine {

void BreakLines(std::string_view text, const TextStyle& style, float width, std::vector<TextLine>& lines)
{
    lines.clear();
    const char* lineStart = text.data();
    const char* wordEnd = nullptr; // of the last word that was whole, and the pen there
    float pen = 0, penAtWordEnd = 0;
    const auto finish = [&](const char* end, float lineWidth, const char* next) {
        lines.push_back({{lineStart, end}, lineWidth});
        lineStart = next;
        wordEnd = nullptr;
        pen = 0;
    };

    bool afterSpace = true;
    for (std::string_view rest = text; !rest.empty();) {
        const char* at = rest.data();
        const char32_t sign = Glyphs::Next(rest);
        if (sign == '\n') {
            finish(at, pen, rest.data());
            afterSpace = true;
            continue;
        }
        const float advance = Glyphs::Find(sign, style.size, style.bold).advance;
        if (sign == ' ') {
            if (!afterSpace)
                wordEnd = at, penAtWordEnd = pen;
            afterSpace = true;
        } else {
            if (width > 0 && pen + advance > width && at != lineStart) {
                const char* next = wordEnd ? wordEnd + std::string_view(wordEnd, text.end()).find_first_not_of(' ') : at;
                if (wordEnd)
                    finish(wordEnd, penAtWordEnd, next);
                else
                    finish(at, pen, next);
                rest = {next, text.end()}; // measure the carried word again from the line's start
                afterSpace = true;
                continue;
            }
            afterSpace = false;
        }
        pen += advance;
    }
    finish(text.data() + text.size(), pen, nullptr);
}

} // namespace Engine
