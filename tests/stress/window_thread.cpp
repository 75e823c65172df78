/*
 * Does at random what the windows of a plug-in and the window thread of its host do while audio
 * runs. The method act draws one action by weight, and answer_call slips in requests while the
 * plug-in is still in the middle of telling its host something. Saved states collect in projects,
 * from which later loads and patch files are taken, whole or altered. At most one load or save is
 * under way in project_work. To check for endless notes, falls_silent quiets the host and waits
 * for the last voice.
 */
#include "window_thread.h"

#include "../tuning/service/service.h"
#include "common/base/text.h"
#include "common/patch/mseg_model.h"
#include "common/storage/clipboard.h"
#include "common/storage/file_list.h"
#include "common/tuning/tunings.h"
#include "engine/fxp_file.h"
#include "odd_things.h"
#include "platform/files.h"
#include "vst3/parameter_ids.h"

#include <chrono>
#include <cmath>
#include <limits>
#include <thread>

using namespace host;

WindowThread::WindowThread(unsigned seed, PlayedInstance& instance, Watchdog::Watched& watched)
    : dice(seed), instance(instance), watched(watched), synth(instance.synth()),
      patch(synth.storage.get_patch())
{
    // This first state keeps projects from ever being empty, which the draws from it rely on:
    // below(0) would divide by zero.
    projects.push_back(synth.save_state());
    instance.on_call = [this] { answer_call(); };
    constexpr double odd[] = {0., -1., 1e-9, 1e9, std::numeric_limits<double>::infinity()};
    // Ten octaves upwards from 20 Hz: a share of 0.5 gives 20 * 2^5 = 640 Hz. About one in ten is
    // an odd value instead.
    for (double& hertz : tuning_service.hertz)
        hertz = dice.one_in(10) ? dice.any(odd) : 20. * std::exp2(10. * dice.share());
}

void WindowThread::act()
{
    constexpr struct
    {
        int weight;
        void (WindowThread::*action)();
    } actions[] = {
        {200, &WindowThread::set_a_parameter},  {50, &WindowThread::edit_as_a_window},
        {100, &WindowThread::read_a_parameter}, {15, &WindowThread::use_project},
        {15, &WindowThread::choose_patch},      {50, &WindowThread::route},
        {30, &WindowThread::edit_patch},        {20, &WindowThread::change_effects},
        {10, &WindowThread::change_settings},   {5, &WindowThread::change_tuning},
        {5, &WindowThread::copy_and_paste},     {1, &WindowThread::restart},
    };
    // The weights add up to 501. A draw of 260 becomes 60 after the first, 10 after the second and
    // -90 after the third, which chooses read_a_parameter. The draw is below the total, so some
    // action is always reached.
    int total = 0;
    for (const auto& candidate : actions) total += candidate.weight;
    int chosen = dice.below(total);
    for (const auto& candidate : actions)
        if ((chosen -= candidate.weight) < 0) {
            watched.begin_step();
            return (this->*candidate.action)();
        }
}

// Runs on the window thread inside a call from the plug-in to its host, so the plug-in is entered
// again before that call returns. Of the 40 draws, 35 do nothing.
void WindowThread::answer_call()
{
    vst3::OvrinVst3Processor& plugin = instance.controller();
    const int answer = dice.below(40);
    if (answer < 2 && !project_work.valid()) { // else it is just doing that
        MemoryStream project;
        if (answer == 0) // hands back what it gets
            plugin.getState(&project);
        else
            project.data = projects[std::size_t(dice.below(int(projects.size())))];
        // Writing leaves the stream at its end, while setState has to read from the beginning.
        project.seek(0, IBStream::kIBSeekSet, nullptr);
        plugin.setState(&project);
    }
    if (answer == 2)
        for (int i = 0; i < vst3::editableCount; ++i)
            plugin.getParamNormalized(ParamID(vst3::id_at_list_index(i)));
    if (answer == 3) set_a_parameter();
    if (answer == 4) read_a_parameter();
}

