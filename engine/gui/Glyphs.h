#pragma once
#include "engine/core/Math.h"

#include <memory>
#include <string>
#include <string_view>

namespace Engine {

class Texture;

/// Where a character's picture lies in the atlas and how it stands on the line; pixels at the asked size.
struct Glyph {
    Vec2 uvMin{0}, uvMax{0}; ///< its upper left and lower right corner; v grows downwards
    Vec2 offset{0};          ///< from the pen on the base line to the picture's lower left corner, up positive
    Vec2 size{0};
    float advance = 0;
};

/// One atlas for all text: the GUI pass, the cockpit's mesh and writing in the world. Sizes are em heights. The
/// atlas grows when a new size or sign is asked for; pictures already placed keep their coordinates until
/// `Version` changes.
namespace Glyphs {

const Glyph& Find(char32_t sign, int size, bool bold); ///< good until the frame ends
/// The same with distances from the outline in place of coverage (see `Font::DrawDistances`): stays sharp in any size, and
/// a shader finds in it how far a glow reaches.
const Glyph& FindDistances(char32_t sign, int size);
float Ascent(int size); ///< base line to the top of tall letters' line box
float LineHeight(int size);
std::shared_ptr<Texture> Atlas(); ///< white, coverage in alpha
uint32_t Version();
/// The next sign of UTF-8 text, moving `text` on; broken bytes give U+FFFD.
char32_t Next(std::string_view& text);
void Append(std::string& text, char32_t sign); ///< as UTF-8

// The GUI pass's side.
int AtlasHeight(); ///< texels
void BeginFrame(); ///< starts the atlas anew if it has run full

} // namespace Glyphs
} // namespace Engine
