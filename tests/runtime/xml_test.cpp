/*
 * Checks the XML parser and writer against each other: documents are parsed and written again, or
 * built in memory, saved to a temporary file, read back and compared. The helper rewritten does
 * the first in memory, save does the second through a file that replaces its target only when it
 * is committed. Hard cases are texts that XML or an encoding cannot hold as they are, long names
 * that cross the blocks of the parser, and documents that have to be refused.
 */
#include "platform/files.h"
#include "runtime/text/text.h"
#include "runtime/xml/characters.h"
#include "runtime/xml/parser.h"
#include "runtime/xml/writer.h"

#include <gtest/gtest.h>

namespace {

// A failure comes back as text that begins with error, so one string comparison covers both
// outcomes.
std::string rewritten(std::string_view xml, ShrXmlStyle style = {}) {
    const ShrParsedXml parsed = ShrParseXml(ShrXmlInput::ofBytes(xml));
    return ShrToUtf8(parsed ? ShrXmlDocumentText(parsed.document, style) : u"error: " + parsed.error->text());
}

std::string repeated(std::string_view text, int count) {
    std::string all;
    while (count-- > 0)
        all += text;
    return all;
}

TEST(Xml, ADocumentComesOutAsItWentIn) {
    const std::string xml = R"(<?xml version="1.0" encoding="UTF-8" standalone="no"?><!DOCTYPE p:a PUBLIC "x" "a.dtd">)"
                            R"(<!--c--><?pi d?><p:a z="&amp;&lt;&quot;&#10;" xmlns:p="urn:p" a="é">t &amp; <b/> )"
                            R"(<c> </c><![CDATA[<&>]]></p:a>)";
    EXPECT_EQ(rewritten(xml), xml);
    // The spaces between elements are replaced by new indentation, but b keeps its one line,
    // because it has text of its own that added spaces would change.
    EXPECT_EQ(rewritten("<a>\n <b>x<i/></b>\n <c/></a>", {.indents = true, .expandsEmptyTags = true}),
              "<?xml version=\"1.0\"?>\r\n<a>\r\n  <b>x<i></i></b>\r\n  <c></c>\r\n</a>");
}

// Elements are found by their name without the prefix. A name without a prefix belongs to the
// default namespace in force at that node, and text() gathers what lies deeper too.
TEST(Xml, PrefixesAreLookedUpOnRequest) {
    const ShrParsedXml parsed = ShrParseXml(u"<a xmlns='urn:a' xmlns:p='urn:p'><p:b><c xmlns='urn:c'>x</c></p:b></a>");
    const ShrXmlNode& b = *parsed.document.root()->element(u"b");
    EXPECT_EQ(b.namespaceUri(), u"urn:p");
    EXPECT_EQ(b.namespaceOf(u"plain"), u"urn:a");
    EXPECT_EQ(b.firstElement()->namespaceUri(), u"urn:c");
    EXPECT_EQ(b.text(), u"x");
}

TEST(Xml, HostileAndBrokenDocumentsAreRefused) {
    const std::pair<std::string, std::string> cases[] = {
        {"<!DOCTYPE a [<!ENTITY e SYSTEM '/etc/passwd'>]><a>&e;</a>", "entity 'e'"},
        {"<!DOCTYPE a [<!ENTITY e 'x'><!ENTITY f '&e;&e;'>]><a b='&f;'/>", "entity 'f'"},
        {"<!DOCTYPE a SYSTEM 'a.dtd'><a>&e;</a>", "entity 'e'"},
        {repeated("<a>", 100'000), "too deeply"},
        {"<a>\n<b></a>", "line 2"},
        {"<a><b>cut", "error"},
        {"<a/><b/>", "error"},
        {"<a>\xFF</a>", "error"},
        {"<?xml version='1.0' encoding='EUC-JP'?><a>" + repeated("\n", 9000) + repeated("x", 300) + "\xFFy</a>",
         "line 9001"},
        {"", "error"},
    };
    for (const auto& [xml, complaint] : cases) {
        const std::string result = rewritten(xml);
        EXPECT_TRUE(result.starts_with("error") && result.find(complaint) != result.npos) << result;
    }
    // Merely declaring an entity does no harm; the declarations are dropped when the document is
    // written.
    EXPECT_EQ(rewritten("<!DOCTYPE a [<!--c--><!ENTITY e 'unused'>]><a/>"), "<?xml version=\"1.0\"?><!DOCTYPE a><a/>");
}

// finish has to succeed before commit is called, so a document that cannot be encoded never
// replaces the file.
bool save(const ShrXmlDocument& document, const CVTempFile& target) {
    CVOutputFile file(target.name());
    ShrXmlWriter writer(file, document.declaration.encoding);
    writer.document(document);
    return writer.finish() && file.commit();
}

TEST(Xml, FilesHoldEveryTextInTheEncodingTheyDeclare) {
    // Holds what would end a CDATA section, a comment or an instruction too early, and a \r that
    // parsers turn into \n unless it is escaped. The last dash would run into the end of a
    // comment.
    const std::u16string awkward = u"]]> -- ?> <&\"'\t\r\n é Ω 漢 \U0001F600-";
    // XML 1.0 has no way to write these four, so the writer must leave them out. They are listed
    // one by one because a literal would end at the zero.
    const std::u16string forbidden = {u'\1', u'\0', char16_t(0xD800), char16_t(0xFFFF)};
    for (const char16_t* encoding :
         {u"", u"utf-8", u"UTF-16", u"UTF-16LE", u"UTF-16BE", u"ISO-8859-1", u"US-ASCII", u"windows-1253", u"EUC-JP"}) {
        ShrXmlDocument document = {{.encoding = encoding}};
        ShrXmlNode& root = document.top->addElement(u"a").setAttribute(u"v", forbidden + awkward);
        // Several thousand nodes make the file much larger than one block.
        for (int i = 0; i < 2000; ++i)
            for (const auto kind : {ShrXmlNode::Kind::text, ShrXmlNode::Kind::cdata, ShrXmlNode::Kind::comment,
                                    ShrXmlNode::Kind::instruction})
                root.addElement(u"b").add(kind, u"pi", forbidden + awkward);
        const CVTempFile file;
        ASSERT_TRUE(save(document, file));
        const ShrParsedXml parsed = ShrParseXml(ShrXmlInput::ofBytes(*cvReadFile(file.name())));
        // The message is built only when the check fails, so error is there when it is read.
        ASSERT_TRUE(parsed) << ShrToUtf8(encoding + parsed.error->text());
        EXPECT_EQ(parsed.document.root()->attribute(u"v"), awkward);
        // Each round adds the text twice, as text and as CDATA, while comments and instructions do
        // not count: 2 * 2000 = 4000. Comparing within EXPECT_TRUE keeps these long strings out of
        // a failure message.
        EXPECT_TRUE(ShrToUtf8(parsed.document.root()->text()) == repeated(ShrToUtf8(awkward), 4000));
    }
}

// The parser reads in blocks of some 4000 bytes, and libxml2 looks for the next one only now and then.
TEST(Xml, LongNamesMayLieAcrossTheBlocksOfTheParser) {
    // The signs take 3, 2, 4, 1 and 3 bytes in UTF-8, so a block can end at any point within one.
    std::u16string mixed;
    for (int i = 0; i < 60; ++i)
        mixed += u"漢Ω\U00020000a漢";
    // 1500 signs of 3 bytes are 4500 in UTF-8, more than a whole block.
    for (const std::u16string& name : {std::u16string(99, u'漢'), std::u16string(1500, u'漢'), mixed})
        for (const char16_t* encoding : {u"UTF-8", u"UTF-16", u"GB18030"}) {
            ShrXmlDocument document = {{.encoding = encoding}};
            ShrXmlNode& root = document.top->addElement(u"a");
            for (size_t i = 0; i < 50; ++i) {
                // Up to six dashes shift what follows, so that the ends of the blocks fall on
                // different places in the names.
                ShrXmlNode& element = root.addElement(name).setAttribute(name, name + std::u16string(i % 7, u'-'));
                for (const auto kind : {ShrXmlNode::Kind::instruction, ShrXmlNode::Kind::comment,
                                        ShrXmlNode::Kind::cdata, ShrXmlNode::Kind::text})
                    element.add(kind, name, name);
            }
            const CVTempFile file;
            ASSERT_TRUE(save(document, file));
            const ShrParsedXml parsed = ShrParseXml(ShrXmlInput::ofBytes(*cvReadFile(file.name())));
            EXPECT_TRUE(parsed) << name.size() << ShrToUtf8(encoding + parsed.error->text());
            // A document that was refused has been reported above, and its text is not compared.
            EXPECT_TRUE(!parsed || ShrXmlDocumentText(parsed.document) == ShrXmlDocumentText(document));
        }
}

TEST(Xml, WhatCannotBeEncodedKeepsTheOlderFile) {
    // Names cannot hold character references, so ö and ß have no form in US-ASCII. The suffix that
    // asks iconv for similar letters must be refused too, or the name would change silently.
    for (const char16_t* encoding : {u"US-ASCII", u"no-such", u"ASCII//TRANSLIT"}) {
        ShrXmlDocument document = {{.encoding = encoding}};
        document.top->addElement(u"größe");
        const CVTempFile file;
        EXPECT_FALSE(save(document, file));
        // The file must still exist and be as empty as before.
        EXPECT_EQ(cvReadFile(file.name()), "");
    }
}

// Signs that a name may not hold become an underscore, the colon too, as it would mark a prefix. A
// digit may not come first and gets an underscore before it.
TEST(Xml, AnyTextBecomesAName) {
    const std::pair<std::u16string, std::u16string> cases[] = {
        {u"größe_1.a-b", u"größe_1.a-b"}, {u"a b&c:d", u"a_b_c_d"}, {u"1st", u"_1st"}, {u"", u"_"}};
    for (const auto& [text, name] : cases)
        EXPECT_EQ(ShrXmlName(text), name);
}

} // namespace
