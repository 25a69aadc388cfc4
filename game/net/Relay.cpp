#include "game/net/Relay.h"

#include "game/net/Internet.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstring>
#include <fmt/format.h>
#include <future>
#include <list>
#include <optional>
#include <stdexcept>
#include <sys/eventfd.h>
#include <sys/random.h>
#include <unistd.h>
#include <utility>

// As the library was built; without the first, its addresses have another size here.
#define HAVE_INET6 1
#define HAVE_INTTYPES_H 1
#define HAVE_STDBOOL_H 1
#include <re/re.h>
#define DEBUG_MODULE ""
#define DEBUG_LEVEL 0
#include <re/re_dbg.h>

/// Stands in for the library's own clock, which tells the time of day: once that is set back, the library would renew its place
/// at the relay too late.
uint64_t tmr_jiffies()
{
    const auto running = std::chrono::steady_clock::now().time_since_epoch();
    return static_cast<uint64_t>(std::chrono::duration_cast<std::chrono::milliseconds>(running).count());
}

namespace Korvane::Net {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr auto SeatWithin = 10s;
constexpr size_t Headroom = 64; // bytes before each datagram: for the secret, and for what the relay puts before it
constexpr size_t MostDoors = 8; // as many as the transport has room for; the pilot who has been silent longest makes room
constexpr int MostFiles = 4096; // the library has a table of them, and the game has many open

/// Begins every datagram between pilots. A sender without a seat in the room doesn't know it, and is ignored.
using Secret = std::array<uint8_t, 16>;

Secret NewSecret()
{
    Secret secret;
    if (getentropy(secret.data(), secret.size()) != 0)
        throw std::runtime_error("no secret can be made here");
    return secret;
}

struct Host {
    sa place;
    Secret secret;
};

std::string Write(const Host& host)
{
    return fmt::format("{}:{}/{:02x}", Text(&host.place.u.sa), sa_port(&host.place), fmt::join(host.secret, ""));
}

Host Read(const std::string& code)
{
    Host host{};
    const size_t slash = code.find('/');
    bool whole = slash != std::string::npos && code.size() == slash + 1 + 2 * host.secret.size() &&
                 sa_decode(&host.place, code.data(), slash) == 0 && sa_af(&host.place) == AF_INET;
    for (size_t i = 0; whole && i < host.secret.size(); ++i) {
        const char* digits = code.data() + slash + 1 + 2 * i;
        const auto [rest, error] = std::from_chars(digits, digits + 2, host.secret[i], 16);
        whole = error == std::errc() && rest == digits + 2;
    }
    if (!whole)
        throw std::runtime_error("the room has no link");
    return host;
}

sa Here(uint16_t port)
{
    sa address;
    sa_set_str(&address, "127.0.0.1", port);
    return address;
}

} // namespace

/// All that the library does for one place, on the thread that runs it.
class Relay::Line {
public:
    /// `game` is a host's: the port that guests are led to.
    Line(Pass with, const Host& whom, std::optional<uint16_t> game) : pass(std::move(with)), host(whom), game(game) {}
    ~Line()
    {
        doors.clear();
        mem_deref(turn); // gives the place back
        mem_deref(line);
        mem_deref(socket);
        mem_deref(trust);
    }

    std::future<Seat> Taken() { return taken.get_future(); }
    void Open();

private:
    /// The port of this machine that stands for a pilot beyond the relay.
    struct Door {
        Line& line;
        sa beyond, game; ///< a guest's game is known once it has spoken
        Clock::time_point heard = Clock::now();
        udp_sock* socket = nullptr;

        Door(Line& of, const sa& whom, const sa& game) : line(of), beyond(whom), game(game)
        {
            const sa here = Here(0);
            if (udp_listen(&socket, &here, Speak, this) == 0)
                udp_rxbuf_presz_set(socket, Headroom);
        }
        ~Door() { mem_deref(socket); }
        static void Speak(const sa* from, mbuf* data, void* self);
    };

    void Allocate();
    void Admit(const sa& relayed);
    void Ready();
    void Hear(mbuf* data);
    Door* DoorTo(const sa& pilot);
    void Fail(const std::string& why)
    {
        if (!std::exchange(told, true))
            taken.set_exception(std::make_exception_ptr(std::runtime_error(why)));
    }

    Pass pass;
    Host host;
    std::optional<uint16_t> game;
    std::promise<Seat> taken;
    bool told = false;
    std::list<Door> doors;
    sa server{};
    tls* trust = nullptr;
    dtls_sock* socket = nullptr;
    tls_conn* line = nullptr;
    turnc* turn = nullptr;
};

void Relay::Line::Open()
{
    sa any;
    sa_set_str(&any, "0.0.0.0", 0);
    const bool failed =
        sa_set_str(&server, pass.ip.c_str(), pass.port) || tls_alloc(&trust, TLS_METHOD_DTLS, nullptr, nullptr) ||
        tls_add_ca(trust, TrustedCertificates()) || dtls_listen(&socket, &any, nullptr, 2, 0, nullptr, nullptr) ||
        dtls_connect(
            &line, trust, socket, &server, [](void* self) { static_cast<Line*>(self)->Allocate(); },
            [](mbuf* data, void* self) { static_cast<Line*>(self)->Hear(data); },
            [](int why, void* self) {
                static_cast<Line*>(self)->Fail(why == EPROTO ? "the relay cannot prove who it is" : "the relay closed the line");
            },
            this) ||
        tls_set_verify_server(line, pass.domain.c_str());
    if (failed)
        Fail("no line to the relay");
}

