#include "engine/core/Hooks.h"
#include "engine/core/Random.h"
#include "engine/core/Scenes.h"
#include "engine/core/Time.h"
#include "engine/physics/BoxCollider.h"
#include "tests/Play.h"

#include <atomic>
#include <barrier>
#include <gtest/gtest.h>
#include <thread>
#include <utility>

using namespace Engine;

namespace {

std::string told;

/// Records its callbacks.
class Diary : public Component {
public:
    std::string name = "a";
    std::function<void()> onUpdate, onDestroyed;

private:
    void Created() override { told += name + "C "; }
    void Enabled() override { told += name + "E "; }
    void Started() override { told += name + "S "; }
    void Update() override
    {
        told += name + "U ";
        if (onUpdate)
            onUpdate();
    }
    void Disabled() override { told += name + "D "; }
    void Destroyed() override
    {
        told += name + "X ";
        if (onDestroyed)
            onDestroyed();
    }
};

std::string Told() { return std::exchange(told, {}); }

/// Performs random operations on random objects from within its callbacks, and checks that the order of callbacks still holds.
class Vandal : public Component {
public:
    inline static Random dice{1};
    inline static int deeds = 0; ///< operations left
    ~Vandal() override { EXPECT_TRUE(state == New || state == Gone); }

private:
    void Created() override { Turn(New, Off); }
    void Enabled() override { Turn(Off, On); }
    void Started() override { Turn(On, On); }
    void Update() override { Turn(On, On); }
    void Disabled() override { Turn(On, Off); }
    void Destroyed() override { Turn(Off, Gone); }

    enum State { New, Off, On, Gone } state = New;
    void Turn(State from, State to)
    {
        EXPECT_EQ(state, from);
        state = to;
        if (deeds-- > 0)
            Act();
    }
    static SceneObject& Any()
    {
        static std::array<Ref<SceneObject>, 32> objects;
        Ref<SceneObject>& place = objects[dice.Range(0, 32)];
        if (place)
            return *place;
        SceneObject& made = SceneObject::Create("Victim");
        place = made;
        made.Add<Vandal>();
        made.Add<BoxCollider>(); // here the first one is destroyed in between, too
        return made;
    }
    static void Act()
    {
        SceneObject& victim = Any();
        switch (dice.Range(0, 8)) {
        case 0: return victim.SetActive(false);
        case 1: return victim.SetActive(true);
        case 2: return victim.SetParent(&Any());
        case 3: return victim.SetParent(nullptr);
        case 4: return victim.Destroy();
        case 5: return victim.DestroyNow();
        case 6: return victim.Get<Vandal>() ? victim.Get<Vandal>()->SetEnabled(dice.Chance(0.5f)) : void();
        case 7: return victim.Get<Vandal>() ? victim.Get<Vandal>()->Destroy() : void();
        }
    }
};

/// Component classes that no search has met yet, and an interface that no search has asked for.
template <int Number> class Unseen : public Component {
};
template <int Number> struct Unasked {
    virtual ~Unasked() = default;
};
template <int... Numbers> class Answer : public Component, public Unasked<Numbers>... {
};

/// Both threads begin at the same instant.
template <int Number> void AskOnManyThreads(const SceneObject& object)
{
    constexpr int Threads = 4;
    std::barrier meeting(Threads);
    std::atomic<int> found = 0;
    {
        std::vector<std::jthread> threads;
        for (int i = 0; i < Threads; ++i)
            threads.emplace_back([&] {
                meeting.arrive_and_wait();
                found += static_cast<int>(object.AllInChildren<Unasked<Number>>().size());
            });
    }
    EXPECT_EQ(found, Threads);
}

template <int... Numbers> void AddUnseen(SceneObject& to, std::integer_sequence<int, Numbers...>)
{
    (to.Add<Unseen<Numbers>>(), ...);
}

template <int... Numbers> void AskForAnswers(SceneObject& object, std::integer_sequence<int, Numbers...>)
{
    object.Add<Answer<Numbers...>>();
    (AskOnManyThreads<Numbers>(object), ...);
}

} // namespace

TEST(Component, IsCreatedInsideTheAddAndStartsAFrameLater)
{
    Play play;
    Told();
    SceneObject& object = SceneObject::Create("Test");
    Diary& diary = object.Add<Diary>();
    EXPECT_EQ(Told(), "aC aE ");
    diary.onUpdate = [&] {
        if (object.Components().size() < 2)
            object.Add<Diary>().name = "b";
    };
    play.Frame();
    EXPECT_EQ(Told(), "aS aU aC aE "); // the name is set after the add
    play.Frame();
    EXPECT_EQ(Told(), "bS aU bU ");
}

