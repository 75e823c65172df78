/*
 * Loads short skins through SkinFolder and checks what Skin makes of them: places, classes,
 * colours, images and the reasons for refusing a file. Several tests read more than once into the
 * same skin, because a new read has to replace the old content, and a refused one has to leave it
 * alone. Some run for versions 1 and 2, which treat missing or renamed attributes differently.
 */
#include "common/layout/image_ids.h"
#include "skin_folder.h"

#include <gmock/gmock.h>

using namespace Ovrin::UI;
using namespace testing;
using Ovrin::Skin::Component;
using Ovrin::Skin::Connector;

namespace
{
std::string place(const std::shared_ptr<Skin::Control>& control)
{
    return std::to_string(control->x) + " " + std::to_string(control->y);
}

// Gives "none" where the control has no such property, which tells this apart from an empty value.
std::string property(const SkinFolder& folder, const char* id, Skin::Property property)
{
    return folder.skin->propertyValue(folder.skin->controlForUIID(id), property, "none");
}
}

TEST(Skin, PlacesControlsInGroupsAndParents)
{
    SkinFolder folder;
    // One identifier is written with capitals and is looked up in small letters below. The inner
    // group has no y and the control in it no x, to show what becomes of values left out.
    const std::string controls = R"(
        <group x="100" y="50">
            <control ui_identifier="SCENE.Octave" x="5" y="6"/>
            <group x="10"><control ui_identifier="scene.pitch" y="7"/></group>
        </group>
        <control ui_identifier="scene.output.panel" x="200" y="300"/>
        <control ui_identifier="scene.volume" x="1" y="2"/>
        <label x="3" y="4" text="Hello"/>)";
    // The built-in place, which version 1 falls back to.
    const auto scene_pitch = Connector::connectorByID("scene.pitch").payload;

    for (int version : {1, 2}) {
        ASSERT_EQ(folder.read(version, "", "", controls), "");
        const auto& skin = *folder.skin;
        // The offset of the group is added: 100 + 5 and 50 + 6.
        EXPECT_EQ(place(skin.controlForUIID("scene.octave")), "105 56");
        // y is 50 + 7, as the inner group adds nothing. The missing x gets no offset from the
        // groups: version 1 takes the built-in x and version 2 takes 0, not 110.
        EXPECT_EQ(place(skin.controlForUIID("scene.pitch")),
                  version == 1 ? std::to_string(int(scene_pitch->x)) + " 57" : "0 57");
        EXPECT_EQ(place(skin.controlForUIID("scene.volume")), "201 302"); // in its panel
        // Groups take no place in the list, so the label is the fifth entry in both rounds. If the
        // second read added to the first, this would still be an entry of the first.
        EXPECT_EQ(skin.controls[4]->type, Skin::Control::LABEL);
        EXPECT_EQ(skin.propertyValue(skin.controls[4], Component::TEXT), "Hello");

        // What the skin leaves out stands where it is built in, in panels that the skin moves.
        const auto width = folder.skin->findOrAddControl(Connector::connectorByID("scene.width"));
        folder.skin->resolveBaseParentOffsets(width);
        // Called again on purpose: the offset of the panel must not be added twice.
        folder.skin->resolveBaseParentOffsets(width);
        // That is 0 42 within the panel at 200 300.
        EXPECT_EQ(place(width), "200 342");
        // Found this time, not added again.
        EXPECT_EQ(folder.skin->findOrAddControl(Connector::connectorByID("scene.width")), width);
    }
}

TEST(Skin, HidesWhatStandsInAHiddenPanel)
{
    SkinFolder folder;
    ASSERT_EQ(folder.read(2, "", "", R"(<control ui_identifier="scene.output.panel" class="none"/>
                                        <control ui_identifier="scene.volume"/>)"),
              "");
    // The control names no class itself. It is hidden because its panel has the class "none".
    EXPECT_EQ(folder.skin->controlForUIID("scene.volume")->ultimateparentclassname, NoneClassName);
}

TEST(Skin, GivesControlsWhatTheirClassesSay)
{
    SkinFolder folder;
    // The chain runs from "mine" over "yours" to the built-in CHSwitch2. A class may name a parent
    // that is only defined after it.
    const std::string classes = R"(<class name="mine" parent="yours" rows="3" image="near.svg"/>
                                   <class name="yours" parent="CHSwitch2" image="far.svg"/>)";
    const std::string controls = R"(<control ui_identifier="scene.playmode" class="mine" columns="9"/>
                                    <control ui_identifier="osc.keytrack"/>)";
    for (int version : {1, 2}) {
        ASSERT_EQ(folder.read(version, "", classes, controls), "");
        EXPECT_EQ(folder.skin->controlForUIID("scene.playmode")->ultimateparentclassname, "CHSwitch2");
        // Both classes name an image, and the one of the parent wins over the nearer one.
        EXPECT_EQ(property(folder, "scene.playmode", Component::BACKGROUND), "far.svg");
        EXPECT_EQ(property(folder, "scene.playmode", Component::ROWS), "3");
        EXPECT_EQ(property(folder, "scene.playmode", Component::COLUMNS),
                  version == 1 ? "9" : "1"); // "cols" first
        EXPECT_EQ(property(folder, "scene.playmode", Component::FONT_SIZE),
                  "none"); // not a property of switches
        // With neither class nor image in the skin, the background is the number of the built-in
        // image, as text.
        EXPECT_EQ(property(folder, "osc.keytrack", Component::BACKGROUND),
                  std::to_string(Ovrin::Skin::OSC_KEYTRACK));
    }
}

