#pragma once
#include "engine/core/Component.h"
#include "game/cockpit/WelcomeSplash.h"

#include <array>
#include <functional>

namespace Korvane::Controls {
struct PadState;
}

namespace Korvane::Gameplay {

/// The start and pause menu of campaign levels. While it is open, game time and sound stand still, and all other code leaves the
/// pilot's input alone (`Korvane::Focus`). What it does is in WelcomeScreen.cpp, how it looks in WelcomeScreenPage.cpp.
class WelcomeScreen : public Component {
public:
    enum class MenuItem { Planet1, Planet2, Planet3, NewPlanet, Easy, Medium, Hard, Launch };

    /// Opens the menu of matches; without it there is no button for them.
    static inline std::function<void()> OpenMatchMenu;

    bool showOnStart = false;          ///< with the title picture, once in a run of the program
    MenuItem Focus = MenuItem::Launch; ///< where the pad's cursor is

    static bool IsOpen();
    static Rect RectOf(MenuItem item);
    static void ResetStatics();

    void Show(); ///< not during a match
    void Close();
    static void CloseCurrent();
    void Resume(); ///< back to flying
    bool IsSplashActive() const { return splash.IsActive(); }
    void SkipSplashToTransition() { splash.Skip(); }

protected:
    void Started() override;
    void Update() override;
    void Disabled() override;
    void Gui() override;

private:
    static constexpr int Planets = 3, Modes = 3;
    // On a phone they are larger, and lie where its page has them.
    static Rect LaunchButton();
    static Rect MultiplayerButton();
    static Rect QuitButton();
    static Rect NewPlanetButton();
    static Rect PlanetButton(int planet); ///< 1..3
    static Rect ModeButton(int mode);
    static bool InHub();
    static bool OnGeneratedPlanet();

    void LoadArt();
    void WatchSplash();
    bool ReadPad(); ///< this and the next: true when it has done something that ends the frame
    bool ReadKeys();
    void ReadPointer();
    Int2 PadStep(const Controls::PadState& pad);
    void Navigate(Int2 step);
    void Activate();
    bool Pick(int planet);
    void GoToPlanet(int planetSeed, int campaignPlanet);

    void DrawHeader() const;
    void DrawPlanets() const;
    void DrawArt() const;
    void DrawMission() const;
    void DrawControls() const;
    void DrawMouse() const;
    void DrawTouchHelp() const;
    void DrawFooter() const;

    static bool shownThisSession;

    MenuSheet sheet;
    WelcomeSplash splash;
    std::array<std::shared_ptr<Texture>, 3> art;
    float timeScaleBefore = 1;
    bool pressedLaunch = false; ///< the button went down there
    int armed = -1;             ///< a planet waits for its second press: 0 a new one, 1..3 of the campaign
    float armedAt = 0;          ///< unscaled time
    Int2 stickHeld{0};
    float stickRepeat = 0;   ///< unscaled time
    bool stickWaits = false; ///< it was held before the menu came
};

} // namespace Korvane::Gameplay
