#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

/// A facility is planned as a list of boxes, from which the shell is then carved.
namespace Korvane::Facility {

enum class BoxKind : int {
    // Spaces: air whose surroundings become walls.
    Room,
    Corridor,
    // What is carved into them.
    Bulkhead,
    Grate,
    Plinth,
    Shortcut, ///< an end of a secret way, disguised as a vault door
    Duct,     ///< a space too
    Pit,      ///< a space too: sunk into a room's floor
    Skylight, ///< a space too: rises from a room's ceiling
    Clear,    ///< stays free of everything inside a space
    Pipe,
    PersonnelDoor,
    DoorFrame
};

enum class BoxShape : int {
    Box,
    Octagon,
    HexTunnel,
    Dome,
    Diamond,
    DonutRing,
    SlantedHull,
    DoubleDonut,
    Cylinder,
    Trapezoid,
    RingGallery ///< a giant hall
};

enum class BoxStyle : int { Plain, Fuel, Hvac, Engine, Cathedral, Lab, Entrance, HallBrain, HallDrum, HallFusion, HallPump };

struct FacilityBox {
    Vec3 min{0}, max{0}; ///< of a pipe: the two ends of its middle line, in either order
    BoxKind kind = BoxKind::Room;
    int axis = 0;  ///< 0 to 2: x, y, z. Of corridors their length; of doors and grates the way through
    int style = 0; ///< a `BoxStyle`; of a door frame how it is made, of a pipe its radius in quarter metres
    BoxShape shape = BoxShape::Box;
    int theme = 0; ///< of a space its biome; of a door frame what hangs in it: see `FrameTheme`

    bool operator==(const FacilityBox&) const = default;
    Vec3 Size() const { return max - min; }
    Vec3 Center() const { return (min + max) / 2.0f; }
    Bounds Volume() const { return {min, max}; }
    bool IsShapedAs(std::initializer_list<BoxShape> shapes) const { return std::ranges::find(shapes, shape) != shapes.end(); }
    BoxStyle Style() const { return static_cast<BoxStyle>(style); }
    /// Whether it must be opened or shot to get through.
    bool IsBarrier() const { return kind == BoxKind::Bulkhead || kind == BoxKind::Grate || kind == BoxKind::Shortcut; }
    bool IsSpace() const
    {
        return kind == BoxKind::Room || kind == BoxKind::Corridor || kind == BoxKind::Duct || kind == BoxKind::Pit ||
               kind == BoxKind::Skylight;
    }
};

/// The door that hangs in a frame. 1 to 3 are keycard doors: their colour, counted from 1.
namespace FrameTheme {
inline constexpr int Plain = 0, Jammed = 4, Sliding = 5;
}

} // namespace Korvane::Facility
