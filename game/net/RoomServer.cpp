#include "game/net/RoomServer.h"

#include "game/net/Internet.h"

#include <fmt/format.h>
#include <optional>
#include <random>
#include <stdexcept>
#include <strophe.h>

namespace Korvane::Net {
namespace {

using namespace std::chrono_literals;

constexpr auto AnswerWithin = 10s, GoodbyeWithin = 1s;
constexpr auto Heartbeat = 15s; // routers forget a line that is silent
constexpr uint16_t UsualPort = 5222;
constexpr size_t MostAsked = 100, MostListed = 20; // strangers may open as many rooms as they like
constexpr int Seats = 4;
constexpr std::string_view Game = "Korvane ";

#define MUC "http://jabber.org/protocol/muc"
constexpr const char *Items = "<query xmlns='" XMPP_NS_DISCO_ITEMS "'/>", *Info = "<query xmlns='" XMPP_NS_DISCO_INFO "'/>";

thread_local bool distrusted = false; // what the last server on this thread showed

std::string_view Word(const char* text) { return text ? text : ""; }

/// Escapes text that pilots chose, so that it can't end an element.
std::string Escaped(std::string_view text)
{
    std::string safe;
    for (const char c : text)
        safe += std::string_view("<>&'\"").find(c) == std::string_view::npos ? std::string(1, c) : fmt::format("&#{};", int{c});
    return safe;
}

std::string NewName()
{
    std::random_device dice;
    return fmt::format("{:08x}{:08x}", dice(), dice());
}
bool IsName(std::string_view text)
{
    return text.size() == 16 && text.find_first_not_of("0123456789abcdef") == std::string_view::npos;
}

std::string TextOf(xmpp_stanza_t* element)
{
    char* text = element ? xmpp_stanza_get_text(element) : nullptr;
    const std::string copy(Word(text));
    if (text)
        xmpp_free(xmpp_stanza_get_context(element), text);
    return copy;
}

/// Calls `each` with the elements of that name within another.
template <class Each> void ForEach(xmpp_stanza_t* in, std::string_view name, Each each)
{
    for (xmpp_stanza_t* child = in ? xmpp_stanza_get_children(in) : nullptr; child; child = xmpp_stanza_get_next(child))
        if (Word(xmpp_stanza_get_name(child)) == name)
            each(*child);
}
std::string_view Attribute(xmpp_stanza_t& of, const char* name) { return Word(xmpp_stanza_get_attribute(&of, name)); }
xmpp_stanza_t* Child(xmpp_stanza_t* in, const char* name) { return in ? xmpp_stanza_get_child_by_name(in, name) : nullptr; }

std::string Setting(const char* name, const std::string& value)
{
    return fmt::format("<field var='{}'><value>{}</value></field>", name, Escaped(value));
}

/// What the server says of a room; none for one that isn't open to this game.
std::optional<OpenRoom> Describe(xmpp_stanza_t* answer, const std::string& version)
{
    xmpp_stanza_t* about = Child(answer, "query");
    OpenRoom room{.maxPlayers = Seats};
    std::string name, itsVersion;
    bool locked = false;
    ForEach(about, "identity", [&](xmpp_stanza_t& one) { name = Attribute(one, "name"); });
    ForEach(about, "feature", [&](xmpp_stanza_t& one) {
        locked |= Attribute(one, "var") == "muc_passwordprotected" || Attribute(one, "var") == "muc_membersonly";
    });
    ForEach(Child(about, "x"), "field", [&](xmpp_stanza_t& one) {
        if (Attribute(one, "var") == "muc#roominfo_description")
            itsVersion = TextOf(Child(&one, "value"));
        if (Attribute(one, "var") == "muc#roominfo_occupants")
            room.players = std::atoi(TextOf(Child(&one, "value")).c_str());
    });
    if (locked || !name.starts_with(Game) || itsVersion != version || room.players >= Seats)
        return std::nullopt;
    room.host = name.substr(Game.size());
    if (room.host.empty())
        room.host = "PILOT";
    return room;
}

} // namespace

RoomServer::RoomServer(const std::string& address, const std::atomic<bool>& flag)
    : cancelled(flag), context(nullptr, xmpp_ctx_free), line(nullptr, xmpp_conn_release)
{
    static const bool started = (xmpp_initialize(), true);
    (void)started;
    const Place server = ReadPlace(address, UsualPort);
    domain = server.name;
    distrusted = false;
    context.reset(xmpp_ctx_new(nullptr, nullptr));
    line.reset(xmpp_conn_new(context.get()));
    // Without the stream's own management, which would keep the seat of a game that has crashed.
    xmpp_conn_set_flags(line.get(), XMPP_CONN_FLAG_MANDATORY_TLS | XMPP_CONN_FLAG_DISABLE_SM);
    xmpp_conn_set_cafile(line.get(), TrustedCertificates());
    xmpp_conn_set_certfail_handler(line.get(), [](const xmpp_tlscert_t*, const char*) {
        distrusted = true;
        return 0;
    });
    xmpp_conn_set_jid(line.get(), domain.c_str()); // no name before it: anonymous
    const auto changed = [](xmpp_conn_t* on, xmpp_conn_event_t what, int, xmpp_stream_error_t*, void* self) {
        auto& server = *static_cast<RoomServer*>(self);
        server.on = what == XMPP_CONN_CONNECT;
        server.off = !server.on;
        if (server.on)
            xmpp_handler_add(
                on,
                [](xmpp_conn_t*, xmpp_stanza_t* said, void* to) {
                    static_cast<RoomServer*>(to)->Hear(*said);
                    return 1;
                },
                nullptr, nullptr, nullptr, self);
    };
    if (xmpp_connect_client(line.get(), domain.c_str(), server.port, changed, this) != XMPP_EOK)
        throw std::runtime_error("the room server does not answer");
    Wait([this] { return on; });
}

RoomServer::~RoomServer()
{
    if (!on)
        return;
    if (isHost) // or the guests' seats would keep it
        Ask("set", room, "<query xmlns='" MUC "#owner'><destroy/></query>");
    xmpp_disconnect(line.get());
    for (const auto end = Clock::now() + GoodbyeWithin; !off && Clock::now() < end;)
        xmpp_run_once(context.get(), 10);
}

// ---- Questions and answers --------------------------------------------------------------------------------------------------

void RoomServer::Say(const std::string& xml) { xmpp_send_raw(line.get(), xml.data(), xml.size()); }

void RoomServer::Wait(const std::function<bool()>& done)
{
    for (const auto end = Clock::now() + AnswerWithin; !done();) {
        if (distrusted)
            throw std::runtime_error("the room server's certificate is not valid");
        if (off || cancelled || Clock::now() > end)
            throw std::runtime_error("the room server does not answer");
        xmpp_run_once(context.get(), 10);
    }
}

std::string RoomServer::Ask(const char* kind, const std::string& whom, const std::string& what)
{
    const std::string question = fmt::format("q{}", ++asked);
    questions[question].whom = whom;
    Say(fmt::format("<iq type='{}' id='{}' to='{}'>{}</iq>", kind, question, whom, what));
    return question;
}

RoomServer::Stanza RoomServer::Answer(const std::string& question)
{
    Wait([&] { return questions[question].answer != nullptr; });
    const Stanza answer = questions[question].answer;
    questions.erase(question);
    return Word(xmpp_stanza_get_type(answer.get())) == "result" ? answer : nullptr;
}

/// Others may write to this line, too: only the addressee of a question can answer it, and only the room has a subject.
void RoomServer::Hear(xmpp_stanza_t& said)
{
    const std::string_view name = Word(xmpp_stanza_get_name(&said)), type = Word(xmpp_stanza_get_type(&said)),
                           from = Word(xmpp_stanza_get_from(&said));
    if (name == "iq") {
        const auto question = questions.find(std::string(Word(xmpp_stanza_get_id(&said))));
        if (question != questions.end() && question->second.whom == from && (type == "result" || type == "error"))
            question->second.answer = Stanza(xmpp_stanza_clone(&said), xmpp_stanza_release);
        return;
    }
    if (room.empty() || from.substr(0, from.find('/')) != room)
        return;
    refused |= name == "presence" && type == "error";
    if (name == "message" && type == "groupchat" && Child(&said, "subject") && !Child(&said, "body") && !Child(&said, "thread")) {
        subject = TextOf(Child(&said, "subject"));
        hasSubject = true;
    }
}

void RoomServer::Rest()
{
    xmpp_run_once(context.get(), 20);
    if (Clock::now() < nextBeat)
        return;
    nextBeat = Clock::now() + Heartbeat;
    Say(" ");
}

// ---- Rooms ------------------------------------------------------------------------------------------------------------------

std::vector<OpenRoom> RoomServer::List(const std::string& version)
{
    const std::string rooms = "rooms." + domain;
    const Stanza list = Answer(Ask("get", rooms, Items));
    std::vector<std::pair<std::string, std::string>> asked; // by id
    ForEach(Child(list.get(), "query"), "item", [&](xmpp_stanza_t& item) {
        const std::string address(Attribute(item, "jid")), id = address.substr(0, address.find('@'));
        if (IsName(id) && address == id + "@" + rooms && asked.size() < MostAsked)
            asked.emplace_back(id, Ask("get", address, Info));
    });
    std::vector<OpenRoom> open;
    for (const auto& [id, question] : asked)
        if (auto found = Describe(Answer(question).get(), version); found && open.size() < MostListed) {
            found->id = id;
            open.push_back(*found);
        }
    return open;
}

void RoomServer::EnterChat(const std::string& address)
{
    room = address;
    Say(fmt::format("<presence to='{}/{}'><x xmlns='" MUC "'><history maxstanzas='0'/></x></presence>", room, NewName()));
}

void RoomServer::Open(const std::string& host, const std::string& version, const std::string& code)
{
    EnterChat(NewName() + "@rooms." + domain);
    isHost = true;
    // The settings come last: only they let others in, and those must find the code.
    Say(fmt::format("<message type='groupchat' to='{}'><subject>{}</subject></message>", room, code));
    const std::string settings = Setting("FORM_TYPE", MUC "#roomconfig") +
                                 Setting("muc#roomconfig_roomname", std::string(Game) + host) +
                                 Setting("muc#roomconfig_roomdesc", version) + Setting("muc#roomconfig_publicroom", "1") +
                                 Setting("muc#roomconfig_changesubject", "0");
    if (!Answer(
            Ask("set", room, "<query xmlns='" MUC "#owner'><x xmlns='jabber:x:data' type='submit'>" + settings + "</x></query>")))
        throw std::runtime_error("the room server refuses");
}

std::string RoomServer::Enter(const std::string& id)
{
    if (!IsName(id))
        throw std::runtime_error("there is no such room");
    EnterChat(id + "@rooms." + domain);
    Wait([this] { return hasSubject || refused; });
    if (refused)
        throw std::runtime_error("the room is closed");
    return subject;
}

Relay::Pass RoomServer::RelayPass()
{
    Relay::Pass pass{.domain = domain};
    std::string host;
    const Stanza answer = Answer(Ask("get", domain, "<services xmlns='urn:xmpp:extdisco:2' type='turn'/>"));
    ForEach(Child(answer.get(), "services"), "service", [&](xmpp_stanza_t& one) {
        if (!host.empty() || Attribute(one, "type") != "turn" || Attribute(one, "transport") == "tcp")
            return;
        host = Attribute(one, "host");
        pass.port = static_cast<uint16_t>(std::atoi(std::string(Attribute(one, "port")).c_str()));
        pass.user = Attribute(one, "username");
        pass.key = Attribute(one, "password");
    });
    pass.ip = Resolve(host);
    if (pass.ip.empty())
        throw std::runtime_error("the room server knows no relay");
    return pass;
}

} // namespace Korvane::Net
