#include "engine/core/Resources.h"

#include <filesystem>
#include <fstream>

namespace Engine::Resources {
namespace {

/// Resources lie beside the program, whatever the working directory.
std::string BesideProgram()
{
    std::error_code failure;
    const auto program = std::filesystem::read_symlink("/proc/self/exe", failure);
    return failure ? "resources" : (program.parent_path() / "resources").string();
}

std::string root = BesideProgram();

} // namespace

void SetRoot(const std::string& folder) { root = folder; }
const std::string& Root() { return root; }

std::string Find(std::string_view path)
{
    namespace fs = std::filesystem;
    const fs::path asked(path);
    if (path.empty() || asked.is_absolute())
        return {};
    for (const fs::path& part : asked)
        if (part == "..")
            return {};
    const fs::path wanted = fs::path(root) / asked;
    std::error_code failure;
    for (const auto& entry : fs::directory_iterator(wanted.parent_path(), failure))
        if (entry.is_regular_file() && entry.path().stem() == wanted.filename())
            return entry.path().string();
    return {};
}

std::optional<std::vector<std::byte>> Load(std::string_view path)
{
    const std::string file = Find(path);
    std::ifstream in(file, std::ios::binary | std::ios::ate);
    if (file.empty() || !in)
        return std::nullopt;
    std::vector<std::byte> data(static_cast<size_t>(in.tellg()));
    in.seekg(0);
    if (!in.read(reinterpret_cast<char*>(data.data()), static_cast<std::streamsize>(data.size())))
        return std::nullopt;
    return data;
}

} // namespace Engine::Resources