TEST(Skin, ResolvesColours)
{
    SkinFolder folder;
    // "a" leads over "b" and "c" to a value, with and without the dollar sign. "lost" leads to a
    // name that doesn't exist, and the last two lead to each other.
    const char* globals =
        R"(<color id="a" value="$b"/><color id="b" value="c"/><color id="c" value="#10203040"/>
                             <color id="osc.waveform" value="a"/><color id="lost" value="nowhere"/>
                             <color id="vumeter.background" value="round"/><color id="round" value="$vumeter.background"/>)";
    ASSERT_EQ(folder.read(2, globals), "");
    // Takes the message out and leaves an empty one, so that the second read below can show that
    // the same loop isn't reported again.
    EXPECT_THAT(std::exchange(folder.skin->colorLoop, {}),
                AllOf(HasSubstr("resulted in a loop"), HasSubstr("'round'")));
    ASSERT_EQ(folder.read(2, globals), "");
    EXPECT_EQ(folder.skin->colorLoop, "") << "nobody has to read it twice";

    // Skins write alpha last, so #10203040 has red 0x10 and alpha 0x40. The cast of the alpha
    // picks the constructor that takes 0 to 255 and not the one that takes a float.
    const juce::Colour expected(std::uint8_t(0x10), 0x20, 0x30, std::uint8_t(0x40));
    // Red stands for what can't be resolved. Three digits are read as a plain number and not as
    // the short form of CSS: #ABC is 000ABC.
    const struct
    {
        const char* id;
        juce::Colour color;
    } cases[] = {
        {"a", expected},
        {"$a", expected},
        {"osc.waveform", expected},
        {"lost", juce::Colours::red},
        {"#FF8000", juce::Colour(0xFFFF8000)},
        {"#ABC", juce::Colour(0xFF000ABC)},
        {"#nothing", juce::Colours::red},
        {"msegeditor.panel", juce::Colour(0xFFCDCED4)},   // as built in
        {"vumeter.background", juce::Colour(0xFF151515)}, // leads to itself: as built in
    };
    // Compared as text, so that a failure prints the hex digits.
    for (const auto& [id, color] : cases)
        EXPECT_EQ(folder.skin->getColor(id).toString(), color.toString()) << id;
    // No built-in colour has this name, so the loop ends at the fallback given by the caller.
    EXPECT_EQ(folder.skin->getColor("round", juce::Colours::blue), juce::Colours::blue);
}

TEST(Skin, RefusesDamagedOnesAndStaysAsItWas)
{
    SkinFolder folder;
    // A good skin comes first. Its size and colour must survive every failed read below.
    ASSERT_EQ(folder.read(2, "<window-size x='1200'/><color id='a' value='#FFFFFF'/>"), "");

    // CLASSES and CONTROLS mark where a case puts its damage. A mark that isn't replaced stays as
    // mere text.
    const std::string whole =
        "<ovrin-skin version='2'><globals><image id='MAIN_BG' resource='x.svg'/></globals>"
        "<component-classes>CLASSES</component-classes><controls>CONTROLS</controls></ovrin-skin>";
    // Works on a copy, so "whole" can be used again. The place must occur in the text, or
    // replace() throws.
    const auto with = [&](std::string text, const char* place, const char* content) {
        return text.replace(text.find(place), std::strlen(place), content);
    };
    const struct
    {
        std::string skin_xml, reason;
    } cases[] = {
        {"<ovrin-skin>\n<globals\n", "Unable to parse skin.xml\nError is:\n"},
        {"<skin/>", "There is no top level ovrin-skin node"},
        {"<ovrin-skin version='two'/>", "does not contain a 'version' attribute"},
        {"<ovrin-skin version='3'/>", "Skin version '3' is greater than the max version '2' supported"},
        {"<ovrin-skin version='0'/>", "Skin version '0' is lower than 1. Why?"},
        {"<ovrin-skin version='1'><globals/><controls/></ovrin-skin>",
         "contains no component-classes element"},
        {with(whole, "CONTROLS", "<knob/>"), "INVALID CONTROL\nRecursive Group Parse failed"},
        {with(whole, "CLASSES", "<class parent='a'/>"), "INVALID NAME"},
        {with(whole, "CLASSES", "<class name='a'/><class name='a'/>"), "Double Definition"},
        {with(with(whole, "CLASSES", "<class name='a' parent='b'/><class name='b' parent='a'/>"), "CONTROLS",
              "<label class='a'/>"),
         "PARENT CLASS DOESN'T RESOLVE FOR a"},
    };
    for (const auto& [skin_xml, reason] : cases) EXPECT_THAT(folder.read(skin_xml), HasSubstr(reason));

    EXPECT_EQ(folder.skin->szx, 1200);
    EXPECT_TRUE(folder.skin->hasColor("a"));
    // The refused skins name x.svg for this image, and it must not have taken the place of the one
    // there before.
    EXPECT_EQ(folder.bitmaps->getBitmap(Ovrin::Skin::MAIN_BG)->resourceId(), Ovrin::Skin::MAIN_BG);
}

