/*
 * Pins down what the number readers accept, and that XML attributes come back from print and parse
 * as they were set. The remaining tests feed the parser bytes that are no UTF-8 and texts that it
 * has to refuse.
 */
#include "common/base/numbers.h"
#include "common/base/xml.h"

#include <gtest/gtest.h>

#include <clocale>

TEST(Numbers, ReadersTakeTheNumberAtTheFront)
{
    EXPECT_EQ(read_int(" +12 voices"), 12);
    EXPECT_EQ(read_int("-7"), -7);
    EXPECT_EQ(read_int("c4"), std::nullopt);
    // Too large for an int: the reader gives nothing rather than a clipped number.
    EXPECT_EQ(read_int("99999999999"), std::nullopt);
    EXPECT_EQ(read_float("440.5 Hz"), 440.5);
    // A comma ends the number, so the rest is left over like the unit above.
    EXPECT_EQ(read_float("440,5"), 440.);
    EXPECT_EQ(read_float(".5"), 0.5);
    EXPECT_EQ(read_float("nan"), std::nullopt);
    EXPECT_EQ(read_float("+-1"), std::nullopt);
    EXPECT_EQ(read_float(""), std::nullopt);
}

TEST(Xml, AttributesSurviveAFileInEveryLocale)
{
    for (const char* locale : {"C", "de_DE.UTF-8"}) { // the second is missing on some machines
        // Where the locale is missing, the call changes nothing and this round repeats the first.
        // German writes a decimal comma, which would spoil 0.125 if printing or parsing followed
        // the locale.
        std::setlocale(LC_ALL, locale);
        TiXmlDocument written, read;
        auto& patch = xml::add_child(written, "patch");
        // Both kinds of quotes, markup, and something that looks like an entity but has to come
        // back as plain text.
        xml::set_text(patch, "name", "\"Grüße\" & <b> 'x' &#x41;");
        xml::set_float(patch, "depth", 0.125f);
        xml::set_int(patch, "revision", -16);
        ASSERT_TRUE(xml::parse(read, xml::print(written)));
        const auto& result = *xml::child(read, "patch");
        EXPECT_EQ(xml::text_attribute(result, "name"), "\"Grüße\" & <b> 'x' &#x41;");
        EXPECT_EQ(xml::float_attribute(result, "depth"), 0.125);
        EXPECT_EQ(xml::int_attribute(result, "revision"), -16);
        EXPECT_EQ(xml::int_attribute(result, "missing"), std::nullopt);
    }
    // The locale belongs to the whole process, so later tests would inherit it.
    std::setlocale(LC_ALL, "C");
}

TEST(Xml, ANameThatIsNoUtf8LeavesTheDocumentWhole)
{
    TiXmlDocument written, read;
    xml::set_text(xml::add_child(written, "patch"), "name", "Caf\xE9"); // from a disk with old file names
    ASSERT_TRUE(xml::parse(read, xml::print(written)));
    EXPECT_EQ(xml::text_attribute(*xml::child(read), "name"), "Caf?");
    // E9 would open a three-byte sequence in UTF-8. A parser relying on that length would swallow
    // the closing quote and lose the next attribute.
    ASSERT_TRUE(xml::parse(read, "<patch name='Caf\xE9' comment='whole'/>"));
    EXPECT_EQ(xml::text_attribute(*xml::child(read), "comment"), "whole");
}

TEST(Xml, RefusesWhatIsNoDocument)
{
    std::string deep;
    // A million elements, none of them closed, enough to exhaust the stack of a parser that
    // recurses without limit. The "/>" stands inside a quoted value and closes nothing.
    for (int i = 0; i < 1000000; ++i) deep += "<a b='/>'>";
    std::string wide = "<a"; // would take minutes
    // All names differ, so comparing each with those before it would take about 45 billion
    // comparisons.
    for (int i = 0; i < 300000; ++i) wide += " b" + std::to_string(i) + "=''";
    wide += "/>";
    for (const std::string& text :
         {std::string(), std::string("text"), std::string("<a><b></a>"), std::string("<a>"),
          std::string("<?xml "), std::string("<a b=\"\xF0"), std::string("<a>&#x</a;>"),
          std::string("<a><?xml version='1.0'?></a>"), deep, wide})
    {
        TiXmlDocument document;
        EXPECT_FALSE(xml::parse(document, text)) << text.substr(0, 20);
        EXPECT_EQ(document.FirstChild(), nullptr);
    }
}
