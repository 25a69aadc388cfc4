#pragma once
#include <string>

namespace Engine {

/// What cameras see. Each frame the game's side writes one finished description of the picture, and a thread of its
/// own draws it with OpenGL while the next frame is computed.
class RenderWorld {
public:
    static RenderWorld& The();

    struct Options { int width, height; bool headless, fullscreen; std::string title; };
    bool Open(const Options& options); ///< false: nothing can be drawn here (logged), the game runs on
    void Describe();  ///< cameras, lights, renderers as they stand now
    void Submit();    ///< with what the GUI pass has drawn; waits only if the picture before is not finished
    bool Screenshot(const std::string& path); ///< of the picture submitted last
    void Close();
};

} // namespace Engine
