#pragma once
#include "engine/core/Event.h"

#include <functional>
#include <string>
#include <vector>

namespace Engine {

/// The running program and the order of a frame.
///
/// A frame: input, fixed steps (each `FixedUpdate`, physics, `Touched`), `Update`, routines, `LateUpdate`,
/// `BeforeRender`, rendering, `Gui`, destruction, scene load.
namespace App {

struct Options {
    std::string title = "Korvane";
    int width = 1280, height = 720;
    bool fullscreen = false;
    bool headless = false;    ///< no window and no sound card needed; pictures still come out
    bool draw = true;         ///< false: no OpenGL at all, for tests of behaviour
    float frameSeconds = 0;   ///< above 0: every frame lasts this long on the game's clock, whatever the real one says
    float scale = 0;          ///< of the scene's resolution; 0 follows the frame time
    std::string settingsFile; ///< empty: in memory
    std::vector<std::string> arguments;
};

void Start(const Options& options); ///< ends with the load hooks
void Frame();
void Run(); ///< frames until someone quits
void Stop();

void Quit(int code = 0); ///< after this frame
bool IsQuitting();
int ExitCode();
bool IsHeadless();
bool IsDrawing();                            ///< false where there is no display or no OpenGL
const std::vector<std::string>& Arguments(); ///< what the command line held

/// Asked while the window has no focus: may game time and sound pause until it is back? Without an answer they go on.
extern std::function<bool()> MayRest;

/// Draws the loading picture: a scene's first objects stand, and what they build when they start may take a while. Gets the
/// scene's name; draw with `Gui`.
extern Event<const std::string&> Loading;

/// How long each part of the last frame took on the main thread, in milliseconds.
struct FrameTimes {
    float input, steps, update, describe, gui, submit, end;
    float Total() const { return input + steps + update + describe + gui + submit + end; }
};
const FrameTimes& LastFrame();

/// Writes the finished picture of this frame, GUI included, as PNG. False (and a log line) when it cannot.
bool Screenshot(const std::string& path);

} // namespace App
} // namespace Engine
