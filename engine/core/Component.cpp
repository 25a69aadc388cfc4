#include "engine/core/Component.h"

#include "engine/core/Stage.h"

namespace Engine {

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
    if (!running->owner)
        return; // it was destroyed in this very call
    Stage::Running& started = *running;
    Stage::The().routines.push_back(std::move(running));
    Stage::The().Resume(started);
}

// Only a class that doesn't override a callback gets here: the engine learns from this call never to make it again for that
// class.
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