TEST(Component, WaitsUnderAnInactiveParentAndFollowsItsSwitches)
{
    Play play;
    Told();
    SceneObject& root = SceneObject::Create("Sector");
    root.SetActive(false);
    SceneObject& object = SceneObject::Create("Asleep", root);
    Diary& diary = object.Add<Diary>();
    play.Frame();
    EXPECT_EQ(Told(), "");
    root.SetActive(true);
    EXPECT_EQ(Told(), "aC aE ");
    diary.SetEnabled(false);
    play.Frame();
    EXPECT_EQ(Told(), "aD ");
    diary.SetEnabled(true);
    play.Frame();
    EXPECT_EQ(Told(), "aE aS aU ");
    root.SetActive(false);
    EXPECT_EQ(Told(), "aD ");
    root.SetActive(true);
    play.Frame();
    EXPECT_EQ(Told(), "aE aU ");
}

TEST(Component, MayDestroyItsOwnObjectAndReferencesReadAsNone)
{
    Play play;
    SceneObject& object = SceneObject::Create("Test");
    Diary& diary = object.Add<Diary>();
    Ref<Diary> reference(diary);
    play.Frame();
    Told();
    diary.onUpdate = [&] { object.Destroy(); };
    EXPECT_EQ(FindFirst<Diary>(), &diary);
    play.Frame();
    EXPECT_EQ(Told(), "aU aD aX ");
    EXPECT_FALSE(reference);
    EXPECT_EQ(FindFirst<Diary>(), nullptr);

    SceneObject& second = SceneObject::Create("Now");
    Diary& now = second.Add<Diary>();
    play.Frame();
    now.onUpdate = [&] {
        second.DestroyNow();
        told += "after ";
    };
    Told();
    play.Frame();
    EXPECT_EQ(Told(), "aU aD aX after ");
}

TEST(Component, CallbacksFollowTheOrderOfCreationNotOfTheHierarchy)
{
    Play play;
    SceneObject& root = SceneObject::Create("Root");
    root.SetActive(false);
    SceneObject& child = SceneObject::Create("Child", root);
    const auto add = [](SceneObject& object, const char* name) -> Diary& {
        Diary& diary = object.Add<Diary>();
        diary.name = name;
        return diary;
    };
    add(child, "a");
    add(root, "b");
    Diary& gone = add(child, "c");
    add(root, "d");
    add(child, "e");
    Told();
    root.SetActive(true);
    EXPECT_EQ(Told(), "aC aE bC bE cC cE dC dE eC eE ");
    gone.Destroy();
    root.SetActive(false);
    root.SetActive(true); // each asks to start now, twice
    Told();
    play.Frame();
    EXPECT_EQ(Told(), "aS bS cS dS eS aU bU cU dU eU cD cX ");
    root.Destroy();
    play.Frame();
    EXPECT_EQ(Told(), "aU bU dU eU aD bD dD eD aX bX dX eX ");
}

TEST(Component, IsDestroyedOnceWhateverItsLastCallbackDoes)
{
    Play play;
    SceneObject& root = SceneObject::Create("Root");
    SceneObject& child = SceneObject::Create("Child", root);
    Diary& first = root.Add<Diary>();
    child.Add<Diary>().name = "b";
    first.onDestroyed = [&] {
        root.SetActive(true);
        child.DestroyNow();
        root.DestroyNow();
    };
    Told();
    root.DestroyNow();
    EXPECT_EQ(Told(), "aD bD aX bX ");
}

TEST(Component, HearsEverythingInOrderWhateverCallbacksDo)
{
    for (int seed = 0; seed < 300 && !HasFailure(); ++seed) {
        Play play;
        Vandal::dice.Seed(seed);
        SceneObject::Create("First").Add<Vandal>();
        for (int frame = 0; frame < 50; ++frame) {
            Vandal::deeds = 20;
            play.Frame();
        }
        Vandal::deeds = 0;
    }
}

