#include "engine/core/Stage.h"

#include "engine/core/Log.h"
#include "engine/core/Scenes.h"
#include "engine/core/Time.h"

#include <algorithm>
#include <cxxabi.h>
#include <typeindex>
#include <unordered_map>

namespace Engine {
namespace {

constexpr const char* PhaseNames[] = {"FixedUpdate", "Update", "LateUpdate", "BeforeRender", "Gui"};

/// Kinds and queries live as long as the program: types are its code.
std::vector<std::unique_ptr<ComponentKind>>& Kinds()
{
    static auto* kinds = new std::vector<std::unique_ptr<ComponentKind>>;
    return *kinds;
}

auto FindLive(std::vector<ComponentKind::Live>& list, uint32_t serial)
{
    return std::lower_bound(list.begin(), list.end(), serial, [](const ComponentKind::Live& live, uint32_t s) { return live.serial < s; });
}

void DropGaps(std::vector<ComponentKind::Live>& list)
{
    std::erase_if(list, [](const ComponentKind::Live& live) { return !live.component; });
}

} // namespace

ComponentKind& KindOf(const std::type_info& type)
{
    static auto* byType = new std::unordered_map<std::type_index, ComponentKind*>;
    ComponentKind*& kind = (*byType)[type];
    if (!kind) {
        int status = 0;
        char* name = abi::__cxa_demangle(type.name(), nullptr, nullptr, &status);
        kind = Kinds().emplace_back(std::make_unique<ComponentKind>()).get();
        kind->name = name ? name : type.name();
        kind->number = Kinds().size() - 1;
        std::free(name);
    }
    return *kind;
}

const ComponentQuery& QueryOf(const std::type_info& type, void* (*cast)(Component&))
{
    static auto* byType = new std::unordered_map<std::type_index, std::unique_ptr<ComponentQuery>>;
    auto& query = (*byType)[type];
    if (!query)
        query = std::make_unique<ComponentQuery>(ComponentQuery{cast, {}});
    return *query;
}

void* FindFirst(const ComponentQuery& query)
{
    Component* first = nullptr;
    for (auto& kind : Kinds())
        for (auto [serial, component] : kind->live) {
            if (!component)
                continue;
            if (!query.Match(*component) || (first && first->serial < serial))
                break; // the whole kind fails, or all that follow are younger
            if (component->IsActive() && !component->IsCondemned()) {
                first = component;
                break;
            }
        }
    return first ? query.Match(*first) : nullptr;
}

void FindAll(const ComponentQuery& query, bool inactiveToo, const std::function<void(void*)>& found)
{
    std::vector<ComponentKind::Live> matches;
    for (auto& kind : Kinds())
        for (auto [serial, component] : kind->live) {
            if (!component)
                continue;
            if (!query.Match(*component))
                break;
            if ((inactiveToo || component->IsActive()) && !component->IsCondemned())
                matches.push_back({serial, component});
        }
    std::sort(matches.begin(), matches.end(), [](auto& a, auto& b) { return a.serial < b.serial; });
    for (auto& match : matches)
        found(query.Match(*match.component));
}

SceneObject* FindObject(std::string_view name)
{
    std::function<SceneObject*(const std::vector<SceneObject*>&)> in = [&](const std::vector<SceneObject*>& objects) -> SceneObject* {
        for (SceneObject* object : objects) {
            if (!object->IsActive() || object->IsCondemned())
                continue;
            if (object->Name() == name)
                return object;
            if (SceneObject* below = in(object->Children()))
                return below;
        }
        return nullptr;
    };
    return in(Stage::The().Roots());
}

void* ComponentQuery::Match(Component& component) const
{
    const size_t number = component.kind->number;
    if (number >= matches.size())
        matches.resize(number + 1);
    if (matches[number] == 0)
        matches[number] = cast(component) ? 1 : -1;
    return matches[number] > 0 ? cast(component) : nullptr;
}

Stage& Stage::The()
{
    static Stage* stage = new Stage; // outlives statics that still hold references at exit
    return *stage;
}

template <class F>
void Stage::Guarded(Component& component, const char* callback, F&& call)
{
    ++callDepth;
    try {
        call();
    } catch (const std::exception& failure) {
        Log::Error("{}.{} failed: {}", component.kind->name, callback, failure.what());
    }
    --callDepth;
}

void Stage::Enter(Component& component, ComponentKind& kind)
{
    component.kind = &kind;
    component.serial = ++lastSerial;
    const ComponentKind::Live live{component.serial, &component};
    kind.live.push_back(live);
    for (size_t phase = 0; phase < phases.size(); ++phase)
        if (!(kind.unused >> phase & 1))
            phases[phase].push_back(live);
    Settle(component);
}

/// Brings a component's state in line with its object's and its own switch.
void Stage::Settle(Component& component)
{
    const Ref<Component> self(component);
    if (!component.created && component.object->active) {
        component.created = true;
        Guarded(component, "Created", [&] { component.Created(); });
    }
    if (!self)
        return;
    const bool active = component.object->active && component.enabled;
    if (active == component.active)
        return;
    component.active = active;
    if (active && !component.started)
        newcomers.push_back(component);
    if (active)
        Guarded(component, "Enabled", [&] { component.Enabled(); });
    else
        Guarded(component, "Disabled", [&] { component.Disabled(); });
}

void Stage::RefreshActivity(SceneObject& object)
{
    // First every flag, then every callback: a callback already sees the whole subtree switched.
    std::vector<Ref<Component>> touched;
    auto mark = [&](auto& self, SceneObject& at) -> void {
        const bool active = at.switchedOn && (!at.parent || at.parent->active);
        if (active == at.active)
            return;
        at.active = active;
        for (auto& component : at.components)
            touched.push_back(*component);
        for (SceneObject* child : at.children)
            self(self, *child);
    };
    mark(mark, object);
    for (const Ref<Component>& component : touched)
        if (component)
            Settle(*component);
}

void Stage::StartNewcomers()
{
    std::vector<Ref<Component>> starting;
    starting.swap(newcomers); // whoever is made meanwhile starts in the next frame
    std::stable_sort(starting.begin(), starting.end(), [](const Ref<Component>& a, const Ref<Component>& b) { return a && b && a->serial < b->serial; });
    for (const Ref<Component>& component : starting) {
        if (!component || !component->active || component->started)
            continue; // switched off again: it comes back here when it is switched on
        component->started = true;
        Guarded(*component, "Started", [&] { component->Started(); });
    }
}

void Stage::Call(Phase phase, void (*before)())
{
    auto& list = phases[static_cast<size_t>(phase)];
    const size_t count = list.size();
    const uint8_t bit = 1 << static_cast<int>(phase);
    ++callDepth;
    for (size_t i = 0; i < count; ++i) {
        Component* component = list[i].component;
        if (!component || !component->active || !component->started)
            continue;
        if (component->kind->unused & bit) {
            list[i].component = nullptr;
            ++phaseGaps;
            continue;
        }
        if (before)
            before();
        Guarded(*component, PhaseNames[static_cast<int>(phase)], [&] {
            switch (phase) {
            case Phase::FixedUpdate: return component->FixedUpdate();
            case Phase::Update: return component->Update();
            case Phase::LateUpdate: return component->LateUpdate();
            case Phase::BeforeRender: return component->BeforeRender();
            case Phase::Gui: return component->Gui();
            case Phase::Count: return;
            }
        });
    }
    --callDepth;
}

void Stage::Touch(Component& component, const Contact& contact)
{
    if (component.active && component.started)
        Guarded(component, "Touched", [&] { component.Touched(contact); });
}

void Stage::ResumeRoutines(Moment moment)
{
    const size_t count = routines.size();
    for (size_t i = 0; i < count; ++i) {
        Running& running = *routines[i];
        if (!running.owner) {
            running.routine = Routine({});
            continue;
        }
        if (running.routine.IsDone())
            continue;
        const Wait wait = running.routine.WaitsFor();
        bool ready = false;
        switch (wait.what) {
        case Wait::For::NextFrame: ready = moment == Moment::AfterUpdate && running.startedIn < Time::Frame(); break;
        case Wait::For::EndOfFrame: ready = moment == Moment::EndOfFrame; break;
        case Wait::For::GameSeconds: ready = moment == Moment::AfterUpdate && Time::Now() >= running.due; break;
        case Wait::For::RealSeconds: ready = moment == Moment::AfterUpdate && Time::Unscaled() >= running.due; break;
        }
        if (ready)
            Resume(running);
    }
    if (callDepth == 0)
        std::erase_if(routines, [](auto& running) { return running->routine.IsDone(); });
}

void Stage::Resume(Running& running)
{
    Guarded(*running.owner, "routine", [&] { running.routine.Resume(); });
    if (running.routine.IsDone())
        return;
    const Wait wait = running.routine.WaitsFor();
    running.startedIn = Time::Frame();
    running.due = (wait.what == Wait::For::RealSeconds ? Time::Unscaled() : Time::Now()) + wait.seconds;
}

void Stage::Bury(std::unique_ptr<Component> component)
{
    ComponentKind& kind = *component->kind;
    if (auto at = FindLive(kind.live, component->serial); at != kind.live.end() && at->component == component.get()) {
        at->component = nullptr;
        ++kind.gone;
    }
    for (size_t phase = 0; phase < phases.size(); ++phase) {
        auto& list = phases[phase];
        if (auto at = FindLive(list, component->serial); at != list.end() && at->component == component.get()) {
            at->component = nullptr;
            ++phaseGaps;
        }
    }
    component->Expire();
    deadComponents.push_back(std::move(component));
}

void Stage::DestroyNow(Component& component)
{
    const Ref<Component> self(component);
    component.condemned = true;
    component.enabled = false;
    Settle(component);
    if (self && component.created)
        Guarded(component, "Destroyed", [&] { component.Destroyed(); });
    if (!self)
        return; // its own callback destroyed it
    auto& siblings = component.object->components;
    const auto at = std::find_if(siblings.begin(), siblings.end(), [&](auto& c) { return c.get() == &component; });
    std::unique_ptr<Component> taken = std::move(*at);
    siblings.erase(at);
    Bury(std::move(taken));
}

void Stage::DestroyNow(SceneObject& object)
{
    const Ref<SceneObject> self(object);
    object.Condemn();
    object.switchedOn = false;
    RefreshActivity(object);
    while (self && !object.children.empty())
        DestroyNow(*object.children.back());
    while (self && !object.components.empty())
        DestroyNow(*object.components.back());
    if (!self)
        return;
    Unlink(object);
    object.Expire();
    deadObjects.emplace_back(&object);
}

void Stage::Unlink(SceneObject& object)
{
    auto& siblings = object.parent ? object.parent->children : roots;
    siblings.erase(std::find(siblings.begin(), siblings.end(), &object));
}

bool Stage::EndFrame()
{
    ResumeRoutines(Moment::EndOfFrame);
    // Destroying may condemn more; all of it goes in this frame.
    while (!doomedObjects.empty() || !doomedComponents.empty()) {
        std::vector<Ref<SceneObject>> objects;
        std::vector<Ref<Component>> components;
        objects.swap(doomedObjects);
        components.swap(doomedComponents);
        for (auto& component : components)
            if (component)
                DestroyNow(*component);
        for (auto& object : objects)
            if (object)
                DestroyNow(*object);
    }
    const bool loads = !nextScene.empty();
    if (loads)
        LoadRequestedScene();
    Tidy();
    return loads;
}

void Stage::Tidy()
{
    deadComponents.clear();
    deadObjects.clear();
    for (auto& kind : Kinds())
        if (kind->gone > 16 && kind->gone * 2 > kind->live.size()) {
            DropGaps(kind->live);
            kind->gone = 0;
        }
    if (phaseGaps > 64) {
        for (auto& list : phases)
            DropGaps(list);
        phaseGaps = 0;
    }
}

void Stage::Clear(bool keptToo)
{
    std::vector<Ref<SceneObject>> old;
    for (SceneObject* root : roots)
        if (keptToo || !root->kept)
            old.push_back(*root);
    for (auto& root : old)
        if (root)
            DestroyNow(*root);
    doomedObjects.clear();
    doomedComponents.clear();
    Tidy();
}

// ---- SceneObject and Component: what changes the stage -------------------------------------------------------------

SceneObject& SceneObject::Create(std::string name, SceneObject* parent)
{
    SceneObject& object = *new SceneObject;
    object.name = std::move(name);
    object.parent = parent;
    object.active = !parent || parent->active;
    object.condemned = parent && parent->condemned;
    (parent ? parent->children : Stage::The().roots).push_back(&object);
    return object;
}

void SceneObject::SetLayer(int to)
{
    layer = to;
    pose.Moved(); // who follows the pose follows the layer too
}

void SceneObject::SetParent(SceneObject* to, bool keepWorldPose)
{
    if (to == parent || (to && to->IsUnder(*this)))
        return;
    const Vec3 position = pose.Position();
    const Quat rotation = pose.Rotation();
    const Vec3 scale = pose.Scale();
    Stage::The().Unlink(*this);
    parent = to;
    (parent ? parent->children : Stage::The().roots).push_back(this);
    pose.Moved();
    if (keepWorldPose) {
        const Vec3 above = parent ? parent->pose.Scale() : Vec3{1};
        pose.SetLocalScale(scale / glm::max(glm::abs(above), Vec3{1e-6f}) * glm::mix(Vec3{1}, Vec3{-1}, glm::lessThan(above, Vec3{0})));
        pose.SetPose(position, rotation);
    }
    Stage::The().RefreshActivity(*this);
}

bool SceneObject::IsUnder(const SceneObject& ancestor) const
{
    for (const SceneObject* at = this; at; at = at->parent)
        if (at == &ancestor)
            return true;
    return false;
}

void SceneObject::SetActive(bool on)
{
    if (switchedOn == on || (condemned && on))
        return;
    switchedOn = on;
    Stage::The().RefreshActivity(*this);
}

void SceneObject::Condemn()
{
    condemned = true;
    for (SceneObject* child : children)
        child->Condemn();
}

void SceneObject::Destroy()
{
    if (condemned)
        return;
    Condemn();
    Stage::The().doomedObjects.push_back(*this);
}

void SceneObject::DestroyNow() { Stage::The().DestroyNow(*this); }

void SceneObject::KeepAcrossScenes()
{
    SetParent(nullptr);
    kept = true;
}

void SceneObject::Attach(std::unique_ptr<Component> made, ComponentKind& kind)
{
    Component& component = *made;
    component.object = this;
    components.push_back(std::move(made));
    Stage::The().Enter(component, kind);
}

void* SceneObject::Search(const ComponentQuery& query, Where where, bool inactiveToo) const
{
    if (condemned || (where == Where::Below && !inactiveToo && !active))
        return nullptr;
    for (auto& component : components)
        if (!component->condemned)
            if (void* match = query.Match(*component))
                return match;
    if (where == Where::Up && parent)
        return parent->Search(query, where, inactiveToo);
    if (where == Where::Below)
        for (SceneObject* child : children)
            if (void* match = child->Search(query, where, inactiveToo))
                return match;
    return nullptr;
}

void SceneObject::SearchAll(const ComponentQuery& query, bool inactiveToo, const std::function<void(void*)>& found) const
{
    if (condemned || (!inactiveToo && !active))
        return;
    for (auto& component : components)
        if (!component->condemned)
            if (void* match = query.Match(*component))
                found(match);
    for (SceneObject* child : children)
        child->SearchAll(query, inactiveToo, found);
}

Transform& Component::Pose() const { return object->Pose(); }
bool Component::IsCondemned() const { return condemned || object->IsCondemned(); }

void Component::SetEnabled(bool on)
{
    if (enabled == on || condemned)
        return;
    enabled = on;
    Stage::The().Settle(*this);
}

void Component::Destroy()
{
    if (condemned)
        return;
    condemned = true;
    Stage::The().doomedComponents.push_back(*this);
}

void Component::Run(Routine routine)
{
    auto running = std::make_unique<Stage::Running>(Stage::Running{*this, std::move(routine)});
    Stage::Running& started = *running;
    Stage::The().routines.push_back(std::move(running));
    Stage::The().Resume(started);
}

// The base version of a callback runs only where a class doesn't override it: the call teaches the engine never to
// make it again for that class.
void Component::FixedUpdate() { kind->unused |= 1 << static_cast<int>(Phase::FixedUpdate); }
void Component::Update() { kind->unused |= 1 << static_cast<int>(Phase::Update); }
void Component::LateUpdate() { kind->unused |= 1 << static_cast<int>(Phase::LateUpdate); }
void Component::BeforeRender() { kind->unused |= 1 << static_cast<int>(Phase::BeforeRender); }
void Component::Gui() { kind->unused |= 1 << static_cast<int>(Phase::Gui); }
void Component::Created() {}
void Component::Enabled() {}
void Component::Started() {}
void Component::Disabled() {}
void Component::Destroyed() {}
void Component::Touched(const Contact&) {}

} // namespace Engine
