#include "engine/render/gl/Rehearsal.h"

#include "engine/core/Log.h"
#include "engine/core/Resources.h"
#include "engine/jobs/Jobs.h"
#include "engine/render/gl/CellPainter.h"
#include "engine/render/gl/GraphicsDevice.h"
#include "engine/render/gl/SamplePacket.h"
#include "engine/render/ScenePass.h"
#include "engine/window/Window.h"

#include <csignal>
#include <epoxy/gl.h>
#include <filesystem>
#include <fstream>
#include <optional>
#include <SDL.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>

namespace Engine {
namespace {

/// Where Mesa keeps compiled programs, if it does; the list of them lies there too, so that both are lost together.
std::filesystem::path Cache()
{
    const auto folder = [](const char* variable) {
        const char* value = std::getenv(variable);
        return std::filesystem::path(value ? value : "");
    };
    std::filesystem::path place = folder("MESA_SHADER_CACHE_DIR");
    if (place.empty())
        place = folder("XDG_CACHE_HOME");
    if (place.empty())
        place = folder("HOME") / ".cache";
    std::error_code failure;
    for (const char* name : {"mesa_shader_cache_db", "mesa_shader_cache"}) // newer releases, older ones
        if (std::filesystem::is_directory(place / name, failure))
            return place / name;
    return {};
}

/// Changes with the driver, the game and its shaders.
std::string Release(const std::string& driver)
{
    std::error_code failure;
    const auto built = std::filesystem::last_write_time("/proc/self/exe", failure).time_since_epoch().count();
    const auto shaders = Resources::Load("shaders").value_or(std::vector<std::byte>{}); // their check sums
    const std::string_view sums(reinterpret_cast<const char*>(shaders.data()), shaders.size());
    return fmt::format("{} {:x} {:x}", driver, built, std::hash<std::string_view>{}(sums));
}

constexpr int PacketsFile = 3; ///< by this number helpers know the file of samples

/// Where a packet lies in it.
struct Place {
    int64_t at;
    uint64_t size;
};

/// All helpers share the file's place, so each gets the next one of the table.
std::optional<Rehearsal::Sample> TakeSample()
{
    Place next;
    if (read(PacketsFile, &next, sizeof next) != sizeof next)
        return std::nullopt;
    std::vector<std::byte> packet(next.size);
    if (pread(PacketsFile, packet.data(), packet.size(), next.at) != static_cast<ssize_t>(packet.size()))
        return std::nullopt;
    return Unpack(packet);
}

class SampleCells : public ScenePass {
public:
    const Rehearsal::Sample* sample = nullptr;

