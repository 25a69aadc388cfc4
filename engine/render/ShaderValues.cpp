/*
 * Keeps shader values in a short list searched from the front; the typed getters give the fallback
 * when a name is missing or holds another type.
 */
#include "engine/render/ShaderValues.h"

namespace Engine {

const ShaderValues::Value* ShaderValues::Find(ValueName name) const
{
    for (auto& [at, value] : values)
        if (at == name)
            return &value;
    return nullptr;
}

// Counts a new version on each call, even if the same value is then stored. The reference holds
// only until another name is added or the set is cleared.
ShaderValues::Value& ShaderValues::Slot(ValueName name)
{
    ++version;
    for (auto& [at, value] : values)
        if (at == name)
            return value;
    return values.emplace_back(name, Value{}).second;
}

float ShaderValues::Float(ValueName name, float fallback) const
{
    const Value* value = Find(name);
    const float* number = value ? std::get_if<float>(value) : nullptr;
    return number ? *number : fallback;
}

Vec4 ShaderValues::Vector(ValueName name, Vec4 fallback) const
{
    const Value* value = Find(name);
    const Vec4* vector = value ? std::get_if<Vec4>(value) : nullptr;
    return vector ? *vector : fallback;
}

ShaderValues& ShaderGlobals()
{
    static ShaderValues globals;
    return globals;
}

} // namespace Engine
