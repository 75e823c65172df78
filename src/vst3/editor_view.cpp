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
    HostOfEditor(IPtr<OvrinVst3Processor> processor, IPlugView*& view)
        : processor(std::move(processor)), instrument(this->processor->instrument()), view(view)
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
        processor->rememberedZoom = closed.zoomPercent();
        processor->editorRemoved(*this);
    }
    void writeViewState() override { editor->writeViewState(); }

    void beginEdit(int id) override { processor->beginEdit(ParamID(id)); }
    void endEdit(int id) override { processor->endEdit(ParamID(id)); }
    void projectChanged() override
    {
        if (const FUnknownPtr<IComponentHandler2> handler(processor->hostHandler()); handler)
            handler->setDirty(true);
    }
    void idle() override { processor->pollParameterNamesChanged(); }
    void addHostEntries(Menu& menu, int id) override;

private:
    const IPtr<OvrinVst3Processor> processor;
    const std::shared_ptr<Instrument> instrument;
    IPlugView*& view;
    OvrinGUIEditor* editor = nullptr;
};

void HostOfEditor::addHostEntries(Menu& menu, int id)
{
    const FUnknownPtr<IComponentHandler3> handler(processor->hostHandler());
    const ParamID parameter = ParamID(id);
    if (!handler) return;
    const IPtr<IContextMenu> offered(handler->createContextMenu(view, &parameter), false);
    if (offered) add_entries(menu, offered);
}
}

IPlugView* create_editor_view(OvrinVst3Processor& processor)
{
    const auto view = std::make_shared<IPlugView*>(nullptr); // which the editor's menus tell the host
    *view = create_view([view, processor = IPtr(&processor)]() -> std::unique_ptr<WindowContent> {
        auto host = std::make_unique<HostOfEditor>(processor, *view);
        auto& synthesizer = host->synthesizer();
        auto editor = std::make_unique<OvrinGUIEditor>(synthesizer, std::move(host));
        if (processor->rememberedZoom > 0) editor->setZoom(processor->rememberedZoom, false);
        return editor;
    });
    return *view;
}
}
