#pragma once
#include "game/net/Relay.h"

#include <chrono>
#include <functional>
#include <map>
#include <vector>

struct _xmpp_conn_t;
struct _xmpp_ctx_t;
struct _xmpp_stanza_t;

namespace Korvane::Net {

/// A room as the list shows it.
struct OpenRoom {
    std::string id, host;
    int players = 0, maxPlayers = 0;
};

/// A line to the server that lists rooms, signed in without a name. A room there is a chat in which nobody talks: its name and
/// description are what all see in the list, its subject is how those with a seat reach the host. One line holds one seat.
///
/// All that asks the server waits for the answer, and throws std::runtime_error with the reason when there is none, or once the
/// flag is set.
class RoomServer {
public:
    /// A name, with a port behind a colon or without. The server must show a certificate for that name.
    RoomServer(const std::string& address, const std::atomic<bool>& cancelled);
    ~RoomServer(); ///< frees the seat; with a host's the whole room goes

    std::vector<OpenRoom> List(const std::string& version); ///< those of that version that have a seat
    void Open(const std::string& host, const std::string& version, const std::string& code);
    std::string Enter(const std::string& id); ///< the code
    Relay::Pass RelayPass();
    void Rest(); ///< keeps the line while nothing is asked

private:
    using Clock = std::chrono::steady_clock;
    using Stanza = std::shared_ptr<_xmpp_stanza_t>;
    struct Question {
        std::string whom;
        Stanza answer;
    };

    std::string Ask(const char* kind, const std::string& whom, const std::string& what); ///< the question's number
    Stanza Answer(const std::string& question);                                          ///< none when it was refused
    void EnterChat(const std::string& address);
    void Say(const std::string& xml);
    void Wait(const std::function<bool()>& done);
    void Hear(_xmpp_stanza_t& said);

    std::string domain;
    const std::atomic<bool>& cancelled;
    int asked = 0;
    std::string room; ///< the room in which this line has a seat
    bool isHost = false, refused = false, hasSubject = false;
    std::string subject;
    bool on = false, off = false;
    Clock::time_point nextBeat;
    std::unique_ptr<_xmpp_ctx_t, void (*)(_xmpp_ctx_t*)> context; // outlives all that the library made
    std::map<std::string, Question> questions;
    std::unique_ptr<_xmpp_conn_t, int (*)(_xmpp_conn_t*)> line;
};

} // namespace Korvane::Net
