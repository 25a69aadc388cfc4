#include "engine/render/gl/GpuPrograms.h"

#include "engine/core/Log.h"

#include <epoxy/gl.h>
#include <regex>
#include <set>

namespace Engine {
namespace {

/// The text with each `#include "Name"` replaced by that shader file, each file once.
std::string WithIncludes(const std::string& source, std::set<std::string>& seen)
{
    static const std::regex include("#include \"([^\"]+)\"");
    std::string whole;
    std::smatch match;
    auto from = source.begin();
    while (std::regex_search(from, source.end(), match, include)) {
        whole.append(from, match[0].first);
        if (const std::string name = match[1]; seen.insert(name).second) {
            const ShaderFile* file = ShaderFile::Find(name);
            whole += file ? WithIncludes(file->source, seen) : "#error missing " + name;
        }
        from = match[0].second;
    }
    return whole.append(from, source.end());
}

/// The file's values as names in GLSL. They arrive with each thing's record; cells, drawn one world at a time, have them
/// as plain uniforms.
std::string Values(const ShaderFile& file, bool cells)
{
    std::string text, read;
    for (int i = 0; i < file.vectors; ++i) {
        text += cells ? "" : fmt::format("flat Pass vec4 Values{};\n", i);
        read += cells ? "" : fmt::format(" Values{} = Record(at + {});", i, i);
    }
    if (cells && file.vectors)
        text += fmt::format("uniform vec4 Values[{}];\n", file.vectors);
    for (const ShaderFile::Value& value : file.values) {
        const std::string vector = std::to_string(value.isVector ? value.place : value.place / 4);
        const std::string component = value.isVector ? "" : std::string(".") + "xyzw"[value.place % 4];
        text += "#define " + value.name + " Values" + (cells ? "[" + vector + "]" : vector) + component + "\n";
    }
    return text + "#ifdef VERTEX\nvoid ReadValues(int at) {" + read + " }\n#endif\n";
}

std::string Message(GLuint object, decltype(glGetShaderInfoLog) read)
{
    char text[400]{};
    read(object, sizeof text, nullptr, text);
    for (char& c : text)
        if (c == '\n')
            c = ' ';
    return text;
}

bool IsSampler(uint32_t type)
{
    return type == GL_SAMPLER_2D || type == GL_SAMPLER_2D_SHADOW || type == GL_SAMPLER_2D_ARRAY_SHADOW ||
           type == GL_UNSIGNED_INT_SAMPLER_2D || type == GL_UNSIGNED_INT_SAMPLER_BUFFER;
}

} // namespace

const GpuProgram::Slot* GpuProgram::Find(ValueName uniform) const
{
    for (const Slot& known : slots)
        if (known.name == uniform)
            return &known;
    return nullptr;
}

int GpuProgram::Uniform(ValueName uniform) const
{
    const Slot* known = Find(uniform);
    return known ? known->location : -1;
}

void GpuProgram::Set(const Slot& uniform, std::span<const float> numbers)
{
    const auto room = [&](int each) { return std::min(uniform.count, static_cast<int>(numbers.size()) / each); };
    const float* first = numbers.data();
    switch (uniform.type) {
    case GL_FLOAT: return glUniform1fv(uniform.location, room(1), first);
    case GL_INT: return glUniform1i(uniform.location, static_cast<int>(*first));
    case GL_FLOAT_VEC2: return glUniform2fv(uniform.location, numbers.size() >= 2 ? 1 : 0, first);
    case GL_FLOAT_VEC3: return glUniform3fv(uniform.location, numbers.size() >= 3 ? 1 : 0, first);
    case GL_FLOAT_VEC4: return glUniform4fv(uniform.location, room(4), first);
    case GL_FLOAT_MAT4: return glUniformMatrix4fv(uniform.location, room(16), GL_FALSE, first);
    default: return;
    }
}

void GpuProgram::Set(ValueName uniform, std::initializer_list<float> numbers) const
{
    if (const Slot* known = Find(uniform))
        Set(*known, {numbers.begin(), numbers.size()});
}

void GpuPrograms::Open(bool embedded, bool wideDepth, bool onProcessor)
{
    version = embedded ? "#version 300 es\nprecision highp float;\nprecision highp int;\nprecision highp sampler2D;\n"
                         "precision highp sampler2DArrayShadow;\n"
                       : "#version 330 core\n";
    version += wideDepth ? "#define WIDE_DEPTH\n" : "";
    version += onProcessor ? "#define ON_PROCESSOR\n" : "";
}

void GpuPrograms::Close()
{
    for (auto& [key, program] : programs)
        glDeleteProgram(program->name);
    programs.clear();
}

std::string GpuPrograms::Source(const ShaderFile& file, const std::string& defines, bool vertex) const
{
    static constexpr const char* Queues[] = {"OPAQUE", "TRANSPARENT", "ADDITIVE", "OVERLAY"};
    std::set<std::string> seen;
    std::string head = version + defines + (vertex ? "#define VERTEX\n" : "#define FRAGMENT\n") + "#define " +
                       Queues[static_cast<int>(file.queue)] + "\n";
    head += file.lit ? "#define LIT\n" : "";
    head += file.soft > 0 ? fmt::format("#define SOFT {:.3f}\n", 1 / file.soft) : "";
    head += file.ownHaze ? "#define OWN_HAZE\n" : "";
    head += file.ownBlend ? "#define OWN_BLEND\n" : "";
    const bool ownVertex = file.source.find("void Vertex()") != std::string::npos;
    head += ownVertex ? "#define OWN_VERTEX\n" : "";
    head += ShaderFile::Find("Prelude")->source + Values(file, defines.find("#define CELLS") != std::string::npos);
    return vertex && !ownVertex ? head : head + "#line 1\n" + WithIncludes(file.source, seen);
}

uint32_t GpuPrograms::Compile(const ShaderFile& file, const std::string& defines)
{
    const GLuint program = glCreateProgram();
    std::string trouble;
    for (const bool vertex : {true, false}) {
        const std::string source = Source(file, defines, vertex);
        const char* text = source.c_str();
        const GLuint shader = glCreateShader(vertex ? GL_VERTEX_SHADER : GL_FRAGMENT_SHADER);
        glShaderSource(shader, 1, &text, nullptr);
        glCompileShader(shader);
        GLint good = 0;
        glGetShaderiv(shader, GL_COMPILE_STATUS, &good);
        if (!good && trouble.empty())
            trouble = Message(shader, glGetShaderInfoLog);
        glAttachShader(program, shader);
        glDeleteShader(shader); // stays until the program goes
    }
    GLint good = 0;
    glLinkProgram(program);
    glGetProgramiv(program, GL_LINK_STATUS, &good);
    if (good)
        return program;
    Log::Error("Shader '{}' does not compile: {}", file.name, trouble.empty() ? Message(program, glGetProgramInfoLog) : trouble);
    glDeleteProgram(program);
    return 0;
}

void GpuPrograms::FindUniforms(GpuProgram& program) const
{
    GLint count = 0, unit = 0;
    glGetProgramiv(program.name, GL_ACTIVE_UNIFORMS, &count);
    glUseProgram(program.name);
    for (GLint i = 0; i < count; ++i) {
        char text[100];
        GLint size;
        GLenum type;
        glGetActiveUniform(program.name, i, sizeof text, nullptr, &size, &type, text);
        const GLint location = glGetUniformLocation(program.name, text);
        if (location < 0)
            continue; // part of a block
        const std::string_view name(text);
        GpuProgram::Slot uniform{ValueName(name.substr(0, name.find('['))), location, type, size};
        if (IsSampler(type)) {
            uniform.unit = unit++;
            glUniform1i(location, uniform.unit);
        }
        program.slots.push_back(uniform);
    }
    if (const GLuint view = glGetUniformBlockIndex(program.name, "View"); view != GL_INVALID_INDEX)
        glUniformBlockBinding(program.name, view, 0);
}

GpuProgram& GpuPrograms::Get(const ShaderFile& file, const std::string& defines)
{
    auto& program = programs[{file.number, defines}];
    if (program)
        return *program;
    program = std::make_unique<GpuProgram>();
    program->name = Compile(file, defines);
    if (!program->name) {
        ShaderFile plain = file; // records are laid out for its values
        plain.source = "vec4 Fragment() { return Tint; }";
        program->name = Compile(plain, defines);
    }
    if (program->name)
        FindUniforms(*program);
    return *program;
}

} // namespace Engine
