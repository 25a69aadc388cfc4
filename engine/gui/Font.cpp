#include "engine/gui/Font.h"

#include "engine/core/Log.h"
#include "engine/gui/DistanceField.h"

#include <filesystem>
#include <set>

#include <ft2build.h>
#include FT_FREETYPE_H

namespace Engine {
namespace {

constexpr const char* Folder = "/usr/share/fonts/truetype/dejavu";

/// Files worth trying, best first.
std::vector<std::string> Candidates(bool bold)
{
    std::vector<std::string> names = bold ? std::vector<std::string>{"DejaVuSansCondensed-Bold.ttf", "DejaVuSans-Bold.ttf"}
                                          : std::vector<std::string>{"DejaVuSansCondensed.ttf", "DejaVuSans.ttf"};
    std::error_code missing;
    std::set<std::string> others;
    for (const auto& file : std::filesystem::directory_iterator(Folder, missing))
        if (file.path().extension() == ".ttf")
            others.insert(file.path().filename());
    names.insert(names.end(), others.begin(), others.end());
    return names;
}

FT_Face OpenFace(bool bold)
{
    static const FT_Library library = [] {
        FT_Library made = nullptr;
        FT_Init_FreeType(&made);
        return made;
    }();
    for (const std::string& name : Candidates(bold)) {
        FT_Face face = nullptr;
        if (FT_New_Face(library, fmt::format("{}/{}", Folder, name).c_str(), 0, &face) == 0)
            return face;
    }
    return nullptr;
}

} // namespace

Font& Font::Get(bool bold)
{
    static Font regular(false), strong(true);
    return bold ? strong : regular;
}

Font::Font(bool bold) : face(OpenFace(bold))
{
    if (face) {
        const auto em = static_cast<float>(face->units_per_EM);
        ascent = static_cast<float>(face->ascender) / em;
        lineHeight = static_cast<float>(face->height) / em;
    } else if (!bold) {
        Log::Error("No text can be shown: there is no font in {} (package fonts-dejavu-extra).", Folder);
    }
}

Font::Picture Font::Draw(char32_t sign, int emPixels) { return Load(sign, emPixels, FT_LOAD_TARGET_LIGHT); }

Font::Picture Font::DrawDistances(char32_t sign, int emPixels)
{
    Picture picture = Load(sign, emPixels, FT_LOAD_NO_HINTING);
    if (picture.coverage.empty())
        return picture;
    picture.coverage = DistanceField(picture.coverage, picture.size, Reach);
    picture.size += 2 * Reach;
    picture.offset += Int2{-Reach, Reach};
    return picture;
}

bool Font::Shows(char32_t sign) const
{
    const FT_UInt glyph = face ? FT_Get_Char_Index(face, sign) : 0;
    return glyph != 0 && FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE) == 0 && face->glyph->metrics.width > 0 &&
           face->glyph->metrics.horiAdvance > 0;
}

Font::Picture Font::Load(char32_t sign, int emPixels, int flags) const
{
    Picture picture;
    picture.advance = std::nearbyint(static_cast<float>(emPixels) * 0.5f);
    if (!face || FT_Set_Pixel_Sizes(face, 0, static_cast<FT_UInt>(emPixels)) != 0 ||
        FT_Load_Char(face, sign, FT_LOAD_RENDER | flags) != 0)
        return picture;

    const FT_GlyphSlot glyph = face->glyph;
    const FT_Bitmap& bitmap = glyph->bitmap;
    picture.advance = std::nearbyint(static_cast<float>(glyph->advance.x) / 64); // whole pixels keep every stem sharp
    picture.size = {bitmap.width, bitmap.rows};
    picture.offset = {glyph->bitmap_left, glyph->bitmap_top};
    for (unsigned row = 0; row < bitmap.rows; ++row) {
        const uint8_t* from = bitmap.buffer + static_cast<ptrdiff_t>(row) * bitmap.pitch;
        picture.coverage.insert(picture.coverage.end(), from, from + bitmap.width);
    }
    return picture;
}

} // namespace Engine
