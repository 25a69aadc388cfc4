#include "content/stills/Still.h"

#include "engine/app/App.h"
#include "engine/core/Scenes.h"
#include "engine/jobs/Jobs.h"
#include "engine/render/Camera.h"
#include "engine/render/RenderWorld.h"
#include "game/Game.h"

#include <fmt/format.h>
#include <stdexcept>

namespace Korvane::Content {
namespace {

constexpr int Finer = 2; ///< times the asked size, each way

/// Averages linear light: a bright dot keeps its brightness, and no rim turns dark.
Picture Shrunk(const Picture& large, float softEdge)
{
    constexpr float Gamma = 2.2f;
    std::array<float, 256> light;
    for (int i = 0; i < 256; ++i)
        light[i] = std::pow(static_cast<float>(i) / 255, Gamma);
    Picture small{large.size / Finer, {}};
    small.pixels.resize(static_cast<size_t>(small.size.x) * small.size.y * 4);
    Jobs::For(small.size.y, 8, [&](int y) {
        for (int x = 0; x < small.size.x; ++x) {
            uint8_t* into = &small.pixels[(static_cast<size_t>(y) * small.size.x + x) * 4];
            for (int channel = 0; channel < 3; ++channel) {
                float sum = 0;
                for (int part = 0; part < Finer * Finer; ++part)
                    sum += light[large.At(x * Finer + part % Finer, y * Finer + part / Finer)[channel]];
                into[channel] = static_cast<uint8_t>(Round(std::pow(sum / (Finer * Finer), 1 / Gamma) * 255));
            }
            const Vec2 out = (Vec2(x, y) + 0.5f) / Vec2(small.size) * 2.0f - 1.0f;
            const float toRim = 1 - std::pow(std::pow(out.x, 4.0f) + std::pow(out.y, 4.0f), 0.25f); // of a rounded frame
            const float shown = softEdge > 0 ? Smooth(toRim / softEdge) : 1;
            into[3] = static_cast<uint8_t>(Round(shown * 255));
        }
    });
    return small;
}

} // namespace

void Take(const Still& still, const std::filesystem::path& folder)
{
    Korvane::Register();
    App::Options options;
    options.width = still.size.x * Finer;
    options.height = still.size.y * Finer;
    options.headless = true;
    options.frameSeconds = 1.0f / 60;
    options.scale = 1;
    options.arguments = {"-freecamera"}; // without a craft, there is no cockpit in the picture
    App::Start(options);
    Scenes::Load(still.scene);
    App::Frame();
    App::Frame();
    Camera* camera = Camera::Main();
    if (!App::IsDrawing() || !camera)
        throw std::runtime_error(fmt::format("the still \"{}\" can't be drawn here", still.name));

    camera->Pose().SetPose(still.eye, LookRotation(still.target - still.eye) * AngleAxis(still.roll, Forward));
    camera->fieldOfView = still.fieldOfView;
    if (still.stage)
        still.stage(SceneObject::Create("Stage"));
    for (int frame = 0; frame < std::max(2, Round(still.seconds * 60)); ++frame)
        App::Frame();
    const Picture picture = Shrunk(RenderWorld::The().Capture(), still.softEdge);
    App::Stop();
    const std::string path = (folder / (still.name + ".png")).string();
    if (!Png::Write(path, picture, still.softEdge > 0))
        throw std::runtime_error("no picture could be written to " + path);
}

} // namespace Korvane::Content
