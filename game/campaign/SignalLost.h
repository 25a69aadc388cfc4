#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <string_view>
#include <vector>

namespace Engine {
class Camera;
class MeshRenderer;
} // namespace Engine

namespace Korvane::Gameplay {

/// The end of a pilot who was too slow: blasts walk from the reactor to the eye, all turns white, then black with static, and a
/// title flickers in. Runs in real time, also while the game is paused.
class SignalLost : public Component {
public:
    static constexpr std::string_view Title = "SIGNAL LOST";
    static constexpr float HintAt = 3.2f; ///< seconds until what to do next may be told

    /// From a point where everything blew up. One runs at a time.
    static SignalLost& Begin(Vec3 centre);
    static SignalLost* Current(); ///< the running one, or none
    void Remove();

    float Age() const { return age; }
    int Blasts() const { return fired; } ///< so far
    float White() const;
    float Static() const;
    float TitleShown() const;
    bool IsBlack() const;
    void Step(float seconds);

protected:
    void Update() override;
    void BeforeRender() override;
    void Gui() override;

private:
    struct Blast {
        float time;  ///< seconds
        float along; ///< the way from the reactor (0) to the eye (1)
        float size;
        Vec3 aside;
    };
    void QueueBlasts();
    void BuildScreen();
    void Fire(const Blast& blast);
    float WhiteRamp() const;

    std::vector<Blast> blasts; ///< still to come
    Vec3 centre{0};
    Ref<Camera> eye;
    Ref<MeshRenderer> screen; ///< a sheet right before the eye
    float age = 0;
    int fired = 0;
};

} // namespace Korvane::Gameplay
