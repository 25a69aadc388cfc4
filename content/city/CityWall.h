#pragma once
#include "content/city/CityDrawing.h"
#include "content/city/CityMasses.h"

namespace Korvane::Content {

/// One wall of the city with its cover of plates, windows, machinery and pipes. Nothing is longer than the part that one shot
/// breaks off. Places are measured from the wall's middle, to the side and up. The game leaves out what would cover an
/// opening.
class CityWall {
public:
    CityWall(CityDrawing& drawing, SeededStream& dice, const Bounds& mass, int detachGroup, Vec3 out);

    /// Walls with windows have them in storeys, with courses of plates between; others have machinery and fewer plates.
    void Dress(CityMass::Dress dress);
    /// The citadel's walls have windows of their own, and plates around them.
    void DressCitadel();

private:
    void Put(CityDrawing::Bucket bucket, Vec2 at, Vec2 half, float depth, Vec3 color);
    void PutStoreys();
    /// A course, in sheets of one coat each, with gaps where a plate is missing.
    void PutPlates(float y, float half, float share);
    void PutWindows(float y, float half);
    void PutMachinery(float area); ///< square metres a piece
    void PutPipes();               ///< up the wall, piece by piece

    CityDrawing& drawing;
    SeededStream& dice;
    int group;
    Vec3 out, middle, up, side;
    float width, height; ///< halves, without the edges
};

} // namespace Korvane::Content
