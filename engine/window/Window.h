#pragma once
#include "engine/core/Event.h"
#include "engine/core/Math.h"

struct SDL_Window;

namespace Engine {

/// The one window, or its offscreen stand-in. Where none opens, it has a size nevertheless.
namespace Window {

/// This machine is a phone or a tablet, where a window fills the screen. Laptops with a touch screen are not.
bool IsOnPhone();

/// Windows opened from now on are prepared for OpenGL 3.3, or for OpenGL ES 3.0 where they are `embedded`.
void AskForOpenGL(bool embedded);
bool Open(const char* title, int width, int height, bool fullscreen, bool headless, bool embedded = false);
SDL_Window* Handle();
void Close();

int Width(); ///< pixels
int Height();
bool HasFocus(); ///< a minimised window has none
extern Event<bool> FocusChanged;
bool IsHidden();      ///< minimised
double RefreshRate(); ///< pictures a second that its screen shows
Vec2 PixelsAPoint();  ///< where mice are told in points, and a screen has more pixels than those

/// Told by the input devices, which read SDL's events.
void Resized(int width, int height);
void Focused(bool has);
void Hidden(bool is);
/// The player leaves, or `App::Quit` does: the program ends after this frame.
void CloseSoon(bool on = true);
bool IsClosing();

} // namespace Window
} // namespace Engine