void WindowThread::edit_as_a_window()
{
    auto& processor = instance.controller();
    const auto id = ParamID(vst3::id_at_list_index(dice.below(vst3::editableCount)));
    // The values of one edit lie between its begin and end. The loop stops one time in four, so
    // there are three values on average and sometimes none.
    processor.beginEdit(id);
    while (!dice.one_in(4)) processor.sendParameterAutomation(id, dice.share());
    processor.endEdit(id);
    processor.announceNews();
}

void WindowThread::set_a_parameter()
{
    const int id = vst3::id_at_list_index(dice.below(vst3::editableCount));
    if (dice.one_in(2)) { // as the synthesizer's own window does
        synth.parameters.edit_parameter(id, dice.share(), dice.one_in(4));
        return;
    }
    // Only this way gets values outside 0 to 1; the one above gets shares, which stay below 1.
    constexpr double odd[] = {0., 1., -1., 7., std::numeric_limits<double>::quiet_NaN()};
    instance.controller().setParamNormalized(ParamID(id),
                                             dice.one_in(10) ? dice.any(odd) : double(dice.share()));
}

void WindowThread::read_a_parameter()
{
    IEditController& controller = instance.controller();
    ParameterInfo info;
    controller.getParameterInfo(dice.below(vst3::editableCount), info);
    String128 text;
    controller.getParamStringByValue(info.id, dice.share(), text);
    // Gives value a meaning even if the text can't be turned back into a number.
    ParamValue value = controller.getParamNormalized(info.id);
    controller.getParamValueByString(info.id, text, value);
    controller.normalizedParamToPlain(info.id, value);
}

// Some hosts save and load on a thread of their own, while their windows go on.
void WindowThread::use_project()
{
    // Settles the work before, so that there is one load or save at a time and a state saved aside
    // is kept before its future is replaced.
    end_project_work();
    const bool saves = dice.one_in(2);
    MemoryStream stream;
    if (!saves) {
        stream.data = projects[std::size_t(dice.below(int(projects.size())))];
        // A third of the loads get odd numbers, a quarter of the others, so a sixth of all, get
        // damaged bytes, and half go in as they were saved.
        if (dice.one_in(3))
            stream.data = with_odd_numbers(stream.data, dice);
        else if (dice.one_in(4))
            damage(std::span(stream.data).subspan(4), dice); // but recognised
    }
    const bool aside = dice.one_in(3);
    // Deferred work is done by end_project_work below, on this thread. The other kind goes on
    // beside the next actions, so the lambda must own its stream: this function may return first.
    project_work = std::async(aside ? std::launch::async : std::launch::deferred,
                              [this, saves, stream = std::move(stream)]() mutable {
                                  // The empty project tells end_project_work that there is nothing
                                  // to keep.
                                  if (!saves) return instance.controller().setState(&stream), Project();
                                  instance.controller().getState(&stream);
                                  return std::move(stream.data);
                              });
    if (!aside) end_project_work();
}

void WindowThread::end_project_work()
{
    // Here get waits for the other thread or does the deferred work now. It leaves the future
    // invalid, so another call finds nothing to do.
    Project saved = project_work.valid() ? project_work.get() : Project();
    if (saved.empty()) return;
    // Up to 20 states are kept, then random ones are replaced, so a long run doesn't need more and
    // more memory.
    if (projects.size() < 20)
        projects.push_back(std::move(saved));
    else
        projects[std::size_t(dice.below(20))] = std::move(saved);
}

void WindowThread::choose_patch()
{
    switch (dice.below(7)) {
    case 0:
        return synth.patches.jog_patch(dice.one_in(2), dice.one_in(2));
    case 1:
        return synth.patches.jog_category(dice.one_in(2));
    case 2:
        return synth.patches.select_random_patch();
    case 3:
        return synth.patches.save({"Odd", "Odd", "", "", {}}, synth.patches.patch_number());
    case 4:
        return synth.storage.refresh_lists();
    case 5: {
        // The same file is overwritten each time, so a request may meet other contents than the
        // one before.
        const std::string path = combine_path(synth.storage.user_data_path, "odd.fxp");
        fxp::write(platform::path_from_utf8(path), "odd",
                   with_odd_numbers(projects[std::size_t(dice.below(int(projects.size())))], dice));
        return synth.patches.request_file(path);
    }
    default:
        return synth.patches.request(dice.below(100));
    }
}

