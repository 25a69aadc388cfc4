/*
 * Times ray casts, sphere casts and whole physics steps over rolling hills made of solid cells.
 * Height shapes the ground, MakeHills turns it into a cell collider, and GroundAt tells the
 * benchmarks where to place shots and bodies above it. For comparison, Triangles rebuilds the
 * outer faces of the same cells as a Bullet mesh. Both ray benchmarks seed their dice alike and so
 * fire the same shots. StressStep moves bodies, carves the ground and casts in one loop, and adds
 * up the time of each part separately.
 */
#include "engine/core/Random.h"
#include "engine/core/Time.h"
#include "engine/physics/CubeBody.h"
#include "engine/physics/LooseBody.h"
#include "engine/physics/PhysicsWorld.h"
#include "engine/physics/Queries.h"
#include "tests/Cells.h"
#include "tests/Play.h"

#include <benchmark/benchmark.h>
#include <btBulletCollisionCommon.h>
#include <BulletCollision/NarrowPhaseCollision/btRaycastCallback.h>

using namespace Engine;

namespace {

constexpr float Cell = 0.25f;

/// Rolling hills, in cells.
float Height(float x, float z)
{
    // Stays between 20 - 8 - 3 = 9 and 20 + 8 + 3 = 31 cells, so each column has ground and none
    // reaches the top of the 48 cells that MakeHills provides.
    return 20 + 8 * std::sin(x * 0.07f) * std::cos(z * 0.05f) + 3 * std::sin(x * 0.31f + z * 0.27f);
}
// Height counts in cells, so the place is divided by the cell size and the result multiplied by
// it: at the origin 20 cells become 5 m. The y of the place is ignored.
float GroundAt(Vec3 place) { return Height(place.x / Cell, place.z / Cell) * Cell; }

CellCollider& MakeHills(int chunks)
{
    return MakeCells(SceneObject::Create("Hills"), {chunks * 16, 48, chunks * 16}, Cell,
                     [](Int3 c) { return c.y < Height(static_cast<float>(c.x), static_cast<float>(c.z)); });
}

/// The same cells as triangles, in the general physics engine that many games would use for them.
struct Triangles {
    // Bullet reads corners and numbers in place and keeps pointers to them, so both must be
    // complete before the mesh is made and must not grow afterwards.
    std::vector<btVector3> corners;
    std::vector<int> numbers;
    std::unique_ptr<btTriangleIndexVertexArray> mesh;
    std::unique_ptr<btBvhTriangleMeshShape> shape;
    btDefaultCollisionConfiguration configuration;
    btCollisionDispatcher dispatcher{&configuration};
    btDbvtBroadphase broadphase;
    btCollisionWorld world{&dispatcher, &broadphase, &configuration};
    btCollisionObject object;

