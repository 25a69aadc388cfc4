#include "engine/render/RenderWorld.h"

#include "engine/render/GraphicsDevice.h"
#include "engine/render/ScenePass.h"

namespace Engine {
RenderWorld& RenderWorld::The()
{
    static RenderWorld world;
    return world;
}
std::unique_ptr<ScenePass> MakeCellPass() { return nullptr; }
bool RenderWorld::Open(const Options&) { return false; }
void RenderWorld::Describe() {}
void RenderWorld::Submit() {}
bool RenderWorld::Screenshot(const std::string&) { return false; }
void RenderWorld::Close() {}
} // namespace Engine
