#pragma once
#include "engine/render/Renderer.h"

#include <vector>

namespace Engine {

/// A strip through points that turns its width to the camera.
class LineRenderer : public Renderer {
public:
    std::vector<Vec3> points;
    bool inWorld = true; ///< false: the points are local
    float width = 0.1f;
    Curve widths = Curve::Constant(1); ///< along 0..1 of the strip, times `width`
    Color startColor{1}, endColor{1};
    bool roundCaps = false;
    Bounds WorldBounds() const override;
    void Describe(FrameWriter& writer) override;
    void WriteRecords(const RecordSpace& records, const ViewDescription& view) const override;

    LineRenderer() { castsShadows = receivesShadows = false; }
    void MakeRing(float radius, int segments); ///< a circle about the object's vertical axis

private:
    Vec3 Point(size_t i) const;
};

} // namespace Engine
