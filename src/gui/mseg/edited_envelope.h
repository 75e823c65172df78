#pragma once

#include "common/patch/mseg_model.h"
#include "common/storage/storage.h"
#include "gui/controls/editor_services.h"

#include <functional>
#include <mutex>

// The envelope of an LFO as its editor shows it, and the way to change it while voices play
// it. Of the UI thread.
class EditedEnvelope
{
public:
    EditedEnvelope(const EditorServices& editor, OvrinStorage& storage, int scene, int lfo)
        : editor(editor), storage(storage), lfo(storage.get_patch().scene[scene].lfo[lfo]),
          played(storage.get_patch().msegs[scene][lfo])
    {
        refresh();
    }

    std::function<void()> on_change; // what is shown

    const MSEGStorage& shown() const { return envelope; }
    bool is_unipolar() const { return lfo.unipolar.value.b; }
    float deform() const { return lfo.deform.value.f; }

    // The voices get the edited envelope at once and whole.
    template <class Edit> void change(Edit edit)
    {
        const std::lock_guard looking(storage.patch_mutex); // no other patch comes meanwhile
        if (editor.showsPresentPatch()) renew(edit);
    }

    void refresh(); // after changes from elsewhere, of the LFO's parameters too

private:
    template <class Edit> void renew(Edit edit)
    {
        {
            const std::lock_guard looking(storage.patch_mutex);
            envelope = played;
            complete(envelope); // a new patch may have come since the last refresh
            edit(envelope);
            MSEGModel::rebuild_cache(envelope);
            const std::lock_guard playing(storage.engine_mutex);
            played = envelope;
        }
        if (on_change) on_change();
    }
    static void complete(MSEGStorage&); // with segments and a time on show

    const EditorServices& editor;
    OvrinStorage& storage;
    const LFOStorage& lfo;
    MSEGStorage& played;
    MSEGStorage envelope;
};
