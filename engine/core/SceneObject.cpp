#include "engine/core/SceneObject.h"

#include "engine/core/Stage.h"

namespace Engine {
namespace {

SceneObject* FindAmong(const std::vector<SceneObject*>& objects, std::string_view name)
{
    for (SceneObject* object : objects) {
        if (!object->IsActive() || object->IsCondemned())
            continue;
        if (object->Name() == name)
            return object;
        if (SceneObject* below = FindAmong(object->Children(), name))
            return below;
    }
    return nullptr;
}

} // namespace

SceneObject& SceneObject::Create(std::string name, SceneObject* parent)
{
    SceneObject& object = *new SceneObject;
    object.name = std::move(name);
    object.parent = parent;
    object.active = !parent || parent->active;
    if (parent && parent->condemned)
        object.Condemn(!parent->switchedOn);
    (parent ? parent->children : Stage::The().roots).push_back(&object);
    return object;
}

void SceneObject::SetLayer(int to)
{
    layer = to;
    pose.Moved(); // listeners of the pose update the layer, too
}

void SceneObject::SetParent(SceneObject* to, bool keepWorldPose)
{
    if (to == parent || (to && to->IsUnder(*this)) || !Ticket().IsAlive())
        return;
    const Vec3 position = pose.Position();
    const Quat rotation = pose.Rotation();
    const Vec3 scale = pose.Scale();
    Stage::The().Unlink(*this);
    parent = to;
    (parent ? parent->children : Stage::The().roots).push_back(this);
    if (condemned)
        Stage::The().doomedObjects.push_back(*this); // its old parent no longer destroys it
    else if (parent && parent->condemned)
        Condemn(!parent->switchedOn);
    pose.Moved();
    if (keepWorldPose) {
        const Vec3 above = parent ? parent->pose.Scale() : Vec3{1};
        pose.SetLocalScale(scale / glm::max(glm::abs(above), Vec3{1e-6f}) *
                           glm::mix(Vec3{1}, Vec3{-1}, glm::lessThan(above, Vec3{0})));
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

void SceneObject::Condemn(bool asleep)
{
    condemned = true;
    switchedOn = switchedOn && !asleep;
    for (SceneObject* child : children)
        child->Condemn(asleep);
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

SceneObject* FindObject(std::string_view name) { return FindAmong(Stage::The().Roots(), name); }

} // namespace Engine
