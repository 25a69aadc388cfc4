#pragma once
#include "engine/render/ShaderValues.h"

#include <memory>
#include <string>
#include <vector>

namespace Engine {

struct ShaderFile;

/// A shader by name with values for it. How it blends belongs to the shader.
class Material {
public:
    /// An unknown shader logs an error that quotes it and draws unlit.
    static std::shared_ptr<Material> Create(std::string_view shader, std::string name);
    static bool ShaderExists(std::string_view shader);
    /// Shaders of which a material was ever made, so that drawing can get ready for them.
    static const std::vector<const ShaderFile*>& ShadersInUse();

    const std::string& Name() const { return name; }
    const ShaderFile* File() const { return file; } ///< none only where not even "Unlit" was found
    ShaderValues& Values() { return values; }
    const ShaderValues& Values() const { return values; }

    template <class T> void Set(ValueName value, T&& to) { values.Set(value, std::forward<T>(to)); }
    float Float(ValueName value, float fallback = 0) const { return values.Float(value, fallback); }
    Vec4 Vector(ValueName value) const { return values.Vector(value); }

private:
    Material() = default;
    std::string name;
    const ShaderFile* file = nullptr;
    ShaderValues values;
};

} // namespace Engine
