#pragma once
#include "engine/core/Math.h"

#include <memory>
#include <string_view>
#include <variant>
#include <vector>

namespace Engine {

class Texture;

/// A shader value's name ("_Intensity"), kept as a number.
struct ValueName {
    uint32_t id = 0;
    constexpr ValueName(const char* name) : ValueName(std::string_view(name)) {}
    constexpr ValueName(std::string_view name) : id(2166136261u)
    {
        for (const char c : name)
            id = (id ^ static_cast<unsigned char>(c)) * 16777619u;
    }
    constexpr bool operator==(const ValueName&) const = default;
};

/// Values that a shader finds by name. Materials hold a set, renderers may override some of it by copy, and one
/// global set serves all shaders.
class ShaderValues {
public:
    using Value = std::variant<float, Vec4, std::vector<Vec4>, std::vector<float>, std::shared_ptr<Texture>>;

    void Set(ValueName name, float value) { Slot(name) = value; }
    void Set(ValueName name, int value) { Slot(name) = static_cast<float>(value); }
    void Set(ValueName name, Vec3 value) { Slot(name) = Vec4(value, 0); }
    void Set(ValueName name, Vec4 value) { Slot(name) = value; }
    void Set(ValueName name, std::vector<Vec4> values) { Slot(name) = std::move(values); }
    void Set(ValueName name, std::vector<float> values) { Slot(name) = std::move(values); }
    void Set(ValueName name, std::shared_ptr<Texture> texture) { Slot(name) = std::move(texture); }

    const Value* Find(ValueName name) const;
    float Float(ValueName name, float fallback = 0) const;
    Vec4 Vector(ValueName name, Vec4 fallback = Vec4{0}) const;
    bool Has(ValueName name) const { return Find(name) != nullptr; }
    void Clear() { values.clear(), ++version; }
    bool IsEmpty() const { return values.empty(); }
    uint32_t Version() const { return version; }

    template <class F> void Each(F&& f) const
    {
        for (auto& [name, value] : values)
            f(name, value);
    }

private:
    Value& Slot(ValueName name);

    std::vector<std::pair<ValueName, Value>> values; // a handful each: a list beats a map
    uint32_t version = 1;
};

/// Global shader values ("_KvnWhite", "_KvnAlertCount" ...).
ShaderValues& ShaderGlobals();

} // namespace Engine
