#pragma once
#include "engine/core/Math.h"
#include "game/common/Korvane.h"

#include <array>
#include <cstdint>
#include <vector>

namespace Korvane::Voxels {

/// The material of a cell: one byte, 0 is empty.
// clang-format off
enum class VoxelType : uint8_t {
    Air, DarkRock, ReinforcedMetal, GlowingOre, Scorched, RobotArmor, RobotCore, Thruster, CrystalCyan, CrystalViolet,
    CrystalAmber, Concrete, PanelLight, PanelDark, HazardYellow, HazardBlack, LightPanel, Conduit, AccentStrip, FloorPlate,
    CrackedConcrete, MonolithDark, MonolithSteel, LatticeAmber, SeamGold, CoreGlow, Obsidian, Graphite, Slate, BasaltA,
    BasaltB, SlitWhite, MistTeal, GirderOrange, ServerWall, DataCore, TrimGold, TrimCyan, RootWhite, SkyPanel,
    Charcoal, CoreSteel, SpawnerRed, SpireWindows, AnchorClamp, HullWhite, HullCrimson, ThrusterAmber, EmergencyLamp, FaultyLamp,
    PilotGreen, DroneFrame, PilotLens, HazardLit, FuelMistGreen, FuelMistCyan, Bedrock, HallLight, Leaf, LeafLit,
    Trunk, Moss, GrowLight, Water, Brain, BrainFold
};
// clang-format on

/// How a material looks and how hard it is.
struct VoxelPaletteEntry {
    Vec4 albedo{0};   ///< w: smoothness
    Vec4 emission{0}; ///< may exceed 1; w: metallic
    float hardness = 0;
    float pattern = 0; ///< the shader's surface pattern, 0..7
    bool operator==(const VoxelPaletteEntry&) const = default;
};

/// The one table of materials. Nothing changes it at run time.
namespace VoxelPalette {

inline constexpr int Count = 66;
inline constexpr int PatternNone = 0, PatternServerWall = 1, PatternDataCore = 2, PatternSpireWindows = 3, PatternAlertStrip = 4,
                     PatternFaultyLamp = 5, PatternBackupLamp = 6, PatternPlasmaMist = 7;
inline constexpr float CoolSeconds = 2.6f; ///< a fully hot cell is cold after this
inline constexpr float BatteryPeak = 1.2f; ///< brightest channel of a trim on backup power
inline constexpr Vec3 HeatColor{3.2f, 0.512f, 0.064f};

extern const std::array<float, 256> Hardness; ///< by type byte, so that any byte indexes it
extern const float MinHardness;               ///< bounds how far a shot of given power reaches

VoxelPaletteEntry Get(VoxelType t);
VoxelPaletteEntry GetBackup(VoxelType t);
float BackupScale(VoxelType t);
float BackupSpill(VoxelType t);
bool IsUlmecPurple(VoxelType t);
bool IsCrystal(VoxelType t);
bool BreaksInSolidZone(VoxelType t);
/// All entries, for jobs to read.
std::vector<VoxelPaletteEntry> CreateNative(bool backupPower);
Color Albedo(VoxelType t);
Color Emission(VoxelType t);

} // namespace VoxelPalette
} // namespace Korvane::Voxels
