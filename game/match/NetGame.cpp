#include "game/match/NetGame.h"

#include "engine/app/App.h"
#include "engine/core/Log.h"
#include "engine/core/Random.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Scenes.h"
#include "engine/core/Settings.h"
#include "engine/core/Time.h"
#include "game/campaign/MissionController.h"
#include "game/campaign/SectorGate.h"
#include "game/common/CommandLine.h"
#include "game/common/Focus.h"
#include "game/common/MatchInfo.h"
#include "game/enemies/EnemyBolt.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/flight/ShipFlightController.h"
#include "game/levels/SandboxBootstrap.h"
#include "game/match/NetAutoTest.h"
#include "game/match/NetRules.h"
#include "game/match/NetView.h"
#include "game/match/RemotePilot.h"
#include "game/match/VoiceChat.h"
#include "game/pilot/PlayerVitals.h"
#include "game/run/CampaignRunState.h"
#include "game/sectors/SectorManager.h"
#include "game/voxels/VoxelScene.h"
#include "game/weapons/LaserWeapon.h"

#include <cctype>

namespace Korvane::Net {

using Gameplay::CampaignRunState;
using Sandbox::SandboxBootstrap;

namespace {

constexpr const char *HandleKey = "kvn.handle", *SideKey = "kvn.side", *HubScene = "CampaignHub";
constexpr float NoticeSeconds = 4, KickAfter = 1; ///< so that the reason arrives first

Ref<NetGame> instance;

const char* SceneOf(Arena arena) { return arena == Arena::Facility ? "FacilityPrototype" : "AncientFusionVault"; }

} // namespace

void NetGame::Boot()
{
    SceneObject& object = SceneObject::Create("Korvane Multiplayer");
    object.KeepAcrossScenes();
    object.Add<NetGame>();
}

NetGame* NetGame::Instance() { return instance.Get(); }

const char* NetGame::ArenaName(Arena arena)
{
    static constexpr const char* Names[]{"FACILITY", "FUSION VAULT", "TURBINE BASILICA", "SPHERE ROTUNDA"};
    return Names[static_cast<int>(arena) % Arenas];
}

std::string NetGame::Clean(std::string_view name)
{
    constexpr size_t Longest = 16;
    std::string clean;
    for (const char c : name)
        if (std::isalnum(static_cast<unsigned char>(c)) || c == ' ' || c == '-' || c == '_')
            clean += static_cast<char>(std::toupper(static_cast<unsigned char>(c)));
    clean.erase(0, std::min(clean.find_first_not_of(' '), clean.size()));
    clean.resize(std::min(clean.find_last_not_of(' ') + 1, Longest));
    return clean;
}

void NetGame::Created()
{
    instance = this;
    Voice = Object().Add<VoiceChat>();
    Object().Add<NetView>();
    if (NetAutoTest::IsWanted())
        Object().Add<NetAutoTest>();
    if (CommandLine::Has("-server")) // for good
        Engine::Settings::SetString(NetSession::ServerKey, CommandLine::Value("-server"));
    Handle = Clean(Engine::Settings::GetString(HandleKey));
    if (Handle.empty())
        Handle = fmt::format("PILOT-{}", EffectRandom().Range(100, 1000));
    MySide = static_cast<Side>(std::clamp(Engine::Settings::GetInt(SideKey), 0, Sides - 1));

    Session.Connected.Add(*this, [this] { Greet(); });
    Session.PeerLeft.Add(*this, [this](uint64_t client) { OnPeerLeft(client); });
    Session.Dropped.Add(*this, [this](const std::string& reason) { Leave(reason); });
    Session.Received.Add(*this, [this](uint64_t sender, std::span<const std::byte> data) { OnReceived(sender, data); });
    SandboxBootstrap::Building.Add(*this, [this](SandboxBootstrap& boot) { BeforeBuild(boot); });
    SandboxBootstrap::Built.Add(*this, [this](SandboxBootstrap& boot) { AfterBuild(boot); });
}

void NetGame::Update()
{
    const double now = Time::Real();
    Session.Poll();
    if (!InRoom && Session.State() == LinkState::Hosting) // online, which takes a moment
        BeginRoom();
    for (const Kick& kick : std::exchange(kicks, {}))
        if (now >= kick.at)
            Session.Kick(kick.client);
        else
            kicks.push_back(kick);
    std::erase_if(Notices, [&](const Line& line) { return now >= line.until; });
    if (InMatch && Built && ship)
        Tick();
}

void NetGame::Tick()
{
    if (std::exchange(arriving, false))
        StepAside();
    const double now = Time::Real();
    if (now >= nextState) {
        nextState = now + StateInterval;
        SendPilotState();
    }
    if (Session.IsHost()) {
        if (now >= nextEnemy) {
            nextEnemy = now + EnemyInterval;
            SendEnemyState();
        }
    } else {
        MoveEnemies();
    }
    if (respawnAt > 0 && vitals && vitals->Dead() && Time::Now() >= respawnAt)
        Respawn();
    UpdateEffects();
}

// ---- The room ---------------------------------------------------------------------------------------------------------------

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
        return Broadcast(Begin(Msg::SetSide, LocalSlot).Put(static_cast<uint8_t>(side)), Delivery::Sequenced);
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

void NetGame::Greet()
{
    Session.SendToHost(Begin(Msg::Hello, Nobody)
                           .Put<int32_t>(NetRules::Protocol)
                           .Put(std::string_view(NetSession::Version()))
                           .Put(std::string_view(Handle))
                           .Put(static_cast<uint8_t>(MySide))
                           .Bytes(),
                       Delivery::Sequenced);
}

void NetGame::Refuse(uint64_t client, const std::string& reason)
{
    Session.SendTo(client, Begin(Msg::Refused, LocalSlot).Put(std::string_view(reason)).Bytes(), Delivery::Sequenced);
    kicks.push_back({client, Time::Real() + KickAfter});
}

void NetGame::OnHello(uint64_t client, NetReader& message)
{
    if (FindClient(client))
        return;
    const auto protocol = message.Read<int32_t>();
    const std::string version = message.Word(), name = Clean(message.Word());
    const Side side = message.One<Side>(Sides);
    if (protocol != NetRules::Protocol || version != NetSession::Version())
        return Refuse(client, "THAT ROOM RUNS A DIFFERENT VERSION. BOTH PCS NEED THE SAME DOWNLOAD.");
    if (InMatch)
        return Refuse(client, "THAT MATCH HAS ALREADY STARTED.");
    if (!InRoom || Pilots.size() >= NetRules::MaxPilots)
        return Refuse(client, "THAT ROOM IS FULL.");

    uint8_t slot = 0;
    while (Find(slot))
        ++slot;
    Pilots.push_back(
        {.slot = slot, .client = client, .name = name.empty() ? fmt::format("PILOT {}", slot + 1) : name, .side = side});
    Session.SendTo(client, Begin(Msg::Welcome, LocalSlot).Put(slot).Bytes(), Delivery::Sequenced);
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
    const Pilot* gone = FindClient(client);
    if (!gone)
        return;
    const std::string name = gone->name;
    RemovePilot(*gone);
    BroadcastRoster();
    Announce(name + " LEFT");
}

void NetGame::BroadcastRoster()
{
    ByteWriter roster = Begin(Msg::Roster, LocalSlot);
    roster.Put(static_cast<uint8_t>(Settings.mode)).Put(static_cast<uint8_t>(Settings.arena));
    roster.Put(Settings.enemies).Put(Settings.fullArsenal).Put(static_cast<uint8_t>(Pilots.size()));
    for (const Pilot& pilot : Pilots)
        roster.Put(pilot.slot)
            .Put(std::string_view(pilot.name))
            .Put(static_cast<uint8_t>(pilot.side))
            .Put(static_cast<uint16_t>(pilot.kills))
            .Put(static_cast<uint16_t>(pilot.deaths));
    Session.SendToAll(roster.Bytes(), Delivery::Sequenced);
}

void NetGame::OnRoster(NetReader& message)
{
    MatchSettings settings;
    settings.mode = message.One<MatchMode>(Modes);
    settings.arena = message.One<Arena>(Arenas);
    settings.enemies = message.Flag();
    settings.fullArsenal = message.Flag();
    std::vector<Pilot> listed(std::min<int>(message.Read<uint8_t>(), NetRules::MaxPilots));
    for (Pilot& pilot : listed) {
        pilot.slot = message.Read<uint8_t>();
        pilot.name = Clean(message.Word());
        pilot.side = message.One<Side>(Sides);
        pilot.kills = message.Read<uint16_t>();
        pilot.deaths = message.Read<uint16_t>();
    }
    Settings = settings;
    for (const Pilot& known : std::vector(Pilots))
        if (std::ranges::find(listed, known.slot, &Pilot::slot) == listed.end())
            RemovePilot(known);
    for (Pilot& pilot : listed) {
        if (const Pilot* known = Find(pilot.slot))
            pilot.avatar = known->avatar;
        if (pilot.avatar)
            pilot.avatar->Side = pilot.side;
    }
    Pilots = std::move(listed);
}

void NetGame::SetRoomSettings(const MatchSettings& to)
{
    if (!Session.IsHost() || InMatch)
        return;
    Settings = to;
    BroadcastRoster();
}

void NetGame::Tell(const std::string& text)
{
    constexpr size_t Most = 5;
    Notices.push_back({text, Time::Real() + NoticeSeconds});
    if (Notices.size() > Most)
        Notices.erase(Notices.begin());
}

void NetGame::Announce(const std::string& text)
{
    Tell(text);
    Session.SendToAll(Begin(Msg::Notice, LocalSlot).Put(std::string_view(text)).Bytes(), Delivery::Sequenced);
}

void NetGame::Leave(const std::string& reason)
{
    const bool wasInMatch = InMatch;
    Session.Leave(reason);
    Voice->Shut();
    EndMatch();
    Pilots.clear();
    Notices.clear();
    kicks.clear();
    InRoom = false;
    RoomMessage = reason;
    if (!wasInMatch)
        return;
    Scenes::Load(HubScene);
    NetView::Open();
}

// ---- The match --------------------------------------------------------------------------------------------------------------

void NetGame::Launch()
{
    if (!Session.IsHost() || !InRoom || InMatch)
        return;
    Seed = TestSeed ? TestSeed : EffectRandom().Range(1, 2147483647);
    BroadcastRoster();
    Session.SendToAll(Begin(Msg::Launch, LocalSlot)
                          .Put(static_cast<uint8_t>(Settings.mode))
                          .Put(static_cast<uint8_t>(Settings.arena))
                          .Put<int32_t>(Seed)
                          .Put(Settings.enemies)
                          .Put(Settings.fullArsenal)
                          .Bytes(),
                      Delivery::Sequenced);
    StartMatch();
}

void NetGame::StartMatch()
{
    EndMatch();
    const bool coop = Settings.mode == MatchMode::CoopCampaign;
    InMatch = true;
    Session.CloseRoom(); // nobody can join any more
    MatchInfo::Current() = {.active = true, .isCoop = coop, .isHost = Session.IsHost()};
    for (Pilot& pilot : Pilots)
        pilot.kills = pilot.deaths = 0;
    // All fly one campaign that nobody has begun; each pilot's own waits until the match is over.
    CampaignRunState& run = CampaignRunState::Ensure();
    run.SetAside();
    run.runSeed = Seed;
    run.generatedPlanet = coop ? Seed : 0;
    run.Active = coop;
    Gameplay::PlayerVitals::Invincible = false;
    Time::SetScale(1);
    Engine::Audio::SetPaused(false);
    NetView::Close();
    Scenes::Load(coop ? HubScene : SceneOf(Settings.arena));
}

void NetGame::EndMatch()
{
    if (InMatch)
        if (auto* run = CampaignRunState::Instance())
            run->TakeBack();
    MatchInfo::Current() = {};
    Sandbox::SectorManager::ExtraViewers.clear();
    enemies.clear();
    deadEnemies.clear();
    tracks.clear();
    spawns.clear();
    carves.clear();
    remoteMissiles.clear();
    effects.clear();
    for (Pilot& pilot : Pilots)
        pilot.avatar = nullptr;
    ship = nullptr;
    vitals = nullptr;
    weapon = nullptr;
    level = nullptr;
    InMatch = Built = replaying = false;
    respawnAt = 0;
    lastHitBy = Nobody;
}

void NetGame::BeforeBuild(SandboxBootstrap& boot)
{
    if (!InMatch)
        return;
    if (std::exchange(entered, Ref(boot)) != &boot) // else nothing could be built from that seed, and all try the next one
        boot.order.seed = Seed;
    boot.order.variant = static_cast<int>(Settings.arena); // of a vault: 1 to 3
}

void NetGame::AfterBuild(SandboxBootstrap& boot)
{
    if (!InMatch)
        return;
    Built = false;
    Session.Poll(); // what came while the level was built is too old to be played
    if (!InMatch || !boot.Root())
        return;
    level = *boot.Root();
    if (auto* sectors = FindFirst<Sandbox::SectorManager>())
        sectors->WakeAllNow();
    for (auto* mission : level->AllInChildren<Gameplay::MissionController>(true))
        mission->SetEnabled(false);
    if (!BindShip())
        return Leave("THE ARENA HAS NO SHIP.");
    RegisterEnemies(*level);
    Listen(*level);
    BuildSpawns(ship->Pose().Position());
    PlaceShip(LocalSlot);
    ApplyArsenal();
    for (Pilot& pilot : Pilots)
        if (pilot.slot != LocalSlot)
            CreateAvatar(pilot);
    Built = true;
    arriving = MatchInfo::Current().isCoop;
    nextState = nextEnemy = 0;
    Log::Info("Match built: {} seed {}, {} enemies, {} spawn points, layout check {:.2f}", Place(), Seed, enemies.size(),
              spawns.size(), LayoutChecksum());
    if (!Session.IsHost())
        Broadcast(Begin(Msg::Built, LocalSlot), Delivery::Sequenced);
}

bool NetGame::BindShip()
{
    ship = FindFirst<Flight::ShipFlightController>();
    vitals = ship ? ship->Object().Get<Gameplay::PlayerVitals>() : nullptr;
    const auto weapons = ship ? ship->Object().AllInChildren<Weapons::LaserWeapon>(true) : std::vector<Weapons::LaserWeapon*>{};
    weapon = weapons.empty() ? nullptr : weapons.front();
    return ship && vitals && weapon;
}

/// For as long as this level stands.
void NetGame::Listen(SceneObject& built)
{
    struct Ears : Component {};
    Component& ears = built.Add<Ears>();
    vitals->Died.Add(ears, [this] { OnOwnDeath(); });
    Weapons::Fired.Add(ears, [this](const Weapons::Shot& shot) { OnFired(shot); });
    Weapons::OwnShot::Over.Add(ears, [this] { FlushCarves(); });
    Gameplay::VoxelDroneAI::Killed.Add(ears, [this](Gameplay::VoxelDroneAI& drone) { OnEnemyKilled(drone); });
    Voxels::VoxelScene::Carving.Add(
        ears, [this](Voxels::VoxelWorld& world, Vec3 a, Vec3 b, float radius, Voxels::ShotKind shot, float power,
                     float hardness) { RecordCarve(world, a, b, radius, static_cast<int>(shot), power, hardness); });
    if (Session.IsHost())
        Gameplay::EnemyBolt::Fired.Add(ears,
                                       [this](Vec3 at, Vec3 way, float speed, float harm, SceneObject* owner, float ferocity) {
                                           const int id = owner ? IdOf(owner->Get<Gameplay::VoxelDroneAI>()) : -1;
                                           if (Built && id >= 0)
                                               Broadcast(Begin(Msg::EnemyShot, LocalSlot)
                                                             .Put(static_cast<uint16_t>(id))
                                                             .Put(at)
                                                             .Put(way)
                                                             .Put(speed)
                                                             .Put(harm)
                                                             .Put(ferocity),
                                                         Delivery::Reliable);
                                       });
    if (MatchInfo::Current().isCoop)
        Gameplay::SectorGate::Flown.Add(ears, [this](const Gameplay::SectorGate& gate) {
            Broadcast(Begin(Msg::SectorWarp, LocalSlot)
                          .Put(std::string_view(gate.sceneName))
                          .Put<int32_t>(gate.targetSector)
                          .Put(std::string_view(gate.targetSpawnId))
                          .Put(std::string_view(gate.gateId))
                          .Put(gate.oneWay),
                      Delivery::Sequenced);
        });
}

void NetGame::SendPilotState()
{
    const PilotSnapshot state{.seq = ++stateSeq,
                              .position = ship->Pose().Position(),
                              .rotation = ship->Pose().Rotation(),
                              .velocity = ship->Velocity(),
                              .hull = vitals->HullShare(),
                              .shield = vitals->ShieldShare(),
                              .dead = vitals->Dead()};
    ByteWriter message = Begin(Msg::PilotState, LocalSlot);
    state.Write(message);
    Broadcast(message, Delivery::Unreliable);
}

void NetGame::CreateAvatar(Pilot& pilot)
{
    if (!level || pilot.avatar)
        return;
    pilot.avatar = RemotePilot::Create(*level, pilot.slot, pilot.name, pilot.side);
    pilot.avatar->PassesThrough(*ship);
    Sandbox::SectorManager::ExtraViewers.push_back(pilot.avatar->Object()); // what others see must be awake here, too
}

} // namespace Korvane::Net
