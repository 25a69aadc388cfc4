/*
 * Holds the looks and hardness of the materials in one table that is built at compile time and
 * indexed by type. The hardness array and the least hardness are derived from it, so the rows are
 * the only place to edit. For backup power there are two scales: `BackupScale` dims how a lamp
 * itself looks, while `BackupSpill` dims what it throws into the air and falls back on the first
 * for types it doesn't list. `CreateNative` copies everything into a list, either at full power or
 * dimmed.
 */
#include "game/voxels/VoxelPalette.h"

#include <algorithm>

namespace Korvane::Voxels::VoxelPalette {

namespace {

using enum VoxelType;

// One row of the list below, filled by position, so the order of these fields is the order of its
// columns. Each row names its type, so rows may stand in any order; if a type had two, the later
// one would win.
struct Material {
    VoxelType type;
    float red, green, blue, smoothness;
    float lightRed, lightGreen, lightBlue, metallic;
    float hardness;
    // May be left out of a row, which then has no pattern.
    int pattern = PatternNone;
};

// clang-format off
constexpr Material Materials[] = {
    // type           colour                     smooth light                 metal  hardness, pattern
    {DarkRock,        0.2f, 0.19f, 0.18f,        0.15f, 0, 0, 0,              0,     1},
    {ReinforcedMetal, 0.42f, 0.44f, 0.48f,       0.55f, 0, 0, 0,              0.85f, 2.2f},
    {GlowingOre,      0.05f, 0.38f, 0.27f,       0.7f,  0.06f, 1.48f, 0.94f,  0,     0.9f},
    {Scorched,        0.06f, 0.05f, 0.045f,      0.1f,  0, 0, 0,              0,     0.8f},
    {RobotArmor,      0.62f, 0.46f, 0.1f,        0.45f, 0, 0, 0,              0.6f,  1.4f},
    {RobotCore,       0.62f, 0.12f, 1,           0.8f,  4.6f, 0.38f, 8.2f,    0,     0.8f},
    {Thruster,        0.2f, 0.3f, 0.4f,          0.7f,  0.22f, 1.35f, 5.4f,   0.5f,  1.2f},
    {CrystalCyan,     0.1f, 0.52f, 0.64f,        0.9f,  0.08f, 1.28f, 1.68f,  0,     0.6f},
    {CrystalViolet,   0.38f, 0.12f, 0.66f,       0.9f,  0.74f, 0.16f, 1.6f,   0,     0.6f},
    {CrystalAmber,    0.68f, 0.34f, 0.06f,       0.9f,  1.62f, 0.58f, 0.07f,  0,     0.6f},
    {Concrete,        0.3f, 0.3f, 0.31f,         0.18f, 0, 0, 0,              0,     1.1f},
    {PanelLight,      0.58f, 0.6f, 0.63f,        0.5f,  0, 0, 0,              0.3f,  0.72f},
    {PanelDark,       0.16f, 0.18f, 0.21f,       0.45f, 0, 0, 0,              0.45f, 1.45f},
    {HazardYellow,    0.88f, 0.6f, 0.04f,        0.4f,  0, 0, 0,              0.1f,  1.2f},
    {HazardBlack,     0.035f, 0.035f, 0.04f,     0.35f, 0, 0, 0,              0.1f,  1.2f},
    {LightPanel,      0.9f, 0.92f, 0.96f,        0.85f, 1.32f, 1.38f, 1.5f,   0,     0.6f, PatternAlertStrip},
    {Conduit,         0.06f, 0.38f, 0.42f,       0.8f,  0.06f, 1.28f, 1.22f,  0.2f,  0.7f},
    {AccentStrip,     0.68f, 0.24f, 0.05f,       0.7f,  1.46f, 0.34f, 0.06f,  0,     0.8f, PatternAlertStrip},
    {FloorPlate,      0.24f, 0.25f, 0.27f,       0.6f,  0, 0, 0,              0.7f,  1},
    {CrackedConcrete, 0.36f, 0.33f, 0.3f,        0.12f, 0, 0, 0,              0,     0.55f},
    {MonolithDark,    0.075f, 0.075f, 0.085f,    0.62f, 0, 0, 0,              0.75f, 1.2f},
    {MonolithSteel,   0.3f, 0.3f, 0.32f,         0.45f, 0, 0, 0,              0.6f,  1.3f},
    {LatticeAmber,    0.76f, 0.46f, 0.16f,       0.75f, 1.42f, 0.52f, 0.11f,  0,     0.8f},
    {SeamGold,        0.82f, 0.62f, 0.25f,       0.82f, 1.46f, 0.74f, 0.18f,  0.3f,  1},
    {CoreGlow,        0.88f, 0.92f, 0.98f,       0.9f,  1.26f, 1.56f, 1.86f,  0,     0.8f},
    {Obsidian,        0.0015f, 0.0018f, 0.0025f, 0.78f, 0, 0, 0,              0.2f,  1.3f},
    {Graphite,        0.008f, 0.0103f, 0.0144f,  0.4f,  0, 0, 0,              0.5f,  1.2f},
    {Slate,           0.063f, 0.09f, 0.133f,     0.25f, 0, 0, 0,              0.1f,  1.1f},
    {BasaltA,         0.05f, 0.044f, 0.042f,     0.18f, 0, 0, 0,              0,     1},
    {BasaltB,         0.085f, 0.072f, 0.064f,    0.14f, 0, 0, 0,              0,     0.95f},
    {SlitWhite,       0.92f, 0.94f, 0.98f,       0.88f, 1.48f, 1.54f, 1.65f,  0,     0.8f, PatternAlertStrip},
    {MistTeal,        0.06f, 0.3f, 0.32f,        0.75f, 0.08f, 1.22f, 1.14f,  0,     0.8f},
    {GirderOrange,    0.75f, 0.22f, 0.03f,       0.35f, 0, 0, 0,              0.6f,  1.3f},
    {ServerWall,      0.05f, 0.055f, 0.064f,     0.55f, 0, 0, 0,              0.6f,  1.1f, PatternServerWall},
    {DataCore,        0.36f, 0.21f, 0.05f,       0.75f, 1.08f, 0.58f, 0.12f,  0.2f,  0.8f, PatternDataCore},
    {TrimGold,        0.82f, 0.58f, 0.18f,       0.82f, 1.38f, 0.72f, 0.16f,  0.5f,  1},
    {TrimCyan,        0.06f, 0.46f, 0.54f,       0.82f, 0.08f, 1.28f, 1.52f,  0.2f,  0.8f},
    {RootWhite,       0.8f, 0.81f, 0.82f,        0.35f, 0.07f, 0.07f, 0.075f, 0,     0.9f},
    {SkyPanel,        0.94f, 0.87f, 0.77f,       0.65f, 1.55f, 1.28f, 0.88f,  0,     0.8f},
    {Charcoal,        0.06f, 0.064f, 0.072f,     0.35f, 0, 0, 0,              0.15f, 1.1f},
    {CoreSteel,       0.16f, 0.17f, 0.19f,       0.55f, 0, 0, 0,              0.7f,  1.3f},
    {SpawnerRed,      0.48f, 0.06f, 0.94f,       0.85f, 3.8f, 0.26f, 7.8f,    0,     0.8f},
    {SpireWindows,    0.03f, 0.032f, 0.038f,     0.45f, 0, 0, 0,              0.55f, 1.2f, PatternSpireWindows},
    {AnchorClamp,     0.05f, 0.052f, 0.058f,     0.5f,  0, 0, 0,              0.7f,  0.8f},
    {HullWhite,       0.76f, 0.78f, 0.82f,       0.64f, 0, 0, 0,              0.18f, 1.2f},
    {HullCrimson,     0.68f, 0.04f, 0.05f,       0.66f, 0, 0, 0,              0.28f, 1.2f},
    {ThrusterAmber,   1, 0.62f, 0.04f,           0.85f, 3.6f, 1.85f, 0.14f,   0.05f, 1.1f},
    {EmergencyLamp,   0.35f, 0.02f, 0.01f,       0.8f,  2.6f, 0.04f, 0.015f,  0,     0.6f, PatternBackupLamp},
    {PilotGreen,      0.05f, 0.6f, 0.2f,         0.9f,  0.06f, 2.3f, 0.1f,    0,     1.2f},
    {DroneFrame,      0.02f, 0.022f, 0.03f,      0.5f,  0, 0, 0,              0.8f,  1.2f},
    {PilotLens,       0.02f, 0.22f, 0.06f,       0.95f, 0.02f, 1.05f, 0.16f,  0,     1.2f},
    {HazardLit,       0.88f, 0.6f, 0.04f,        0.4f,  0.34f, 0.21f, 0.008f, 0.1f,  1.2f},
    {Bedrock,         0.03f, 0.022f, 0.018f,     0.08f, 0, 0, 0,              0,     1000},
    {HallLight,       0.9f, 0.85f, 0.7f,         0.3f,  2.6f, 2.2f, 1.5f,     0,     0.8f},
    {Leaf,            0.022f, 0.075f, 0.026f,    0.15f, 0, 0, 0,              0,     0.6f},
    {LeafLit,         0.05f, 0.17f, 0.05f,       0.2f,  0.03f, 0.26f, 0.05f,  0,     0.6f},
    {Trunk,           0.1f, 0.07f, 0.045f,       0.1f,  0, 0, 0,              0,     0.9f},
    {Moss,            0.03f, 0.06f, 0.024f,      0.1f,  0, 0, 0,              0,     0.6f},
    {GrowLight,       1, 0.95f, 0.8f,            0.3f,  3.2f, 2.6f, 1.6f,     0,     0.7f},
    {Water,           0.02f, 0.1f, 0.12f,        0.9f,  0.02f, 0.45f, 0.5f,   0,     1},
    {Brain,           0.62f, 0.42f, 0.4f,        0.55f, 0.2f, 0.1f, 0.09f,    0,     0.6f},
    {BrainFold,       0.3f, 0.15f, 0.16f,        0.5f,  0.05f, 0.02f, 0.02f,  0,     0.6f},
};
// clang-format on

constexpr std::array<VoxelPaletteEntry, 256> BuildTable()
{
    // Types without a row keep the default entry.
    std::array<VoxelPaletteEntry, 256> table{};
    for (const Material& m : Materials)
        table[static_cast<size_t>(m.type)] = {.albedo = {m.red, m.green, m.blue, m.smoothness},
                                              .emission = {m.lightRed, m.lightGreen, m.lightBlue, m.metallic},
                                              .hardness = m.hardness,
                                              .pattern = static_cast<float>(m.pattern)};
    // The same stuff in another state: only the shader tells them apart.
    const auto likeness = [&](VoxelType of, VoxelType type, int pattern) {
        // Copies light and hardness as well, so a change to the source's row reaches its likeness.
        // This has to run after the loop above, or it would copy an entry that isn't filled yet.
        table[static_cast<size_t>(type)] = table[static_cast<size_t>(of)];
        table[static_cast<size_t>(type)].pattern = static_cast<float>(pattern);
    };
    likeness(EmergencyLamp, FaultyLamp, PatternFaultyLamp);
    likeness(GlowingOre, FuelMistGreen, PatternPlasmaMist);
    likeness(TrimCyan, FuelMistCyan, PatternPlasmaMist);
    return table;
}
// Being a constant expression, the table is complete before any code runs, and the arrays below
// can be computed from it at compile time.
constexpr auto Table = BuildTable();

constexpr std::array<float, 256> BuildHardness()
{
    std::array<float, 256> hardness{};
    for (size_t i = 0; i < Table.size(); ++i)
        hardness[i] = Table[i].hardness;
    return hardness;
}

constexpr float ComputeMinHardness()
{
    // Entries with a hardness of 0 are passed over, as they would always be the least. With the
    // present rows the result is the 0.55 of `CrackedConcrete`; whatever the rows say, it stays
    // between 0.1 and 1.
    float least = 1;
    for (const VoxelPaletteEntry& entry : Table)
        if (entry.hardness > 0)
            least = std::min(least, entry.hardness);
    return std::max(least, 0.1f);
}

} // namespace

// Both are set at compile time, so initialisers in other files can read them without depending on
// the order in which files are initialised.
constinit const std::array<float, 256> Hardness = BuildHardness();
constinit const float MinHardness = ComputeMinHardness();

// Returns a copy, which `GetBackup` can change without touching the table.
VoxelPaletteEntry Get(VoxelType t) { return Table[static_cast<size_t>(t)]; }

VoxelPaletteEntry GetBackup(VoxelType t)
{
    VoxelPaletteEntry entry = Get(t);
    // Only the three light channels are scaled. w holds how metallic the material is, and that
    // doesn't change with the power.
    entry.emission = Vec4(Vec3(entry.emission) * BackupScale(t), entry.emission.w);
    return entry;
}

// How much of its own glow a material keeps on backup power; 1 for whatever isn't listed. A
// `LightPanel` drops from 1.5 to 0.045 in its brightest channel.
float BackupScale(VoxelType t)
{
    switch (t) {
    case LightPanel:
    case SlitWhite: return 0.03f; // the big panels nearly go dark
    case GlowingOre:
    case Conduit:
    case AccentStrip:
    case LatticeAmber:
    case MistTeal:
    case TrimGold:
    case TrimCyan:
    case FuelMistGreen:
    case FuelMistCyan: {
        const Vec4 light = Get(t).emission;
        // Brings the brightest channel to exactly `BatteryPeak`, whatever it was before, and keeps
        // the hue because all channels share the factor. A type added to these cases needs some
        // emission, or this divides by zero.
        return BatteryPeak / std::max({light.x, light.y, light.z});
    }
    default: return 1;
    }
}

// Fixed shares instead of a common peak, so that these lights still reach the air around them.
// `LatticeAmber` goes from 1.42 to 0.57 and `Conduit` from 1.28 to 0.83, both above the 0.15 under
// which `BuildGiPalette` drops a material. The big panels get their 0.03 through the default and
// fall below it.
float BackupSpill(VoxelType t)
{
    switch (t) {
    case GlowingOre:
    case LatticeAmber:
    case MistTeal:
    case TrimGold:
    case TrimCyan:
    case FuelMistGreen:
    case FuelMistCyan: return 0.4f;
    case Conduit:
    case AccentStrip: return 0.65f;
    default: return BackupScale(t);
    }
}

// `BuildGiPalette` leaves the spill of these two as it is, while that of other emitters follows
// `BounceScale()`.
bool IsUlmecPurple(VoxelType t) { return t == RobotCore || t == SpawnerRed; }

bool IsCrystal(VoxelType t) { return t == CrystalCyan || t == CrystalViolet || t == CrystalAmber; }

// A new material doesn't break until it is listed. `FaultyLamp` needs its own case beside
// `EmergencyLamp`, since a likeness shares only the table entry and is a different type here.
bool BreaksInSolidZone(VoxelType t)
{
    switch (t) {
    case LightPanel:
    case CoreGlow:
    case SlitWhite:
    case EmergencyLamp:
    case FaultyLamp:
    case HallLight:
    case Leaf:
    case LeafLit:
    case Trunk:
    case GrowLight:
    case Water: return true;
    default: return false;
    }
}

std::vector<VoxelPaletteEntry> CreateNative(bool backupPower)
{
    std::vector<VoxelPaletteEntry> entries(256); // any byte finds one
    // The dimmed entries already contain `BackupScale`. `BuildGiPalette` applies a scale of its
    // own when asked for backup power, so giving it these as well would dim the light twice.
    for (int i = 0; i < Count; ++i)
        entries[i] = backupPower ? GetBackup(static_cast<VoxelType>(i)) : Get(static_cast<VoxelType>(i));
    return entries;
}

// Alpha is set to 1 in both, because w of the entries holds smoothness or metallic and not
// opacity. Emission may go far beyond 1, like the 8.2 in the blue of `RobotCore`.
Color Albedo(VoxelType t) { return Color(Vec3(Get(t).albedo), 1); }
Color Emission(VoxelType t) { return Color(Vec3(Get(t).emission), 1); }

} // namespace Korvane::Voxels::VoxelPalette
