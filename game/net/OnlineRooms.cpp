#include "game/net/OnlineRooms.h"

#include <csignal>
#include <stdexcept>

namespace Korvane::Net {

OnlineRooms::~OnlineRooms() { Close(); }

template <class Errand> auto OnlineRooms::Do(Errand errand)
{
    auto task = std::make_shared<std::packaged_task<std::invoke_result_t<Errand>()>>(std::move(errand));
    auto answer = task->get_future();
    const std::lock_guard lock(gate);
    errands.emplace_back([task] { (*task)(); });
    bell.notify_one();
    if (!thread.joinable())
        thread = std::jthread([this](const std::stop_token& stop) { Run(stop); });
    return answer;
}

std::future<std::vector<OpenRoom>> OnlineRooms::List(const std::string& server, const std::string& version)
{
    return Do([this, server, version] { return RoomServer(server, cancelled).List(version); });
}

std::future<OnlineRooms::Link> OnlineRooms::Open(const std::string& server, const std::string& host, const std::string& version)
{
    return Do([this, server, host, version] {
        auto room = std::make_unique<RoomServer>(server, cancelled);
        Link link;
        link.transport = Transport::Listen(0, true);
        if (!link.transport)
            throw std::runtime_error("the network could not start");
        link.relay = Relay::ForHost(room->RelayPass(), link.transport->Port(), cancelled);
        room->Open(host, version, link.relay->Code());
        seat = std::move(room);
        return link;
    });
}

std::future<OnlineRooms::Link> OnlineRooms::Join(const std::string& server, const std::string& id)
{
    return Do([this, server, id] {
        auto room = std::make_unique<RoomServer>(server, cancelled);
        const std::string code = room->Enter(id);
        Link link{.relay = Relay::ForGuest(room->RelayPass(), code, cancelled)};
        link.transport = Transport::Connect("127.0.0.1", link.relay->Port());
        if (!link.transport)
            throw std::runtime_error("the network could not start");
        seat = std::move(room);
        return link;
    });
}

void OnlineRooms::Close()
{
    {
        const std::lock_guard lock(gate);
        errands.clear();
        cancelled = true;
    }
    if (thread.joinable())
        Do([this] { seat.reset(); });
}

void OnlineRooms::Run(const std::stop_token& stop)
{
    sigset_t broken; // a line that breaks while it is written to must not end the game
    sigemptyset(&broken);
    sigaddset(&broken, SIGPIPE);
    pthread_sigmask(SIG_BLOCK, &broken, nullptr);

    while (!stop.stop_requested()) {
        std::function<void()> errand;
        {
            std::unique_lock lock(gate);
            if (!seat)
                bell.wait(lock, stop, [this] { return !errands.empty(); });
            if (!errands.empty()) {
                errand = std::move(errands.front());
                errands.pop_front();
                cancelled = false;
            }
        }
        if (errand)
            errand();
        else if (seat)
            seat->Rest();
    }
    seat.reset();
}

} // namespace Korvane::Net
