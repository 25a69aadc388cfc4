#pragma once
#include "game/net/RoomServer.h"
#include "game/net/Transport.h"

#include <condition_variable>
#include <deque>
#include <future>

namespace Korvane::Net {

/// Opens, lists and joins rooms on the net. That takes seconds, so a thread of its own does it, one errand after the other: an
/// errand that was given up can neither overtake the next nor leave a room behind.
class OnlineRooms {
public:
    /// A way to the others, which holds as long as both live.
    struct Link {
        std::unique_ptr<Relay> relay;
        std::unique_ptr<Transport> transport; // says goodbye first, through the relay
    };

    ~OnlineRooms();

    std::future<std::vector<OpenRoom>> List(const std::string& server, const std::string& version);
    std::future<Link> Open(const std::string& server, const std::string& host, const std::string& version);
    std::future<Link> Join(const std::string& server, const std::string& id);
    void Close(); ///< gives up all errands, and the seat in the room; links stay

private:
    template <class Errand> auto Do(Errand errand);
    void Run(const std::stop_token& stop);

    std::unique_ptr<RoomServer> seat; ///< the thread's alone
    std::atomic<bool> cancelled = false;

    std::mutex gate; ///< of the errands
    std::condition_variable_any bell;
    std::deque<std::function<void()>> errands;

    std::jthread thread;
};

} // namespace Korvane::Net
