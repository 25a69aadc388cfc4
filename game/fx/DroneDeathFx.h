#pragma once
#include "engine/core/Component.h"
#include "engine/physics/MovingBody.h"
#include "game/common/Korvane.h"
#include "game/fx/BlastBoard.h"
#include "game/fx/Bursts.h"

#include <functional>
#include <vector>

namespace Engine {
class PointLight;
}

namespace Korvane::FX {

/// The few seconds in which a drone dies: its wreck hangs frozen while the blast gathers, then flies apart. Three
/// sequences take turns.
class DroneDeathFx : public Component {
public:
    enum class Kind { Pop, Chain, Collapse };

    static inline int Next = 0; ///< the next sequence's kind, counted round; 0 asks for a `Pop`

    static DroneDeathFx& Play(Vec3 centre, float bodyRadius, Quat hull, SceneObject* parent = nullptr);
    static float HoldOf(Kind kind); ///< seconds until the blast
    static void ResetStatics() { Next = 0; }

    /// Freezes the wreck. At the blast each piece that still exists is given to `shove`, then comes `blast`.
    void HoldPieces(const std::vector<Ref<MovingBody>>& pieces, std::function<void(MovingBody&)> shove,
                    std::function<void()> blast);
    float BlastAt() const { return HoldOf(kind); }
    float Size() const { return size; }
    Kind Sequence() const { return kind; }
    void Step(float time);

protected:
    void Update() override;

private:
    using Course = BlastBoard::Course;

    struct Cue {
        float time;
        std::function<void()> action;
    };
    struct Lamp {
        Color color;
        float peak, range, born, life;
        float falloff, attack; ///< how steeply it dies; seconds until it is at its brightest
        Ref<PointLight> light{};
    };
    struct Held {
        Ref<MovingBody> body;
        Vec3 at, velocity, spin;
        Ref<Component> hidden; ///< the renderer of a debris cube
    };

    void Compose(Vec3 at, float bodyRadius, Quat hull);
    void Release();
    void Shine(float time);

    void ComposePop();
    void ComposeChain(Quat hull, float radius);
    void ComposeCollapse();

    void At(float time, std::function<void()> action) { cues.push_back({time, std::move(action)}); }
    void Board(Vec3 at, BlastBoard::Look look);
    void Light(Vec3 at, Lamp lamp);
    /// Speeds, and the size of each spark, grow with the wreck.
    void Jet(Vec3 at, Vec3 way, float time, Spray spray);
    void Sparks(Vec3 at, float time, Spray spray); ///< to all sides
    void FirstSparks(float time);
    void Inhale(float time, const Gathering& gathering);
    void Whiteout(float born, float flare, Color tint, float flarePower, float light);
    void Fireball(Vec3 at, float diameter, float born, float life, bool cold = false);
    void Ring(float diameter, float born, float life, Color tint, float power);
    void Flare(Vec3 at, float diameter, float born, float life, Color tint, float power);

    Kind kind = Kind::Pop;
    std::vector<BlastBoard> boards;
    std::vector<Lamp> lamps;
    std::vector<Cue> cues;
    std::vector<Held> held;
    std::function<void(MovingBody&)> push;
    std::function<void()> onBlast;
    bool blasted = false;
    Vec3 centre{0};
    float age = 0;
    float size = 1; ///< of all that is drawn
    float grow = 1; ///< how much larger than usual its light, speed and reach are
    float near = 1; ///< 0 with the eye close by, so that the flash doesn't blind; 1 from afar
};

} // namespace Korvane::FX
