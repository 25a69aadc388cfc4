#include "engine/render/gl/Rehearsal.h"

#include "engine/core/Log.h"
#include "engine/core/Resources.h"
#include "engine/jobs/Jobs.h"
#include "engine/render/gl/CellPainter.h"
#include "engine/render/gl/GraphicsDevice.h"
#include "engine/render/ScenePass.h"

#include <epoxy/gl.h>
#include <filesystem>
#include <fstream>
#include <SDL.h>
#ifdef __GLIBC__
#include <malloc.h>
#endif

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
    if (driver.find("llvmpipe") == driver.npos || cache.empty())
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
    next = samples.size();
    Leave();
}

void Rehearsal::Begin(std::vector<Sample> wanted, bool aside)
{
    Close();
    samples = std::move(wanted);
    next = 0;
    constexpr size_t Most = 8; // each takes 50 MB
    while (places.size() < std::min({Most, samples.size(), static_cast<size_t>(Jobs::Workers())})) {
        const Int2 size = samples.front().frame.size;
        SDL_Window* window = SDL_CreateWindow("", 0, 0, size.x, size.y, SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
        SDL_GLContext context = window ? SDL_GL_CreateContext(window) : nullptr;
        if (!context) {
            Log::Warning("No hidden window opens, so programs are compiled when they are needed: {}.", SDL_GetError());
            if (window)
                SDL_DestroyWindow(window);
            break;
        }
        SDL_GL_MakeCurrent(window, nullptr);
        places.push_back({window, context, {}});
    }
    working = places.size();
    for (Place& place : places)
        place.thread = std::thread([this, &place, aside] { Work(place, aside); });
}

void Rehearsal::Work(const Place& place, bool aside)
{
    if (aside)
        SDL_SetThreadPriority(SDL_THREAD_PRIORITY_LOW);
    SDL_GL_MakeCurrent(place.window, place.context);
    {
        GraphicsDevice device;
        auto pass = std::make_unique<SampleCells>();
        SampleCells& cells = *pass;
        device.Open(std::move(pass));
        for (size_t i; (i = next++) < samples.size();) {
            cells.sample = &samples[i];
            device.DrawScene(samples[i].frame, samples[i].scale);
            if (samples[i].frame.bloom)
                device.FinishPicture(samples[i].frame);
            glFinish();
        }
        device.Close();
    }
    SDL_GL_MakeCurrent(place.window, nullptr);
    SDL_GL_DeleteContext(place.context);
    --working;
}

bool Rehearsal::IsRunning()
{
    if (!places.empty() && working == 0) {
        Leave();
        Remember();
    }
    return !places.empty();
}

void Rehearsal::Leave()
{
    for (Place& place : places) {
        place.thread.join();
        SDL_DestroyWindow(place.window);
    }
#ifdef __GLIBC__
    if (!places.empty())
        malloc_trim(0); // half a gigabyte that only the compiler needed
#endif
    places.clear();
}

void Rehearsal::Remember()
{
    std::ofstream list(file);
    list << release << '\n';
    for (const Sample& sample : samples)
        known.insert(sample.name);
    for (const std::string& name : known)
        list << name << '\n';
    samples.clear();
}

} // namespace Engine
