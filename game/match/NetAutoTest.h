#pragma once
#include "engine/core/Component.h"
#include "engine/core/Routine.h"
#include "game/match/NetGame.h"

#include <functional>
#include <string>
#include <vector>

namespace Korvane::Net {

/// Plays a whole match against another copy of the game with nobody at the controls, logs what happened, and ends the program.
/// docs/tools.md tells its switches.
class NetAutoTest : public Component {
public:
    static bool IsWanted();

protected:
    void Started() override;
    void Update() override;

private:
    Routine Play();
    Routine Campaign();
    Routine Tour(); ///< the campaign's scenes, alone
    Routine Report();
    void JoinListed(); ///< the host's room, once it is on the list

    // What the script is made of. Each step waits on real time, so that both copies stay in step.
    struct Step {
        double at; ///< seconds since the script began
        std::function<void()> act;
    };
    void BeginFight();
    void Weapon(double at, bool myTurn, double seconds, const std::string& what, std::function<void()> press);
    void Hunt(double at, double seconds);
    void BeginScreens();
    void Collapse();
    void At(double seconds, std::function<void()> act) { steps.push_back({seconds, std::move(act)}); }
    void Shot(const std::string& name);

    void Place(Vec3 at, Vec3 lookAt);
    void Aim(Vec3 point);
    void Release();
    RemotePilot* Other() const;
    Vec3 Stand(Vec3 from, float distance) const;
    float Strength() const; ///< hull and shield
    void LogFrameProfile();
    void Summary();

    Ref<NetGame> game;
    bool hosting = false;
    std::string shots; ///< folder of the pictures; none without
    std::vector<float> frameMs;
    Vec3 mine{0}, theirs{0};

    std::vector<Step> steps;
    size_t next = 0;
    double began = INFINITY, lastFrame = 0, lastHitch = 0;
    std::function<void()> aiming; ///< every frame, while a weapon fires
};

} // namespace Korvane::Net