void WindowThread::route()
{
    const int parameter = dice.below(n_total_params), source = dice.below(n_modsources);
    ModulationMatrix& modulation = synth.modulation;
    // All calls of one round concern the same pair, so the reads meet a routing that has just
    // changed. Their results aren't needed.
    if (dice.one_in(3)) modulation.clear_modulation(parameter, source);
    if (dice.one_in(2)) modulation.set_modulation_depth01(parameter, source, 2.f * dice.share() - 1.f);
    modulation.get_modulation_depth(parameter, source);
    modulation.is_param_modulated(parameter);
    modulation.is_modsource_used(source);
    modulation.is_bipolar_modsource(source);
    if (dice.one_in(50)) synth.parameters.swap_macros(dice.below(n_macros), dice.below(n_macros));
}

void WindowThread::edit_patch()
{
    const int s = dice.below(n_scenes), l = dice.below(n_lfos);
    // The patch lock is taken before the engine lock; taking both in the other order elsewhere
    // could block the two threads for ever.
    const std::lock_guard looking(synth.storage.patch_mutex);
    const std::lock_guard lock(synth.storage.engine_mutex);
    StepSequencerStorage& sequence = patch.stepsequences[s][l];
    sequence.steps[dice.below(16)] = 2.f * dice.share() - 1.f;
    // Both ends are drawn apart, so the loop may start behind its end.
    sequence.loop_start = dice.below(16);
    sequence.loop_end = dice.below(16);
    // Sixteen random bits go into one of three groups and clear the others: a draw of 1 shifts
    // them by 16, to bits 16 to 31.
    sequence.trigmask = std::uint64_t(dice.below(1 << 16)) << 16 * dice.below(3);

    MSEGStorage& mseg = patch.msegs[s][l];
    const double time = dice.share() * mseg.total_duration;
    // Removal is tried only with two or more segments, so this never takes the last one.
    if (dice.one_in(2))
        MSEGModel::split_segment_at(mseg, time, dice.share());
    else if (mseg.n_activeSegments > 1)
        MSEGModel::remove_segment(mseg, dice.below(mseg.n_activeSegments));
    if (dice.one_in(10)) MSEGModel::set_edit_mode(mseg, dice.below(2));
}

void WindowThread::change_effects()
{
    if (dice.one_in(2))
        synth.effects.reorder_fx(dice.below(n_fx_slots), dice.below(n_fx_slots), FxMove(dice.from(1, 3)));
    else
        synth.effects[dice.below(n_fx_slots)].request_reset();
}

void WindowThread::change_settings()
{
    const int s = dice.below(n_scenes), o = dice.below(n_oscs);
    OvrinStorage& storage = synth.storage;
    const std::lock_guard looking(storage.patch_mutex);
    switch (dice.below(8)) {
    case 0:
        synth.editor.learn_param = dice.below(n_total_params);
        break;
    case 1:
        synth.editor.learn_macro = dice.below(n_macros);
        break;
    case 2:
        synth.sources.set_controller_smoothing_mode(dice.from(-1, 3));
        break;
    case 3:
        // An empty list is passed over, as below(0) would divide by zero. Only the path is handed
        // over here, as a request.
        if (const auto list = storage.wt_list(); !list->entries.empty())
            patch.scene[s].osc[o].wt.request.exchange(
                platform::path_to_utf8(list->entries[dice.below(int(list->entries.size()))].path));
        break;
    case 4:
        patch.scene[s].osc[o].pending_type = dice.below(n_osc_types);
        break;
    case 5:
        storage.mpe_enabled = dice.one_in(2);
        storage.mpe_pitch_bend_range = float(dice.from(1, 96));
        break;
    case 6:
        patch.scene[s].mono_voice_priority = dice.below(4);
        patch.hardclip_mode_global = dice.below(3);
        patch.hardclip_mode_scene[s] = dice.below(3);
        break;
    case 7: {
        Parameter& parameter = *patch.param_ptr[std::size_t(dice.below(n_total_params))];
        // The dice are thrown before the parameter is asked, so their sequence doesn't depend on
        // its answer. A flag that it doesn't support is cleared.
        parameter.temposync = dice.one_in(2) && parameter.can_temposync();
        parameter.extend_range = dice.one_in(2) && parameter.can_extend_range();
        parameter.absolute = dice.one_in(2) && parameter.can_be_absolute();
        parameter.deactivated = dice.one_in(2) && parameter.can_deactivate();
        parameter.deform_type = parameter.has_deform_type() ? dice.below(4) : 0;
        break;
    }
    }
}