void Relay::Line::Allocate()
{
    const int failed = turnc_alloc(
        &turn, nullptr, STUN_TRANSP_DTLS, line, 0, &server, pass.user.c_str(), pass.key.c_str(), TURN_DEFAULT_LIFETIME,
        [](int error, uint16_t code, const char* reason, const sa* relayed, const sa*, const stun_msg*, void* self) {
            auto& asked = *static_cast<Line*>(self);
            if (error || code)
                asked.Fail(fmt::format("the relay refuses: {} {}", code, reason ? reason : ""));
            else if (relayed)
                asked.Admit(*relayed);
        },
        this);
    if (failed)
        Fail("no line to the relay");
}

/// The relay drops datagrams from addresses that weren't permitted. It checks the address alone, and all guests have the relay's
/// own.
void Relay::Line::Admit(const sa& relayed)
{
    if (game)
        host.place = relayed;
    if (turnc_add_perm(
            turn, &host.place, [](void* self) { static_cast<Line*>(self)->Ready(); }, this))
        Fail("no line to the relay");
}

void Relay::Line::Ready()
{
    if (std::exchange(told, true))
        return;
    if (game)
        return taken.set_value({.code = Write(host)});
    sa local{};
    udp_local_get(doors.emplace_back(*this, host.place, sa{}).socket, &local);
    taken.set_value({.port = sa_port(&local)});
}

void Relay::Line::Hear(mbuf* data)
{
    sa from;
    if (!turn || turnc_recv(turn, &from, data) != 0 || mbuf_get_left(data) <= host.secret.size() ||
        std::memcmp(mbuf_buf(data), host.secret.data(), host.secret.size()) != 0)
        return;
    data->pos += host.secret.size();
    if (Door* door = DoorTo(from)) {
        door->heard = Clock::now();
        udp_send(door->socket, &door->game, data);
    }
}

Relay::Line::Door* Relay::Line::DoorTo(const sa& pilot)
{
    for (Door& door : doors)
        if (sa_cmp(&door.beyond, &pilot, SA_ALL))
            return &door;
    if (!game)
        return nullptr; // a guest accepts datagrams from the host alone
    if (doors.size() >= MostDoors)
        doors.erase(std::ranges::min_element(doors, {}, &Door::heard));
    return &doors.emplace_back(*this, pilot, Here(*game));
}

void Relay::Line::Door::Speak(const sa* from, mbuf* data, void* self)
{
    auto& door = *static_cast<Door*>(self);
    if (!sa_isset(&door.game, SA_PORT))
        door.game = *from;
    if (!sa_cmp(&door.game, from, SA_ALL))
        return; // another program of this machine
    const Secret& secret = door.line.host.secret;
    data->pos -= secret.size();
    std::memcpy(mbuf_buf(data), secret.data(), secret.size());
    turnc_send(door.line.turn, &door.beyond, data);
}

// ---- The thread -------------------------------------------------------------------------------------------------------------

std::unique_ptr<Relay> Relay::ForHost(const Pass& pass, uint16_t game, const std::atomic<bool>& cancelled)
{
    return Start(std::make_unique<Line>(pass, Host{{}, NewSecret()}, game), cancelled);
}

std::unique_ptr<Relay> Relay::ForGuest(const Pass& pass, const std::string& code, const std::atomic<bool>& cancelled)
{
    return Start(std::make_unique<Line>(pass, Read(code), std::nullopt), cancelled);
}

Relay::Relay() : wake(eventfd(0, EFD_NONBLOCK)) {}

Relay::~Relay()
{
    eventfd_write(wake, 1);
    if (thread.joinable())
        thread.join();
    close(wake);
}

std::unique_ptr<Relay> Relay::Start(std::unique_ptr<Line> line, const std::atomic<bool>& cancelled)
{
    static const int started = (dbg_init(DBG_EMERG, DBG_NONE), libre_init()); // what fails is told to the pilot
    (void)started;
    std::future<Seat> taken = line->Taken();
    std::unique_ptr<Relay> relay(new Relay);
    relay->thread = std::jthread([wake = relay->wake, line = std::move(line)]() mutable { Run(wake, std::move(line)); });
    for (const auto end = Clock::now() + SeatWithin; taken.wait_for(20ms) != std::future_status::ready;)
        if (cancelled || Clock::now() > end)
            throw std::runtime_error("the relay does not answer");
    relay->seat = taken.get();
    return relay;
}

void Relay::Run(int wake, std::unique_ptr<Line> line)
{
    re_thread_init();
    fd_setsize(MostFiles);
    fd_listen(
        wake, FD_READ, [](int, void*) { re_cancel(); }, nullptr);
    line->Open();
    re_main(nullptr);
    line.reset();
    fd_close(wake);
    re_thread_close();
}

} // namespace Korvane::Net
