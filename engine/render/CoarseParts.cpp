#include "engine/render/CoarseParts.h"

#include "engine/jobs/Jobs.h"

namespace Engine {
namespace {

constexpr int MostMade = 48;    ///< in a picture: some 50 µs each, on all cores
constexpr int MostMadeNow = 16; ///< parts whose finer shape was never seen, and which get the coarse one before they are drawn
constexpr int PicturesBetween = 10; ///< OpenGL takes in new shapes only once it is done with the picture before
/// Pictures for which such a part must have been unchanged: glowing cells change all the time after a shot.
constexpr int PicturesAtRest = 20;
constexpr float FarPixels[]{1.4f, 0.5f}; ///< a cell with fewer belongs to a block of two, of four
constexpr float Slack = 1.15f;           ///< so much larger must a part be to be drawn finer again

} // namespace

void CoarseParts::BeginPicture()
{
    ++pictures;
    mayMakeNow = MostMadeNow;
}

int CoarseParts::LevelOf(CellRenderer& grid, CellRenderer::Part& part, float pixels, bool castersOnly)
{
    int level = 0;
    while (level < CellRenderer::Part::Levels &&
           pixels < FarPixels[level] * grid.coarser * (part.level > level && !castersOnly ? Slack : 1))
        ++level;
    if (!castersOnly)
        part.level = level;
    if (level > 0 && part.coarse[level - 1].isStale) {
        if (!part.wasFine && mayMakeNow > 0) { // then OpenGL never needs to take in the finer one
            grid.MakeCoarse(part, level);
            --mayMakeNow;
        } else if (part.stillFrames++ >= PicturesAtRest && pictures % PicturesBetween == 0 && wanted.size() < MostMade) {
            wanted.push_back({&grid, &part, level});
            part.stillFrames = 0; // no other view may ask for it, too
        }
    }
    while (level > 0 && !part.coarse[level - 1].faces)
        --level;
    if (!castersOnly)
        part.wasFine = level == 0;
    return level;
}

void CoarseParts::EndPicture()
{
    Jobs::For(static_cast<int>(wanted.size()), 1, [&](int i) { wanted[i].grid->MakeCoarse(*wanted[i].part, wanted[i].level); });
    wanted.clear();
}

} // namespace Engine
