#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Scenes.h"
#include "engine/core/Settings.h"
#include "engine/core/Time.h"
#include "game/levels/LevelScenes.h"
#include "game/match/CallSign.h"
#include "game/match/NetAutoTest.h"
#include "game/match/NetGame.h"
#include "game/match/NetRules.h"
#include "game/match/NetView.h"
#include "game/match/RemotePilot.h"
#include "game/match/VoiceChat.h"

// Which pilots are in the room, on which side, and what the match will be. The host keeps the list and sends it to the others.
namespace Korvane::Net {

namespace {

constexpr const char *HandleKey = "kvn.handle", *SideKey = "kvn.side";
// Seconds that a stranger may stay: to say hello, and after a refusal, so that the reason arrives first.
constexpr double GreetsWithin = 5, AfterRefusal = 1;

} // namespace

std::string NetGame::Clean(std::string_view name)
{
    std::string clean = CallSign::Spell(name);
    clean.resize(clean.find_last_not_of(' ') + 1);
    return clean;
}

Pilot* NetGame::Find(uint8_t slot)
{
    const auto found = std::ranges::find(Pilots, slot, &Pilot::slot);
    return found == Pilots.end() ? nullptr : &*found;
}

Pilot* NetGame::FindClient(uint64_t client)
{
    const auto found =
        std::ranges::find_if(Pilots, [&](const Pilot& pilot) { return pilot.slot != 0 && pilot.client == client; });
    return found == Pilots.end() ? nullptr : &*found;
}

void NetGame::RecallPilot()
{
    Handle = Clean(Engine::Settings::GetString(HandleKey));
    if (Handle.empty())
        Handle = fmt::format("PILOT-{}", EffectRandom().Range(100, 1000));
    MySide = static_cast<Side>(std::clamp(Engine::Settings::GetInt(SideKey), 0, Sides - 1));
}

void NetGame::SetHandle(const std::string& name)
{
    const std::string clean = Clean(name);
    if (clean.empty())
        return;
    Handle = clean;
    Engine::Settings::SetString(HandleKey, Handle);
}

void NetGame::SetSide(Side side)
{
    MySide = side;
    Engine::Settings::SetInt(SideKey, static_cast<int>(side));
    if (!InRoom || InMatch)
        return;
    if (!Session.IsHost())
        return Send(Net::SetSide{side});
    if (Pilot* own = Local())
        own->side = side;
    BroadcastRoster();
}

void NetGame::Host(int port)
{
    if (Session.HostDirect(port, NetAutoTest::IsWanted()))
        BeginRoom();
}

void NetGame::BeginRoom()
{
    LocalSlot = 0;
    Pilots = {{.name = Handle, .side = MySide}};
    InRoom = true;
    RoomMessage.clear();
}

void NetGame::Join(const std::string& address)
{
    RoomMessage.clear();
    Session.JoinDirect(address);
}

void NetGame::HostOnline()
{
    RoomMessage.clear();
    Session.HostOnline(Handle);
}

void NetGame::JoinOnline(const std::string& room)
{
    RoomMessage.clear();
    Session.JoinOnline(room);
}

void NetGame::Greet() { Broadcast(Pack(Hello{.version = NetSession::Version(), .name = Handle, .side = MySide}, Nobody)); }

void NetGame::Refuse(uint64_t client, const std::string& reason)
{
    SendTo(client, Refused{reason});
    auto& until = strangers[client];
    until = std::min(until, Time::Real() + AfterRefusal);
}

void NetGame::OnPeerJoined(uint64_t client) { strangers[client] = Time::Real() + GreetsWithin; }

/// Drops silent strangers, and those who say nothing that makes sense, or they would take all seats.
void NetGame::DropStrangers()
{
    std::erase_if(strangers, [&](const auto& stranger) {
        const auto& [client, until] = stranger;
        const bool late = Time::Real() >= until;
        if (late)
            Session.Kick(client);
        return late;
    });
}

void NetGame::OnHello(uint64_t client, const Hello& guest)
{
    if (FindClient(client))
        return;
    if (guest.protocol != NetRules::Protocol || guest.version != NetSession::Version())
        return Refuse(client, "THAT ROOM RUNS A DIFFERENT VERSION. BOTH PCS NEED THE SAME DOWNLOAD.");
    if (InMatch)
        return Refuse(client, "THAT MATCH HAS ALREADY STARTED.");
    if (!InRoom || Pilots.size() >= NetRules::MaxPilots)
        return Refuse(client, "THAT ROOM IS FULL.");

    uint8_t slot = 0;
    while (Find(slot))
        ++slot;
    const std::string name = Clean(guest.name);
    Pilots.push_back(
        {.slot = slot, .client = client, .name = name.empty() ? fmt::format("PILOT {}", slot + 1) : name, .side = guest.side});
    strangers.erase(client);
    SendTo(client, Welcome{slot});
    BroadcastRoster();
    Announce(Pilots.back().name + " JOINED");
}

void NetGame::RemovePilot(const Pilot& gone)
{
    if (gone.avatar)
        gone.avatar->Object().Destroy();
    std::erase_if(Pilots, [slot = gone.slot](const Pilot& pilot) { return pilot.slot == slot; });
}

void NetGame::OnPeerLeft(uint64_t client)
{
    strangers.erase(client);
    const Pilot* gone = FindClient(client);
    if (!gone)
        return;
    const std::string name = gone->name;
    RemovePilot(*gone);
    BroadcastRoster();
    Announce(name + " LEFT");
}

void NetGame::BroadcastRoster() { Send(Roster{Settings, Pilots}); }

void NetGame::OnRoster(Roster listed)
{
    Settings = listed.settings;
    for (const Pilot& known : std::vector(Pilots))
        if (std::ranges::find(listed.pilots, known.slot, &Pilot::slot) == listed.pilots.end())
            RemovePilot(known);
    for (Pilot& pilot : listed.pilots) {
        pilot.name = Clean(pilot.name);
        if (const Pilot* known = Find(pilot.slot))
            pilot.avatar = known->avatar;
        if (pilot.avatar)
            pilot.avatar->Side = pilot.side;
    }
    Pilots = std::move(listed.pilots);
}

void NetGame::SetRoomSettings(const MatchSettings& to)
{
    if (!Session.IsHost() || InMatch)
        return;
    Settings = to;
    BroadcastRoster();
}

void NetGame::Leave(const std::string& reason)
{
    const bool wasInMatch = InMatch;
    Session.Leave(reason);
    Voice->Shut();
    EndMatch();
    Pilots.clear();
    Notices.clear();
    strangers.clear();
    InRoom = false;
    RoomMessage = reason;
    if (!wasInMatch)
        return;
    Scenes::Load(Levels::FirstScene);
    NetView::Open();
}

} // namespace Korvane::Net
