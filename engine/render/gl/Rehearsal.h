#pragma once
#include "engine/render/FrameDescription.h"

#include <atomic>
#include <set>
#include <string>
#include <thread>

struct SDL_Window;

namespace Engine {

/// Software OpenGL compiles a program when something is first drawn with it. That halts the game for a tenth of a second or
/// more, but from then on a cache on disk has it. What that cache lacks is drawn here before the game needs it: in hidden
/// windows, each with an OpenGL and a thread of its own. Where all is compiled, and on graphics cards, nothing happens.
class Rehearsal {
public:
    /// A picture in which little more than one program has something to do.
    struct Sample {
        std::string name; ///< the same in every run of the game
        FrameDescription frame;
        float scale = 1;                   ///< of the scene's resolution
        const ShaderFile* cells = nullptr; ///< draws cells by this recipe of `CellPainter`
        int recipe = 0;
    };

    ~Rehearsal() { Close(); }
    /// Reads what was compiled in earlier runs. `driver` tells OpenGL's exact version.
    void Open(const std::string& driver);
    void Close(); ///< waits for what is being compiled, and leaves the rest

    bool IsNeeded(const std::string& name) const { return !file.empty() && !known.contains(name); }
    // All on the thread that opened the game's window:
    void Begin(std::vector<Sample> samples, bool aside); ///< in place of those still to come; `aside`: the game goes on
    bool IsRunning();

private:
    struct Place {
        SDL_Window* window;
        void* context;
        std::thread thread;
    };

    void Work(const Place& place, bool aside);
    void Leave();
    void Remember();

    std::string file, release;   ///< where the names of what is compiled are kept; for which driver and build they hold
    std::set<std::string> known; ///< compiled on this machine
    std::vector<Sample> samples;
    std::vector<Place> places;
    std::atomic<size_t> next = 0, working = 0;
};

} // namespace Engine
