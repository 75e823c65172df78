#pragma once

#include <string>
#include <string_view>

class OvrinStorage;

// One thing that the user may prefer: its name in the file, and what holds until something is chosen.
template <class Value> struct Preference
{
    std::string_view key;
    Value otherwise;
};

namespace preferences
{
// ---- Sound and MIDI
inline constexpr Preference<int> smoothing_mode{"smoothingMode", -1}; // modes of ControllerModulationSource
inline constexpr Preference<int> pitch_smoothing_mode{"pitchSmoothingMode", 3};
inline constexpr Preference<int> mpe_bend_range{"mpePitchBendRange", 48}; // semitones
inline constexpr Preference<int> mono_pedal_mode{"monoPedalMode", 0};
inline constexpr Preference<int> uses_mts{"useODDMTS", 0};
inline constexpr Preference<int> extra_outputs{"activateExtraOutputs", 1}; // one host begins without

// ---- Folders and patches
inline constexpr Preference<std::string_view> user_folder{"userDataPath", "UNSPEC"};
inline constexpr Preference<std::string_view> patch_author{"defaultPatchAuthor", ""};
inline constexpr Preference<std::string_view> patch_comment{"defaultPatchComment", ""};
inline constexpr Preference<int> restores_mseg_snap{"restoreMSEGSnapFromPatch", 1};
inline constexpr Preference<int> jog_stays_in_category{"patchJogWraparound", 1};

// ---- Values as texts
inline constexpr Preference<int> middle_c{"middleC", 1}; // 0: C5, 1: C4, 2: C3
inline constexpr Preference<int> high_precision{"highPrecisionReadouts", 0};
inline constexpr Preference<int> shows_modulated_values{"modWindowShowsValues", 0};

// ---- The window
inline constexpr Preference<int> zoom{"defaultZoom", 100}; // percent
inline constexpr Preference<std::string_view> skin{"defaultSkin", ""};
inline constexpr Preference<int> skin_root_type{"defaultSkinRootType", 0};
inline constexpr Preference<int> reloads_skin_by_key{"skinReloadViaF5", 0};
inline constexpr Preference<int> layout_grid{"layoutGridResolution", 16}; // pixels
inline constexpr Preference<int> drag_resize{"dragResizeVST3", 1};
inline constexpr Preference<int> ghosted_lfo_wave{"showGhostedLFOWaveReference", 1};
inline constexpr Preference<int> tabs_per_scene{"rememberTabPositionsPerScene", 0};
inline constexpr Preference<int> slider_rate{"sliderMoveRateState", 1}; // rates of COvrinSlider
inline constexpr Preference<int> shows_cursor{"showCursorWhileEditing", 0};
inline constexpr Preference<int> touch_mode{"touchMouseMode", 0};
}

// The user's preferences: one file shared by all instances, read on first use and rewritten on every change.
// Getters never wait for a file that another instance writes.
namespace UserDefaults
{
std::string get_string(const OvrinStorage&, std::string_view key, std::string_view fallback);
int get_int(const OvrinStorage&, std::string_view key, int fallback);
inline std::string get(const OvrinStorage& storage, const Preference<std::string_view>& preference)
{
    return get_string(storage, preference.key, preference.otherwise);
}
inline int get(const OvrinStorage& storage, const Preference<int>& preference)
{
    return get_int(storage, preference.key, preference.otherwise);
}

// False when the file can't be written; the value then holds until the next change, and the user is told.
bool set_string(const OvrinStorage&, std::string_view key, std::string_view value);
bool set_int(const OvrinStorage&, std::string_view key, int value);
inline bool set(const OvrinStorage& storage, const Preference<std::string_view>& preference,
                std::string_view value)
{
    return set_string(storage, preference.key, value);
}
inline bool set(const OvrinStorage& storage, const Preference<int>& preference, int value)
{
    return set_int(storage, preference.key, value);
}

std::string file_path(const OvrinStorage&);
}