TEST(Component, GoesWithTheCondemnedWhereverItIsMoved)
{
    Play play;
    SceneObject& old = SceneObject::Create("Old");
    Ref<SceneObject> movedOut(SceneObject::Create("Out", old)), movedIn(SceneObject::Create("In"));
    movedIn->Add<Diary>();
    old.Destroy();
    movedOut->SetParent(nullptr);
    movedIn->SetParent(&old);
    EXPECT_EQ(FindFirst<Diary>(), nullptr);
    play.Frame();
    EXPECT_FALSE(movedOut);
    EXPECT_FALSE(movedIn);
}

TEST(Component, SearchesSkipTheCondemnedAndTheInactive)
{
    Play play;
    SceneObject& old = SceneObject::Create("Old");
    old.Add<Diary>();
    old.Destroy();
    SceneObject& fresh = SceneObject::Create("New");
    SceneObject& child = SceneObject::Create("Child", fresh);
    Diary& second = child.Add<Diary>();
    EXPECT_EQ(FindFirst<Diary>(), &second);
    EXPECT_EQ(FindAll<Diary>().size(), 1u);
    EXPECT_EQ(fresh.GetInChildren<Diary>(), &second);
    EXPECT_EQ(child.GetInParents<Diary>(), &second);
    child.SetActive(false);
    EXPECT_EQ(fresh.GetInChildren<Diary>(), nullptr);
    EXPECT_EQ(fresh.GetInChildren<Diary>(true), &second);
}

/// A rare crash: pieces of a wall that burst looked for their colliders on all cores, and each learned what the new classes were.
TEST(Component, SearchesLearnOfNewClassesOnManyThreads)
{
    Play play;
    SceneObject& object = SceneObject::Create("Test");
    AddUnseen(object, std::make_integer_sequence<int, 100>());
    AskForAnswers(object, std::make_integer_sequence<int, 20>());
}

TEST(Component, AnExceptionEndsOnlyItsOwnCallback)
{
    Play play;
    Diary& bad = SceneObject::Create("Bad").Add<Diary>();
    Diary& good = SceneObject::Create("Good").Add<Diary>();
    good.name = "b";
    bad.onUpdate = [] { throw std::runtime_error("broken"); };
    Told();
    play.Frame();
    EXPECT_EQ(Told(), "aS bS aU bU ");
    ASSERT_EQ(play.Complaints().size(), 1u);
    EXPECT_NE(play.Complaints()[0].find("Diary.Update failed: broken"), std::string::npos);
}

TEST(Component, RoutinesWaitForTimeAndEndWithTheirObject)
{
    Play play;
    SceneObject& object = SceneObject::Create("Test");
    Diary& diary = object.Add<Diary>();
    int step = 0;
    auto walk = [](int& at) -> Routine {
        at = 1;
        co_await NextFrame();
        at = 2;
        co_await Seconds(0.5f);
        at = 3;
        co_await Seconds(10);
        at = 4;
    };
    diary.Run(walk(step));
    EXPECT_EQ(step, 1);
    play.Frames(2);
    EXPECT_EQ(step, 2);
    play.Seconds(0.4f);
    EXPECT_EQ(step, 2);
    diary.SetEnabled(false);
    play.Seconds(0.2f);
    EXPECT_EQ(step, 3);
    object.DestroyNow();
    diary.Run(walk(step)); // as a callback whose own object was just destroyed
    play.Seconds(11);
    EXPECT_EQ(step, 3);
}

TEST(Component, OutlivesWhatItsRoutinesHold)
{
    static bool exists;
    class Owner : public Component {
    public:
        Owner() { exists = true; }
        ~Owner() override { exists = false; }
        Routine Wait()
        {
            struct Held {
                ~Held() { EXPECT_TRUE(exists); }
            } held;
            co_await Seconds(100);
        }
    };
    Play play;
    Owner& owner = SceneObject::Create("Test").Add<Owner>();
    owner.Run(owner.Wait());
    owner.Object().Destroy();
    play.Frame();
    EXPECT_FALSE(exists);
}

TEST(Frame, GoesOnWhateverItsListenersThrow)
{
    Play play;
    Scenes::Register("TestScene", [] { throw std::runtime_error("broken"); });
    const auto fail = [](const auto&...) { throw std::runtime_error("broken"); };
    const int input = Input::AfterInput.Add(fail), loaded = Scenes::Loaded.Add(fail);
    Scenes::Load("TestScene");
    int calls = 0;
    std::thread([&] {
        OnMainThread(fail);
        OnMainThread([&] { ++calls; });
    }).join();
    EXPECT_EQ(calls, 0);
    play.Frame();
    Input::AfterInput.Remove(input);
    Scenes::Loaded.Remove(loaded);
    EXPECT_EQ(calls, 1);
    EXPECT_EQ(Scenes::Active(), "TestScene");
    EXPECT_EQ(play.Complaints().size(), 4u);
}

