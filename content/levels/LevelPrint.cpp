#include "content/levels/LevelPrint.h"

#include "content/levels/Visit.h"
#include "engine/app/App.h"
#include "engine/core/Log.h"
#include "engine/core/SceneObject.h"
#include "game/levels/SandboxBootstrap.h"
#include "game/voxels/VoxelWorld.h"

#include <zlib.h>

#include <fstream>

namespace Korvane::Content {
namespace {

using namespace Engine;

template <class T> uLong CheckSum(const std::vector<T>& values)
{
    return crc32_z(0, reinterpret_cast<const Bytef*>(values.data()), values.size() * sizeof(T));
}

void Print(std::ostream& to, const SceneObject& object)
{
    const Vec3 at = object.Pose().Position();
    const Quat turn = object.Pose().Rotation();
    const std::vector pose{at.x, at.y, at.z, turn.w, turn.x, turn.y, turn.z}; // to the last bit
    to << fmt::format("{} at {:.2f} {:.2f} {:.2f}, {:08x}", object.Name(), at.x, at.y, at.z, CheckSum(pose));
    if (const auto* world = object.Get<Voxels::VoxelWorld>(); world && world->IsInitialized()) {
        std::vector<uint8_t> cells(world->VoxelReader().Length());
        world->CopyVoxels(cells);
        to << fmt::format(", {} cells, {:08x}", world->SolidCount, CheckSum(cells));
    }
    to << '\n';
    for (const SceneObject* child : object.Children())
        Print(to, *child);
}

} // namespace

int PrintLevel(int count, const char* const* words)
{
    const auto line = Visit(count, words);
    if (!line)
        return 2;
    std::ofstream file(words[0]);
    Sandbox::SandboxBootstrap::Built.Add([&](const Sandbox::SandboxBootstrap& level) { Print(file, *level.Root()); });
    App::Frame(); // loads the scene
    App::Frame(); // builds its level
    App::Stop();
    const bool printed = file.tellp() > 0 && file.flush();
    return printed && Log::Count(Log::Level::Error) == 0 ? 0 : 1;
}

} // namespace Korvane::Content
