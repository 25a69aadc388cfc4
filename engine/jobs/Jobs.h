#pragma once
#include <functional>
#include <memory>

namespace Engine {

/// Work on other threads. Jobs never touch scene objects. The caller keeps a job's data alive until it is done.
class Job {
public:
    Job() = default;
    bool IsDone() const;   ///< true for an empty handle
    void Complete() const; ///< waits; throws what the job threw

    struct State;

private:
    friend struct Jobs;
    explicit Job(std::shared_ptr<State> s) : state(std::move(s)) {}
    std::shared_ptr<State> state;
};

struct Jobs {
    /// `Background` work gives way to everything else (light that may take several frames).
    enum class Priority { Normal, Background };

    /// Calls `run(i)` for 0..count−1 on all cores, `batch` neighbours at a time, and returns when all are done.
    static void For(int count, int batch, const std::function<void(int)>& run);
    /// The same with (first, end) once a batch, for loops too short for a call each.
    static void ForRange(int count, int batch, const std::function<void(int, int)>& run);

    /// Starts when `after` is done.
    static Job Schedule(std::function<void()> run, const Job& after = {}, Priority priority = Priority::Normal);
    static Job ScheduleFor(int count, int batch, std::function<void(int)> run, const Job& after = {},
                           Priority priority = Priority::Normal);

    static int Workers(); ///< cores that this process may use
};

} // namespace Engine
