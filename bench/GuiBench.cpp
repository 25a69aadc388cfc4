#include "engine/gui/Gui.h"
#include "engine/gui/GuiPass.h"

#include <benchmark/benchmark.h>

using namespace Engine;

/// A full page, drawn anew each frame: 2,000 letters in wrapped paragraphs, 400 pieces of turned lines, 100 boxes.
static void GuiPage(benchmark::State& state)
{
    std::string paragraph;
    while (paragraph.size() < 500)
        paragraph += "Find the reactor, cut your way to its core. ";
    for (auto _ : state) {
        GuiPass::Begin();
        for (int i = 0; i < 100; ++i)
            Gui::Box({10.0f * i, 0, 8, 8}, {0, 0.5f, 1, 0.5f});
        for (int i = 0; i < 400; ++i)
            Gui::TurnedBox({500, 500, 40, 2}, 0.9f * i, {500, 500}, {0, 1, 1, 1});
        for (int i = 0; i < 4; ++i)
            Gui::Label({300.0f * i, 20, 290, 600}, paragraph, {.size = 15, .wrap = true});
        GuiPass::End();
    }
}
BENCHMARK(GuiPage)->Unit(benchmark::kMicrosecond);