void WindowThread::change_tuning()
{
    OvrinStorage& storage = synth.storage;
    try {
        switch (dice.below(8)) {
        // Two of the eight draws, so scales come twice as often as mappings.
        case 0:
        case 1:
            return storage.apply_scale(Tunings::parse_scl_text(odd_scale(dice)));
        case 2:
            return storage.apply_keyboard_mapping(Tunings::parse_kbm_text(odd_keyboard_mapping(dice)));
        case 3:
            return storage.set_tuning_application_mode(dice.below(2));
        case 4:
            return storage.toggle_tuning_bypass();
        case 5:
            // Drawn anew before connecting, so that a connection is tried with and without a
            // master.
            tuning_service.master = dice.one_in(2);
            return storage.connect_to_mts();
        case 6:
            return storage.disconnect_from_mts();
        default:
            return storage.init_standard_tuning();
        }
    } catch (const Tunings::TuningError&) { // which the user would read
    }
}

void WindowThread::copy_and_paste()
{
    // One kind for both, so the paste asks for what was just copied, though perhaps for another
    // scene or oscillator.
    const int kind = dice.below(5);
    synth.storage.clipboard->copy(kind, dice.below(n_scenes), dice.below(n_oscs));
    synth.storage.clipboard->paste(kind, dice.below(n_scenes), dice.below(n_oscs));
}

void WindowThread::restart()
{
    constexpr double rates[] = {8000., 11025., 44100., 48000., 48000., 96000., 192000., 384000.};
    instance.restart(dice.any(rates));
}

bool WindowThread::falls_silent()
{
    // A load that is still under way could bring other settings after the release has been
    // shortened below.
    end_project_work();
    instance.be_quiet();
    // Measures the music played and not the clock, so a slow machine gets the time it needs. A
    // step begins only when the music has moved on: if audio stops for good, the step stays open
    // and the watchdog ends the run.
    const auto await = [&](double seconds_of_music, auto&& until) {
        for (double heard = 0., before = -1.; !until() && heard < seconds_of_music; before = heard) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            heard = instance.quiet_seconds();
            if (heard != before) watched.begin_step();
        }
    };
    await(0.5, [] { return false; }); // what waits has been loaded, and controllers have arrived

    // Notes may be meant to ring for minutes: not now.
    synth.parameters.set_parameter01(patch.scenemode.id, 0.5f); // both scenes follow their settings
    // A release can be long by its own value, by the tempo or by modulation, so all three are
    // taken away in each scene. Nothing here puts them back afterwards.
    for (SceneStorage& scene : patch.scene) {
        scene.adsr[0].release.temposync = false;
        for (int source = 1; source < n_modsources; ++source)
            synth.modulation.clear_modulation(scene.adsr[0].release.id, source, true);
        synth.parameters.set_parameter01(scene.adsr[0].release.id, 0.f);
        synth.parameters.set_parameter01(scene.polymode.id, 0.f);
    }
    // The quiet seconds have been counted since be_quiet, so the first half second is part of
    // these five and about 4.5 s remain.
    await(5., [&] { return synth.editor.voice_count == 0; });
    // Asked again, because await doesn't tell whether the voices or the time ran out.
    const bool silent = synth.editor.voice_count == 0;
    instance.go_on();
    return silent;
}
