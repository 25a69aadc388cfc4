#include "engine/core/Scenes.h"
#include "engine/core/Time.h"
#include "game/campaign/CampaignSpawnPoint.h"
#include "game/campaign/FacilityKeycard.h"
#include "game/campaign/SectorGate.h"
#include "game/enemies/HiveMotherBoss.h"
#include "game/flight/ShipTrail.h"
#include "game/hive/HivePlan.h"
#include "game/run/CampaignRunState.h"
#include "tests/MatchRoom.h"
#include "tests/VaultPilot.h"
#include "tests/WayToCore.h"

// Two pilots win a sector, each in a game of its own, with real shots and real enemies. `tools/testflight together`
// starts both; they report the time of each part and the cause of each loss.
namespace Korvane::Net {
namespace {

using namespace Gameplay;

int ClampsIntact() { return FusionCoreSever::Current ? FusionCoreSever::Current->ClampsIntact() : 0; }

/// Game time must run no faster than on the other machine.
struct InRealTime : Component {
    void Update() override
    {
        const double ahead = Time::Unscaled() - since.first - (Time::Real() - since.second);
        if (ahead > 0)
            std::this_thread::sleep_for(std::chrono::duration<double>(ahead));
    }
    std::pair<double, double> since{Time::Unscaled(), Time::Real()};
};

struct Together : Match {
    const char *port = std::getenv("KORVANE_PORT"), *planet = std::getenv("KORVANE_PLANET");
    const std::string_view begins = std::getenv("KORVANE_BEGINS") ? std::getenv("KORVANE_BEGINS") : "";
    const int number = planet ? std::atoi(planet) : 7;
    const bool hosts = std::getenv("KORVANE_HOSTS") != nullptr;
    const char* name = hosts ? "host" : "guest";
    float began = 0;
    int level = 0; ///< counts the levels entered

    Together()
    {
        SceneObject& clock = SceneObject::Create("Clock");
        clock.KeepAcrossScenes();
        clock.Add<InRealTime>();
    }

    void Meet(const MatchSettings& settings)
    {
        const int at = port ? std::atoi(port) : Port;
        if (hosts)
            game->Host(at);
        for (int tries = 0; !hosts && !game->InRoom && tries < 60; ++tries) {
            game->Join("127.0.0.1:" + std::to_string(at));
            play.Seconds(1);
        }
        ASSERT_TRUE(Until({}, [&] { return game->InRoom && game->Pilots.size() == 2; }));
        if (!hosts)
            return;
        game->SetRoomSettings(settings);
        game->TestSeed = number;
        game->Launch();
    }
    CampaignRunState& Run() const { return CampaignRunState::Ensure(); }
    /// Flies the way again after each loss.
    template <class Try> void Attempt(const std::string& what, Try once)
    {
        constexpr int Most = 8;
        int tries = 1;
        while (!once() && tries < Most)
            ++tries;
        fmt::print("{}: {} took {} tries\n", name, what, tries);
        std::fflush(stdout);
    }
    /// Both go on once the condition holds for both.
    template <class Done> void Reach(const char* what, Done done)
    {
        constexpr float Patience = 600;
        for (const float end = Time::Now() + Patience; !done(); play.Frame())
            ASSERT_LT(Time::Now(), end) << what;
        int deaths = 0;
        for (const Pilot& pilot : game->Pilots)
            deaths += pilot.deaths;
        fmt::print("{}: {} after {:.0f} s, {} deaths by now\n", name, what, Time::Now() - began, deaths);
        std::fflush(stdout);
        began = Time::Now();
    }
    void Arrive()
    {
        Reach("the next level", [&] { return game->LevelsEntered() == level && game->Built && game->LocalShip(); });
        play.Seconds(2);
    }
    /// Waits until the partner has entered the level, too.
    void Leave(const std::string& scene, bool leads)
    {
        ++level;
        Input::FeedPad({.connected = true}); // releases the buttons held in the last fight
        const auto gate = std::ranges::find_if(SectorGate::Active,
                                               [&](const auto& one) { return one && one->sceneName == scene && one->IsOpen(); });
        if (leads && gate != SectorGate::Active.end()) {
            play.Seconds(5); // until a lost pilot is back
            const Vec3 at = (*gate)->Pose().Position(), axis = (*gate)->Pose().Forward();
            const Vec3 ahead = ShipTrail::IsOpen(at - 5.0f * axis, 1) ? axis : -axis; // some rings stand before a wall
            game->LocalShip()->ResetPose(at - 5.0f * ahead, LookRotation(ahead));
            VaultPilot(play).Fly({at + 2.0f * ahead}, 5);
        }
        Arrive();
    }
    bool IsMine(int part) const { return (part % 2 == 0) == hosts; }
    /// Marks all earlier parts of the sector as done.
    void BeginInHive()
    {
        ++level;
        if (hosts) {
            CampaignRunState& run = Run();
            run.defeatedBosses = {"FACILITY_CPU", "FUSION_BOSS"};
            run.anchorKeysHeld = {0, 1, 2};
            run.pendingSpawnId = "from_vault_deep";
            CampaignRunState::EnterLevel("CampaignHive");
        }
        Arrive();
    }

