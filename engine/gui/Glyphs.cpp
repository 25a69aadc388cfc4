#include "engine/gui/Glyphs.h"

#include "engine/gui/Font.h"
#include "engine/gui/GlyphAtlas.h"

namespace Engine::Glyphs {
namespace {

/// Larger letters are drawn as this size, enlarged: that is hardly visible, and a growing title doesn't fill the atlas.
constexpr int LargestDrawn = 160;

struct Store {
    GlyphAtlas atlas;
    std::unordered_map<uint64_t, Glyph> glyphs;
    uint32_t version = 1;
    bool full = false;
};

Store& The()
{
    static Store store;
    return store;
}

/// Places the picture. If the atlas grows, all earlier texture coordinates are rescaled.
void Place(Glyph& glyph, const Font::Picture& picture)
{
    Store& store = The();
    const int before = store.atlas.Height();
    const std::optional<Int2> at = store.atlas.Add(picture.size, picture.coverage);
    const int after = store.atlas.Height();
    if (!at) {
        store.full = true; // without a picture for the rest of this frame
        return;
    }
    if (after != before) {
        for (auto& [key, placed] : store.glyphs) {
            placed.uvMin.y *= static_cast<float>(before) / after;
            placed.uvMax.y *= static_cast<float>(before) / after;
        }
        ++store.version;
    }
    const Vec2 texel{1.0f / GlyphAtlas::Width, 1.0f / after};
    glyph.uvMin = Vec2(*at) * texel;
    glyph.uvMax = Vec2(*at + picture.size) * texel;
    glyph.size = picture.size;
}

enum class Look : uint64_t { Plain, Bold, Distances };

const Glyph& Find(char32_t sign, int size, Look look);

Glyph Make(char32_t sign, int size, Look look)
{
    if (size > LargestDrawn) {
        Glyph glyph = Find(sign, LargestDrawn, look);
        const float scale = static_cast<float>(size) / LargestDrawn;
        glyph.offset *= scale;
        glyph.size *= scale;
        glyph.advance = std::nearbyint(glyph.advance * scale);
        return glyph;
    }
    const Font::Picture picture =
        look == Look::Distances ? Font::Get(false).DrawDistances(sign, size) : Font::Get(look == Look::Bold).Draw(sign, size);
    Glyph glyph{.offset = Vec2(picture.offset.x, picture.offset.y - picture.size.y), .advance = picture.advance};
    if (!picture.coverage.empty())
        Place(glyph, picture);
    return glyph;
}

const Glyph& Find(char32_t sign, int size, Look look)
{
    static const Glyph nothing;
    if (sign < ' ' || size <= 0)
        return nothing;
    const uint64_t key = static_cast<uint64_t>(size) << 32 | static_cast<uint64_t>(look) << 30 | sign;
    auto& glyphs = The().glyphs;
    if (const auto known = glyphs.find(key); known != glyphs.end())
        return known->second;
    return glyphs.emplace(key, Make(sign, size, look)).first->second;
}

} // namespace

const Glyph& Find(char32_t sign, int size, bool bold) { return Find(sign, size, bold ? Look::Bold : Look::Plain); }
const Glyph& FindDistances(char32_t sign, int size) { return Find(sign, size, Look::Distances); }

float Ascent(int size) { return std::nearbyint(Font::Get(false).Ascent() * static_cast<float>(size)); }
float LineHeight(int size) { return std::nearbyint(Font::Get(false).LineHeight() * static_cast<float>(size)); }
std::shared_ptr<Texture> Atlas() { return The().atlas.Picture(); }
uint32_t Version() { return The().version; }
int AtlasHeight() { return The().atlas.Height(); }

void BeginFrame()
{
    Store& store = The();
    if (!store.full)
        return;
    store.full = false;
    store.glyphs.clear();
    store.atlas.Clear();
    ++store.version;
}

char32_t Next(std::string_view& text)
{
    constexpr char32_t Broken = 0xFFFD;
    const auto lead = static_cast<uint8_t>(text.front());
    text.remove_prefix(1);
    if (lead < 0x80)
        return lead;
    const int more = lead >= 0xF0 ? 3 : lead >= 0xE0 ? 2 : 1;
    if (lead < 0xC2 || lead > 0xF4)
        return Broken;
    char32_t sign = lead & (0x3F >> more);
    for (int i = 0; i < more; ++i) {
        if (text.empty() || (static_cast<uint8_t>(text.front()) & 0xC0) != 0x80)
            return Broken;
        sign = sign << 6 | (text.front() & 0x3F);
        text.remove_prefix(1);
    }
    constexpr char32_t ShortestForm[] = {0, 0x80, 0x800, 0x10000};
    const bool surrogate = sign >= 0xD800 && sign < 0xE000;
    return sign < ShortestForm[more] || sign > 0x10FFFF || surrogate ? Broken : sign;
}

void Append(std::string& text, char32_t sign)
{
    constexpr char32_t Leads[] = {0, 0xC0, 0xE0, 0xF0};
    const int more = sign < 0x80 ? 0 : sign < 0x800 ? 1 : sign < 0x10000 ? 2 : 3;
    text += static_cast<char>(Leads[more] | sign >> 6 * more);
    for (int i = more - 1; i >= 0; --i)
        text += static_cast<char>(0x80 | (sign >> 6 * i & 0x3F));
}

} // namespace Engine::Glyphs
