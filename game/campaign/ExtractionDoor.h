#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <vector>

namespace Engine {
class Light;
class MeshRenderer;
} // namespace Engine

namespace Korvane::Gameplay {

class ScanTarget;

/// Two leaves that seal the way out until the escape begins.
class ExtractionDoor : public Component {
public:
    bool IsOpen = false;
    Ref<ScanTarget> Mark;

    /// `side`: where the right leaf slides; `portal`: what lies behind; `dim`: share of its light that burns while it is sealed.
    static ExtractionDoor& Create(SceneObject& parent, Vec3 at, Vec3 facing, Vec3 side, SceneObject* left, SceneObject* right,
                                  Vec3 portal, float dim);
    void Open();

protected:
    void Update() override;

private:
    void LookForPilot();
    void Slide();
    void Show(float open);
    Light& NewLight(Vec3 at, float range);

    Ref<SceneObject> left, right;
    Vec3 side{0}, leftFrom{0}, rightFrom{0};
    Ref<Light> ringGlow, bayLight;
    std::vector<Ref<MeshRenderer>> segments;
    float dim = 0, openedAt = -1, nextSight = 0;
    bool inSight = false;
};

} // namespace Korvane::Gameplay
