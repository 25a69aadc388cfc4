#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/physics/LooseBody.h"
#include "engine/render/CellRenderer.h"
#include "game/campaign/AnchorSocket.h"
#include "game/campaign/ExitPortal.h"
#include "game/campaign/MissionController.h"
#include "game/finale/DigitLock.h"
#include "game/finale/FusionCollapse.h"
#include "game/finale/VaultPart.h"
#include "game/finale/VolatileCore.h"
#include "game/fx/FxSystem.h"
#include "game/fx/VoxelDebrisPool.h"
#include "game/hazards/ElectricalArcHazard.h"
#include "game/pilot/PlayerVitals.h"
#include "game/pilot/ScanTarget.h"
#include "game/reactor/ReactorCore.h"
#include "game/run/CampaignRunState.h"
#include "game/run/ShardCount.h"
#include "tests/FinaleHall.h"
#include "tests/Play.h"

#include <gtest/gtest.h>

using namespace Engine;
using namespace Korvane::Gameplay;
using namespace Korvane::Voxels;
using State = FusionCoreSever::State;
using Phase = MissionController::Phase;

TEST(Finale, TheSpireFallsBurstsAndTheEscapeBegins)
{
    Play play;
    SceneObject::Create("Effects").Add<Korvane::FX::FxSystem>();
    SceneObject::Create("Debris Pool").Add<Korvane::FX::VoxelDebrisPool>();
    FinaleHall hall;
    play.Frames(2);
    EXPECT_EQ(hall.sever->ClampsIntact(), 4);
    for (int i = 0; i < 3; ++i)
        hall.Cut(i);
    play.Seconds(0.6f);
    EXPECT_EQ(hall.sever->ClampsIntact(), 1);
    EXPECT_EQ(hall.sever->CurrentState, State::Attached);
    hall.Cut(3);
    play.Frame();
    ASSERT_EQ(hall.sever->CurrentState, State::Falling);
    EXPECT_TRUE(AnchorSocket::All.empty()) << "a lock hangs in the air";
    const Ref<FusionCollapse> fall = FusionCollapse::Current;
    ASSERT_TRUE(fall);
    EXPECT_NEAR(fall->Floor, FinaleHall::Floor, 0.01f);

    float stood = 0, dropped = -1, mostChunks = 0;
    int sections = 0, busiest = 0;
    while (hall.sever->CurrentState == State::Falling && fall->Age < 20) {
        EXPECT_EQ(hall.mission->CurrentPhase, Phase::Breach);
        play.Frame();
        if (const VoxelWorld* lowest = fall->SectionAt(0); lowest && lowest->Object().IsActive()) {
            const float height = lowest->Pose().Position().y;
            stood = stood == 0 ? height : stood;
            if (dropped < 0 && height < stood - 0.6f)
                dropped = fall->Age;
        }
        while (fall->SectionAt(sections))
            ++sections;
        mostChunks = std::max(mostChunks, static_cast<float>(fall->Chunks()));
        busiest = std::max(busiest, CollapseBudget::BuiltThisFrame());
    }
    ASSERT_EQ(hall.sever->CurrentState, State::Detonated);
    EXPECT_EQ(hall.mission->CurrentPhase, Phase::Escape) << "in the same step";
    EXPECT_EQ(sections, FusionCollapse::SliceCount);
    EXPECT_NEAR(fall->Released, 1.6f, 0.02f);
    EXPECT_NEAR(dropped, 1.67f, 0.06f);
    EXPECT_NEAR(hall.sever->FallDistance, FinaleHall::Core.y - FinaleHall::Floor - 9, 0.1f);

    // Eight strikes, six blasts, the burst.
    const std::vector<float>& hits = fall->Hits;
    ASSERT_EQ(hits.size(), 15u);
    const float began = hits[8] - 0.12f;
    for (int i = 0; i < 6; ++i)
        EXPECT_NEAR(hits[8 + i] - began, 0.12f * (i + 1), 0.017f);
    EXPECT_NEAR(hits[14] - began, 0.94f, 0.03f);

    size_t arcs = 0;
    for (int i = 0; i < 64 * 12; ++i) {
        play.Frame();
        arcs = std::max(arcs, FindAll<ElectricalArcHazard>().size());
        mostChunks = std::max(mostChunks, static_cast<float>(fall->Chunks()));
        busiest = std::max(busiest, CollapseBudget::BuiltThisFrame());
    }
    EXPECT_GT(arcs, 2u) << "lightning on the heap";
    EXPECT_EQ(mostChunks, FlyingWreckage::MaxChunks);
    EXPECT_LE(busiest, CollapseBudget::MaxPiecesPerFrame);
    ASSERT_TRUE(VolatileCore::Current && VolatileCore::Current->Revealed);
    for (const DigitLock* lock : VolatileCore::Current->Object().AllInChildren<DigitLock>())
        EXPECT_GT((lock->Pose().Rotation() * Up).y, 0.99f) << "its digit can be read, though the spire hung upside down";

    int girders = 0, torn = 0;
    for (const VoxelWorld* piece : hall.root.AllInChildren<VoxelWorld>(true)) {
        girders += VaultPart::Is(*piece, VaultPart::Whole) && piece->IsRetired();
        if (const auto* body = piece->Object().Get<LooseBody>(); body && body->IsKinematic() && piece->Object().IsActive()) {
            EXPECT_TRUE(piece->Picture()->castsShadows) << "wreckage at rest";
            EXPECT_EQ(piece->Picture()->coarser, 1) << "wreckage at rest";
        }
        if (piece->Object().Name() != "Room Piece")
            continue;
        ++torn;
        const Vec3 middle = piece->WorldBounds().Centre();
        EXPECT_LT(glm::length(Vec2{middle.x, middle.z}), FinaleHall::Radius + 3) << "it sticks in a wall";
        EXPECT_LT(middle.y, 40) << "it never came down";
    }
    EXPECT_GT(girders, 2);
    EXPECT_GT(torn, 12);
    EXPECT_TRUE(play.Complaints().empty()) << play.Complaints().front();
}

