#include "engine/render/RenderWorld.h"

namespace Engine {
RenderWorld& RenderWorld::The()
{
    static RenderWorld world;
    return world;
}
bool RenderWorld::Open(const Options&) { return false; }
void RenderWorld::Describe() {}
void RenderWorld::Submit() {}
bool RenderWorld::Screenshot(const std::string&) { return false; }
void RenderWorld::Close() {}
} // namespace Engine
