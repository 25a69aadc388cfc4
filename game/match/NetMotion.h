#pragma once
#include "engine/core/Time.h"
#include "engine/core/Transform.h"

namespace Korvane::Net {

/// Moves another machine's craft to where it should be by now; `at` is the time of the last message. A short silence is bridged
/// by its velocity; a craft that is far off jumps, because it was put elsewhere.
inline void FollowPeer(Transform& pose, Vec3 position, Vec3 velocity, Quat rotation, float at)
{
    constexpr float MaxExtrapolate = 0.3f, Smoothing = 14, SnapDistance = 8;
    const Vec3 from = pose.Position(), to = position + velocity * std::min(Time::Now() - at, MaxExtrapolate);
    const float share = 1 - std::exp(-Smoothing * Time::Delta());
    pose.SetPose(glm::distance(from, to) > SnapDistance ? to : glm::mix(from, to, share),
                 glm::slerp(pose.Rotation(), rotation, share));
}

} // namespace Korvane::Net
