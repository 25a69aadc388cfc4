/*
 * Turns a shader's source into a ShaderFile and lays out its values for drawing. Find loads each
 * name once and keeps it for good; ReadHead takes the settings from the comment lines at the top,
 * and Place then gives each value its position. Pack later uses these positions to fill the
 * records of a drawn thing. The layout must not change once Place has run, since Pack relies on
 * it.
 */
#include "engine/render/ShaderFile.h"

#include "engine/core/Log.h"
#include "engine/core/Resources.h"

#include <mutex>
#include <sstream>

namespace Engine {
namespace {

// The place of a word in the list becomes the enum's number, so the words must stand in the enum's
// order: "additive" is third and gives 2, Queue::Additive. An unknown word is logged and leaves
// the default.
template <class E>
void Choose(E& into, const std::string& word, std::initializer_list<const char*> words, const std::string& shader)
{
    int choice = 0;
    for (const char* known : words) {
        if (word == known) {
            into = static_cast<E>(choice);
            return;
        }
        ++choice;
    }
    Log::Error("Shader '{}' asks for '{}', which means nothing.", shader, word);
}

/// Vectors first, then the floats four to a vector.
void Place(std::vector<ShaderFile::Value>& values, int& vectors)
{
    int floats = 0;
    for (auto& value : values)
        if (value.isVector)
            value.place = vectors++;
    // `vectors` stays fixed here, as the base for the floats. With 2 vectors and 5 floats, the
    // floats get places 8 to 12, and the total grows by (5 + 3) / 4 = 2 to 4 records.
    for (auto& value : values)
        if (!value.isVector)
            value.place = vectors * 4 + floats++;
    vectors += (floats + 3) / 4;
}

void ReadHead(ShaderFile& file)
{
    std::istringstream lines(file.source);
    bool saysDepth = false;
    // The head ends at the first line that isn't a comment, even a blank one. A known word with
    // its argument missing fails its condition and falls through to the error at the end.
    for (std::string line; std::getline(lines, line) && line.starts_with("//");) {
        if (!line.starts_with("//:"))
            continue;
        std::istringstream words(line.substr(3));
        std::string what, word;
        words >> what;
        if (what == "queue" && words >> word) {
            Choose(file.queue, word, {"opaque", "transparent", "additive", "overlay"}, file.name);
        } else if (what == "cull" && words >> word) {
            Choose(file.cull, word, {"back", "front", "nothing"}, file.name);
        } else if (what == "depth" && words >> word) {
            Choose(file.depth, word, {"write", "test", "ignore"}, file.name);
            saysDepth = true;
        } else if (what == "lit") {
            file.lit = true;
        } else if (what == "soft" && words >> file.soft) {
        } else if (what == "swells" && words >> file.swells) {
        } else if (what == "haze" && words >> word && word == "own") {
            file.ownHaze = true;
        } else if (what == "blend" && words >> word && word == "own") {
            file.ownBlend = true;
        } else if (std::string define; what == "when" && words >> word >> define) {
            file.whens.push_back({ValueName(std::string_view(word)), define});
        } else if (std::string count; what == "near" && words >> word >> count) {
            file.nearSpots = ValueName(std::string_view(word));
            file.nearCount = ValueName(std::string_view(count));
        } else if ((what == "value" || what == "glow") && words >> word) {
            ShaderFile::Value value{word, ValueName(std::string_view(word)), false, what == "glow", Vec4{0}, 0};
            int numbers = 0;
            // The count of numbers decides the type: one or none makes a float, two to four a
            // vector whose missing components stay 0.
            while (numbers < 4 && words >> value.fallback[numbers])
                ++numbers;
            value.isVector = numbers > 1;
            file.values.push_back(value);
        } else {
            Log::Error("Shader '{}' has a line that means nothing: {}", file.name, line);
        }
    }
    // Waits until all lines are read, so that the order of "queue" and "depth" in the file doesn't
    // matter.
    if (!saysDepth && file.queue != ShaderFile::Queue::Opaque)
        file.depth = file.queue == ShaderFile::Queue::Overlay ? ShaderFile::Depth::Ignore : ShaderFile::Depth::Test;
    Place(file.values, file.vectors);
}

} // namespace

const ShaderFile* ShaderFile::Find(std::string_view name)
{
    static std::mutex asking;
    // Held while loading, too, so two threads that ask for the same name get one ShaderFile.
    const std::lock_guard lock(asking);
    // Never deleted, so the pointers handed out stay good even while the program shuts down. The
    // key is the full name: two names that end in the same file name get an entry each.
    static auto* known = new std::map<std::string, std::unique_ptr<ShaderFile>, std::less<>>;
    if (const auto at = known->find(name); at != known->end())
        return at->second.get();
    // "Korvane/HDRBeam" lies in HDRBeam.glsl: callers needn't know which room a shader comes from.
    const auto text = Resources::Load("Shaders/" + std::string(name.substr(name.rfind('/') + 1)));
    if (!text)
        return nullptr; // asked for again next time: the file may have come
    auto file = std::make_unique<ShaderFile>();
    file->name = name;
    file->source.assign(reinterpret_cast<const char*>(text->data()), text->size());
    file->number = static_cast<int>(known->size());
    // Comes before the file enters the map, so no other thread finds a half-read one.
    ReadHead(*file);
    return known->emplace(name, std::move(file)).first->second.get();
}

void ShaderFile::Pack(std::initializer_list<const ShaderValues*> sets, Vec4* into) const
{
    // `into` needs room for `vectors` records. Unused components of the last one aren't written.
    for (const Value& value : values) {
        const ShaderValues::Value* found = nullptr;
        for (const ShaderValues* set : sets)
            if (set && !found)
                found = set->Find(value.id);
        if (!found)
            found = ShaderGlobals().Find(value.id);
        // The first set with the name wins, whatever type it holds there. A float fills all four
        // components of a vector, a vector gives its x to a float, and a texture or list leads to
        // the default.
        const float* number = found ? std::get_if<float>(found) : nullptr;
        const Vec4* vector = found ? std::get_if<Vec4>(found) : nullptr;
        if (value.isVector)
            into[value.place] = vector ? *vector : number ? Vec4{*number} : value.fallback;
        else
            into[value.place / 4][value.place % 4] = number ? *number : vector ? vector->x : value.fallback.x;
    }
}

} // namespace Engine