    explicit Triangles(const SolidityGrid& grid)
    {
        EachCell(grid.Cells(), [&](Int3 c) {
            if (!grid.IsSolid(c))
                return;
            // Only faces between a solid cell and an open one become triangles; faces inside the
            // rock would cost memory and could never be hit first from outside.
            for (int side = 0; side < 6; ++side) {
                // Sides 0 to 5 are -x, +x, -y, +y, -z, +z. The axes u and v follow in cyclic
                // order, so that u × v points along +axis, on which the winding below relies.
                const int axis = side / 2, up = side % 2, u = (axis + 1) % 3, v = (axis + 2) % 3;
                Int3 next = c;
                next[axis] += up ? 1 : -1;
                if (grid.IsSolid(next))
                    continue;
                const int first = static_cast<int>(corners.size());
                // Walks around the square: (0,0), (1,0), (1,1), (0,1) in u and v.
                for (int corner = 0; corner < 4; ++corner) {
                    Int3 at = c;
                    at[axis] += up;
                    at[u] += corner == 1 || corner == 2;
                    at[v] += corner >= 2;
                    corners.emplace_back(at.x * Cell, at.y * Cell, at.z * Cell);
                }
                // Two triangles per face. An upper side takes 0 1 2 and 0 2 3, a lower one 0 2 1
                // and 0 3 2, so that both face outwards; the backface filter of the ray test
                // depends on this.
                for (const int n : {0, up ? 1 : 2, up ? 2 : 1, 0, up ? 2 : 3, up ? 3 : 2})
                    numbers.push_back(first + n);
            }
        });
        // Taking the address of corners[0] needs at least one open face in the grid.
        mesh = std::make_unique<btTriangleIndexVertexArray>(static_cast<int>(numbers.size() / 3), numbers.data(), 3 * sizeof(int),
                                                            static_cast<int>(corners.size()), corners[0].m_floats,
                                                            sizeof(btVector3));
        // The tree over the triangles is built here, before any timing starts. The flag asks for
        // quantised boxes, which take less memory.
        shape = std::make_unique<btBvhTriangleMeshShape>(mesh.get(), true);
        object.setCollisionShape(shape.get());
        world.addCollisionObject(&object);
    }
};

struct Shot {
    Vec3 from, way;
};

std::vector<Shot> Shots(Random& dice, int count, Vec3 min, Vec3 size)
{
    std::vector<Shot> shots;
    for (int i = 0; i < count; ++i) {
        Vec3 from = min + size * Vec3{dice.Value(), 0, dice.Value()};
        // Replaces whatever y came from min and size: each shot starts 1 to 8 m above the ground
        // beneath it.
        from.y = GroundAt(from) + dice.Range(1.0f, 8.0f);
        shots.push_back({from, Normalised({dice.Range(-1.0f, 1.0f), dice.Range(-0.4f, 0.2f), dice.Range(-1.0f, 1.0f)})});
    }
    return shots;
}

constexpr float Far = 25;

/// A ray of 25 m over the hills; compare the two in one run.
void RayThroughCells(benchmark::State& state)
{
    Play play;
    MakeHills(24);
    Random dice(3);
    // The hills are 24 * 16 * 0.25 = 96 m wide. Shots start between 30 and 66 m and reach 25 m, so
    // they stay between 5 and 91 m and never leave the edge.
    const std::vector<Shot> shots = Shots(dice, 5000, {30, 0, 30}, {36, 0, 36});
    size_t i = 0, hits = 0;
    for (auto _ : state) {
        const Shot& shot = shots[i++ % shots.size()];
        hits += static_cast<bool>(Physics::Ray(shot.from, shot.way, Far));
    }
    // The share of rays that hit, from 0 to 1. It should nearly agree with that of the triangles,
    // or the two did different work.
    state.counters["hits"] = static_cast<double>(hits) / static_cast<double>(state.iterations());
}

void RayThroughTriangles(benchmark::State& state)
{
    Play play;
    const Triangles hills(MakeHills(24).Grid());
    Random dice(3);
    const std::vector<Shot> shots = Shots(dice, 5000, {30, 0, 30}, {36, 0, 36});
    size_t i = 0, hits = 0;
    for (auto _ : state) {
        const Shot& shot = shots[i++ % shots.size()];
        const btVector3 from(shot.from.x, shot.from.y, shot.from.z),
            to = from + btVector3(shot.way.x, shot.way.y, shot.way.z) * Far;
        btCollisionWorld::ClosestRayResultCallback result(from, to);
        // Without the filter, Bullet would also report triangles seen from behind.
        result.m_flags = btTriangleRaycastCallback::kF_FilterBackfaces;
        hills.world.rayTest(from, to, result);
        hits += result.hasHit();
    }
    state.counters["hits"] = static_cast<double>(hits) / static_cast<double>(state.iterations());
}

/// A battle at its worst: 480 cubes and 30 pieces that never rest, 80 turning drones, 5,000 rays, 500 sphere casts and
/// a crater, in one step on one thread.
void StressStep(benchmark::State& state)
{
    Play play;
    CellCollider& hills = MakeHills(100);
    Random dice(3);
    auto overGround = [&](float x, float z, float high) { return Vec3{x, GroundAt({x, 0, z}) + high, z}; };

    std::vector<SceneObject*> drones;
    for (int i = 0; i < 80; ++i) {
        SceneObject& drone = SceneObject::Create("Drone");
        drone.SetLayer(11);
        drone.Pose().SetPosition(overGround(150 + i % 10 * 9.0f, 150 + i / 10 * 9.0f, 5));
        // A ball 24 cells or 3 m across. Being kinematic, it is turned by the loop below and not
        // by forces.
        MakeCells(drone, Int3{24}, 0.125f, [](Int3 c) { return glm::length(Vec3{c} - 11.5f) < 11.5f; });
        drone.Add<LooseBody>().SetKinematic(true);
        drones.push_back(&drone);
    }
    std::vector<MovingBody*> restless;
    for (int i = 0; i < 30; ++i) {
        SceneObject& piece = SceneObject::Create("Piece");
        piece.SetLayer(12);
        piece.Pose().SetPosition(overGround(160 + i % 6 * 12.0f, 160 + i / 6 * 14.0f, 6));
        // Gives the pieces different half axes, in cells: piece 8 gets 3, 5.5 and 5. The limit of
        // 1.1 below makes each a tenth longer.
        const Vec3 axes{2 + i % 7, 1.5f + i / 2 % 8, 1 + i * 5 % 9};
        MakeCells(piece, Int3{20}, Cell, [&](Int3 c) { return glm::length((Vec3{c} - 9.5f) / axes) < 1.1f; });
        LooseBody& body = piece.Add<LooseBody>();
        body.mass = 40;
        restless.push_back(&body);
    }
    for (int i = 0; i < 480; ++i) {
        SceneObject& object = SceneObject::Create("Cube");
        object.SetLayer(9);
        CubeBody& cube = object.Add<CubeBody>();
        cube.size = 0.2f;
        cube.ResetPose(overGround(170 + i % 24 * 2.0f, 170 + i / 24 * 2.0f, dice.Range(2.0f, 8.0f)), dice.Rotation());
        cube.SetVelocity(dice.InUnitSphere() * 8.0f);
        restless.push_back(&cube);
    }
    // After these calls cubes and pieces meet neither each other nor the drones, so their contacts
    // are those with the hills.
    for (const int other : {8, 9, 10, 11, 12})
        Physics::IgnoreLayers(9, other);
    Physics::IgnoreLayers(11, 12);
    Physics::IgnoreLayers(12, 12);

    // Layers 0 and 11. Drones can be hit, while cubes on layer 9 and pieces on layer 12 are passed
    // through.
    const int structure = 1 | 1 << 11;
    float bodies = 0, rays = 0, spheres = 0;
    int64_t step = 0;
    auto timed = [](float& into, auto&& run) {
        const double began = Time::Real();
        run();
        into += static_cast<float>(Time::Real() - began) * 1000;
    };
    for (auto _ : state) {
        state.PauseTiming();
        // The first 5,000 serve as rays, the last 500 as sphere casts.
        const std::vector<Shot> shots = Shots(dice, 5500, {150, 0, 150}, {85, 0, 85});
        // Bodies that came to rest would drop out of the work, so all are woken before each step.
        for (MovingBody* body : restless)
            body->Wake();
        state.ResumeTiming();
        ++step;
        if (step % 2) { // one of the chunks in the middle is carved
            // Chunk 50 of 100 lies 200 m in, amid the bodies. Step 1 takes chunk (51, 1, 51),
            // whose cells are 16 to 31 high.
            const Int3 chunk{50 + step % 7, 1, 50 + step % 5};
            ChunkMask mask{};
            // The low four bits of row are y, the high four z; each row holds 16 cells along x.
            // The mask 0xFFF3 clears cells 2 and 3 of a row. In every third step the rows are
            // written back unchanged.
            for (int row = 0; row < 256; ++row)
                mask[row] = hills.Grid().Row(chunk.x, 16 + (row & 15), chunk.z * 16 + (row >> 4)) & (step % 3 ? 0xFFF3 : 0xFFFF);
            hills.Grid().SetMask(chunk, mask);
            // Both ends of the range are included, hence 15 and not 16.
            hills.Renewed(chunk * 16, chunk * 16 + 15);
        }
        timed(bodies, [&] {
            for (size_t i = 0; i < drones.size(); ++i)
                drones[i]->Pose().SetRotation(Euler(step * 1.5f + i, step * 2.0f, 0));
            PhysicsWorld::The().Step(Time::FixedStep);
        });
        timed(rays, [&] {
            for (int i = 0; i < 5000; ++i)
                benchmark::DoNotOptimize(Physics::Ray(shots[i].from, shots[i].way, Far, structure));
        });
        timed(spheres, [&] {
            for (int i = 5000; i < 5500; ++i)
                benchmark::DoNotOptimize(Physics::SphereCast(shots[i].from, 0.6f, shots[i].way, 10, structure));
        });
    }
    // Means per step. Carving belongs to none of the three parts, so they add up to less than the
    // whole time.
    const double steps = static_cast<double>(state.iterations());
    state.counters["bodies_ms"] = bodies / steps;
    state.counters["rays_ms"] = rays / steps;
    state.counters["spheres_ms"] = spheres / steps;
}

} // namespace

BENCHMARK(RayThroughCells);
BENCHMARK(RayThroughTriangles);
// The holes stay from step to step, so a fixed count makes each run do the same series of
// carvings.
BENCHMARK(StressStep)->Unit(benchmark::kMillisecond)->Iterations(256);
