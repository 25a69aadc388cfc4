#pragma once
#include "engine/core/Component.h"
#include "engine/core/Math.h"
#include "engine/render/Camera.h"
#include "game/campaign/Guide.h"
#include "game/cockpit/HoloCanvas.h"
#include "game/cockpit/HoloMapExplorer.h"
#include "game/common/Korvane.h"

#include <string>
#include <vector>

namespace Korvane::Gameplay {

class PlayerVitals;
class SectorGate;
class VoxelDroneAI;

/// Shows the pilot where things are, as far as they were seen: on a disc at the cockpit's foot or on a map over the whole view.
/// Stands on the cockpit camera. Keys and looking around are in NavRadar.cpp, what is shown in NavRadarContacts.cpp, the two
/// views in NavRadarDisc.cpp and NavRadarMap.cpp.
class NavRadar : public Component {
public:
    enum class StoreyKind { Enemy, Objective, Key, Door };
    struct StoreyMark {
        StoreyKind kind;
        float height; ///< above the craft
        Color color;
    };

    // In units of the canvas's radar floor.
    static constexpr float Radius = 140;    ///< of the disc
    static constexpr float HalfWidth = 235; ///< as far as the ladder beside it reaches

    bool shown = true;                       ///< the disc
    bool fullScreen = false;                 ///< the map, in place of the disc
    float cornerRange = 64, fullRange = 130; ///< metres from the craft to the rim of the disc and of the map

    /// The cockpit tells each frame which way it leads the pilot.
    static void ReportWaypoint(const Goal& next);
    static Goal Objective(); ///< where the pilot is to go; none when there is nowhere
    static std::string ShortAnchorKeyLabel(const std::string& label);
    static void ResetStatics();

    // For the cockpit to call while it draws. Each does nothing while the other view is open.
    void DrawDisc(HoloCanvas& c);
    void DrawHoloMap(HoloCanvas& c, float top); ///< names stay below so many pixels
    /// Pixels down to where so many notices begin, or to where all end with 0. They stand over the disc.
    static float TopOfNotices(const HoloCanvas& c, size_t count);

    const std::vector<StoreyMark>& StoreyMarks(float shipY);
    static float StoreyAlpha(float metres);

protected:
    void Started() override;
    void Update() override;
    void Disabled() override;

private:
    /// The level from above, the craft in the middle with its nose up.
    struct Chart {
        Vec3 ship{0}, ahead{Forward}; ///< level, of unit length
        float range = 0;              ///< metres to the rim

        Vec2 Place(Vec3 world) const; ///< to the right and ahead; the rim is 1 away
        Vec3 World(Vec2 place) const;
    };
    enum class Symbol { Diamond, Triangle, Ring, Square, Slab };
    struct Contact {
        Vec3 at;
        Symbol symbol;
        float size; ///< half its height
        Color color;
        bool toRim = false; ///< shown there when it lies beyond
    };
    using Layer = HoloCanvas::Layer;

    void ReadInput();
    void UpdateEntitySpotting();
    Chart ChartOf(float range) const;

    static bool IsRecentlyScanned(const Component& c);
    static bool IsBoss(const VoxelDroneAI& ai);
    template <class T, class F> void EachSpotted(const std::vector<Ref<T>>& all, F&& visit) const;
    template <class F> void EachDrone(float shipY, float within, F&& visit) const;
    void FindDiscContacts();
    void FindMapContacts();

    static bool Place(const Chart& chart, const Contact& contact, Vec2& at);
    static void DrawSymbol(HoloCanvas& c, Symbol symbol, Vec2 at, float size, float width, Color color, Layer l);
    void DrawSlice(HoloCanvas& c, const Chart& chart, Layer l, Vec2 middle, float r, float alpha) const;
    Vec2 DrawStem(HoloCanvas& c, const Chart& chart, const Contact& contact, Vec2 place) const;
    void DrawObjectiveLabel(HoloCanvas& c, const Goal& objective, Vec2 at) const;
    void DrawStoreys(HoloCanvas& c, Vec2 middle, float half, Layer l);
    static float NewestNotice(const HoloCanvas& c);
    static void DrawCallouts(HoloCanvas& c, Vec2 newest, float step);
    void DrawMapFrame(HoloCanvas& c, float r, float jolt) const;
    void DrawKeyMarkers(HoloCanvas& c, const Chart& chart, float r, float top) const;

    Ref<Camera> cam;
    Ref<PlayerVitals> vitals;
    HoloMapExplorer explorer;
    std::shared_ptr<Texture> cachedSliceTex;
    Chart slice;                           ///< as it was when the texture was drawn
    float nextSliceAt = 0, nextSpotAt = 0; ///< unscaled
    bool autoVaultRangeApplied = false;
    std::vector<Contact> contacts;
    std::vector<StoreyMark> storeyMarks;
};

} // namespace Korvane::Gameplay