TEST(Scene, LoadsAtTheFramesEndAndKeepsWhatWantsToStay)
{
    Play play;
    Scenes::Register("TestScene", [] { SceneObject::Create("Fresh").Add<Diary>().name = "n"; });
    SceneObject& old = SceneObject::Create("Old");
    old.Add<Diary>();
    SceneObject& kept = SceneObject::Create("Kept");
    kept.KeepAcrossScenes();
    Ref<SceneObject> oldRef(old), keptRef(kept);
    play.Frame();
    Told();
    Scenes::Load("TestScene");
    EXPECT_TRUE(oldRef);
    play.Frame();
    EXPECT_EQ(Told(), "aU aD aX aC aE ");
    EXPECT_FALSE(oldRef);
    EXPECT_TRUE(keptRef);
    EXPECT_EQ(Scenes::Active(), "TestScene");
    Scenes::Load("Nowhere");
    ASSERT_EQ(play.Complaints().size(), 1u);
    EXPECT_NE(play.Complaints()[0].find("TestScene"), std::string::npos);
}

TEST(Scene, TakesAlongWhatLastCallbacksMakeAndCondemn)
{
    Play play;
    Scenes::Register("TestScene", [] {});
    Ref<SceneObject> kept(SceneObject::Create("Kept"));
    kept->KeepAcrossScenes();
    const std::function<void()> bearItsLike = [&] { // it would never end without a limit
        SceneObject::Create("Like").Add<Diary>().onDestroyed = bearItsLike;
    };
    SceneObject::Create("Old").Add<Diary>().onDestroyed = [&] {
        SceneObject::Create("Debris").Add<Diary>();
        kept->Destroy();
    };
    Scenes::Load("TestScene");
    play.Frame();
    EXPECT_EQ(FindFirst<Diary>(), nullptr);
    play.Frame();
    EXPECT_FALSE(kept);

    SceneObject::Create("Parent").Add<Diary>().onDestroyed = bearItsLike;
    Scenes::Load("TestScene");
    play.Frame();
    FindFirst<Diary>()->onDestroyed = nullptr;
}

TEST(Transform, StaysANumberUnderAParentScaledToNothing)
{
    Play play;
    SceneObject& parent = SceneObject::Create("Parent");
    SceneObject& child = SceneObject::Create("Child", parent);
    parent.Pose().SetLocalScale(0);
    child.Pose().SetPosition({1, 2, 3});
    parent.Pose().SetLocalScale(1);
    EXPECT_EQ(child.Pose().Position(), Zero);
}

TEST(Event, HandlersMayChangeItWhileItRuns)
{
    Event<int> event;
    std::string heard;
    int second = 0;
    const int first = event.Add([&](int n) {
        heard += "a";
        event.Remove(second);
        if (n == 0)
            event.Add([&](int) { heard += "c"; });
        if (n < 1)
            event(n + 1);
    });
    second = event.Add([&](int) { heard += "b"; });
    event(0);
    EXPECT_EQ(heard, "aac");
    event.Remove(first);
    heard.clear();
    event(5);
    EXPECT_EQ(heard, "c");
}

TEST(Math, EulerAnglesTurnLeftHanded)
{
    EXPECT_NEAR((Euler(0, 90, 0) * Forward).x, 1, 1e-5); // yaw to the right
    EXPECT_LT((Euler(30, 0, 0) * Forward).y, 0);         // pitch lowers the nose
    EXPECT_GT((Euler(0, 0, 30) * Right).y, 0);           // roll lifts the right side
    for (const Vec3 degrees : {Vec3{10, 20, 30}, Vec3{-80, 170, -120}, Vec3{0, -90, 5}, Vec3{89.99f, 40, 0}}) {
        EXPECT_LT(Angle(Euler(ToEuler(Euler(degrees))), Euler(degrees)), 0.1f);
    }
    EXPECT_EQ(LookRotation(Zero), NoTurn);
    EXPECT_LT(glm::length(LookRotation(Vec3{1, 2, 3}) * Forward - Normalised({1, 2, 3})), 1e-5f);
}
