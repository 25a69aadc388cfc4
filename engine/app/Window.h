#pragma once

struct SDL_Window;

namespace Engine {

/// The one window, or its offscreen stand-in.
namespace Window {

bool Open(const char* title, int width, int height, bool fullscreen, bool headless);
SDL_Window* Handle();
void Close();
/// Told by the input devices, which read SDL's events.
void Resized(int width, int height);
void Focused(bool has);

} // namespace Window
} // namespace Engine
