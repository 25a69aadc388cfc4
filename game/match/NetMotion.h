#pragma once
#include "engine/core/Time.h"
#include "engine/core/Transform.h"

namespace Korvane::Net {

/// Moves what another machine flies to where it should be by now, `at` being when its last word came. A short silence is bridged;
/// who is far off jumps, as it has been put elsewhere.
inline void FollowPeer(Transform& pose, Vec3 position, Vec3 velocity, Quat rotation, float at)
{
    constexpr float MaxExtrapolate = 0.3f, Smoothing = 14, SnapDistance = 8;
    const Vec3 from = pose.Position(), to = position + velocity * std::min(Time::Now() - at, MaxExtrapolate);
    const float share = 1 - std::exp(-Smoothing * Time::Delta());
    pose.SetPose(glm::distance(from, to) > SnapDistance ? to : glm::mix(from, to, share),
                 glm::slerp(pose.Rotation(), rotation, share));
}

} // namespace Korvane::Net
