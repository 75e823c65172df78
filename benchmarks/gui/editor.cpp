// What the synthesizer's window costs: opening it, a click on a tab, and standing there.
#include "gui/editor/editor.h"
#include "../../tests/gui/support/picture.h"
#include "engine/synthesizer.h"
#include "gui/window/look.h"

#include <benchmark/benchmark.h>

namespace
{
struct Instance
{
    OvrinSynthesizer synth{{.data = FACTORY_DATA, .user = {}}};
    // Declared after the synthesizer it refers to, so it is destroyed first.
    std::unique_ptr<OvrinGUIEditor> editor;

    Instance()
    {
        synth.patches.request_file(FACTORY_DATA "patches_factory/Pads/Glass Choir.fxp");
        // Carries out the request before a window opens, so loading the patch isn't timed.
        synth.apply_requests();
    }
    // The new editor is built before the old one is destroyed. From the second round on, opening
    // therefore includes closing the previous window.
    void open() { editor = std::make_unique<OvrinGUIEditor>(synth); }
    void draw() { benchmark::DoNotOptimize(picture_of(*editor)); }
};

// To compare machines by: a window's pixels blended a hundred times.
void yardstick(benchmark::State& state)
{
    juce::Image window(juce::Image::RGB, 904, 569, true);
    juce::Graphics g(window);
    for (auto _ : state)
        for (int i = 0; i < 100; ++i) g.fillAll(juce::Colours::orange.withAlpha(0.1f));
}

// With all images to be read. Once in each process.
void first_opening(benchmark::State& state)
{
    Instance instance;
    for (auto _ : state) {
        instance.open();
        instance.draw();
    }
}

void opening(benchmark::State& state)
{
    Instance instance;
    for (auto _ : state) {
        instance.open();
        instance.draw();
    }
}

void tab_change(benchmark::State& state)
{
    Instance instance;
    instance.open();
    for (auto _ : state) {
        // Moves on to the next oscillator and wraps after the last, so every round is a real
        // change. The idle cycle that follows is part of the measured time.
        instance.editor->selectOscillator((instance.editor->view.oscillator() + 1) % n_oscs);
        instance.editor->runIdleCycle();
    }
}

void drawing(benchmark::State& state)
{
    Instance instance;
    instance.open();
    for (auto _ : state) instance.draw();
}

// There are 20 in a second.
void idle_cycle(benchmark::State& state)
{
    Instance instance;
    instance.open();
    for (auto _ : state) instance.editor->runIdleCycle();
}

BENCHMARK(yardstick)->Unit(benchmark::kMillisecond);
// One iteration only, and registered ahead of opening, which would otherwise have read the images
// already.
BENCHMARK(first_opening)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK(opening)->Unit(benchmark::kMillisecond);
BENCHMARK(tab_change)->Unit(benchmark::kMillisecond);
BENCHMARK(drawing)->Unit(benchmark::kMillisecond);
BENCHMARK(idle_cycle)->Unit(benchmark::kMicrosecond);
}

int main(int argc, char** argv)
{
    // Must come before the look and outlive it and every benchmark, since JUCE's GUI classes need
    // it.
    const juce::ScopedJuceInitialiser_GUI juce_lives;
    const Look look;
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
