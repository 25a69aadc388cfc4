#include "engine/core/Scenes.h"
#include "engine/core/Settings.h"
#include "engine/core/Time.h"
#include "game/campaign/SectorGate.h"
#include "game/common/MatchInfo.h"
#include "game/common/Sane.h"
#include "game/enemies/VoxelDroneAI.h"
#include "game/flight/ShipFlightController.h"
#include "game/levels/LevelScenes.h"
#include "game/match/NetGame.h"
#include "game/match/NetRules.h"
#include "game/match/NetView.h"
#include "game/match/RemotePilot.h"
#include "game/net/Adpcm.h"
#include "game/pilot/PlayerVitals.h"
#include "game/run/CampaignRunState.h"
#include "game/voxels/VoxelWorld.h"
#include "tests/Play.h"

#include <gtest/gtest.h>
#include <numbers>
#include <random>
#include <thread>
#include <unistd.h>

using namespace Engine;
using namespace Korvane;
using namespace Korvane::Net;

namespace {

const int Port = 20000 + getpid() % 20000; // tests run side by side

/// Another machine, as far as the host can tell.
struct Guest {
    NetSession session;
    int slot = -1;
    std::string refusal;
    bool connected = false;

    explicit Guest(const std::string& version = NetSession::Version(), const std::string& name = "GUEST")
    {
        session.Connected.Add([this, version, name] {
            connected = true;
            session.SendToHost(Begin(Msg::Hello, Nobody)
                                   .Put<int32_t>(NetRules::Protocol)
                                   .Put(std::string_view(version))
                                   .Put(std::string_view(name))
                                   .Put(static_cast<uint8_t>(Side::Solo))
                                   .Bytes(),
                               Delivery::Sequenced);
        });
        session.Received.Add([this](uint64_t, std::span<const std::byte> data) {
            NetReader message(data.subspan(2));
            if (static_cast<Msg>(data[0]) == Msg::Welcome)
                slot = message.Read<uint8_t>();
            if (static_cast<Msg>(data[0]) == Msg::Refused)
                refusal = message.Word();
        });
        session.JoinDirect("127.0.0.1:" + std::to_string(Port));
    }
};

struct Match : testing::Test {
    Play play;
    NetGame* game = nullptr;

    Match()
    {
        NetGame::Boot();
        game = NetGame::Instance();
        game->Handle = "HOST";
    }

