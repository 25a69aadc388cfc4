#include "engine/core/Log.h"
#include "engine/core/Time.h"
#include "game/common/MatchInfo.h"
#include "game/match/NetGame.h"
#include "game/match/VoiceChat.h"

namespace Korvane::Net {

namespace {

/// How a kind of message is sent. One that the next message replaces may get lost.
Delivery HowToSend(std::span<const std::byte> message)
{
    switch (static_cast<Msg>(message[0])) {
    case Msg::PilotState:
    case Msg::EnemyState:
    case Msg::Voice: return Delivery::Unreliable;
    case Msg::Fire: {
        const auto kind = message.size() > 2 ? static_cast<FireKind>(message[2]) : FireKind::Bolt;
        const bool isLossy = kind == FireKind::Steer || kind == FireKind::Cut || kind == FireKind::Arc;
        return isLossy ? Delivery::Unreliable : Delivery::Reliable;
    }
    case Msg::EnemyShot: return Delivery::Reliable;
    case Msg::Carve:
    case Msg::Scars: return Delivery::Fragmented;
    default: return Delivery::Sequenced;
    }
}

} // namespace

/// Sends to all others: a client sends to the host, which passes it on.
void NetGame::Broadcast(const ByteWriter& message)
{
    if (Session.IsHost())
        Relay(message.Bytes(), Transport::Host);
    else
        Pass(message.Bytes(), Transport::Host);
}

void NetGame::Relay(std::span<const std::byte> message, uint64_t except)
{
    Session.SendToAll(message, HowToSend(message), except);
}

void NetGame::Pass(std::span<const std::byte> message, uint64_t client) { Session.SendTo(client, message, HowToSend(message)); }

void NetGame::OnReceived(uint64_t sender, std::span<const std::byte> data)
{
    if (data.size() < 2)
        return;
    std::vector<std::byte> whole(data.begin(), data.end());
    const auto kind = static_cast<Msg>(whole[0]);
    auto from = static_cast<uint8_t>(whole[1]);
    if (Session.IsHost() && kind != Msg::Hello) { // the link tells the sender, whatever the message says
        const Pilot* pilot = FindClient(sender);
        if (!pilot)
            return;
        from = pilot->slot;
        whole[1] = static_cast<std::byte>(from);
    }
    if (static_cast<size_t>(kind) < ReceivedCount.size())
        ++ReceivedCount[static_cast<size_t>(kind)];
    // A message that breaks off, or holds a number that can't be, is dropped alone. A peer who sends nothing else must not fill
    // the disk with log lines.
    constexpr double Seldom = 1;
    try {
        NetReader message(std::span<const std::byte>(whole).subspan(2));
        Dispatch(kind, from, sender, message, whole);
    } catch (const std::exception& fault) {
        if (const double now = Time::Real(); now >= nextComplaint) {
            nextComplaint = now + Seldom;
            Log::Warning("A message of pilot {} was no use: {}", from + 1, fault.what());
        }
    }
}

void NetGame::Dispatch(Msg kind, uint8_t from, uint64_t sender, NetReader& message, std::span<const std::byte> whole)
{
    if (Session.IsHost()) {
        switch (kind) {
        case Msg::Hello: return OnHello(sender, message.Get<Hello>());
        case Msg::SetSide:
            if (InMatch)
                return;
            Find(from)->side = message.Get<Net::SetSide>().side;
            return BroadcastRoster();
        case Msg::Died: return RecordDeath(from, message.Get<Died>().killer);
        case Msg::Departure: return OnDeparture(message.Get<Departure>());
        case Msg::PilotState:
        case Msg::Fire:
        case Msg::Carve:
        case Msg::SharedLoot: Relay(whole, sender); break; // and hears them as well
        default: break;
        }
    } else {
        switch (kind) {
        case Msg::Welcome:
            LocalSlot = message.Get<Welcome>().slot;
            InRoom = true;
            return;
        case Msg::Refused: return Leave(message.Get<Refused>().reason);
        case Msg::Roster: return OnRoster(message.Get<Roster>());
        case Msg::Launch: return OnLaunch(message.Get<Net::Launch>());
        case Msg::Notice: return Tell(message.Get<Notice>().text);
        case Msg::EnemyState: return enemies.HearState(message.Get<EnemyState>());
        case Msg::EnemyMade:
            if (InMatch)
                enemies.HearMade(message.Get<EnemyMade>());
            return;
        case Msg::EnemyShot: return enemies.HearShot(message.Get<EnemyShot>());
        case Msg::SectorAlarm: return enemies.HearAlarm(message.Get<SectorAlarm>());
        case Msg::SpawnerSign: return enemies.HearSign(message.Get<SpawnerSign>());
        case Msg::SectorWarp: return OnSectorWarp(message.Get<SectorWarp>());
        default: break;
        }
    }
    switch (kind) { // what all tell one another
    case Msg::Built: return OnBuilt(sender, message.Get<Net::Built>().level);
    case Msg::Scars: return OnScars(message.Get<Scars>(), whole, sender);
    case Msg::PilotState: return OnPilotState(from, message.Get<PilotSnapshot>());
    case Msg::Fire: return OnFire(from, message);
    case Msg::Carve: return OnCarve(message.Get<Carve>());
    case Msg::Damage: return OnDamage(from, message.Get<Damage>(), whole);
    case Msg::EnemyDead:
        if (InMatch && enemies.HearDead(message.Get<EnemyDead>().enemy) && Session.IsHost())
            Relay(whole, sender);
        return;
    case Msg::Voice: return Voice->Receive(from, message.Get<Net::Voice>(), whole);
    case Msg::Fact: return OnFact(message.Get<LevelFact>(), whole, sender);
    case Msg::SharedLoot:
        if (MatchInfo::Current().isCoop && weapon)
            Tell("PARTNER SHARED: " + Clean(message.Get<SharedLoot>().name));
        return;
    default: return;
    }
}

void NetGame::Tell(const std::string& text)
{
    constexpr size_t Most = 5;
    constexpr double Shown = 4; // seconds
    Notices.push_back({text, Time::Real() + Shown});
    if (Notices.size() > Most)
        Notices.erase(Notices.begin());
}

void NetGame::Announce(const std::string& text)
{
    Tell(text);
    Send(Notice{text});
}

} // namespace Korvane::Net
