#pragma once
#include "engine/render/FrameDescription.h"
#include "engine/render/Png.h"

#include <array>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

struct SDL_Window;

namespace Engine {

class GraphicsDevice;
class ScenePass;

/// OpenGL's thread. The game fills one description while the other is drawn, and waits only when it is a whole picture
/// ahead.
class RenderThread {
public:
    /// What the last finished picture took, in milliseconds.
    struct Times {
        float draw = 0, finish = 0; ///< describing it to OpenGL; until the last pixel stood
        float scale = 1;            ///< of the scene's resolution
    };

    ~RenderThread() { Close(); }
    bool Open(SDL_Window* window, std::unique_ptr<ScenePass> cells, float fixedScale); ///< a scale of 0 follows the frame time
    void Close();
    bool IsOpen() const { return thread.joinable(); }
    const std::string& Driver() const { return driver; } ///< OpenGL's name and exact version
    bool DrawsOnProcessor() const { return onProcessor; }
    /// The scene's resolution: a share of the window's.
    struct Resolution {
        float scale = 1;
        bool isSharp = false; ///< with sharp edges at half of it, see `SharpEdges`
        float time = 1;       ///< of a picture, compared with the other steps
    };
    Resolution Scene(); ///< for the next picture

    FrameDescription& Next() { return frames[next]; }
    void Submit();
    Picture Capture(); ///< the picture submitted last
    Times LastTimes();

private:
    void Work(SDL_Window* window, void* context, std::unique_ptr<ScenePass> cells);
    void Draw(GraphicsDevice& device, SDL_Window* window, const FrameDescription& frame);
    bool NextWaits();
    float Show(SDL_Window* window);
    void Steer(float milliseconds);
    void Wait(std::unique_lock<std::mutex>& guard); ///< until the thread has nothing to do

    std::string driver;
    std::array<FrameDescription, 2> frames;
    int next = 0;
    std::thread thread;
    std::mutex lock;
    std::condition_variable changed;
    std::function<void(GraphicsDevice&)> task; ///< what the thread is to do, or does
    bool nextWaits = false, ending = false;
    Times times;
    double began = 0, shown = 0; ///< the picture that is shown next; the last one, when that was done
    bool isHeld = false;         ///< a finished picture isn't shown yet
    bool onProcessor = false;
    std::vector<Resolution> steps; ///< from the coarsest to the finest; a single one where it is fixed
    size_t step = 0;
    float shownScale = 1, smoothed = 0;
    int sinceChange = 0;
};

} // namespace Engine
