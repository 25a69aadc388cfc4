/*
 * Runs work on TBB threads, either over a range while the caller waits, or as a job with a handle.
 * Schedule puts a job into the arena of its priority, or leaves it with the job it waits for,
 * whose Finish then starts it. The handle and the queued work share one State, whose lock guards
 * `done`, `failure` and `next`.
 */
#include "engine/jobs/Jobs.h"

#include <condition_variable>
#include <exception>
#include <mutex>
#include <oneapi/tbb/info.h>
#include <oneapi/tbb/parallel_for.h>
#include <oneapi/tbb/task_arena.h>
#include <vector>

namespace Engine {

struct Job::State {
    std::mutex lock;
    std::condition_variable finished;
    std::vector<std::function<void()>> next; ///< what waits for this job
    std::exception_ptr failure;
    bool done = false;

    // Followers are taken out under the lock but started after it, so none starts with this state
    // locked. They start even if this job failed; the failure goes only to Complete.
    void Finish(std::exception_ptr with)
    {
        std::vector<std::function<void()>> following;
        {
            const std::lock_guard guard(lock);
            done = true;
            failure = with;
            following.swap(next);
        }
        finished.notify_all();
        for (auto& start : following)
            start();
    }
};

namespace {

tbb::task_arena& Arena(Jobs::Priority priority)
{
    static tbb::task_arena normal(tbb::task_arena::automatic, 1, tbb::task_arena::priority::normal);
    // Few: the system knows nothing of our priorities, and without a graphics card all cores draw.
    static tbb::task_arena background(std::max(1, Jobs::Workers() / 4), 0, tbb::task_arena::priority::low);
    return priority == Jobs::Priority::Normal ? normal : background;
}

} // namespace

bool Job::IsDone() const
{
    if (!state)
        return true;
    const std::lock_guard guard(state->lock);
    return state->done;
}

void Job::Complete() const
{
    if (!state)
        return;
    std::unique_lock guard(state->lock);
    state->finished.wait(guard, [&] { return state->done; });
    // The failure is taken out, so it is thrown once; a later Complete returns normally.
    if (state->failure)
        std::rethrow_exception(std::exchange(state->failure, {}));
}

int Jobs::Workers() { return tbb::info::default_concurrency(); }

void Jobs::ForRange(int count, int batch, const std::function<void(int, int)>& run)
{
    if (count <= 0)
        return;
    if (count <= batch)
        return run(0, count);
    // Ranges are halved until none is longer than `batch`: 10 with a batch of 4 becomes 2, 3, 2
    // and 3. The grain must be at least 1.
    tbb::parallel_for(
        tbb::blocked_range<int>(0, count, std::max(batch, 1)),
        [&](const tbb::blocked_range<int>& range) { run(range.begin(), range.end()); }, tbb::simple_partitioner());
}

void Jobs::For(int count, int batch, const std::function<void(int)>& run)
{
    ForRange(count, batch, [&](int first, int end) {
        for (int i = first; i < end; ++i)
            run(i);
    });
}

Job Jobs::Schedule(std::function<void()> run, const Job& after, Priority priority)
{
    auto state = std::make_shared<Job::State>();
    auto start = [state, run = std::move(run), priority] {
        Arena(priority).enqueue([state, run] {
            std::exception_ptr failure;
            try {
                run();
            } catch (...) {
                failure = std::current_exception();
            }
            state->Finish(failure);
        });
    };
    if (after.state) {
        std::unique_lock guard(after.state->lock);
        // Asked under the lock that Finish takes: a follower is either in the list before it is
        // swapped out, or sees `done` and starts below. None is lost between.
        if (!after.state->done) {
            after.state->next.push_back(std::move(start));
            return Job(std::move(state));
        }
    }
    start();
    return Job(std::move(state));
}

Job Jobs::ScheduleFor(int count, int batch, std::function<void(int)> run, const Job& after, Priority priority)
{
    // Everything is captured by value, as the caller may have returned by then. The loop runs
    // inside the job, and so in the arena of its priority.
    return Schedule([=, run = std::move(run)] { For(count, batch, run); }, after, priority);
}

} // namespace Engine
