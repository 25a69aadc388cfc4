#pragma once
#include "engine/core/Component.h"
#include "engine/core/Transform.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace Engine {

/// A named thing of the scene: a place in the hierarchy, an active flag, a layer and components.
class SceneObject final : public Tracked {
public:
    /// A new object, active, on layer 0, with no turn, at its parent's origin.
    static SceneObject& Create(std::string name, SceneObject* parent = nullptr);
    static SceneObject& Create(std::string name, SceneObject& parent) { return Create(std::move(name), &parent); }

    const std::string& Name() const { return name; }
    void SetName(std::string to) { name = std::move(to); }
    /// The layer of this object alone; children keep their own.
    int Layer() const { return layer; }
    void SetLayer(int to);

    Transform& Pose() { return pose; }
    const Transform& Pose() const { return pose; }

    SceneObject* Parent() const { return parent; }
    /// Moves the object under another one (or to the top), keeping its pose in the world unless told otherwise.
    void SetParent(SceneObject* to, bool keepWorldPose = true);
    const std::vector<SceneObject*>& Children() const { return children; }
    bool IsUnder(const SceneObject& ancestor) const; ///< true for the object itself too

    /// The own flag; what counts for callbacks, colliders, lights and sounds is `IsActive`.
    bool IsSwitchedOn() const { return switchedOn; }
    bool IsActive() const { return active; }
    /// Takes effect at once, the whole subtree included.
    void SetActive(bool on);

    /// Condemns the object and all below it: gone at the end of the frame, skipped by searches from now on.
    void Destroy();
    void DestroyNow();
    bool IsCondemned() const { return condemned; }
    /// Keeps a top object (and all below it) when the scene changes.
    void KeepAcrossScenes();

    /// Makes a component. It is created, and enabled when the object is active, before this returns; `Started`
    /// follows at the start of the next frame, so set its fields now.
    template <class T, class... Args> T& Add(Args&&... args)
    {
        auto made = std::make_unique<T>(std::forward<Args>(args)...);
        T& component = *made;
        Attach(std::move(made), KindOf<T>());
        return component;
    }

    // Searches take a component class or any interface and answer with the first match or none. Condemned objects
    // and components are never found. Inactive objects count on the way up; below, only where asked for.
    template <class T> T* Get() const { return static_cast<T*>(Search(QueryOf<T>(), Where::Here, true)); }
    template <class T> T* GetInParents() const { return static_cast<T*>(Search(QueryOf<T>(), Where::Up, true)); }
    template <class T> T* GetInChildren(bool inactiveToo = false) const
    {
        return static_cast<T*>(Search(QueryOf<T>(), Where::Below, inactiveToo));
    }
    /// Everything of a kind at and under this object, in hierarchy order.
    template <class T> std::vector<T*> AllInChildren(bool inactiveToo = false) const
    {
        std::vector<T*> found;
        SearchAll(QueryOf<T>(), inactiveToo, [&](void* match) { found.push_back(static_cast<T*>(match)); });
        return found;
    }
    template <class T> T& GetOrAdd()
    {
        T* found = Get<T>();
        return found ? *found : Add<T>();
    }

    const std::vector<std::unique_ptr<Component>>& Components() const { return components; }

private:
    friend class Stage;
    friend class Component;
    enum class Where { Here, Up, Below };

    SceneObject() : pose(*this) {}
    void Condemn(bool asleep = false); ///< asleep: for good, wherever a last callback may move it
    void Attach(std::unique_ptr<Component> component, ComponentKind& kind);
    void* Search(const ComponentQuery& query, Where where, bool inactiveToo) const;
    void SearchAll(const ComponentQuery& query, bool inactiveToo, const std::function<void(void*)>& found) const;

    std::string name;
    Transform pose;
    SceneObject* parent = nullptr;
    std::vector<SceneObject*> children;
    std::vector<std::unique_ptr<Component>> components;
    int layer = 0;
    bool switchedOn = true, active = true, condemned = false, kept = false;
};

/// The first active component of a kind in the scene, in the order of creation, or none.
template <class T> T* FindFirst() { return static_cast<T*>(FindFirst(QueryOf<T>())); }
/// All of a kind that are active, in the order of creation. Inactive ones on request.
template <class T> std::vector<T*> FindAll(bool inactiveToo = false)
{
    std::vector<T*> found;
    FindAll(QueryOf<T>(), inactiveToo, [&](void* match) { found.push_back(static_cast<T*>(match)); });
    return found;
}
/// The first active object of that name, or none.
SceneObject* FindObject(std::string_view name);

} // namespace Engine
