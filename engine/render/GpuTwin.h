#pragma once
#include <cstdint>
#include <vector>

namespace Engine {

/// Names the copy of a mesh or texture on OpenGL's side: by the number that it has there, and by the contents that it shows.
/// When the original goes, the copy is let go with the next frame.
class GpuTwin {
public:
    enum class Kind : uint8_t { Mesh, Texture };

    explicit GpuTwin(Kind kind);
    ~GpuTwin();
    GpuTwin(const GpuTwin&) = delete;
    GpuTwin& operator=(const GpuTwin&) = delete;

    uint32_t Id() const { return id; }
    void Changed() { sentTo = 0; }
    /// Whether the window that goes by this number lacks the newest contents. It is taken to have them from now on.
    bool MustSend(uint32_t window)
    {
        const bool stale = sentTo != window;
        sentTo = window;
        return stale;
    }
    /// Numbers whose originals are gone since the last call.
    static void TakeGone(Kind kind, std::vector<uint32_t>& into);

private:
    uint32_t id, sentTo = 0;
    Kind kind;
};

} // namespace Engine
