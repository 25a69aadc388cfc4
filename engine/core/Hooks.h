#pragma once

// The frame loop's side of `Hooks` and `OnMainThread`.
namespace Engine {
namespace Hooks {
void RunLoadHooks();
void RunQuitHooks();
} // namespace Hooks
void RunQueuedCalls();
} // namespace Engine
