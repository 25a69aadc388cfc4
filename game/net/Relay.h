#pragma once
#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <thread>

namespace Korvane::Net {

/// A pilot's place at a relay, through which pilots behind other routers can be reached. The line there is encrypted. The game's
/// transport runs through it unchanged: each pilot beyond the relay is a port of this machine, and what comes in there is sent
/// on.
class Relay {
public:
    /// What the room server hands out.
    struct Pass {
        std::string ip;
        uint16_t port = 0;
        std::string user, key; ///< for an hour; a place that was taken lasts longer
        std::string domain;    ///< the relay's certificate must be for this name
    };

    // Both wait for the place. Without one, or once the flag is set, they throw std::runtime_error with the reason.

    /// Guests who know the code reach the game, which listens on that port of this machine.
    static std::unique_ptr<Relay> ForHost(const Pass& pass, uint16_t game, const std::atomic<bool>& cancelled);
    /// `Port` leads to the host who gave out that code.
    static std::unique_ptr<Relay> ForGuest(const Pass& pass, const std::string& code, const std::atomic<bool>& cancelled);
    ~Relay();

    const std::string& Code() const { return seat.code; }
    uint16_t Port() const { return seat.port; }

private:
    struct Seat {
        std::string code; ///< of a host: his place, and the secret that lets others in
        uint16_t port = 0;
    };
    class Line;

    Relay();
    static std::unique_ptr<Relay> Start(std::unique_ptr<Line> line, const std::atomic<bool>& cancelled);
    static void Run(int wake, std::unique_ptr<Line> line);

    Seat seat;
    int wake; ///< readable when it is over
    std::jthread thread;
};

} // namespace Korvane::Net
