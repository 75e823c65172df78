/*
 * Checks the tables that skins refer to: connectors with their ids, parents and default
 * components, components with their properties, and colors. One test pins down ids, one walks
 * through all connectors and follows their references, and the others ask for names that don't
 * exist or for XML attributes. The tests only look things up, so their order doesn't matter.
 * Totals are written out, so a new control, group or color has to be counted here too.
 */
#include "common/layout/colors.h"
#include "common/layout/connectors.h"

#include <gtest/gtest.h>

#include <set>

using namespace Ovrin::Skin;

// Skins say by these names where a control stands, and how it looks.
TEST(Layout, NamesThatSkinsUseStay)
{
    // The names that follow no pattern; the loops below add the regular ones, which makes 127. The
    // test asks only that these exist, so a new control passes without being listed, while a
    // renamed one fails.
    std::vector<std::string> ids = {"global.fx1_return",
                                    "global.fx2_return",
                                    "global.volume",
                                    "global.active_scene",
                                    "global.scene_mode",
                                    "global.fx_disable",
                                    "global.fx_bypass",
                                    "global.character",
                                    "fx.type",
                                    "scene.splitpoint",
                                    "scene.polylimit",
                                    "scene.octave",
                                    "scene.pitch",
                                    "scene.portamento",
                                    "scene.playmode",
                                    "scene.fmrouting",
                                    "scene.fmdepth",
                                    "scene.drift",
                                    "scene.noise_color",
                                    "scene.keytrack_root",
                                    "scene.volume",
                                    "scene.pan",
                                    "scene.width",
                                    "scene.send_fx_1",
                                    "scene.send_fx_2",
                                    "scene.pbrange_up",
                                    "scene.pbrange_dn",
                                    "scene.gain",
                                    "scene.velocity_sensitivity",
                                    "osc.type",
                                    "osc.octave",
                                    "osc.pitch",
                                    "osc.keytrack",
                                    "osc.retrigger",
                                    "filter.feedback",
                                    "filter.config",
                                    "filter.balance",
                                    "filter.highpass",
                                    "filter.waveshaper_type",
                                    "filter.waveshaper_drive",
                                    "filter.f2_offset_mode",
                                    "filter.f2_link_resonance",
                                    "mixer.level_prefiltergain"};
    for (int i = 1; i <= 7; ++i) ids.push_back("osc.param_" + std::to_string(i));
    for (int i = 1; i <= 12; ++i) ids.push_back("fx.param_" + std::to_string(i));
    // Gives filter.type_1, filter.type_2 and so on: six names for two filters, twelve ids.
    for (const char* name : {"type", "subtype", "cutoff", "resonance", "envmod", "keytrack"})
        for (const char* filter : {"_1", "_2"}) ids.push_back(std::string("filter.") + name + filter);
    for (const char* name :
         {"attack", "attack_shape", "decay", "decay_shape", "sustain", "release", "release_shape", "mode"})
        for (const char* envelope : {"aeg.", "feg."}) ids.push_back(std::string(envelope) + name);
    // Four controls for six sources: 24 ids, from mixer.level_o1 to mixer.route_noise.
    for (const char* control : {"level_", "mute_", "solo_", "route_"})
        for (const char* source : {"o1", "o2", "o3", "ring12", "ring23", "noise"})
            ids.push_back(std::string("mixer.") + control + source);
    for (const char* name : {"shape", "rate", "phase", "amplitude", "deform", "trigger_mode", "unipolar",
                             "delay", "attack", "hold", "decay", "sustain", "release"})
        ids.push_back(std::string("lfo.") + name);
    for (const auto& id : ids) EXPECT_TRUE(Connector::connectorByID(id)) << id;
}

