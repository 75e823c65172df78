/*
 * Writes the input as the skin.xml of a user skin, puts that skin on a real editor and draws it.
 * Synthesizer, editor and folder are made once and shared by all inputs, so a skin is always put
 * on over the one before. The seeds are built from the program's own lists of connectors and
 * components, so new ones are covered without a change here.
 */
#include "../gui/support/picture.h"
#include "common/layout/connectors.h"
#include "engine/synthesizer.h"
#include "fuzz.h"
#include "gui/editor/editor.h"
#include "gui/skin/skin_catalog.h"
#include "gui/window/look.h"

#include "../support/temporary_folder.h"

// Skins, worn by a window.

namespace
{
// JUCE must be running before the look and the editor are made and until they are gone, so it
// stands first. The editor refers to the synthesizer and stands last.
struct Window
{
    const juce::ScopedJuceInitialiser_GUI juce_lives;
    const Look look;
    const TemporaryFolder folder;
    OvrinSynthesizer synth{{FACTORY_DATA, folder.path().string()}};
    OvrinGUIEditor editor{synth};
};
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    static Window window;
    window.folder.write("Skins/Odd.ovrin-skin/skin.xml", {reinterpret_cast<const char*>(data), size});
    const std::string root = (window.folder / "Skins").string() + "/";
    window.editor.setupSkinFromEntry({SkinCatalog::USER, root, "Odd.ovrin-skin/", "Odd", ""});
    window.editor.runIdleCycle();
    // The picture isn't looked at; making it runs the drawing code.
    picture_of(window.editor);
    // The stream is shared by the whole process and would grow with each bad skin.
    SkinCatalog::errorStream.str({});
    return 0;
}

std::vector<std::string> fuzz_seeds()
{
    using Ovrin::Skin::Component;
    using Ovrin::Skin::Connector;
    // Wraps the parts in a small valid skin. Its second colour refers to the first by $a, and the
    // controls sit in a group, so references and offsets are tried as well.
    const auto skin = [](const std::string& classes, const std::string& controls) {
        return R"(<ovrin-skin name="Odd" version="2"><globals><defaultimage directory="images"/>
            <window-size x="904" y="569"/><zoom-levels><zoom-level zoom="100"/><zoom-level zoom="150"/></zoom-levels>
            <color id="a" value="#102030"/><color id="osc.waveform" value="$a"/><background image="BG"/>
            <multi-image id="BG"><image zoom-level="100" resource="bg.svg"/></multi-image></globals>
            <component-classes>)" +
               classes + "</component-classes><controls><group x=\"3\" y=\"4\">" + controls +
               "</group></controls></ovrin-skin>";
    };
    std::string controls, classes;
    for (const std::string& id : Connector::allConnectorIDs()) {
        const Connector connector = Connector::connectorByID(id);
        const Component& component = connector.payload->defaultComponent;
        controls += "<control ui_identifier=\"" + id + "\" x=\"20\" y=\"30\" w=\"50\" h=\"20\" class=\"" +
                    std::string(component.name()) + "\"";
        // Position and size are written above already, and an attribute given twice is not
        // well-formed XML.
        for (const int property : component.acceptedProperties())
            if (property > Component::H)
                controls += " " + std::string(component.propertyXmlNames(property)[0]) + "=\"1\"";
        controls += "/>\n";
    }
    // Each class derives from a built-in component, so the seeds reach inheritance too.
    for (const int id : Component::allComponentIds())
        classes += "<class name=\"own" + std::to_string(id) + "\" parent=\"" +
                   std::string(Component::componentById(id).name()) + "\" rows=\"2\" frames=\"4\"/>\n";
    // The last one is cut at the first line end from character 3000 on, which leaves its final
    // control whole.
    return {skin("", ""), skin(classes, ""), skin(classes, controls),
            skin("", controls.substr(0, controls.find('\n', 3000)))};
}
