#pragma once
#include "engine/render/ShaderValues.h"

#include <string>
#include <string_view>
#include <vector>

namespace Engine {

/// A shader as its file describes it: when and how it is drawn, and the values it takes. The lines at the top of the
/// file that begin with "//:" say so:
///
///     //: queue additive          opaque, transparent, additive, or overlay (over the finished picture)
///     //: cull nothing            back, front, nothing
///     //: depth ignore            write, test, ignore; what blends only tests
///     //: lit                     wants the object's lamps
///     //: soft 0.5                fades where it touches something, over so many metres. Drawn at half the resolution:
///                                 such things are blurred and cover much
///     //: swells 2.3              its particles grow up to so many times their size
///     //: haze own                puts itself into the haze
///     //: blend own               gives what the screen shows, already multiplied by its coverage; with less of that, light
///     //: when _Fog FOG           defines FOG for frames in which the global value _Fog isn't 0
///     //: near _Spots _Count      of cells: plain ones change their look near these, a list of places with radii
///     //: value _Color 1 1 1 1    four numbers: a vector; one: a float
///     //: glow _Emission 1        a float that changes nothing but what shines by itself
///
/// Such values travel with each drawn thing, so that things with different materials go into one call. Textures and
/// lists of vectors are plain uniforms.
struct ShaderFile {
    enum class Queue : uint8_t { Opaque, Transparent, Additive, Overlay };
    enum class Cull : uint8_t { Back, Front, Nothing };
    enum class Depth : uint8_t { Write, Test, Ignore };
    struct Value {
        std::string name;
        ValueName id;
        bool isVector, ofGlow;
        Vec4 fallback;
        int place; ///< of a vector: which; of a float: four times that plus the component
    };

    /// A look that most levels lack. Software drawing runs through every branch, so it is left out of the program there.
    struct When {
        ValueName value;
        std::string define;
    };

    std::string name, source;
    Queue queue = Queue::Opaque;
    Cull cull = Cull::Back;
    Depth depth = Depth::Write;
    bool lit = false, ownHaze = false, ownBlend = false;
    float soft = 0, swells = 1;
    std::vector<Value> values;
    std::vector<When> whens;
    ValueName nearSpots{""}, nearCount{""};
    int vectors = 0; ///< records that hold all values
    int number = 0;  ///< in order of loading

    /// None if there is no such file. What it returns lives as long as the program. Any thread may ask.
    static const ShaderFile* Find(std::string_view name);

    /// Writes `vectors` vectors: each value from the first set that has it, then from the globals, else its default.
    void Pack(std::initializer_list<const ShaderValues*> sets, Vec4* into) const;
};

} // namespace Engine
