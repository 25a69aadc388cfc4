#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <array>
#include <memory>
#include <span>
#include <vector>

namespace Engine {
class Material;
class Mesh;
} // namespace Engine

namespace Korvane::Monuments {

/// The picture of all panes that one object carries. Hundreds of them, drawn one by one, would cost more than the city.
class DomeGlazing : public Component {
public:
    /// The one that `object` has, or a new one.
    static DomeGlazing& Of(SceneObject& object);
    static const std::shared_ptr<Material>& Splinters(); ///< what a broken pane's pieces are made of

    /// Corners that go around a pane, and the normal at each. Gives its number.
    int Add(std::span<const Vec3, 4> corners, const std::array<Vec3, 4>& normals);
    void TakeOut(int number);

protected:
    void BeforeRender() override;

private:
    struct Vertex {
        Vec3 position, normal;
        Vec4 toEdges; ///< metres
    };
    std::shared_ptr<Mesh> mesh;
    std::vector<Vertex> vertices;
    std::vector<uint16_t> indices;
    size_t sent = 0; ///< vertices already sent
    bool changed = false;
};

} // namespace Korvane::Monuments