TEST(Layout, HoldsTogether)
{
    std::set<std::string> colors;
    for (const Color& color : Color::getAllColors()) colors.insert(color.name);
    const Component group = Component::componentById(Component::GROUP);

    const auto ids = Connector::allConnectorIDs();
    // The set drops repeated ids, so this counts the distinct ones.
    EXPECT_EQ(std::set<std::string>(ids.begin(), ids.end()).size(), 156u);
    for (const auto& id : ids) {
        const Connector connector = Connector::connectorByID(id);
        // Has to stop the test on failure, since the next line follows the connector's payload.
        ASSERT_TRUE(connector) << id;
        const auto& place = *connector.payload;
        // An empty parent id marks a connector outside any group. With a parent, one step up must
        // lead to a group that has none itself.
        if (!place.parentId.empty()) {
            const Connector parent = Connector::connectorByID(place.parentId);
            ASSERT_TRUE(parent) << id;
            EXPECT_EQ(parent.payload->defaultComponent, group) << id;
            EXPECT_EQ(parent.payload->parentId, "") << id; // groups don't nest
        }
        for (const auto& [property, value] : place.properties) {
            EXPECT_TRUE(place.defaultComponent.hasProperty(property)) << id << " " << property;
            // Only these two properties have their value looked up among the colors; with others,
            // !is_color makes the expectation hold whatever the value is.
            const bool is_color =
                property == Component::TEXT_COLOR || property == Component::TEXT_HOVER_COLOR;
            EXPECT_TRUE(!is_color || colors.contains(value)) << value;
        }
    }
    // The numbers just beyond both ends, 0 and 20, are tried in the next test and must find
    // nothing.
    for (int number = 1; number <= 19; ++number)
        EXPECT_TRUE(Connector::connectorByNonParameterConnection(number)) << number;
    EXPECT_EQ(Connector::connectorsOfComponent(group).size(), 9u);
}

TEST(Layout, UnknownNames)
{
    // Ids are case-sensitive: lfo.rate exists, as the first test shows.
    EXPECT_FALSE(Connector::connectorByID("LFO.RATE"));
    EXPECT_FALSE(Connector::connectorByNonParameterConnection(0));
    EXPECT_FALSE(Connector::connectorByNonParameterConnection(20));
    EXPECT_EQ(Component::componentById(7).name(), "UNKNOWN");
    EXPECT_FALSE(Component().hasProperty(Component::X));
    EXPECT_TRUE(Component().propertyXmlNames(Component::X).empty());

    // An unknown name still gives a color, with full red and no green, so a misspelt one shows on
    // the screen instead of failing.
    const Color unknown = Color::colorByName("Dialog.Background");
    EXPECT_EQ(unknown.r, 255);
    EXPECT_EQ(unknown.g, 0);
    EXPECT_EQ(Color::getAllColors().size(), 194u); // listed, for those who write skins
}

TEST(Layout, SkinsFindTheAttributesOfAProperty)
{
    const auto names = [](int component, int property) {
        // Copied into a vector, so that the result can be compared, order included, with a plain
        // list of names.
        const auto found = Component::componentById(component).propertyXmlNames(property);
        return std::vector<std::string>(found.begin(), found.end());
    };
    using Names = std::vector<std::string>;
    EXPECT_EQ(names(Component::GROUP, Component::X), Names{"x"});
    // The extra parentheses keep the macro from splitting the list at its commas. The attribute
    // "image" stands for BACKGROUND here but for IMAGE with a label, so its meaning depends on the
    // component.
    EXPECT_EQ(names(Component::CHSwitch2, Component::BACKGROUND), (Names{"image", "bg_resource", "bg_id"}));
    EXPECT_EQ(names(Component::LABEL, Component::IMAGE), Names{"image"});
    EXPECT_EQ(names(Component::LABEL, Component::TEXT_COLOR), (Names{"color", "text_color"}));
    // X - 1 belongs to no property, and the answer is an error text rather than an empty one.
    EXPECT_EQ(Component::propertyEnumToString(Component::X - 1), "error1000");
}
