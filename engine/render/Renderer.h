#pragma once
#include "engine/core/Component.h"
#include "engine/render/Enrolled.h"
#include "engine/render/Material.h"
#include "engine/render/Mesh.h"

#include <memory>
#include <vector>

namespace Engine {

class FrameWriter;
struct RecordSpace;
struct ViewDescription;

/// Something that cameras see.
class Renderer : public Component, public Enrolled<Renderer> {
public:
    std::shared_ptr<Material> material;
    ShaderValues overrides; ///< values of this renderer alone, before the material's
    bool castsShadows = true, receivesShadows = true;

    virtual Bounds WorldBounds() const = 0;

    /// Hands over what is to be drawn. Called while the renderer is active, once a frame.
    virtual void Describe(FrameWriter& writer) {}
    /// Fills its records for one view that sees it. `FrameWriter::Heads` tells how many vectors each shape has.
    virtual void WriteRecords(const RecordSpace& records, const ViewDescription& view) const {}
};

class MeshRenderer : public Renderer {
public:
    std::shared_ptr<Mesh> mesh;
    int order = 0; ///< among transparent things at the same place, higher lies on top
    Bounds WorldBounds() const override;
    void Describe(FrameWriter& writer) override;
};

/// A strip through points that turns its width to the camera.
class LineRenderer : public Renderer {
public:
    std::vector<Vec3> points;
    bool inWorld = true;  ///< false: the points are local
    float width = 0.1f;
    Curve widths = Curve::Constant(1); ///< along 0..1 of the strip, times `width`
    Color startColor{1}, endColor{1};
    bool roundCaps = false;
    Bounds WorldBounds() const override;
    void Describe(FrameWriter& writer) override;
    void WriteRecords(const RecordSpace& records, const ViewDescription& view) const override;

    LineRenderer() { castsShadows = receivesShadows = false; }

private:
    Vec3 Point(size_t i) const;
};

} // namespace Engine
