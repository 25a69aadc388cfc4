#include "engine/render/GpuTwin.h"

#include <atomic>
#include <mutex>

namespace Engine {
namespace {

std::atomic<uint32_t> lastId = 0;

struct Gone {
    std::mutex lock; // the last owner may be a job, or a picture that is still being drawn
    std::vector<uint32_t> ids[2];
};
Gone& All()
{
    static Gone* gone = new Gone; // meshes held by statics go after everything else
    return *gone;
}

} // namespace

GpuTwin::GpuTwin(Kind kind) : id(++lastId), kind(kind) {}

GpuTwin::~GpuTwin()
{
    const std::lock_guard guard(All().lock);
    All().ids[static_cast<int>(kind)].push_back(id);
}

void GpuTwin::TakeGone(Kind kind, std::vector<uint32_t>& into)
{
    const std::lock_guard guard(All().lock);
    into.clear();
    std::swap(into, All().ids[static_cast<int>(kind)]);
}

} // namespace Engine