TEST(Finale, OnlyABigLossWithEnoughOfTheCoreSevers)
{
    struct Case {
        const char* what;
        int shotFirst, lost, fragment, coreCells;
        bool severs;
    };
    for (const Case& c : {Case{"1500 lost", 0, 1500, 1000, 30, false}, Case{"1501 lost", 0, 1501, 1000, 30, true},
                          Case{"a small fragment", 0, 2000, 999, 30, false}, Case{"15 % of 30 is 4.5: 4", 0, 2000, 1000, 4, true},
                          Case{"too little of the core", 0, 2000, 1000, 3, false},
                          Case{"most of it was shot out before", 20, 2000, 1000, 2, true}}) {
        SCOPED_TRACE(c.what);
        Play play;
        SceneObject& root = SceneObject::Create("Root");
        const auto make = [&](const char* name, int cells, int coreCells) -> VoxelWorld& {
            auto& world = SceneObject::Create(name, root).Add<VoxelWorld>();
            world.Init({20, 20, 20}, Connectivity::None);
            std::ranges::fill(world.VoxelData().first(cells), static_cast<uint8_t>(VoxelType::Concrete));
            std::ranges::fill(world.VoxelData().first(coreCells), static_cast<uint8_t>(VoxelType::DataCore));
            world.MarkAllDirty();
            return world;
        };
        VoxelWorld& spire = make("Spire", 4000, 30);
        ReactorCore& core = ReactorCore::AttachFusionCore(spire, Zero);
        auto& sever = spire.Object().Add<FusionCoreSever>();
        sever.Init(spire, &core, Zero, {});
        std::vector<Int3> gone;
        for (int i = 0; i < c.shotFirst; ++i)
            gone.push_back(spire.Coord(i));
        spire.RemoveCells(gone);
        sever.Tick(Time::FixedStep);
        gone.clear();
        for (int i = 0; i < c.lost; ++i)
            gone.push_back(spire.Coord(30 + i));
        spire.RemoveCells(gone);
        make("Fragment (1)", c.fragment, c.coreCells);
        sever.Tick(Time::FixedStep);
        EXPECT_EQ(sever.CurrentState == State::Falling, c.severs);
        sever.Tick(Time::FixedStep);
        EXPECT_EQ(sever.CurrentState == State::Falling, c.severs) << "the same loss counts once";
    }
}

TEST(Finale, ACoreThatIsShotToPiecesEndsTheMissionToo)
{
    Play play;
    FinaleHall hall;
    play.Frame();
    std::vector<Int3> core;
    for (int i = 0; i < hall.spire->Dims.x * hall.spire->Dims.y * hall.spire->Dims.z; ++i)
        if (hall.spire->Get(hall.spire->Coord(i)) == VoxelType::DataCore)
            core.push_back(hall.spire->Coord(i));
    const Int3 last = core.back();
    core.pop_back();
    hall.spire->RemoveCells(core);
    play.Frame();
    EXPECT_EQ(hall.mission->CurrentPhase, Phase::Breach);
    hall.spire->RemoveCells({last});
    play.Frame();
    EXPECT_EQ(hall.mission->CurrentPhase, Phase::Escape);
    EXPECT_EQ(hall.sever->CurrentState, State::Attached) << "nothing fell";
}