    void WinFacility();
    void TakeVaultKeys();
    void KillMother();
    void BringDownSpire();
};

/// Takes the three keycards and shoots the core.
void Together::WinFacility()
{
    for (const Ref<FacilityKeycard>& card : std::vector(FacilityKeycard::Active))
        if (card && IsMine(static_cast<int>(card->color)))
            Attempt(card->Label(), [&] { return !card || VaultPilot(play).TakeKey(card); });
    Reach("all keycards", [&] { return !FacilityKeycard::Wanted(); });
    Vec3 entrance;
    Quat turn;
    ASSERT_TRUE(CampaignSpawnPoint::TryFind("from_hub", entrance, turn));
    game->LocalShip()->ResetPose(entrance + (hosts ? Left : Right), turn);
    const auto isDown = [&] { return Run().defeatedBosses.contains("FACILITY_CPU"); };
    ScriptedPilot pilot(play, *game->LocalShip());
    pilot.isOver = isDown;
    for (int tries = 0; tries < 5 && !isDown(); ++tries)
        if (pilot.Fly(WayToCore(), 5, 600))
            pilot.ShootOut(FindFirst<ReactorCore>(), Voxels::VoxelType::DataCore, 90);
    Reach("the facility's core", isDown);
}

void Together::TakeVaultKeys()
{
    if (hosts)
        Attempt("the warden", [&] { return FusionCoreBoss::Alive.empty() || VaultPilot(play).KillWarden(); });
    for (const Ref<AnchorKey>& key : std::vector(AnchorKey::Active))
        if (key && IsMine(key->keyIndex))
            Attempt(key->Label(), [&] { return !key || VaultPilot(play).TakeKey(key); });
    Reach("the warden and three keys", [&] {
        const auto& run = Run(); // a pilot with a key sets it when passing a clamp
        return run.defeatedBosses.contains("FUSION_BOSS") && run.anchorKeysHeld.size() + run.anchorKeysSeated.size() == 3;
    });
}

void Together::KillMother()
{
    const Vec3 chamber = Monuments::HivePlan(1).chamber;
    ScriptedPilot hunter(play, *game->LocalShip());
    const std::vector<ScriptedPilot::Stop> down{{{0, 46, -6}, 8},   {{0, 42, 14}, 8},  {{16, 33, 32}, 8}, {{2, 26, 52}, 8},
                                                {{-16, 19, 68}, 8}, {{-5, 14, 83}, 4}, {chamber, 15}};
    const auto isDead = [&] { return Run().defeatedBosses.contains("HIVE_MOTHER"); };
    hunter.isOver = isDead;
    hunter.Fly(down, 12, 300);
    for (int i = 0; i < 60 && !isDead(); ++i)
        hunter.Fly(down, 0, 3);
    Reach("the hive mother", isDead);
    Attempt("her key", [&] { return AnchorKey::Active.empty() || VaultPilot(play).TakeKey(AnchorKey::Active.front()); });
    Reach("her key", [&] { return Run().TookAnchorKey(3); });
}

void Together::BringDownSpire()
{
    Attempt("the clamps", [&] { return ClampsIntact() == 0 || (VaultPilot(play).CutClamp() && ClampsIntact() == 0); });
    Reach("the clamps", [&] { return ClampsIntact() == 0; });
    using Phase = MissionController::Phase;
    Reach("the core's fall",
          [] { return !MissionController::Current() || MissionController::Current()->CurrentPhase != Phase::Breach; });
    VaultPilot(play).Escape();
    Reach("the hub", [&] { return Run().completedSectors.contains(1) && Scenes::Active() == "CampaignHub"; });
}

} // namespace

TEST_F(Together, DISABLED_TwoWinASector)
{
    Meet({.mode = MatchMode::CoopCampaign});
    Arrive();
    if (begins == "hive") {
        BeginInHive();
    } else {
        Leave("CampaignFacility", hosts);
        WinFacility();
        Leave("CampaignGauntlet", !hosts);
        Leave("CampaignFusionCore", hosts);
        TakeVaultKeys();
        Leave("CampaignHive", !hosts);
    }
    KillMother();
    Leave("CampaignFusionCore", hosts);
    BringDownSpire();
    EXPECT_EQ(Run().highestUnlockedSector, 2);
    play.Seconds(5); // time for the other one to arrive
}

/// The bolts of one pilot must stop at drones that stand a little differently in the other's game.
TEST_F(Together, DISABLED_ASpireFallsForBoth)
{
    Meet({.mode = MatchMode::Arena, .arena = Arena::FusionVault});
    Arrive();
    if (!hosts)
        Attempt("the clamps", [&] { return VaultPilot(play).CutClamp() && ClampsIntact() == 0; });
    Reach("the clamps", [&] { return ClampsIntact() == 0; });
    Reach("the core's fall", [] { return FindFirst<ReactorCore>()->IsDestroyed; });
    play.Seconds(5);
}

} // namespace Korvane::Net