    template <class Done> bool Until(std::initializer_list<Guest*> guests, Done done)
    {
        for (const double end = Time::Real() + 10; Time::Real() < end;) {
            play.Frame();
            for (Guest* guest : guests)
                guest->session.Poll();
            if (done())
                return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
        return false;
    }
    bool Join(Guest& guest)
    {
        return Until({&guest}, [&] { return guest.slot >= 0 || !guest.refusal.empty(); }) && guest.slot >= 0;
    }
    void HostRoom()
    {
        game->Host(Port);
        ASSERT_TRUE(game->InRoom) << game->Session.Status();
    }
    void Launch(const MatchSettings& settings, int seed)
    {
        game->SetRoomSettings(settings);
        game->TestSeed = seed;
        game->Launch();
        play.Frames(3);
        ASSERT_TRUE(game->Built);
    }
};

} // namespace

TEST_F(Match, ARoomTakesFourOfOneVersionAndTellsOthersWhyNot)
{
    HostRoom();
    Guest stranger("another build"), second, third, fourth, fifth;
    EXPECT_FALSE(Join(stranger));
    EXPECT_NE(stranger.refusal.find("DIFFERENT VERSION"), std::string::npos);
    EXPECT_TRUE(Join(second));
    EXPECT_TRUE(Join(third));
    EXPECT_TRUE(Join(fourth));
    EXPECT_FALSE(Join(fifth));
    EXPECT_NE(fifth.refusal.find("FULL"), std::string::npos);
    EXPECT_EQ(game->Pilots.size(), 4);

    third.session.Leave("");
    EXPECT_TRUE(Until({&second, &fourth}, [&] { return game->Pilots.size() == 3; }));
    Guest later;
    EXPECT_TRUE(Join(later));
    EXPECT_EQ(later.slot, third.slot) << "the free place is taken first";

    NetSession other;
    EXPECT_FALSE(other.HostDirect(Port)) << "a port that is taken";
    EXPECT_FALSE(other.IsHost());
}

TEST_F(Match, AHostileGuestHarmsNoMachineAndSpeaksForNobodyElse)
{
    HostRoom();
    Guest friendly, hostile;
    ASSERT_TRUE(Join(friendly));
    ASSERT_TRUE(Join(hostile));
    Launch({.mode = MatchMode::Arena, .arena = Arena::Facility}, 5);
    const Pilot &honest = *game->Find(static_cast<uint8_t>(friendly.slot)),
                &enemy = *game->Find(static_cast<uint8_t>(hostile.slot));
    const auto hear = [&](const Pilot& from, const ByteWriter& message) { game->Session.Received(from.client, message.Bytes()); };
    const PilotSnapshot here{.seq = 1, .position = game->SpawnPoints().at(1)}, forged{.seq = 2, .position = Vec3{40, 2, 1}};
    const auto state = [](uint8_t as, const PilotSnapshot& snapshot) {
        ByteWriter message = Begin(Msg::PilotState, as);
        snapshot.Write(message);
        return message;
    };
    hear(honest, state(honest.slot, here));
    hear(enemy, state(honest.slot, forged)); // in another's name
    play.Frames(20);
    ASSERT_TRUE(honest.avatar && enemy.avatar);
    EXPECT_LT(glm::distance(honest.avatar->Pose().Position(), here.position), 0.5f);
    EXPECT_LT(glm::distance(enemy.avatar->Pose().Position(), forged.position), 0.5f);

    const ByteWriter honestWords[]{
        Begin(Msg::Fire, 1).Put(uint8_t{0}).Put(here.position).Put(Forward).Put(1.0f).Put(true).Put(uint8_t{4}),
        Begin(Msg::Fire, 1)
            .Put(uint8_t{5})
            .Put(here.position)
            .Put(here.position)
            .Put(Forward)
            .Put(9.0f)
            .Put(1.0f)
            .Put(0.3f)
            .Put(here.position),
        Begin(Msg::Carve, 1).Put(uint8_t{1}).Put(uint16_t{3}).Put(Zero).Put(Up).Put(0.5f).Put(1.0f).Put(100.0f).Put(uint8_t{1}),
        Begin(Msg::Damage, 1).Put(uint8_t{0}).Put(20.0f).Put(here.position).Put(uint8_t{1}),
        Begin(Msg::SectorWarp, 1)
            .Put(std::string_view("../x"))
            .Put<int32_t>(1)
            .Put(std::string_view("a"))
            .Put(std::string_view("b"))
            .Put(true),
        state(1, here),
    };
    std::mt19937 dice(7);
    constexpr float Poison[]{NAN, INFINITY, -INFINITY, 1e30f, -1e-30f};
    for (int i = 0; i < 20000; ++i) {
        std::vector<std::byte> bytes = honestWords[dice() % std::size(honestWords)].Bytes();
        for (int changes = static_cast<int>(dice() % 4); changes > 0; --changes)
            bytes[dice() % bytes.size()] = static_cast<std::byte>(dice());
        if (bytes.size() > 8 && dice() % 3 == 0)
            std::memcpy(&bytes[2 + dice() % (bytes.size() - 6)], &Poison[dice() % std::size(Poison)], sizeof(float));
        if (dice() % 4 == 0)
            bytes.resize(dice() % bytes.size());
        const auto kind = bytes.empty() ? Msg::Count : static_cast<Msg>(bytes[0]);
        if (kind != Msg::EnemyDead || i % 100 == 0) // or nobody would be left to aim at
            game->Session.Received(enemy.client, bytes);
        if (i % 500 == 0)
            play.Frame();
    }
    play.Seconds(0.5f);
    EXPECT_EQ(Scenes::Active(), "FacilityPrototype") << "an arena has no way out";
    EXPECT_TRUE(IsSane(game->LocalShip()->Pose().Position()));
    EXPECT_LT(glm::distance(honest.avatar->Pose().Position(), here.position), 1);
    EXPECT_TRUE(IsSane(enemy.avatar->Pose().Position()));
    for (const auto& drone : game->Enemies())
        EXPECT_TRUE(!drone || IsSane(drone->Pose().Position()));
}

TEST_F(Match, WhoIsShotDownComesBackAndTheShooterCounts)
{
    HostRoom();
    Guest guest;
    ASSERT_TRUE(Join(guest));
    Launch({.mode = MatchMode::Arena, .arena = Arena::Facility, .enemies = false}, 5);
    Guest late;
    EXPECT_FALSE(Join(late));
    EXPECT_NE(late.refusal.find("ALREADY STARTED"), std::string::npos);
    const Pilot& shooter = *game->Find(static_cast<uint8_t>(guest.slot));
    const auto* vitals = game->LocalVitals();
    for (int hits = 0; hits < 3; ++hits) // two would do: none of them counts for more than 250
        game->Session.Received(shooter.client,
                               Begin(Msg::Damage, 0).Put(uint8_t{0}).Put(9999.0f).Put(Zero).Put(uint8_t{1}).Bytes());
    EXPECT_TRUE(vitals->Dead());
    EXPECT_EQ(shooter.kills, 1);
    EXPECT_EQ(game->Local()->deaths, 1);
    play.Seconds(NetRules::RespawnSeconds + 0.2f);
    EXPECT_FALSE(vitals->Dead());
    EXPECT_EQ(vitals->Hull, vitals->maxHull());

    auto& gate = Gameplay::SectorGate::Create(SceneObject::Create("Arena"), Up * 5.0f, Forward, "CampaignHive", "HIVE", 0);
    EXPECT_FALSE(gate.IsOpen()) << "nobody leaves an arena alone";
}

/// Of all cells that stand in the level.
uint64_t CellSum()
{
    uint64_t sum = 0, number = 0;
    for (const auto& world : Voxels::VoxelWorld::All)
        sum = sum * 31 + static_cast<uint64_t>(world->SolidCount) + ++number;
    return sum;
}

TEST_F(Match, ACampaignTogetherIsTheSameForAllAndLeavesOnesOwnAsItWas)
{
    using Gameplay::CampaignRunState;
    Scenes::Load("CampaignHub");
    play.Frames(2);
    auto& run = CampaignRunState::Ensure();
    uint64_t cells = 0;
    for (const char* mine : {"one boss of mine", "another one"}) {
        run.defeatedBosses = {mine};
        run.StartPlanet(run.generatedPlanet + 7);
        run.defeatedBosses = {mine};
        const int seed = run.RunSeed(), planet = run.generatedPlanet;
        HostRoom();
        Guest partner;
        ASSERT_TRUE(Join(partner));
        Launch({.mode = MatchMode::CoopCampaign}, 99);
        EXPECT_EQ(Scenes::Active(), "CampaignHub");
        EXPECT_TRUE(run.defeatedBosses.empty());
        EXPECT_EQ(run.runSeed, 99);
        EXPECT_EQ(std::exchange(cells, CellSum()), cells == 0 ? 0 : CellSum()) << "whatever a pilot has done before";

        const auto warp = [&](const char* scene) {
            const Pilot& gone = *game->Find(static_cast<uint8_t>(partner.slot));
            game->Session.Received(gone.client, Begin(Msg::SectorWarp, 1)
                                                    .Put(std::string_view(scene))
                                                    .Put<int32_t>(1)
                                                    .Put(std::string_view())
                                                    .Put(std::string_view())
                                                    .Put(false)
                                                    .Bytes());
            play.Frames(3);
        };
        warp("../x");
        EXPECT_EQ(Scenes::Active(), "CampaignHub");
        game->LocalVitals()->TakeDamage(10000, Zero);
        warp("CampaignGauntlet");
        EXPECT_EQ(Scenes::Active(), "CampaignGauntlet") << "who flies through a gate takes the others along";
        EXPECT_TRUE(game->Built);
        EXPECT_EQ(game->LocalVitals()->Hull, game->LocalVitals()->maxHull()) << "also who was waiting for a new craft";
        run.defeatedBosses.insert("one of ours");

        game->Leave("");
        play.Frames(2);
        EXPECT_FALSE(MatchInfo::Current().active);
        EXPECT_EQ(run.runSeed, seed);
        EXPECT_EQ(run.generatedPlanet, planet);
        EXPECT_EQ(run.defeatedBosses, decltype(run.defeatedBosses){mine});
    }
}

TEST(MatchScreens, APilotNamesHimselfAndOpensARoom)
{
    constexpr float Unit = 320.0f / 1600; // of the menu's sheet
    Play play(true);
    NetGame::Boot();
    NetGame& game = *NetGame::Instance();
    const auto press = [&](auto what) {
        Input::Press(what, true);
        play.Frame();
        Input::Press(what, false);
        play.Frame();
    };
    const auto click = [&](Vec2 at) {
        Input::PlaceMouse(at * Unit);
        press(MouseButton::Left);
    };
    press(Key::F2);
    ASSERT_TRUE(NetView::MenuOpen());
    play.Frame();
    click({280, 206});
    ASSERT_TRUE(NetView::Typing());
    for (size_t i = game.Handle.size(); i > 0; --i)
        press(Key::Backspace);
    Input::FeedText("ace;7");
    play.Frame();
    press(Key::Enter);
    EXPECT_EQ(game.Handle, "ACE7");
    click({800, 216});
    EXPECT_TRUE(game.InRoom) << game.Session.Status();
    ASSERT_EQ(game.Pilots.size(), 1);
    EXPECT_EQ(game.Pilots[0].name, "ACE7");
    play.Frame();
    click({640, 842});
    EXPECT_FALSE(game.InRoom);
    EXPECT_EQ(game.Session.State(), LinkState::Offline);
}

TEST(MatchRules, SidesTellWhoMayHurtWhomAndWhoHears)
{
    const struct {
        Side a, b;
        bool hurts, hears;
    } cases[] = {{Side::Solo, Side::Solo, true, true},     {Side::Cyan, Side::Cyan, false, true},
                 {Side::Cyan, Side::Gold, true, false},    {Side::Solo, Side::Gold, true, true},
                 {Side::Neutral, Side::Gold, false, true}, {Side::Gold, Side::Neutral, false, false}};
    for (const auto& [a, b, hurts, hears] : cases) {
        EXPECT_EQ(NetRules::CanDamage(a, b), hurts) << NetRules::Label(a) << " " << NetRules::Label(b);
        EXPECT_EQ(NetRules::HearsTeamChannel(a, b), hears) << NetRules::Label(a) << " " << NetRules::Label(b);
    }
}
