// The synthesizer's editor as a view of the plug-in.
#include "vst3/editor_view.h"

#include "engine/synthesizer.h"
#include "gui/editor/editor.h"
#include "gui/window/host_calls.h"
#include "vst3/host_menu.h"

#include <functional>
#include <utility>

namespace vst3
{
namespace
{
class HostOfEditor final : public EditorHost, private AttachedEditor
{
public:
    HostOfEditor(OvrinVst3Processor& processor, std::shared_ptr<Instrument> instrument,
                 std::shared_ptr<IPlugView*> view)
        : processor(&processor), instrument(std::move(instrument)), view(std::move(view))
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
        tellOfChanges();
        tell(&OvrinVst3Processor::announceNews);
    }
    void writeViewState() override { editor->writeViewState(); }

    void beginEdit(int id) override { tell(&OvrinVst3Processor::beginEdit, ParamID(id)); }
    void parameterMoved(int id) override // the host may set it, too, before it hears of this
    {
        calls.add([id = ParamID(id), processor = processor] {
            processor->sendParameterAutomation(id, float(processor->getParamNormalized(id)));
        });
    }
    void endEdit(int id) override { tell(&OvrinVst3Processor::endEdit, ParamID(id)); }
    void projectChanged() override { has_changes = true; }
    void idle() override
    {
        tellOfChanges();
        tell(&OvrinVst3Processor::pollParameterNamesChanged);
    }
    void openMenu(Menu, int id, MenuOpener) override;

private:
    template <class Call, class... Details> void tell(Call call, Details... details)
    {
        calls.add([=, processor = processor] { std::invoke(call, *processor, details...); });
    }
    void tellOfChanges()
    {
        if (std::exchange(has_changes, false)) tell(&OvrinVst3Processor::announceChange);
    }

    const IPtr<OvrinVst3Processor> processor;
    const std::shared_ptr<Instrument> instrument;
    const std::shared_ptr<IPlugView*> view;
    OvrinGUIEditor* editor = nullptr;
    bool has_changes = false; // that no parameter stands for, and that the host doesn't know yet
    HostCalls calls;
};

// Not with the last calls: the window is to show it.
void HostOfEditor::openMenu(Menu own, int id, MenuOpener open)
{
    juce::MessageManager::callAsync([=, this, window = juce::Component::SafePointer(editor)] {
        if (!window) return;
        Menu menu = own;
        const ParamID parameter = ParamID(id);
        const FUnknownPtr<IComponentHandler3> handler(processor->hostHandler());
        const IPtr offered(handler ? handler->createContextMenu(*view, &parameter) : nullptr, false);
        if (offered) add_entries(menu, offered);
        open(std::move(menu));
    });
}
}

IPlugView* create_editor_view(OvrinVst3Processor& processor)
{
    const auto view = std::make_shared<IPlugView*>(nullptr);
    *view = create_view([view, processor = IPtr(&processor), instrument = processor.instrument()] {
        return create_editor(*processor, instrument, view);
    });
    return *view;
}

std::unique_ptr<WindowContent> create_editor(OvrinVst3Processor& processor,
                                             std::shared_ptr<Instrument> instrument,
                                             std::shared_ptr<IPlugView*> view)
{
    auto host = std::make_unique<HostOfEditor>(processor, std::move(instrument), std::move(view));
    auto& synthesizer = host->synthesizer();
    auto editor = std::make_unique<OvrinGUIEditor>(synthesizer, std::move(host));
    if (processor.rememberedZoom > 0) editor->setZoom(processor.rememberedZoom, false);
    return editor;
}
}
