#include "game/run/StoredSector.h"

namespace Korvane::Gameplay {
namespace {

using RunText::Reader, RunText::Writer;
using CutCells = decltype(SectorMemory::severedClampCells);

/// What is remembered by name alone.
constexpr std::pair<std::string_view, std::set<std::string> SectorMemory::*> Names[] = {
    {"shard", &SectorMemory::collectedIds},  {"door", &SectorMemory::unlockedDoors},
    {"boss", &SectorMemory::defeatedBosses}, {"gate", &SectorMemory::deactivatedGates},
    {"enemy", &SectorMemory::killedEnemies}, {"spawner", &SectorMemory::destroyedSpawners},
};

/// Thousands of them, most side by side: a line tells where a row begins and how long it is.
void WriteCuts(const CutCells& cells, Writer& out)
{
    for (auto cell = cells.begin(); cell != cells.end();) {
        const auto [x, y, z] = *cell;
        int length = 0;
        while (cell != cells.end() && *cell == std::tuple{x, y, z + length})
            ++cell, ++length;
        out.Line("cut", x, y, z, length);
    }
}

void ReadCuts(Reader& line, CutCells& cells)
{
    constexpr int Most = 2000; // cells that a spire has each way
    int x = 0, y = 0, z = 0, length = 0;
    if (line.Get(x, 0, Most) && line.Get(y, 0, Most) && line.Get(z, 0, Most) && line.Get(length, 1, Most))
        for (int i = 0; i < length; ++i)
            cells.emplace(x, y, z + i);
}

} // namespace

void StoredSector::Write(const SectorMemory& sector, Writer& out)
{
    for (const auto& [what, names] : Names)
        for (const std::string& name : sector.*names)
            out.Line(what, name);
    for (const auto& [scene, seed] : sector.sceneSeeds)
        out.Line("level", seed, scene);
    for (const auto& spark : sector.sparks)
        out.Line("spark", spark->position, static_cast<const LeftBehind&>(*spark));
    for (const KeycardColor color : sector.keycards)
        out.Line("keycard", static_cast<int>(color));
    for (const int key : sector.anchorKeysHeld)
        out.Line("anchor", key);
    for (const int key : sector.anchorKeysSeated)
        out.Line("seated", key);
    for (const int socket : sector.anchorSocketsLocked)
        out.Line("socket", socket);
    WriteCuts(sector.severedClampCells, out);
}

void StoredSector::ReadLine(std::string_view what, Reader& line, SectorMemory& sector)
{
    constexpr int Clamps = 4, Largest = std::numeric_limits<int>::max();
    int number = 0;
    std::string name;
    if (const auto list = std::ranges::find(Names, what, [](const auto& kind) { return kind.first; }); list != std::end(Names)) {
        if (line.Get(name))
            (sector.*list->second).insert(name);
    } else if (what == "level" && line.Get(number, 1, Largest) && line.Get(name)) {
        sector.sceneSeeds[name] = number;
    } else if (SparkRecord spark; what == "spark" && line.Get(spark.position) && line.Get(spark)) {
        sector.sparks.push_back(std::make_shared<SparkRecord>(spark));
    } else if (what == "keycard" && line.Get(number, 0, static_cast<int>(KeycardColor::Gold))) {
        sector.keycards.insert(static_cast<KeycardColor>(number));
    } else if (what == "anchor" && line.Get(number, 0, Clamps - 1)) {
        sector.anchorKeysHeld.insert(number);
    } else if (what == "seated" && line.Get(number, 0, Clamps - 1)) {
        sector.anchorKeysSeated.insert(number);
    } else if (what == "socket" && line.Get(number, 0, Clamps - 1)) {
        sector.anchorSocketsLocked.insert(number);
    } else if (what == "cut") {
        ReadCuts(line, sector.severedClampCells);
    }
}

/// A key that sits in no socket is held, or it would be lost for good.
void StoredSector::Mend(SectorMemory& sector)
{
    while (sector.anchorKeysSeated.size() > sector.anchorSocketsLocked.size()) {
        const auto key = sector.anchorKeysSeated.begin();
        sector.anchorKeysHeld.insert(*key);
        sector.anchorKeysSeated.erase(key);
    }
}

} // namespace Korvane::Gameplay
