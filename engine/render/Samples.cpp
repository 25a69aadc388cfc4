/*
 * Builds small rehearsal frames for the programs that a scene needs, or may need soon, so that
 * they can be compiled ahead of time. LikelyThings first boils renderers, loose meshes and the
 * shaders in use down to one thing for each shader and name. Samples takes that list with the
 * current frame, and SampleWriter writes a frame for each name that the Rehearsal still needs and
 * that it hasn't written yet. Names thus decide what is compiled: whatever leads to another
 * program must show in the name, or its sample is dropped as a duplicate.
 */
#include "engine/render/Samples.h"

#include "engine/render/CellRenderer.h"
#include "engine/render/gl/CellPainter.h"
#include "engine/render/gl/GraphicsDevice.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/ShaderFile.h"

#include <set>

namespace Engine {
namespace {

using Shape = DrawBatch::Shape;
using Queue = ShaderFile::Queue;

constexpr Int2 Size{150, 90}; ///< neither halves nor quarters of it are powers of two, which would ask for other programs

bool HasShadows(const FrameDescription& frame)
{
    // ShadowPlan publishes this value as one lamp number for each map, with 0 where a map has no
    // lamp. A single other number therefore means shadows; a frame without the value has none.
    for (const ValueDescription& value : frame.globals)
        if (value.name == ValueName("ShadowLamps"))
            return std::any_of(&frame.numbers[value.first], &frame.numbers[value.first] + value.count,
                               [](float lamp) { return lamp != 0; });
    return false;
}

/// Writes samples under the light and in the air of one frame.
class SampleWriter {
public:
    // Both arguments are kept by reference and must outlive the writer.
    SampleWriter(const FrameDescription& like, const Rehearsal& rehearsal)
        : like(like), rehearsal(rehearsal),
          suns(std::ranges::count(like.lamps, LampDescription::Kind::Sun, &LampDescription::kind))
    {
    }

    /// `add` gets the writer and the picture, whose last view is a camera's; none where it is compiled.
    template <class F> Rehearsal::Sample* Write(const ShaderFile* shader, const std::string& what, F&& add)
    {
        const std::string name = Name(shader) + what;
        // The name is put into the set only if it is needed. A repeated one gives null, so callers
        // may ask for the same program again.
        if (!rehearsal.IsNeeded(name) || !names.insert(name).second)
            return nullptr;
        Rehearsal::Sample& sample = made.emplace_back();
        sample.name = name;
        FrameDescription& frame = sample.frame;
        frame.size = Size;
        frame.around = like.around;
        frame.lamps = like.lamps;
        frame.bloom = false; // and no other passes over the whole picture, which would be compiled by all threads at once
        // With shadows, the first view is a shadow map and the last the camera's. Without them,
        // one view is first and last at once and stays a camera's.
        frame.views.resize(hasShadows ? 2 : 1);
        frame.views.front().castersOnly = hasShadows;
        frame.views.back().clear = Camera::Clear::Sky;
        static uint32_t window = 0; // counts down from the largest number: whatever a sample needs travels with it
        FrameWriter writer;
        writer.Begin(frame, nullptr, --window);
        add(writer, frame);
        writer.WriteViews();
        writer.WriteGlobals();
        // Points into `made`, so it holds only until the next Write, which may move the samples.
        return &sample;
    }

    bool hasShadows = false;
    std::vector<Rehearsal::Sample> made;

private:
    /// Names a shader together with all that this frame asks of it.
    std::string Name(const ShaderFile* shader) const
    {
        if (!shader)
            return "";
        std::string name = shader->name + " " + GraphicsDevice::Whens(*shader, like);
        std::ranges::replace(name, '\n', ' ');
        // Suns and shadows count for lit shaders alone: with one sun and shadows, "1 suns,
        // shadows, " is appended. An unlit shader keeps its name when shadows are switched on, so
        // a second round adds no sample for it.
        return shader->lit ? fmt::format("{}{} suns{}, ", name, suns, hasShadows ? ", shadows" : "") : name;
    }

