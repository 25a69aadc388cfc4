#pragma once
#include <functional>

namespace Engine {

/// Functions that run once, before the first scene, in the order of `order` and then of registration; and at quit.
namespace Hooks {
void AtLoad(int order, std::function<void()> run);
void AtQuit(std::function<void()> run);

/// Lets the static state of a class begin anew with each start of the game: one in a program, many in a run of tests. Stands
/// beside the function that it names, so that no list has to know of it:
///     static const Hooks::Anew atLoad(VoxelWorld::ResetStatics);
struct Anew {
    explicit Anew(void (*reset)()) { AtLoad(0, reset); }
};
} // namespace Hooks

/// Runs a function on the main thread, at the start of its next frame. Any thread may call it.
void OnMainThread(std::function<void()> run);

// The frame loop's side.
namespace Hooks {
void RunLoadHooks();
void RunQuitHooks();
} // namespace Hooks
void RunQueuedCalls();

} // namespace Engine
