#pragma once
#include "engine/physics/CubeBody.h"
#include "engine/physics/SweptBody.h"

#include <vector>

namespace Engine {

class LooseSolver;

/// All moving bodies. The frame loop steps it; the game talks to `Physics`, colliders and bodies.
class PhysicsWorld {
public:
    static PhysicsWorld& The();

    void BeginSteps();             ///< transforms show the physics poses again
    void Step(float seconds);      ///< moves everything, then tells of new contacts
    void ShowBetween(float share); ///< transforms show poses between the last two steps
    void Clear();

    int64_t StepsMade() const { return steps; }

private:
    friend class MovingBody;
    PhysicsWorld();
    void Enter(MovingBody& body);
    void Leave(MovingBody& body);
    void Tell(Collider& own, const Contact& contact) { begun.push_back({own, contact}); }
    void TellAll();
    void WakeWhatLeaned();

    std::vector<MovingBody*> bodies; ///< all, in the order in which they came
    std::vector<SweptBody*> swept;
    std::vector<CubeBody*> cubes;
    std::unique_ptr<LooseSolver> loose;

    struct Begun {
        Ref<Collider> own; ///< of the body that moved
        Contact contact;   ///< as that body feels it
    };
    std::vector<Begun> begun;
    int64_t steps = 0;
};

} // namespace Engine