    const FrameDescription& like;
    const Rehearsal& rehearsal;
    ptrdiff_t suns;
    std::set<std::string> names;
};

} // namespace

Drawable LikelyThing::Unseen(int view) const
{
    // A matrix of zeros takes all corners to one point, so no triangle has an area to fill. It is
    // static because the drawable keeps its address.
    static constexpr Mat4 Nowhere{0};
    return {.shape = shape,
            .material = material.get(),
            .casts = true,
            .lamps = lamps,
            .onlyView = view,
            .mesh = mesh.get(),
            .pose = &Nowhere};
}

std::string LikelyThing::Name() const
{
    // Vertex fields are part of the name with attribute, type and offset, so two meshes share a
    // sample only if their layouts agree. The material must not be null; LikelyThings drops things
    // without one.
    std::string name = shape == Shape::Line ? "line" : shape == Shape::Sprite ? "particle" : "mesh";
    if (mesh)
        for (const Mesh::Field& field : mesh->Layout())
            name += fmt::format(" {}:{}:{}", static_cast<int>(field.attribute), static_cast<int>(field.type), field.offset);
    bool hasTexture = false;
    material->Values().Each([&](ValueName, const ShaderValues::Value& value) {
        hasTexture |= std::holds_alternative<std::shared_ptr<Texture>>(value);
    });
    return name + (hasTexture ? " with texture" : "") + (lamps ? " under lamps" : "");
}

std::vector<LikelyThing> LikelyThings(std::vector<LikelyThing> loose)
{
    std::vector<LikelyThing> things;
    std::set<std::pair<const ShaderFile*, const Mesh*>> seen;
    std::set<std::pair<const ShaderFile*, std::string>> kinds;
    std::set<const ShaderFile*> ofMeshes;
    const auto add = [&](LikelyThing thing) {
        const ShaderFile* shader = thing.material ? thing.material->File() : nullptr;
        // Things without a mesh skip the test for repeats here and are sifted by name below. Empty
        // meshes are dropped before they enter `seen`.
        if (!shader || (thing.mesh && (thing.mesh->IndexCount() == 0 || !seen.insert({shader, thing.mesh.get()}).second)))
            return;
        if (thing.mesh)
            ofMeshes.insert(shader);
        // A lit shader gives up to two entries, without and with lamps; an unlit one only the
        // first. The flag is set before Name is called, since the name tells them apart.
        for (const bool lamps : {false, true}) {
            thing.lamps = lamps;
            if ((!lamps || shader->lit) && kinds.insert({shader, thing.Name()}).second)
                things.push_back(thing);
        }
    };
    for (const Renderer* renderer : Renderer::All()) // those that sleep may wake
        if (const auto* one = dynamic_cast<const MeshRenderer*>(renderer))
            add({one->material, one->mesh});
    for (LikelyThing& thing : loose)
        add(std::move(thing));
    // Walks a copy, so whatever Material::Create does to the list in use can't upset the loop.
    for (const ShaderFile* shader : std::vector(Material::ShadersInUse())) {
        const std::shared_ptr<Material> sample = Material::Create(shader->name, "Sample");
        // No mesh is known for this shader, so a cube stands in for those that may come.
        if (!ofMeshes.contains(shader))
            add({sample, Mesh::Cube()});
        if (shader->queue != Queue::Opaque && shader->queue != Queue::Overlay)
            for (const Shape shape : {Shape::Line, Shape::Sprite})
                add({sample, nullptr, shape});
    }
    return things;
}

std::vector<Rehearsal::Sample> Samples(const FrameDescription& frame, std::span<const LikelyThing> things,
                                       const Rehearsal& rehearsal)
{
    SampleWriter samples(frame, rehearsal);
    const auto nothing = [](FrameWriter&, FrameDescription&) {};
    std::set<const ShaderFile*> ofCells;
    for (const Renderer* renderer : Renderer::All())
        if (dynamic_cast<const CellRenderer*>(renderer) && renderer->material && renderer->material->File())
            ofCells.insert(renderer->material->File());
    const auto addThings = [&] {
        // Counts down from RecipesFound - 1 to 0: of three recipes, 2 comes first, then 1 and 0.
        for (const ShaderFile* shader : ofCells)
            for (int recipe = CellPainter::RecipesFound; recipe-- > 0;) // the last ones take longest
                if (Rehearsal::Sample* sample = samples.Write(shader, fmt::format("cells {}", recipe), nothing)) {
                    sample->cells = shader;
                    sample->recipe = recipe;
                }
        // Each thing goes into all views of its sample, so that the shadow map's drawing is
        // rehearsed along with the camera's.
        for (const LikelyThing& thing : things)
            samples.Write(thing.material->File(), thing.Name(), [&](FrameWriter& writer, FrameDescription& sample) {
                for (size_t view = 0; view < sample.views.size(); ++view)
                    writer.Add(thing.Unseen(static_cast<int>(view)));
                sample.bloom = thing.material->File()->queue == Queue::Overlay; // which comes after those passes
            });
    };
    samples.hasShadows = HasShadows(frame);
    addThings();
    // A first round serves the frame as it is. If shadows are awaited but not there yet, a second
    // one follows with them, and they stay on for the samples further down.
    if (frame.awaitsShadows && !std::exchange(samples.hasShadows, true))
        addThings();
    const Material* sky = frame.around.skyMaterial.get();
    // Without a sky the name is the scale's text alone. Write has turned bloom off, so it is
    // switched on again afterwards.
    for (const float scale : {0.5f, 0.6f, 1.0f})
        if (Rehearsal::Sample* sample =
                samples.Write(sky ? sky->File() : nullptr, fmt::format("whole picture at {}", scale), nothing)) {
            sample->frame.bloom = true;
            sample->frame.scale = scale;
            sample->frame.isSharp = scale == 0.5f;
        }
    // Several shafts may use one shader; the writer keeps the first and skips the others by name.
    for (const ViewDescription& view : frame.views)
        for (uint32_t i = view.shafts.first; i < view.shafts.end; ++i)
            samples.Write(frame.batches[i].shader, "shafts", [&](FrameWriter& writer, FrameDescription&) {
                writer.WriteShafts(*Material::Create(frame.batches[i].shader->name, "Sample"));
            });
    // A member isn't moved on return by itself; without std::move all samples would be copied.
    return std::move(samples.made);
}

} // namespace Engine
