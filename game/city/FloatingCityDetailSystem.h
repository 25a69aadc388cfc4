#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "game/city/FloatingCityBlueprint.h"
#include "game/common/Korvane.h"

#include <array>
#include <memory>
#include <vector>

namespace Engine {
class Material;
class Mesh;
class Renderer;
} // namespace Engine

namespace Korvane::Monuments {

/// The thousands of small things on the city's hulls. They are drawn together, by place and material, and those that a blast
/// meets fly off one by one.
class FloatingCityDetailSystem : public Component {
public:
    static constexpr int BucketCount = 17;   ///< materials; from the sixth on red beacons, which light up one after the other
    static constexpr float CellSize = 40;    ///< metres that are drawn, or left out, together
    static constexpr float SmallBeyond = 70; ///< metres from the eye at which small things, and the sides of others, are left out

    int ActiveIslandCount = 0, DestroyedIslandCount = 0, RedBeaconIslandCount = 0;

    /// `detachableRoots`: the parts that can fall, whose details go with them.
    static FloatingCityDetailSystem& Create(SceneObject& city, const FloatingCityBlueprint& blueprint,
                                            const std::vector<Ref<SceneObject>>& detachableRoots);
    /// A blast from `a` to `b`.
    void ApplyBlast(Vec3 a, Vec3 b, float radius);

protected:
    void Update() override;

private:
    struct Run {
        int start, count; ///< indices
    };
    struct Island {
        Vec3 center;
        float radius;
        int bucket;
        Run large, small;
        bool destroyed;
    };
    /// One material of one cell.
    struct Batch {
        std::shared_ptr<Mesh> mesh;
        std::vector<uint32_t> indices;
        Ref<Renderer> picture;
        bool dirty = false;
    };
    /// Details that lie near one another, in the frame of what carries them.
    struct Chunk {
        Ref<SceneObject> root;
        Bounds bounds;
        Vec3 front{0};     ///< the side that all of them face; zero: they are seen from all sides
        float wall = 1e9f; ///< metres along it to the lowest of what they hang on
        std::array<Batch, BucketCount> large, small;
        std::vector<Island> islands;
    };

    void Build(const FloatingCityBlueprint& blueprint, const std::vector<Ref<SceneObject>>& detachableRoots);
    void BuildChunk(SceneObject& root, const std::string& name, const FloatingCityBlueprint& blueprint,
                    const std::vector<int>& islands, Vec3 front = Vec3{0});
    static Run TakeOver(const FloatingCityBlueprint& blueprint, const FloatingCityBlueprint::Tier2Island& island, bool small,
                        std::vector<uint32_t>& indices, std::vector<FloatingCityBlueprint::Vertex>& vertices);
    void KnockOff(Chunk& chunk, Island& island, int& debris);
    void ShowFacingOnes();
    void ChaseBeacons();

    std::vector<Chunk> chunks;
    std::array<std::shared_ptr<Material>, BucketCount> materials;
    std::array<int, BucketCount> lit;
};

} // namespace Korvane::Monuments
