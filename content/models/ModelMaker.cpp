#include "content/models/ModelMaker.h"

#include "content/models/Models.h"
#include "engine/jobs/Jobs.h"
#include "game/voxels/VoxelStampLoader.h"

#include <fstream>

namespace Korvane::Content {

namespace {

constexpr struct {
    const char* name;
    VoxelModel (*build)();
} Models[] = {
    {"player_ship", PlayerShip},
    {"player_dropship", PlayerDropship},
    {"ulmec_t1_scout", UlmecScout},
    {"ulmec_t2_stalker", UlmecStalker},
    {"ulmec_t3_sentinel", UlmecSentinel},
    {"ulmec_t4_archon", UlmecArchon},
    {"ulmec_fusion_boss", UlmecFusionBoss},
    {"ulmec_hive_mother", UlmecHiveMother},
    {"water_pump_tower", WaterPumpTower},
    {"fusion_spire", FusionSpire},
    {"fusion_core_2", FusionTurbine},
    {"fusion_core_final", FusionCradle},
};

/// Little-endian, as the loader reads it.
class StampFile {
public:
    explicit StampFile(const VoxelStamp& stamp)
    {
        constexpr uint16_t Version = 1, Reserved = 0;
        Text("KVN1");
        Put(Version);
        Put(Reserved);
        Put(stamp.dims);
        Put(stamp.voxelSize);
        Put(stamp.origin);
        PutRuns(stamp.voxels);
        Put(static_cast<int32_t>(stamp.markers.size()));
        for (const VoxelStamp::Marker& marker : stamp.markers) {
            Put(static_cast<uint8_t>(marker.name.size()));
            Text(marker.name);
            Put(marker.position);
        }
    }
    std::vector<std::byte> bytes;

private:
    template <class T> void Put(const T& value)
    {
        const auto raw = std::as_bytes(std::span(&value, 1));
        bytes.insert(bytes.end(), raw.begin(), raw.end());
    }
    void Text(std::string_view text)
    {
        for (const char letter : text)
            Put(letter);
    }
    void PutRuns(const std::vector<uint8_t>& cells)
    {
        std::vector<std::pair<uint16_t, uint8_t>> runs;
        for (const uint8_t cell : cells)
            if (!runs.empty() && runs.back().second == cell && runs.back().first < UINT16_MAX)
                ++runs.back().first;
            else
                runs.emplace_back(1, cell);
        Put(static_cast<int32_t>(runs.size()));
        for (const auto& [length, type] : runs) {
            Put(length);
            Put(type);
        }
    }
};

} // namespace

void MakeModels(const std::filesystem::path& folder)
{
    const std::filesystem::path stamps = folder / "Stamps";
    std::filesystem::create_directories(stamps);
    Engine::Jobs::For(static_cast<int>(std::size(Models)), 1, [&](int i) {
        const VoxelStamp stamp = Models[i].build().Stamp();
        const StampFile file(stamp);
        if (Voxels::VoxelStampLoader::Parse(file.bytes).voxels != stamp.voxels)
            throw std::runtime_error(fmt::format("the model {} comes back changed", Models[i].name));
        std::ofstream out(stamps / (std::string(Models[i].name) + ".kvn"), std::ios::binary);
        out.write(reinterpret_cast<const char*>(file.bytes.data()), static_cast<std::streamsize>(file.bytes.size()));
        if (!out.flush())
            throw std::runtime_error(fmt::format("the model {} could not be written", Models[i].name));
    });
}

} // namespace Korvane::Content
