#include <algorithm>
#include <arpa/inet.h>
#include <chrono>
#include <cstdlib>
#include <gtest/gtest.h>
#include <map>
#include <poll.h>
#include <random>
#include <vector>

// A line between pilots who are far apart.
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

sockaddr_in Here(int port)
{
    return {.sin_family = AF_INET, .sin_port = htons(static_cast<uint16_t>(port)), .sin_addr = {htonl(INADDR_LOOPBACK)}};
}

/// Loses some packets and delays each differently, so that some overtake others.
class BadLine {
public:
    BadLine(int guests, int host, double lossPercent, double delayMs)
        : guestSide(Open(guests)), host(Here(host)), isLost(lossPercent / 100), takesMs(delayMs / 2, delayMs * 1.5)
    {
    }
    void Carry();

private:
    struct Guest {
        sockaddr_in at;
        int hostSide; ///< the socket that stands for this guest on the host's side
    };
    struct Packet {
        int from;
        sockaddr_in to;
        std::vector<char> data;
    };
    static int Open(int port);
    void Take(int side);
    Guest& Sender(const sockaddr_in& at);

    int guestSide;
    sockaddr_in host;
    std::vector<Guest> guests;
    std::multimap<Clock::time_point, Packet> onTheWay; ///< by the time at which they arrive
    std::mt19937 dice{1};
    std::bernoulli_distribution isLost;
    std::uniform_real_distribution<double> takesMs;
};

int BadLine::Open(int port)
{
    const int made = socket(AF_INET, SOCK_DGRAM, 0);
    const sockaddr_in at = Here(port);
    EXPECT_EQ(bind(made, reinterpret_cast<const sockaddr*>(&at), sizeof at), 0) << "port " << port << " is taken";
    return made;
}

BadLine::Guest& BadLine::Sender(const sockaddr_in& at)
{
    const auto known = std::ranges::find(guests, at.sin_port, [](const Guest& one) { return one.at.sin_port; });
    return known != guests.end() ? *known : guests.emplace_back(at, Open(0));
}

void BadLine::Take(int side)
{
    std::vector<char> data(1 << 16);
    sockaddr_in from{};
    socklen_t size = sizeof from;
    const ssize_t length = recvfrom(side, data.data(), data.size(), 0, reinterpret_cast<sockaddr*>(&from), &size);
    if (length < 0 || isLost(dice))
        return;
    data.resize(static_cast<size_t>(length));
    const auto arrives = Clock::now() + std::chrono::duration_cast<Clock::duration>(takesMs(dice) * 1ms);
    if (side == guestSide)
        onTheWay.insert({arrives, {Sender(from).hostSide, host, std::move(data)}});
    else
        onTheWay.insert({arrives, {guestSide, std::ranges::find(guests, side, &Guest::hostSide)->at, std::move(data)}});
}

void BadLine::Carry()
{
    std::vector<pollfd> sides{{guestSide, POLLIN, 0}};
    for (const Guest& guest : guests)
        sides.push_back({guest.hostSide, POLLIN, 0});
    poll(sides.data(), sides.size(), 1);
    for (const pollfd& side : sides)
        if (side.revents)
            Take(side.fd);
    for (; !onTheWay.empty() && onTheWay.begin()->first <= Clock::now(); onTheWay.erase(onTheWay.begin())) {
        const auto& [from, to, data] = onTheWay.begin()->second;
        sendto(from, data.data(), data.size(), 0, reinterpret_cast<const sockaddr*>(&to), sizeof to);
    }
}

} // namespace

/// Runs until it is killed. `tools/match -loss 5 -delay 100` sends its guests' packets through it.
TEST(BadLine, DISABLED_Carry)
{
    const auto wanted = [](const char* name) {
        const char* text = std::getenv(name);
        return text ? std::atof(text) : 0;
    };
    BadLine line(static_cast<int>(wanted("KORVANE_PORT")), static_cast<int>(wanted("KORVANE_HOST_PORT")), wanted("KORVANE_LOSS"),
                 wanted("KORVANE_DELAY"));
    while (!HasFailure())
        line.Carry();
}
