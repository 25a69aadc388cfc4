#include "engine/render/PictureTiles.h"

namespace Engine {

void PictureTiles::Add(Vec2 min, Vec2 max)
{
    const bool isSeen = min.x < 1 && min.y < 1 && max.x > -1 && max.y > -1; // false, too, where a corner is not a number
    if (!isSeen)
        return;
    constexpr Vec2 Size{Columns, Rows};
    const Int2 from = glm::max((min * 0.5f + 0.5f) * Size, 0.0f), to = glm::min((max * 0.5f + 0.5f) * Size, Size - 1.0f);
    for (int y = from.y; y <= to.y; ++y)
        rows[y] |= Run(from.x, to.x + 1);
}

} // namespace Engine
