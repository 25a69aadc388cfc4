#include "engine/render/Material.h"

#include "engine/core/Log.h"
#include "engine/render/ShaderFile.h"

namespace Engine {
namespace {

std::vector<const ShaderFile*> inUse;

} // namespace

const std::vector<const ShaderFile*>& Material::ShadersInUse() { return inUse; }

std::shared_ptr<Material> Material::Create(std::string_view shader, std::string name)
{
    std::shared_ptr<Material> made(new Material);
    made->name = std::move(name);
    made->file = ShaderFile::Find(shader);
    if (!made->file) {
        Log::Error("Shader '{}' not found.", shader);
        made->file = ShaderFile::Find("Unlit");
    }
    if (made->file && std::find(inUse.begin(), inUse.end(), made->file) == inUse.end())
        inUse.push_back(made->file);
    return made;
}

bool Material::ShaderExists(std::string_view shader) { return ShaderFile::Find(shader) != nullptr; }

} // namespace Engine
