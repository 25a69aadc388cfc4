#pragma once
#include "engine/core/Random.h"
#include "game/voxels/VoxelWorld.h"

#include <functional>
#include <string>

/// A vault as the campaign's last will be: a bore of 170 m whose shell is twelve worlds of cells, each turned by 30°, with a
/// collector above it, spheres and a spire inside, and fifteen branches of rock that overlap around it. 56 worlds in all.
class Vault {
public:
    explicit Vault(Engine::SceneObject& root);

private:
    using Type = Korvane::Voxels::VoxelType;
    enum class Pattern { Recess, Bays, Strata, Glow, Grid };
    struct Style {
        Pattern pattern;
        Type material, accent, seam, core;
        float scale;
    };
    /// A box, or where `ring` is above 0 a flat ring of that radius round a hole of `half.x`.
    struct Part {
        Engine::Vec3 centre, half;
        Style style;
        bool cut = false;
        float ring = 0;
        float Distance(Engine::Vec3 place) const;
        Type Look(Engine::Vec3 place, float depth) const;
    };
    static const Style Plate, Mass;
    static Style Rock(float band);
    static Style Wall(float pitch);
    static Style Sky(float pitch);
    static Style Lit(Type type);

    using Sample = std::function<Type(Engine::Vec3)>;
    Korvane::Voxels::VoxelWorld& Add(std::string name, Engine::Vec3 at, Engine::Quat turn, Engine::Bounds box, bool inRock,
                                     const Sample& sample);
    void Add(std::string name, Engine::Vec3 at, Engine::Quat turn, const std::vector<Part>& parts);
    void BuildShell();
    void BuildCollector();
    void BuildInside();
    void AddBranch(int number);
    void AddLamps();

    Engine::SceneObject& root;
    Engine::Random dice{3};
    int worlds = 0;
};
