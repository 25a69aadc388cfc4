#pragma once
#include "engine/render/AirFlood.h"
#include "engine/render/FrameDescription.h"

namespace Engine {

/// What one view can see of the blocks of a level: those that its gaze reaches through air, the part of the screen
/// shrinking at every opening. Wherever that can't be told it sees everything.
class Sight {
public:
    void Look(const AirMap& air, const ViewDescription& view);
    bool SeesAll() const { return all; }
    bool Sees(const Bounds& box) const;
    int BlocksSeen() const { return all ? -1 : static_cast<int>(flood.All().size()); }

private:
    /// A part of the screen, −1..1 both ways.
    struct Window {
        float left = -1, bottom = -1, right = 1, top = 1;
        void Add(const Window& w)
        {
            left = std::min(left, w.left), bottom = std::min(bottom, w.bottom);
            right = std::max(right, w.right), top = std::max(top, w.top);
        }
    };
    bool Narrow(const ViewDescription& view, Int3 place, int face, const AirBlock::Opening& opening, Window& window) const;

    const AirMap* air = nullptr;
    AirFlood<Window> flood;
    bool all = true;
    int rest = 0; ///< frames until it tries again after giving up
};

} // namespace Engine
