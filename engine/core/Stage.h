#pragma once
#include "engine/core/ComponentKinds.h"
#include "engine/core/SceneObject.h"

#include <array>
#include <string>
#include <vector>

namespace Engine {

/// All objects of the running scene, and the order in which their callbacks run.
///
/// Memory of destroyed objects is kept until the frame's end, so that a callback may destroy its own object and
/// return safely.
class Stage {
public:
    static Stage& The();

    void StartNewcomers();
    /// Runs `before` ahead of each component.
    void Call(Phase phase, void (*before)() = nullptr);
    enum class Moment { AfterUpdate, EndOfFrame };
    void ResumeRoutines(Moment moment);
    void Touch(Component& component, const Contact& contact);
    /// Destroys what is condemned. True when a requested scene was loaded after that.
    bool EndFrame();
    void Clear(bool keptToo);

    void RequestScene(std::string name) { nextScene = std::move(name); }
    const std::vector<SceneObject*>& Roots() const { return roots; }

private:
    friend class SceneObject;
    friend class Component;
    friend void* FindFirst(const ComponentQuery&);
    friend void FindAll(const ComponentQuery&, bool, const std::function<void(void*)>&);

    void Enter(Component& component, ComponentKind& kind);
    void RefreshActivity(SceneObject& object);
    /// As references, since each callback may destroy any of the others.
    static std::vector<Ref<Component>> ByCreation(std::vector<Component*> components);
    void Settle(Component& component); ///< brings its state in line with its object's and its own switch
    template <class F> void Guarded(Component& component, const char* callback, F&& call);
    void DestroyNow(SceneObject& object);
    void DestroyNow(Component& component);
    void SayFarewell(Component& component); ///< `Disabled` and `Destroyed`, once
    void Empty(SceneObject& object);
    void Dismantle(SceneObject& object);             ///< when all below it have said farewell
    void Bury(std::unique_ptr<Component> component); ///< nothing finds it any more; its memory stays for the frame
    void Tidy();
    void Unlink(SceneObject& object);
    void LoadRequestedScene();

    struct Running {
        Ref<Component> owner;
        Routine routine;
        double due = 0;
        int64_t startedIn = 0;
    };

    void Resume(Running& running);

    std::vector<SceneObject*> roots;
    std::array<LiveList, static_cast<size_t>(Phase::Count)> phases;
    std::vector<Ref<Component>> newcomers;
    std::vector<Ref<SceneObject>> doomedObjects;
    std::vector<Ref<Component>> doomedComponents;
    std::vector<std::unique_ptr<Component>> deadComponents;
    std::vector<std::unique_ptr<SceneObject>> deadObjects;
    std::vector<std::unique_ptr<Running>> routines;
    std::string nextScene;
    uint32_t lastSerial = 0;
};

} // namespace Engine
