// The synthesizer's editor as a view of the plug-in.
#include "vst3/editor_view.h"

#include "engine/synthesizer.h"
#include "gui/editor/editor.h"
#include "vst3/text.h"

#include "pluginterfaces/vst/ivstcontextmenu.h"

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

// Groups come as flat items, from a start to an end.
void HostOfEditor::addHostEntries(Menu& menu, int id)
{
    const FUnknownPtr<IComponentHandler3> handler(processor->hostHandler());
    const ParamID parameter = ParamID(id);
    if (!handler) return;
    const IPtr<IContextMenu> offered(handler->createContextMenu(view, &parameter), false);
    if (!offered || offered->getItemCount() <= 0) return;

    using Item = IContextMenuItem;
    menu.add_separator();
    std::vector<Menu*> groups = {&menu};
    for (int32 i = 0; i < offered->getItemCount(); ++i) {
        Item item{};
        IContextMenuTarget* target = nullptr;
        if (offered->getItem(i, item, &target) != kResultOk) continue;
        std::string name = readText(item.name);
        if (name.starts_with('-')) name.erase(0, name.find_first_not_of(' ', 1));

        const auto has = [&](int32 flags) { return (item.flags & flags) == flags; };
        if (has(Item::kIsGroupStart))
            groups.push_back(&groups.back()->add_submenu(name));
        else if (has(Item::kIsGroupEnd)) {
            if (groups.size() > 1) groups.pop_back();
        }
        else if (has(Item::kIsSeparator))
            groups.back()->add_separator();
        else {
            Menu& entry = groups.back()->add(name, [offered, target = IPtr(target), tag = item.tag] {
                if (target) target->executeMenuItem(tag);
            });
            entry.enabled = !has(Item::kIsDisabled);
            entry.ticked = has(Item::kIsChecked);
        }
    }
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
