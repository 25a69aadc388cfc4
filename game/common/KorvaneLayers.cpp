#include "game/common/KorvaneLayers.h"

#include "engine/physics/Queries.h"

namespace Korvane::KorvaneLayers {

void ApplyCollisionMatrix()
{
    constexpr int Pairs[][2] = {{Debris, Debris},   {Debris, Player},  {Debris, Flare},     {Debris, Enemy},
                                {Debris, Fragment}, {Enemy, Fragment}, {Fragment, Fragment}};
    for (const auto& [a, b] : Pairs)
        Engine::Physics::IgnoreLayers(a, b);
}

} // namespace Korvane::KorvaneLayers
