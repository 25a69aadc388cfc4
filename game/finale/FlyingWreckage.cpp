#include "game/finale/FlyingWreckage.h"

#include "engine/core/SceneObject.h"
#include "engine/physics/CellCollider.h"
#include "engine/physics/LooseBody.h"
#include "engine/render/CellRenderer.h"
#include "engine/render/LineRenderer.h"
#include "game/fx/KorvaneMaterials.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {
namespace {

constexpr size_t TrailPoints = 12;
constexpr float TrailsFrom = 10; ///< metres a second

void Solidify(const FlyingWreckage::Piece& piece, bool on)
{
    if (CellCollider* shape = piece.world->Solid())
        shape->SetEnabled(on);
}

/// All lamps above the hall would have their shadows drawn anew for each piece that flies below them.
void ThrowShadow(const FlyingWreckage::Piece& piece, bool on)
{
    if (CellRenderer* picture = piece.world->Picture())
        picture->castsShadows = on;
}

} // namespace

Vec3 FlyingWreckage::Piece::Middle() const { return body->Position() + body->Rotation() * middle; }

void FlyingWreckage::Keep(Piece piece)
{
    piece.middle = glm::conjugate(piece.body->Rotation()) * (piece.body->CentreOfMass() - piece.body->Position());
    ThrowShadow(piece, false);
    if (CellRenderer* picture = piece.world->Picture())
        picture->coarser = Coarser;
    shadowed = false;
    if (piece.ghost)
        Solidify(piece, false);
    if (piece.kind == Kind::Chunk) {
        if (Count(Kind::Chunk) >= MaxChunks)
            Burn(*std::ranges::find_if(pieces, [](const Piece& old) { return old.Is(Kind::Chunk); })); // the oldest comes first
        piece.trail = NewTrail(piece.radius);
    }
    pieces.push_back(std::move(piece));
}

void FlyingWreckage::Outshine(Voxels::VoxelWorld& mover)
{
    CellRenderer* picture = mover.Picture();
    if (!picture || !picture->castsShadows)
        return;
    picture->castsShadows = false;
    outshone.emplace_back(*picture);
    shadowed = false;
}

int FlyingWreckage::Count(Kind kind) const
{
    return static_cast<int>(std::ranges::count_if(pieces, [&](const Piece& piece) { return piece.Is(kind); }));
}

void FlyingWreckage::Step(float seconds, float floor, const NearbyPilot& pilot)
{
    ++steps;
    for (Piece& piece : pieces) {
        if (!piece.gone && (!piece.world || !piece.body))
            piece.gone = true;
        if (piece.trail && steps % 2 == 0)
            FeedTrail(piece);
        if (!piece.gone)
            Move(piece, seconds, floor, pilot);
    }
    std::erase_if(pieces, [](const Piece& piece) { return piece.gone && !piece.trail; });
    // All at once: for each of them the lamps above would have their shadows drawn anew.
    const bool allRest =
        std::ranges::all_of(pieces, [](const Piece& piece) { return piece.gone || piece.settled || piece.kind == Kind::Chunk; });
    if (expectsMore || !allRest || std::exchange(shadowed, true))
        return;
    for (const Piece& piece : pieces)
        if (piece.settled && !piece.gone)
            ThrowShadow(piece, true);
    for (const Ref<CellRenderer>& picture : std::exchange(outshone, {}))
        if (picture)
            picture->castsShadows = true;
}

void FlyingWreckage::Move(Piece& piece, float seconds, float floor, const NearbyPilot& pilot)
{
    constexpr float HurtsFrom = 8, Reach = 1.2f, Shove = 6; // metres a second; metres
    piece.age += seconds;
    if (piece.settled)
        return;
    if (piece.ghost && piece.age >= ChunkGhost) {
        piece.ghost = false;
        Solidify(piece, true);
        piece.body->SetSpin(piece.ghostSpin);
    }
    if (piece.kind != Kind::Rubble && !piece.hurt && glm::length(piece.body->Velocity()) > HurtsFrom &&
        pilot.DistanceTo(piece.Middle()) < piece.radius + Reach) {
        piece.hurt = true;
        const Vec3 from = piece.Middle();
        pilot.Shove(from, Shove);
        pilot.Hurt(piece.kind == Kind::Chunk ? ChunkDamage : RoomDamage, from);
    }
    if (piece.kind != Kind::Chunk)
        Settle(piece, seconds, floor);
    else if (piece.age > ChunkLife)
        Burn(piece);
}

/// Stops moving a piece that lies still. In a heap that never quite rests, age decides. But a piece that flies must come down
/// first, and none in the air keeps its height for longer than `LevelFor`.
void FlyingWreckage::Settle(Piece& piece, float seconds, float floor)
{
    constexpr float From = 3.2f, CalmFor = 0.3f, AtLast = 6.5f, LevelFor = 0.8f; // seconds
    constexpr float CalmSpeed = 1.5f, FallSpeed = 3.5f;                          // metres (and radians) a second
    constexpr float HeapHeight = 22;
    LooseBody& body = *piece.body;
    if (body.IsKinematic() || piece.age < From)
        return;
    const bool calm = glm::length(body.Velocity()) < CalmSpeed && glm::length(body.Spin()) < CalmSpeed;
    piece.calm = calm ? piece.calm + seconds : 0;
    piece.level = std::abs(body.Velocity().y) < FallSpeed ? piece.level + seconds : 0;
    const bool late = piece.age >= AtLast && piece.level >= LevelFor && piece.Middle().y <= floor + HeapHeight;
    if (piece.calm < CalmFor && !late)
        return;
    body.SetKinematic(true);
    piece.settled = true;
    if (CellRenderer* picture = piece.world->Picture())
        picture->coarser = 1; // from now on one may look at it closely
}

void FlyingWreckage::Burn(Piece& piece)
{
    piece.gone = true;
    if (!piece.world)
        return;
    SceneObject& object = piece.world->Object();
    object.SetActive(false);
    piece.world->ReleaseNative();
    object.Destroy();
}

// ---- Ember trails ---------------------------------------------------------------------------------------------------

LineRenderer& FlyingWreckage::NewTrail(float radius)
{
    if (!ember)
        ember = FX::KorvaneMaterials::Beam({1, 0.36f, 0.06f, 1}, 3.2f, 1.8f, 0);
    auto& trail = SceneObject::Create("Ember Trail", parent.Get()).Add<LineRenderer>();
    trail.material = ember;
    trail.width = 1.1f * radius;
    trail.widths = Curve::Linear({{0, 1}, {1, 0.05f}});
    trail.roundCaps = true;
    return trail;
}

/// Grows at its head while the piece is young and fast, then melts away from its end.
void FlyingWreckage::FeedTrail(Piece& piece)
{
    std::vector<Vec3>& points = piece.trail->points;
    const bool fed = !piece.gone && piece.age < piece.trailFor && glm::length(piece.body->Velocity()) > TrailsFrom;
    if (fed)
        points.insert(points.begin(), piece.Middle());
    else if (!points.empty())
        points.pop_back();
    if (points.size() > TrailPoints || (!fed && !points.empty() && points.size() % 2 == 0))
        points.pop_back();
    if (points.empty() && (piece.gone || piece.age >= piece.trailFor))
        piece.trail->Object().Destroy();
}

} // namespace Korvane::Gameplay