TEST(Finale, ClampsStayCutWhenTheLevelIsBuiltAgain)
{
    Play play;
    int left = 0;
    {
        FinaleHall hall;
        hall.Cut(1);
        play.Seconds(0.3f);
        left = hall.spire->SolidCount;
        EXPECT_GT(CampaignRunState::Ensure().severedClampCells.size(), 100u);
        hall.root.DestroyNow();
    }
    FinaleHall again;
    EXPECT_EQ(again.spire->SolidCount, left);
    play.Seconds(0.6f);
    EXPECT_EQ(again.sever->ClampsIntact(), 3);
}

TEST(Finale, NobodyGetsPastTheLocks)
{
    Play play;
    FinaleHall hall(FinaleHall::Locks::Closed);
    play.Frame();
    const int64_t core = hall.spire->CountType(VoxelType::DataCore);
    hall.CutAll();
    for (const Vec3 at : {FinaleHall::Core, Vec3{0, 180, 0}, Vec3{0, 150, 0}, Vec3{13, 130, 13}, Vec3{0, 104, 0}})
        hall.spire->CarveSphere(at, 20, {});
    play.Seconds(0.5f);
    EXPECT_EQ(hall.sever->CurrentState, State::Attached);
    EXPECT_EQ(hall.sever->ClampsIntact(), 4);
    EXPECT_EQ(hall.spire->CountType(VoxelType::DataCore), core);

    for (const Ref<AnchorSocket>& socket : AnchorSocket::All)
        socket->Unlocked = true;
    play.Seconds(0.5f);
    hall.spire->CarveSphere(FinaleHall::Core, 20, {});
    play.Frame();
    EXPECT_EQ(hall.mission->CurrentPhase, Phase::Escape) << "with four keys the core itself breaks, too";
}

namespace {

/// A core that has broken out in mid-air while the escape runs.
class Locks : public testing::Test {
protected:
    Locks()
    {
        auto& reactor = SceneObject::Create("Reactor", root).Add<ReactorCore>();
        mission.Init(&reactor, nullptr, {}, 0, 60, "TEST");
        pilot.Pose().SetPosition({0, 0, -200});
        play.Frame();
        reactor.Detonate(Zero);
        core = VolatileCore::Begin(Zero, nullptr, &root);
    }
    void Shoot(int lock) { root.AllInChildren<DigitLock>()[lock]->OnShot(Zero, Forward); }

    Play play;
    SceneObject& root = SceneObject::Create("Root");
    PlayerVitals& pilot = SceneObject::Create("Pilot").Add<PlayerVitals>();
    MissionController& mission = SceneObject::Create("Mission", root).Add<MissionController>();
    Ref<VolatileCore> core;
};

} // namespace

TEST_F(Locks, TheRightCodeOpensAWayOut)
{
    EXPECT_EQ(core->CorrectCount(), 0);
    core->Step(0);
    EXPECT_EQ(core->CorrectCount(), 0) << "it hasn't broken out yet";
    play.Seconds(3.5f);
    ASSERT_TRUE(core->Revealed);

    const int first = core->Shown[0];
    Shoot(0);
    play.Seconds(0.1f);
    Shoot(0);
    EXPECT_EQ(core->Shown[0], (first + 1) % 10);
    play.Seconds(0.05f);
    Shoot(0);
    EXPECT_EQ(core->Shown[0], (first + 2) % 10);

    for (int lock = 0; lock < VolatileCore::Digits; ++lock)
        while (!core->IsRight(lock)) {
            play.Seconds(0.13f);
            Shoot(lock);
        }
    ASSERT_TRUE(core->Stabilized);
    ASSERT_TRUE(core->EmergencyExit);
    EXPECT_TRUE(core->EmergencyExit->IsOpen);
    EXPECT_EQ(core->EmergencyExit->Pose().Position(), Vec3(0, 14, 0));
    play.Seconds(0.2f);
    Shoot(2);
    EXPECT_TRUE(core->IsRight(2)) << "nothing turns any more";

    pilot.Pose().SetPosition(core->EmergencyExit->Pose().Position());
    play.Frames(2);
    EXPECT_EQ(mission.CurrentPhase, Phase::Complete);
}

TEST_F(Locks, WithoutThemItGoesUpWhenTheTimeHasRunOut)
{
    play.Seconds(61);
    EXPECT_EQ(mission.CurrentPhase, Phase::Failed);
    EXPECT_TRUE(root.AllInChildren<DigitLock>().empty());
}
