#include "engine/physics/PieceShape.h"

#include "engine/core/SceneObject.h"
#include "engine/physics/ColliderTree.h"
#include "engine/physics/MovingBody.h"

namespace Engine {
namespace {

std::vector<Collider*> SolidsOf(const MovingBody& body)
{
    std::vector<Collider*> solids = body.Object().AllInChildren<Collider>();
    std::erase_if(solids, [&](const Collider* collider) {
        return !collider->IsActive() || collider->trigger || collider->Body() != &body;
    });
    return solids;
}

} // namespace

PieceShape::PieceShape(const MovingBody& body)
{
    PieceBuilder builder(body);
    for (Collider* collider : SolidsOf(body))
        builder.Add(*collider);
    *this = builder.Done();
}

Bounds PieceShape::BoxOf(const MovingBody& body)
{
    const Vec3 position = body.Position();
    const Mat3 turn = glm::mat3_cast(body.Rotation());
    Bounds box;
    for (const Collider* collider : SolidsOf(body))
        for (int corner = 0; corner < 8; ++corner)
            box.Add((collider->Corner(corner) - position) * turn);
    return box.IsEmpty() ? Bounds{Vec3{0}, Vec3{0}} : box;
}

PieceBuilder::PieceBuilder(const MovingBody& body) : position(body.Position()), turn(glm::mat3_cast(body.Rotation())) {}

void PieceBuilder::Add(Collider& collider)
{
    shape.solids.push_back(collider);
    collider.Describe(*this);
    EndCluster();
}

void PieceBuilder::Ball(Vec3 centre, float radius, int id)
{
    shape.balls.push_back({(centre - position) * turn, radius, id, static_cast<int>(shape.solids.size()) - 1});
}

void PieceBuilder::EndCluster()
{
    const size_t first = shape.clusters.empty() ? 0 : shape.clusters.back().end, end = shape.balls.size();
    if (first == end)
        return;
    Bounds box;
    for (size_t i = first; i < end; ++i)
        box.Add(shape.balls[i].centre);
    shape.clusters.push_back({box.Centre(), glm::length(box.HalfSize()) + shape.balls[first].radius, first, end});
}

PieceBuilder PieceBuilder::Part() const
{
    PieceBuilder part = *this;
    part.shape.balls.clear();
    part.shape.clusters.clear();
    return part;
}

void PieceBuilder::Append(const PieceBuilder& part)
{
    const size_t first = shape.balls.size();
    shape.balls.insert(shape.balls.end(), part.shape.balls.begin(), part.shape.balls.end());
    for (PieceShape::Cluster cluster : part.shape.clusters) {
        cluster.first += first;
        cluster.end += first;
        shape.clusters.push_back(cluster);
    }
}

void PieceBuilder::Mass(double volume, glm::dvec3 middle, const glm::dmat3& spread)
{
    const glm::dmat3 axes{turn};
    const glm::dvec3 at = (middle - glm::dvec3{position}) * axes;
    shape.volume += static_cast<float>(volume);
    first += at * volume;
    for (int axis = 0; axis < 3; ++axis)
        second[axis] += (at[axis] * at[axis] + glm::dot(axes[axis], spread * axes[axis])) * volume;
}

PieceShape PieceBuilder::Done()
{
    if (shape.volume > 0) {
        const glm::dvec3 middle = first / static_cast<double>(shape.volume),
                         square = second / static_cast<double>(shape.volume) - middle * middle;
        shape.centre = Vec3{middle};
        shape.inertia = Vec3{square.y + square.z, square.x + square.z, square.x + square.y};
    }
    return std::move(shape);
}

} // namespace Engine
