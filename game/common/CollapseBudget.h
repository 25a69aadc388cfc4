#pragma once

namespace Korvane::Gameplay {

/// The time that falling things may take. All collapses together build a few pieces a frame; each may always build its first, so
/// that none stalls.
namespace CollapseBudget {

inline constexpr double FrameBudgetMs = 2.6;
inline constexpr int MaxPiecesPerFrame = 2;

/// Something huge is coming down: blasts and fragments get half of their usual budget.
bool IsHeavyCollapseActive();
/// Whether a caller that has built so many pieces in its present step may build another.
bool CanBuildMore(int builtInCurrentStep);
/// A piece costs more than its faces: count in what makes its body, too.
void RecordBuild(double elapsedMs, int count = 1);
int BuiltThisFrame();
/// Usually a slow moment delays rubble. Tests count pieces alone and wait for plans, so that a fight repeats however busy the
/// machine is.
inline bool CountsTime = true;
double Milliseconds(); ///< to measure with what a piece costs
void ResetStatics();

/// Held by a set piece from its beginning until all has fallen.
class Heavy {
public:
    Heavy();
    ~Heavy() { End(); }
    Heavy(const Heavy&) = delete;
    void End();

private:
    bool running = true;
};

} // namespace CollapseBudget
} // namespace Korvane::Gameplay
