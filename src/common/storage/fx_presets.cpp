/*
 * Turns the texts of the user's effect preset files into presets grouped by effect type, and
 * writes such files. of_type takes the texts that InstalledFiles holds, parses them once and keeps
 * the result in last_reading until it is handed another set. save makes its text under the patch
 * mutex, writes it once the mutex is free, and passes the file to InstalledFiles::add. That puts
 * out a new set of texts, so the next of_type parses again and finds the preset.
 */
#include "common/storage/fx_presets.h"

#include "common/base/numbers.h"
#include "common/base/text.h"
#include "common/base/xml.h"
#include "common/effects/effect_types.h"
#include "common/parameters/value_names.h"
#include "common/storage/file_names.h"
#include "common/storage/installed_files.h"
#include "common/storage/storage.h"
#include "platform/files.h"

#include <algorithm>
#include <map>
#include <optional>

namespace fs = std::filesystem;

namespace
{
// What the texts of the files say, for as long as they are the same.
struct Reading
{
    // Compared as a pointer. Holding it keeps the set alive, so that no later set can get the same
    // address and be taken for this one.
    std::shared_ptr<const InstalledFiles::Texts> texts;
    std::map<int, std::vector<UserFxPreset>> presets; // by type
} last_reading;

// ---- Reading

// Older files lack the switches, which have their defaults then. Any number that is missing is 0.
void complete(EffectSetting& setting)
{
    // The setting doesn't tell which of its controls are switches, so a slot that has taken the
    // setting is asked for the kinds.
    const auto slot = std::make_unique<FxStorage>();
    setting.write_to(*slot);
    for (int n = 0; n < n_fx_params; ++n)
        if (!setting.controls[n].number && slot->p[n].value_kind != ValueKind::boolean)
            setting.controls[n].number = 0.;
}

// Gives nothing for a text that doesn't parse, lacks an element or the name, or has a type without
// a description. A missing type counts as fxt_off and goes through the same check.
std::optional<UserFxPreset> read_preset(const std::string& text)
{
    TiXmlDocument document;
    if (!xml::parse(document, text)) return {};
    const TiXmlElement* root = xml::child(document, "single-fx");
    const TiXmlElement* snapshot = root ? xml::child(*root, "snapshot") : nullptr;
    if (!snapshot || !snapshot->Attribute("name")) return {};
    const int type = xml::int_attribute(*snapshot, "type").value_or(fxt_off);
    if (!effect_description(type)) return {};

    UserFxPreset preset{xml::text_attribute(*snapshot, "name"), EffectSetting::read(type, *snapshot)};
    complete(preset.setting);
    return preset;
}

// ---- Writing

std::string as_attribute(std::string text)
{
    // The ampersand has to come first. A quotation mark becomes &quot; here; with the ampersand
    // last, that would be escaped once more, to &amp;quot;.
    constexpr std::pair<const char*, const char*> entities[] = {
        {"&", "&amp;"}, {"<", "&lt;"}, {">", "&gt;"}, {"\"", "&quot;"}, {"'", "&apos;"}};
    for (const auto& [character, entity] : entities) string_replace_all(text, character, entity);
    return "\"" + text + "\"";
}

// Laid out by hand, a line for each value: people compare and edit these files.
std::string text_of(const std::string& name, const FxStorage& effect)
{
    std::string text =
        "<single-fx streaming_version=" + as_attribute(std::to_string(OvrinPatch::current_revision)) + ">\n";
    text += "  <snapshot name=" + as_attribute(name) + " \n";
    const auto add = [&](const std::string& key, const std::string& value) {
        text += "     " + key + "=" + as_attribute(value) + "\n";
    };
    add("type", std::to_string(effect.type.value.i));
    for (int n = 0; n < n_fx_params; ++n) {
        const Parameter& parameter = effect.p[n];
        // The number n still counts on, so a key names the place in the slot and not the place
        // among the lines.
        if (parameter.control_type == ct_none) continue;
        const std::string key = "p" + std::to_string(n);
        add(key, parameter.value_kind == ValueKind::floating  ? general_text(parameter.value.f)
                 : parameter.value_kind == ValueKind::boolean ? std::to_string(parameter.value.b)
                                                              : std::to_string(parameter.value.i));
        // A flag gets a line only when it is on and the parameter can have it: p3 may be followed
        // by p3_temposync, and a missing line means off.
        if (parameter.can_temposync() && parameter.temposync) add(key + "_temposync", "1");
        if (parameter.can_extend_range() && parameter.extend_range) add(key + "_extend_range", "1");
        if (parameter.can_be_absolute() && parameter.absolute) add(key + "_absolute", "1");
        if (parameter.can_deactivate() && parameter.deactivated) add(key + "_deactivated", "1");
    }
    return text + "  />\n</single-fx>\n";
}

// The file is announced only after it has been written, because add reads its text back from the
// disk.
void write_preset(const fs::path& file, const std::string& text, const OvrinStorage& storage)
{
    if (!platform::write_text(file, text))
        storage.messages.show_error(
            "Unable to open FX preset file '" + platform::path_to_utf8(file) + "' for writing!", "Error");
    else
        storage.installed_files()->add(file);
}
}

// The reference holds until a call finds other texts, which replaces all the lists.
const std::vector<UserFxPreset>& UserFxPresets::of_type(int effect_type, const OvrinStorage& storage)
{
    if (auto texts = storage.installed_files()->effect_presets(); texts != last_reading.texts) {
        last_reading = {std::move(texts), {}};
        for (const auto& [file, text] : *last_reading.texts)
            if (auto preset = read_preset(text))
                last_reading.presets[preset->setting.type].push_back(std::move(*preset));
        // Names that differ only in case keep the order of their paths, in which the map of texts
        // hands them out.
        for (auto& [type, presets] : last_reading.presets)
            std::ranges::stable_sort(presets, {}, [](const auto& preset) { return lower_case(preset.name); });
    }
    // A type without presets gets an empty list here, so there is always something to refer to.
    return last_reading.presets[effect_type];
}

void UserFxPresets::save(const std::string& name, const FxStorage& effect, const OvrinStorage& storage)
{
    if (!is_valid_name_text(name)) return;
    std::string text;
    fs::path folder = platform::path_from_utf8(storage.user_fx_path);
    {
        // One lock for the type and the values, so that the folder fits the text. It ends before
        // the disk is touched.
        const std::lock_guard looking(storage.patch_mutex);
        folder /= value_name(ct_fx_type, effect.type.value.i).value_or("");
        text = text_of(name, effect);
    }
    const auto file = file_in_folder(folder, name, InstalledFiles::effect_preset);
    if (!file) return storage.messages.show_error("This can't be the name of a file: " + name, "Error");
    std::error_code ignored;
    if (!fs::exists(*file, ignored)) return write_preset(*file, text, storage);
    // This returns before the user answers. The answer has its own copy of the text, so it writes
    // the effect as it was when save was called; the storage is only referred to and must still
    // exist then.
    storage.messages.ask("The FX preset '" + name +
                             "' already exists. Are you sure you want to overwrite it?",
                         "Overwrite FX preset", [file = *file, text, &storage](bool yes) {
                             if (yes) write_preset(file, text, storage);
                         });
}
