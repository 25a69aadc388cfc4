#pragma once
#include "engine/render/ShaderFile.h"

#include <map>
#include <memory>
#include <string>

namespace Engine {

/// A linked program and where its uniforms lie. Each sampler keeps a texture unit of its own.
class GpuProgram {
public:
    struct Slot {
        ValueName name;
        int location = -1;
        uint32_t type = 0;
        int count = 1;
        int unit = -1; ///< of a sampler
    };

    uint32_t Name() const { return name; }
    const std::vector<Slot>& Slots() const { return slots; }
    const Slot* Find(ValueName uniform) const;
    int Uniform(ValueName uniform) const; ///< where it lies; −1: the shader has no use for it
    /// The program must be current. Takes as many numbers as the uniform holds.
    static void Set(const Slot& uniform, std::span<const float> numbers);
    void Set(ValueName uniform, std::initializer_list<float> numbers) const;

    uint64_t globalsOf = 0; ///< the frame whose global values it holds; 0: it must get them again

private:
    friend class GpuPrograms;
    uint32_t name = 0;
    std::vector<Slot> slots;
};

/// All programs, compiled at their first use.
class GpuPrograms {
public:
    void Open(bool embedded, bool wideDepth, bool onProcessor);
    void Close();
    /// `defines` are whole lines. A shader that doesn't compile logs why, once, and draws plainly.
    GpuProgram& Get(const ShaderFile& file, const std::string& defines);

private:
    std::string Source(const ShaderFile& file, const std::string& defines, bool vertex) const;
    uint32_t Compile(const ShaderFile& file, const std::string& defines);
    void FindUniforms(GpuProgram& program) const;

    std::map<std::pair<int, std::string>, std::unique_ptr<GpuProgram>> programs;
    std::string version;
};

} // namespace Engine
