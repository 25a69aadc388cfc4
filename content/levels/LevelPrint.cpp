#include "content/levels/LevelPrint.h"

#include "engine/app/App.h"
#include "engine/core/Log.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Scenes.h"
#include "game/common/CommandLine.h"
#include "game/Game.h"
#include "game/levels/LevelScenes.h"
#include "game/levels/SandboxBootstrap.h"
#include "game/voxels/VoxelWorld.h"

#include <zlib.h>

#include <fstream>
#include <stdexcept>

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
    Korvane::Register();
    CommandLine line;
    try {
        line = CommandLine::Parse(count, words);
        if (!Scenes::Exists(line.scene))
            throw std::invalid_argument(fmt::format("there is no scene \"{}\"", line.scene));
    } catch (const std::invalid_argument& fault) {
        fmt::print(stderr, "Not understood: {}.\n", fault.what());
        return 2;
    }
    App::Options options;
    options.headless = true;
    options.draw = false;
    App::Start(options);
    Levels::WantedSeed = line.seed;
    if (line.planet || line.sector)
        Levels::StartAt(line.planet.value_or(1), line.sector.value_or(1));
    std::ofstream file(words[0]);
    Sandbox::SandboxBootstrap::Built.Add([&](const Sandbox::SandboxBootstrap& level) { Print(file, *level.Root()); });
    Scenes::Load(line.scene);
    App::Frame(); // loads at its end
    App::Frame(); // builds at its start
    App::Stop();
    const bool printed = file.tellp() > 0 && file.flush();
    return printed && Log::Count(Log::Level::Error) == 0 ? 0 : 1;
}

} // namespace Korvane::Content
