#include "game/collapse/SectionPlan.h"

#include "engine/core/Angles.h"
#include "engine/core/Noise.h"
#include "engine/core/Transform.h"
#include "game/voxels/VoxelWorld.h"

namespace Korvane::Gameplay {
namespace {

using Section = SectionPlan::Section;

/// How far the seams rise, the same all along a column of cells.
class Seams {
public:
    Seams(const SectionPlan::Structure& structure, const std::function<float(float)>& rise)
        : width(structure.dims.x), centre(structure.centre), wave(rise), offsets(structure.dims.x * structure.dims.z, NAN)
    {
    }
    float At(Int3 cell, Vec3 place)
    {
        float& offset = offsets[cell.x + width * cell.z];
        if (std::isnan(offset))
            offset = wave(Atan2(place.z - centre.z, place.x - centre.x));
        return offset;
    }

private:
    int width;
    Vec3 centre;
    const std::function<float(float)>& wave;
    std::vector<float> offsets;
};

/// Some of the cells on its upper and lower face, but none between the sections: nobody sees those yet.
void ChooseSparks(Section& section, bool foot, float fromY, const std::vector<Vec3>& places,
                  const std::function<bool(Int3)>& isIn, Random& random)
{
    for (size_t i = 0; i < section.cells.size(); ++i)
        if (random.Value() < 0.02f && (foot || places[i].y >= fromY) &&
            (!isIn(section.cells[i] + Int3{0, 1, 0}) || !isIn(section.cells[i] - Int3{0, 1, 0})))
            section.seam.push_back(places[i]);
}

} // namespace

std::shared_ptr<const SectionPlan::Structure> SectionPlan::Structure::Copy(Voxels::VoxelWorld& world, Vec3 centre)
{
    const std::span<const uint8_t> cells = world.VoxelData();
    return std::make_shared<Structure>(
        Structure{{cells.begin(), cells.end()}, world.Dims, world.VoxelSize(), world.Pose().ToWorld(), centre});
}

SectionPlan SectionPlan::Make(const Structure& structure, uint64_t seed)
{
    constexpr float FootShare = 0.28f, StoreyHeight = 5; // of the lowest section; about that of the others, in metres
    return Cut(structure, seed, [](float height) {
        const float foot = FootShare * height;
        const int count = std::clamp(Round(height / StoreyHeight), 4, 6);
        const float storey = std::max((height - foot) / static_cast<float>(count - 1), 1e-3f);
        return Rule{
            .count = count,
            .section = [=](float above) { return above <= foot ? 0 : std::min(count - 1, Floor((above - foot) / storey) + 1); },
            .wave = [](float angle) { return Noise::Perlin(angle * 2.2f + 9, 0.5f) * 1.8f - 0.9f; },
            .cellsAPiece = 650,
            .fewest = 3,
            .most = 9,
            .jagged = 3,
            .cubes = 60,
        };
    });
}

SectionPlan SectionPlan::Cut(const Structure& structure, uint64_t seed, const std::function<Rule(float height)>& ruleFor)
{
    const Wreckage::Cells all = Wreckage::Solid(structure.cells, structure.dims);
    SectionPlan plan;
    if (all.empty())
        return plan;
    std::vector<Vec3> places;
    places.reserve(all.size());
    for (const Int3 cell : all) {
        places.emplace_back(structure.toWorld * Vec4((Vec3(cell) + 0.5f) * structure.voxelSize, 1));
        plan.minY = std::min(plan.minY, places.back().y);
        plan.maxY = std::max(plan.maxY, places.back().y);
    }

    const Rule rule = ruleFor(plan.maxY - plan.minY);
    const int count = rule.count;
    std::vector<Section> bands(count);
    std::vector<std::vector<Vec3>> placesOf(count);
    std::vector<int8_t> bandOf(structure.cells.size(), -1);
    const auto index = [&](Int3 c) { return c.x + static_cast<size_t>(structure.dims.x) * (c.y + structure.dims.y * c.z); };
    Seams seams(structure, rule.wave);
    for (size_t i = 0; i < all.size(); ++i) {
        const float above = places[i].y - plan.minY + seams.At(all[i], places[i]);
        const int band = rule.section(above);
        bandOf[index(all[i])] = static_cast<int8_t>(band);
        bands[band].cells.push_back(all[i]);
        placesOf[band].push_back(places[i]);
    }

    std::vector<Wreckage::Cells> edges = Wreckage::TornEdges(bandOf, structure.dims, count);
    Random random(seed);
    for (int band = 0; band < count; ++band) {
        Section& section = bands[band];
        if (section.cells.empty())
            continue;
        section.origin = Wreckage::Corner(section.cells);
        glm::dvec3 sum{0};
        for (size_t i = 0; i < section.cells.size(); ++i) {
            section.box.Add(placesOf[band][i]);
            sum += placesOf[band][i];
        }
        section.centre = sum / static_cast<double>(section.cells.size());
        const auto isIn = [&](Int3 c) { return c.y >= 0 && c.y < structure.dims.y && bandOf[index(c)] == band; };
        ChooseSparks(section, plan.sections.empty(), plan.maxY - 2, placesOf[band], isIn, random);
        section.edge = std::move(edges[band]);
        const int pieces = std::clamp(static_cast<int>(section.cells.size()) / rule.cellsAPiece, rule.fewest, rule.most);
        section.pieces = Wreckage::Split(
            section.cells, pieces, rule.jagged, rule.cubes, random, [&](Int3 c) { section.loose.push_back(c); }, rule.inBlocks);
        plan.sections.push_back(std::move(section));
    }
    return plan;
}

} // namespace Korvane::Gameplay
