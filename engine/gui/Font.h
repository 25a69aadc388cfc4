#pragma once
#include "engine/core/Math.h"

#include <cstdint>
#include <vector>

struct FT_FaceRec_;

namespace Engine {

/// The game's typeface, DejaVu Sans Condensed, or the nearest thing to it that is installed. Without one, text takes its
/// room but stays invisible.
class Font {
public:
    static Font& Get(bool bold);

    struct Picture {
        Int2 size{0};
        Int2 offset{0}; ///< from the pen on the base line to the upper left corner, up positive
        float advance = 0;
        std::vector<uint8_t> coverage; ///< row by row from the top
    };
    Picture Draw(char32_t sign, int emPixels);
    /// How far each pixel lies from the outline, instead of coverage: 128 on it, 0 and 255 `Reach` pixels out and in.
    Picture DrawDistances(char32_t sign, int emPixels);
    static constexpr int Reach = 8;
    /// Whether a character is visible and has a width of its own, which combining marks don't.
    bool Shows(char32_t sign) const;
    float Ascent() const { return ascent; } ///< shares of the em height
    float LineHeight() const { return lineHeight; }

private:
    explicit Font(bool bold);
    Picture Load(char32_t sign, int emPixels, int flags) const;

    FT_FaceRec_* face = nullptr; ///< none: no font was found
    float ascent = 0.93f, lineHeight = 1.164f;
};

} // namespace Engine
