#pragma once
#include "engine/physics/MovingBody.h"

#include <memory>

namespace Engine {

struct LoosePiece;
struct PieceTouch;

/// A loose piece: everything solid on its object and below moves as one. Cells of several sizes and plain boxes may
/// lie together; mass and its centre follow what is left after a carve. A kinematic one is a drone's or lift's body.
class LooseBody : public MovingBody {
public:
    LooseBody();
    ~LooseBody() override;
    void ShapeChanged() override;

private:
    friend class LooseSolver;
    friend class LooseContacts;

    LoosePiece& Piece() const;
    Vec3 LocalCentre() const override;
    float DistanceTo(Vec3 point) const override;
    Vec3 SpinBy(Vec3 turningPush) const override;
    /// Where it touches the shapes of another body, or of the level.
    void FindContacts(const LooseBody* with, float seconds, std::vector<BallContact>& contacts,
                      std::vector<PieceTouch>& touches) const;
    void Approach(const Collider& collider, BallFlight flight, std::vector<BallContact>& contacts) const;
    void FindTrigger(Collider& trigger, const BallFlight& flight, std::vector<PieceTouch>& touches) const;

    std::unique_ptr<LoosePiece> piece; ///< the solver's side
};

} // namespace Engine
