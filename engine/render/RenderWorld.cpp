#include "engine/render/RenderWorld.h"

#include "engine/app/App.h"
#include "engine/app/Window.h"
#include "engine/core/Log.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/gui/GuiPass.h"
#include "engine/render/Light.h"
#include "engine/render/Renderer.h"
#include "engine/render/ScenePass.h"
#include "engine/render/ShaderFile.h"

namespace Engine {
namespace {

constexpr float FaintestLamp = 0.001f;
constexpr int Forms = 3; ///< in which a shader may have to draw

float Milliseconds(double since) { return static_cast<float>(Time::Real() - since) * 1000; }

} // namespace

RenderWorld& RenderWorld::The()
{
    static auto* world = new RenderWorld; // outlives statics that still hold meshes and renderers
    return *world;
}

bool RenderWorld::Open(const Options& options)
{
    for (const bool embedded : {options.embedded, true}) { // phones have no other OpenGL
        if (!Window::Open(options.title.c_str(), options.width, options.height, options.fullscreen, options.headless, embedded))
            return false;
        std::unique_ptr<ScenePass> pass = MakeCellPass();
        cells = pass.get();
        if (thread.Open(Window::Handle(), std::move(pass), options.scale)) {
            ++windows;
            ready = 0;
            getsReady = options.getsReady;
            covered = false;
            return true;
        }
        Window::Close();
    }
    Log::Error("This machine offers neither OpenGL 3.3 nor OpenGL ES 3.0, so nothing can be drawn.");
    return false;
}

void RenderWorld::Close()
{
    thread.Close();
    cells = nullptr;
    looseMeshes.clear();
    effects.clear();
    Window::Close();
}

void RenderWorld::DescribeLamps(FrameDescription& frame)
{
    for (const Light* light : Light::All()) {
        if (!light->IsActive() || light->IsCondemned())
            continue;
        LampDescription lamp;
        light->Describe(lamp);
        if (std::max({lamp.light.r, lamp.light.g, lamp.light.b}) > FaintestLamp &&
            (lamp.range > 0 || lamp.kind == LampDescription::Kind::Sun))
            frame.lamps.push_back(lamp);
    }
    std::sort(frame.lamps.begin(), frame.lamps.end(),
              [](const LampDescription& a, const LampDescription& b) { return a.id < b.id; });
}

void RenderWorld::DescribeCameras(FrameDescription& frame)
{
    cameras.clear();
    if (covered && IsReady())
        return;
    for (const Camera* camera : Camera::All())
        if (camera->IsActive() && !camera->IsCondemned() && camera->mask != 0)
            cameras.push_back(camera);
    std::sort(cameras.begin(), cameras.end(), [](const Camera* a, const Camera* b) {
        return std::pair(a->order, a->Number()) < std::pair(b->order, b->Number());
    });
    for (const Camera* camera : cameras) {
        ViewDescription& view = frame.views.emplace_back();
        view.Aim(camera->Pose().Position(), camera->Pose().Rotation(), camera->Projection());
        view.nearest = camera->nearest;
        view.farthest = camera->farthest;
        view.mask = camera->mask;
        view.clear = camera->clear;
        view.background = camera->background;
    }
    frame.bloom = !cameras.empty() && cameras.back()->bloom;
    frame.distortion = cameras.empty() ? 0 : cameras.back()->distortion;
}

bool RenderWorld::IsReady() const { return !getsReady || ready >= Material::ShadersInUse().size() * Forms; }

/// A shader's first use halts drawing while it is compiled. So that this isn't the first shot of a fight, each one draws
/// something invisible soon after a material was made of it: one a frame, in each form that it may take.
void RenderWorld::GetReady(int view)
{
    using Shape = DrawBatch::Shape;
    static const Mat4 nowhere{0};
    const auto& shaders = Material::ShadersInUse();
    if (cameras.empty() || IsReady())
        return;
    const ShaderFile& shader = *shaders[ready / Forms];
    const size_t form = ready++ % Forms;
    sample = Material::Create(shader.name, "Sample");
    const bool solid = shader.queue == ShaderFile::Queue::Opaque; // no lines or particles, but maybe lamps
    const Shape shape = solid || form == 0 ? Shape::Mesh : form == 1 ? Shape::Line : Shape::Sprite;
    writer.Add({.shape = shape,
                .material = sample.get(),
                .lamps = form == 1,
                .onlyView = view,
                .mesh = shape == Shape::Mesh ? Mesh::Cube().get() : nullptr,
                .pose = &nowhere});
}

void RenderWorld::Describe()
{
    const double began = Time::Real();
    FrameDescription& frame = thread.Next();
    frame.Clear();
    frame.size = {App::Width(), App::Height()};
    frame.seconds = Time::Now();
    frame.around = Scenes::Around();
    GpuTwin::TakeGone(GpuTwin::Kind::Mesh, frame.goneMeshes);
    GpuTwin::TakeGone(GpuTwin::Kind::Texture, frame.goneTextures);

    DescribeLamps(frame);
    DescribeCameras(frame);
    const double described = Time::Real();
    if (cells)
        cells->Describe(frame);
    statistics.cull = Milliseconds(described);
    const int shadowViews = static_cast<int>(frame.views.size() - cameras.size()); // they stand before the cameras'

    writer.Begin(frame, cells, windows);
    for (Renderer* renderer : Renderer::All())
        if (renderer->IsActive() && !renderer->IsCondemned() && renderer->material && renderer->material->File())
            renderer->Describe(writer);
    for (const LooseMesh& loose : looseMeshes) {
        const auto camera = std::find(cameras.begin(), cameras.end(), loose.camera.Get());
        if (loose.forOneCamera && camera == cameras.end())
            continue;
        writer.Add({.material = loose.material.get(),
                    .overrides = &loose.overrides,
                    .bounds = loose.mesh->LocalBounds().Transformed(loose.toWorld),
                    .onlyView = loose.forOneCamera ? shadowViews + static_cast<int>(camera - cameras.begin()) : -1,
                    .mesh = loose.mesh.get(),
                    .pose = &loose.toWorld});
    }
    GetReady(shadowViews);
    writer.WriteViews();
    for (const Effect& effect : effects)
        frame.effects.push_back({writer.WriteScreen(*effect.material), effect.passes, effect.halfSize});
    writer.WriteGlobals();
    looseMeshes.clear();
    effects.clear();
    statistics.describe = Milliseconds(began);
}

void RenderWorld::Submit()
{
    FrameDescription& frame = thread.Next();
    std::swap(frame.gui, GuiPass::Drawn());
    for (const GuiDrawList::Run& run : frame.gui.runs)
        if (run.texture)
            writer.Send(*run.texture);
    const double began = Time::Real();
    thread.Submit();
    const RenderThread::Times times = thread.LastTimes();
    statistics.wait = Milliseconds(began);
    statistics.draw = times.draw;
    statistics.finish = times.finish;
    statistics.scale = times.scale;
    statistics.draws = frame.draws;
    statistics.vertices = frame.vertices;
    statistics.lamps = static_cast<int>(frame.lamps.size());
}

Picture RenderWorld::Capture() { return thread.IsOpen() ? thread.Capture() : Picture{}; }

bool RenderWorld::Screenshot(const std::string& path)
{
    const bool written = Png::Write(path, Capture());
    if (!written)
        Log::Error("No picture could be written to {}.", path);
    return written;
}

void RenderWorld::DrawMesh(const std::shared_ptr<Mesh>& mesh, const std::shared_ptr<Material>& material, const Mat4& toWorld,
                           const ShaderValues& overrides, const Camera* onlyFor)
{
    if (thread.IsOpen() && mesh && mesh->IndexCount() > 0 && material && material->File())
        looseMeshes.push_back({mesh, material, toWorld, overrides, onlyFor, onlyFor != nullptr});
}

void RenderWorld::AddEffect(const std::shared_ptr<Material>& material, int passes, bool halfSize)
{
    if (thread.IsOpen() && material && material->File())
        effects.push_back({material, passes, halfSize});
}

} // namespace Engine
