#pragma once
#include <vector>

namespace Engine {

class MovingBody;

/// All moving bodies. The frame loop steps it; the game talks to `Physics`, colliders and bodies.
class PhysicsWorld {
public:
    static PhysicsWorld& The();

    void BeginSteps();             ///< transforms show the physics poses again
    void Step(float seconds);      ///< moves everything, then tells of new contacts
    void ShowBetween(float share); ///< transforms show poses between the last two steps
    void Clear();

private:
    friend class MovingBody;
    void Enter(MovingBody& body);
    void Leave(MovingBody& body);

    std::vector<MovingBody*> bodies;
};

} // namespace Engine
