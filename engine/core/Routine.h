#pragma once
#include <coroutine>
#include <exception>
#include <utility>

namespace Engine {

/// What a routine waits for.
struct Wait {
    enum class For { NextFrame, EndOfFrame, GameSeconds, RealSeconds };
    For what = For::NextFrame;
    float seconds = 0;
};
inline Wait NextFrame() { return {}; }
inline Wait EndOfFrame() { return {Wait::For::EndOfFrame, 0}; }
inline Wait Seconds(float gameSeconds) { return {Wait::For::GameSeconds, gameSeconds}; }
inline Wait RealSeconds(float seconds) { return {Wait::For::RealSeconds, seconds}; }

/// A coroutine that runs over several frames: `co_await Seconds(2)`, `co_await NextFrame()`. Start it with
/// `Component::Run`.
class Routine {
public:
    struct promise_type {
        Wait wait;
        std::exception_ptr failure;

        Routine get_return_object() { return Routine(Handle::from_promise(*this)); }
        std::suspend_always initial_suspend() noexcept { return {}; }
        std::suspend_always final_suspend() noexcept { return {}; }
        void return_void() {}
        void unhandled_exception() { failure = std::current_exception(); }
        std::suspend_always await_transform(Wait on)
        {
            wait = on;
            return {};
        }
    };
    using Handle = std::coroutine_handle<promise_type>;

    explicit Routine(Handle h) : handle(h) {}
    Routine(Routine&& other) noexcept : handle(std::exchange(other.handle, {})) {}
    Routine& operator=(Routine&& other) noexcept
    {
        std::swap(handle, other.handle);
        return *this;
    }
    ~Routine()
    {
        if (handle)
            handle.destroy();
    }

    bool IsDone() const { return !handle || handle.done(); }
    Wait WaitsFor() const { return handle.promise().wait; }
    /// Runs to the next wait; what the coroutine throws comes out here.
    void Resume()
    {
        handle.resume();
        if (handle.promise().failure)
            std::rethrow_exception(std::exchange(handle.promise().failure, {}));
    }

private:
    Handle handle;
};

} // namespace Engine