TEST(Skin, KeepsStrangersWithinBounds)
{
    SkinFolder folder;
    // Two controls name each other as parent and stand at the largest int, so following the
    // parents must come to an end. A third names a parent that doesn't exist. None of this keeps
    // the skin from loading.
    ASSERT_EQ(folder.read(R"(<ovrin-skin version="2" authorURL="file:///etc/passwd">
        <globals>
            <window-size x="2000000000" y="0"/>
            <zoom-levels><zoom-level zoom="150"/><zoom-level zoom="0"/><level zoom="100"/><level zoom="900000"/></zoom-levels>
        </globals>
        <component-classes/>
        <controls>
            <control ui_identifier="scene.volume" base_parent="scene.pan" x="2147483647"/>
            <control ui_identifier="scene.pan" base_parent="scene.volume" x="2147483647"/>
            <control ui_identifier="scene.width" base_parent="nobody"/>
        </controls></ovrin-skin>)"),
              "");
    // An address that points to a local file is dropped and not kept for a later click.
    EXPECT_EQ(folder.skin->authorURL, "");
    // Both sides fall back to 904 by 569, for a width that is far too large as well as for a
    // height of 0.
    EXPECT_EQ(folder.skin->szx, 904);
    EXPECT_EQ(folder.skin->szy, 569);
    // Both spellings of the element count. The levels 0 and 900000 are left out, and the rest is
    // sorted.
    EXPECT_THAT(folder.skin->zoomLevels, ElementsAre(100, 150));
}

TEST(Skin, FindsItsImages)
{
    SkinFolder folder;
    const auto file = [&](const char* name) {
        // An empty drawing will do, as only file names are compared.
        return folder.write(std::string("Test.ovrin-skin/") + name, "<svg/>");
    };
    // The number in a file name is the id of the image it replaces: 102 is MAIN_BG.
    file("all/bmp00102.svg");
    file("all/bmp00999.svg");
    file("all/hover00102.svg");
    file("all/hoverOn00105.svg");
    file("Bmp/bmp00105.svg");
    ASSERT_EQ(folder.read(2, R"(<defaultimage directory="all"/><image id="Tray" resource="tray.svg"/>
                                <image id="SLIDER_VERT_BG" resource="Bmp/bmp00105.svg"/>)",
                          "", R"(<control ui_identifier="scene.playmode" image="own.svg"/>)"),
              "");

    const auto& bitmaps = folder.bitmaps;
    const auto* background = bitmaps->getBitmap(Ovrin::Skin::MAIN_BG);
    EXPECT_THAT(background->fileName(), EndsWith("bmp00102.svg"));
    // A file with a number that isn't the id of any image adds nothing.
    EXPECT_EQ(bitmaps->getBitmap(999), nullptr);
    // The name is found whatever its case. No tray.svg was written, yet the bitmap exists and
    // knows its file name.
    EXPECT_THAT(bitmaps->getBitmapByStringID("TRAY")->fileName(), EndsWith("tray.svg"));

    // The name of the hover image without its folder, or empty if there is none.
    const auto hover = [&](const CScalableBitmap* bitmap, Skin::HoverType type) {
        const auto* sheet = folder.skin->hoverBitmapOverlayForBackgroundBitmap(bitmap, bitmaps, type);
        return sheet ? platform::path_from_utf8(sheet->fileName()).filename().string() : "";
    };
    EXPECT_EQ(hover(background, Skin::HOVER), "hover00102.svg");
    EXPECT_EQ(hover(background, Skin::HOVER_OVER_ON), "");
    // The background comes from Bmp and its hover image from "all", so the two needn't share a
    // folder.
    EXPECT_EQ(hover(bitmaps->getBitmap(Ovrin::Skin::SLIDER_VERT_BG), Skin::HOVER_OVER_ON),
              "hoverOn00105.svg");
    // This background belongs to other bitmaps that no skin has touched. The hover image is found
    // all the same, by the id.
    EXPECT_EQ(hover(OvrinBitmaps().getBitmap(Ovrin::Skin::MAIN_BG), Skin::HOVER), "hover00102.svg");

    const auto playmode = folder.skin->controlForUIID("scene.playmode");
    auto* own = folder.skin->backgroundBitmapForControl(playmode, bitmaps);
    EXPECT_THAT(own->fileName(), EndsWith("own.svg"));
    // The image of a single control is kept after the first request, so asking again gives the
    // same object.
    EXPECT_EQ(folder.skin->backgroundBitmapForControl(playmode, bitmaps), own);
}
