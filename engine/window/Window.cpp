#include "engine/window/Window.h"

#include "engine/core/Log.h"

#include <fstream>
#include <SDL.h>

namespace Engine {
namespace {

SDL_Window* window = nullptr;
int currentWidth = 1280, currentHeight = 720;
bool focused = true, hidden = false, closing = false;

/// Without a screen, SDL silently draws offscreen. That is right only if the caller asked for it.
bool IsUnseen(std::string_view driver) { return !SDL_getenv("SDL_VIDEODRIVER") && (driver == "offscreen" || driver == "dummy"); }

} // namespace

namespace Window {

Event<bool> FocusChanged;

bool IsOnPhone()
{
    std::string kind; // PCs have no such file
    std::getline(std::ifstream("/proc/device-tree/chassis-type"), kind, '\0');
    return kind == "handset" || kind == "tablet";
}

void AskForOpenGL(bool embedded)
{
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, embedded ? SDL_GL_CONTEXT_PROFILE_ES : SDL_GL_CONTEXT_PROFILE_CORE);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, embedded ? 0 : 3);
    SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0); // the scene has a depth of its own
}

bool Open(const char* title, int width, int height, bool fullscreen, bool headless, bool embedded)
{
    currentWidth = width;
    currentHeight = height;
    if (headless)
        SDL_setenv("SDL_VIDEODRIVER", "offscreen", 0);
    const bool phone = !headless && IsOnPhone();
    if (phone) // elsewhere its keyboard would not come
        SDL_SetHint(SDL_HINT_VIDEODRIVER, "wayland,x11");
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) {
        Log::Error("There is no display to draw on: {}.", SDL_GetError());
        return false;
    }
    if (!headless && IsUnseen(SDL_GetCurrentVideoDriver())) {
        Log::Error("There is no display to draw on.");
        return false;
    }
    AskForOpenGL(embedded);
    const Uint32 flags = SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | (fullscreen || phone ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0) |
                         (phone ? SDL_WINDOW_ALLOW_HIGHDPI : 0);
    window = SDL_CreateWindow(title, SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height, flags);
    if (!window) {
        Log::Error("No window with OpenGL could be opened: {}.", SDL_GetError());
        return false;
    }
    if (!headless)
        SDL_SetWindowMinimumSize(window, 640, 360); // below it the gauges would lie on one another
    SDL_GL_GetDrawableSize(window, &currentWidth, &currentHeight);
    return true;
}

SDL_Window* Handle() { return window; }

void Close()
{
    if (window)
        SDL_DestroyWindow(window);
    window = nullptr;
}

int Width() { return currentWidth; }
int Height() { return currentHeight; }
bool HasFocus() { return focused && !hidden; }
bool IsHidden() { return hidden; }

double RefreshRate()
{
    SDL_DisplayMode mode{};
    const bool known =
        window && SDL_GetCurrentDisplayMode(std::max(SDL_GetWindowDisplayIndex(window), 0), &mode) == 0 && mode.refresh_rate > 0;
    return known ? mode.refresh_rate : 60;
}

Vec2 PixelsAPoint()
{
    Int2 points{1}, pixels{1};
    if (window) {
        SDL_GetWindowSize(window, &points.x, &points.y);
        SDL_GL_GetDrawableSize(window, &pixels.x, &pixels.y);
    }
    return Vec2(pixels) / Vec2(glm::max(points, Int2{1}));
}

void Resized(int width, int height)
{
    currentWidth = width;
    currentHeight = height;
}

void Focused(bool has)
{
    if (has == focused)
        return;
    focused = has;
    Log::Guard("A change of focus", [&] { FocusChanged(has); });
}

void Hidden(bool is) { hidden = is; }
void CloseSoon(bool on) { closing = on; }
bool IsClosing() { return closing; }

} // namespace Window
} // namespace Engine
