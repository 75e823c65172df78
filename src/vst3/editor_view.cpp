// The synthesizer's editor as a view of the plug-in.
#include "vst3/editor_view.h"

#include "engine/synthesizer.h"
#include "gui/editor/editor.h"
#include "vst3/host_menu.h"

namespace vst3
{
namespace
{
class HostOfEditor final : public EditorHost, private AttachedEditor
{
public:
    HostOfEditor(OvrinVst3Processor& processor, std::shared_ptr<IPlugView*> view)
        : processor(&processor), instrument(processor.instrument()), view(std::move(view))
    {
    }

    OvrinSynthesizer& synthesizer() const { return static_cast<OvrinSynthesizer&>(*instrument); }

    void editorOpened(OvrinGUIEditor& opened) override
    {
        editor = &opened;
        processor->editorAttached(*this);
    }
    void editorClosed(OvrinGUIEditor& closed) override
    {
        tellOfChanges();
        processor->announceNews();
        processor->rememberedZoom = closed.zoomPercent();
        processor->editorRemoved(*this);
    }
    void writeViewState() override { editor->writeViewState(); }

    void beginEdit(int id) override { processor->beginEdit(ParamID(id)); }
    void endEdit(int id) override { processor->endEdit(ParamID(id)); }
    // Edits hold locks, which the host may wait for on another thread: it hears of them a moment later.
    void projectChanged() override { has_changes = true; }
    void idle() override
    {
        const IPtr told = processor; // the host may close the window after the first call
        tellOfChanges();
        told->pollParameterNamesChanged();
    }
    void addHostEntries(Menu& menu, int id) override;

private:
    void tellOfChanges()
    {
        if (!std::exchange(has_changes, false)) return;
        if (const FUnknownPtr<IComponentHandler2> handler(processor->hostHandler()); handler)
            handler->setDirty(true);
    }

    const IPtr<OvrinVst3Processor> processor;
    const std::shared_ptr<Instrument> instrument;
    const std::shared_ptr<IPlugView*> view;
    OvrinGUIEditor* editor = nullptr;
    bool has_changes = false; // that no parameter stands for, and that the host doesn't know yet
};

void HostOfEditor::addHostEntries(Menu& menu, int id)
{
    const FUnknownPtr<IComponentHandler3> handler(processor->hostHandler());
    const ParamID parameter = ParamID(id);
    if (!handler) return;
    const IPtr<IContextMenu> offered(handler->createContextMenu(*view, &parameter), false);
    if (offered) add_entries(menu, offered);
}
}

IPlugView* create_editor_view(OvrinVst3Processor& processor)
{
    const auto view = std::make_shared<IPlugView*>(nullptr);
    *view = create_view([view, processor = IPtr(&processor)] { return create_editor(*processor, view); });
    return *view;
}

std::unique_ptr<WindowContent> create_editor(OvrinVst3Processor& processor, std::shared_ptr<IPlugView*> view)
{
    auto host = std::make_unique<HostOfEditor>(processor, std::move(view));
    auto& synthesizer = host->synthesizer();
    auto editor = std::make_unique<OvrinGUIEditor>(synthesizer, std::move(host));
    if (processor.rememberedZoom > 0) editor->setZoom(processor.rememberedZoom, false);
    return editor;
}
}