    void Describe(FrameDescription&) override {}
    void Open(GraphicsDevice& device) override { painter.Open(device); }
    void Close() override { painter.Close(); }
    void Prepare(const FrameDescription& frame) override
    {
        picture.hasShadows = frame.views.front().castersOnly;
        picture.shadows[0].view = picture.hasShadows ? 0 : -1;
        picture.views.resize(frame.views.size());
        painter.Prepare(picture, frame);
    }
    void Draw(const FrameDescription& frame, int view) override
    {
        if (sample->cells)
            painter.DrawNothing(*sample->cells, frame, view, sample->recipe, picture.hasShadows);
    }

private:
    CellPainter painter;
    CellPicture picture;
};

} // namespace

void Rehearsal::Open(const std::string& driver)
{
    file.clear();
    known.clear();
    const std::filesystem::path cache = Cache();
    if (driver.find("llvmpipe") == driver.npos || driver.find("OpenGL ES") != driver.npos || cache.empty())
        return;
    file = (cache / "korvane").string();
    release = Release(driver);
    std::ifstream list(file);
    std::string line;
    if (std::getline(list, line) && line == release)
        while (std::getline(list, line))
            known.insert(line);
    else if (!std::ofstream(file).is_open())
        file.clear(); // nothing would be kept
}

void Rehearsal::Close()
{
    for (const pid_t helper : helpers)
        kill(helper, SIGKILL); // else it may be busy for a minute; the driver's cache bears that, and the next start goes on
    for (const pid_t helper : std::exchange(helpers, {}))
        waitpid(helper, nullptr, 0);
    packets.reset();
}

/// The packets, and behind them the table that says where each lies.
bool Rehearsal::WriteSamples(const std::vector<Sample>& samples)
{
    packets.reset(std::tmpfile());
    if (!packets)
        return false;
    std::vector<Place> table;
    int64_t end = 0;
    names.clear();
    for (const Sample& sample : samples) {
        const std::vector<std::byte> packet = Pack(sample);
        std::fwrite(packet.data(), 1, packet.size(), packets.get());
        table.push_back({end, packet.size()});
        end += static_cast<int64_t>(packet.size());
        names.push_back(sample.name);
    }
    std::fwrite(table.data(), sizeof table[0], table.size(), packets.get());
    return std::fflush(packets.get()) == 0 && lseek(fileno(packets.get()), end, SEEK_SET) == end;
}

void Rehearsal::Begin(const std::vector<Sample>& samples, bool aside)
{
    Close();
    failed = !WriteSamples(samples);
    constexpr size_t Most = 8; // each takes 120 MB
    const std::string program = (std::filesystem::path(Resources::Root()).parent_path() / "korvane").string();
    std::string words[] = {program, HelperWord};
    char* const arguments[] = {words[0].data(), words[1].data(), nullptr};
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    if (!failed)
        posix_spawn_file_actions_adddup2(&files, fileno(packets.get()), PacketsFile);
    posix_spawn_file_actions_addclosefrom_np(&files, PacketsFile + 1); // neither sockets nor windows are theirs
    while (!failed && helpers.size() < std::min({Most, samples.size(), static_cast<size_t>(Jobs::Workers())})) {
        pid_t helper = 0;
        failed = posix_spawn(&helper, program.c_str(), &files, nullptr, arguments, environ) != 0;
        if (failed)
            break;
        if (aside)
            setpriority(PRIO_PROCESS, static_cast<id_t>(helper), 19);
        helpers.push_back(helper);
    }
    posix_spawn_file_actions_destroy(&files);
    if (helpers.empty())
        Log::Warning("Programs are compiled when they are needed: {} cannot be started to do it before.", program);
}

bool Rehearsal::IsRunning()
{
    if (helpers.empty())
        return false;
    std::erase_if(helpers, [this](pid_t helper) {
        int result = 0;
        const bool ended = waitpid(helper, &result, WNOHANG) != 0;
        failed |= ended && result != 0;
        return ended;
    });
    if (helpers.empty() && !failed) // else the next start tries again
        Remember();
    return !helpers.empty();
}

void Rehearsal::Remember()
{
    std::ofstream list(file);
    list << release << '\n';
    known.insert(names.begin(), names.end());
    for (const std::string& name : known)
        list << name << '\n';
}

// ---- In a helper ----------------------------------------------------------------------------------------------------

int Rehearsal::Help()
{
    std::optional<Sample> sample = TakeSample();
    if (!sample)
        return 0; // others were faster
    SDL_InitSubSystem(SDL_INIT_VIDEO);
    Window::AskForOpenGL(false);
    const Int2 size = sample->frame.size;
    SDL_Window* window = SDL_CreateWindow("", 0, 0, size.x, size.y, SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
    SDL_GLContext context = window ? SDL_GL_CreateContext(window) : nullptr;
    if (!context) {
        Log::Warning("No hidden window opens, so programs are compiled when they are needed: {}.", SDL_GetError());
        return 1;
    }
    GraphicsDevice device;
    auto pass = std::make_unique<SampleCells>();
    SampleCells& cells = *pass;
    device.Open(std::move(pass));
    for (; sample; sample = TakeSample()) {
        cells.sample = &*sample;
        device.DrawScene(sample->frame);
        if (sample->frame.bloom)
            device.FinishPicture(sample->frame);
        glFinish();
    }
    device.Close();
    SDL_GL_DeleteContext(context);
    SDL_DestroyWindow(window);
    SDL_Quit(); // writes what the driver hasn't written yet
    return 0;
}

} // namespace Engine
