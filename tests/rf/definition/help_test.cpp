/*
 * Checks which help files and commands lead to a page, and that a report shows no help without a
 * help file or with one that does not exist. The first part only works out pages, the second asks
 * a compiled report to open its topic.
 */
#include "rf/engine/definition/help.h"

#include "tests/rf/definition/compiled_report.h"

#include <gtest/gtest.h>

TEST(Help, OpensOnlyHelpFiles) {
    struct Case {
        const char16_t* file;
        int16_t command;
        std::optional<std::u16string_view> topic;
        const char16_t* page; // empty for no help
    };
    const Case cases[] = {
        {u"", 1, u"7", u""},
        {u"tool.sh", 1, u"7", u""},
        {u"tool.sh>a.htm", 1, u"7", u""},
        {u"Guide.HTML>main", 1, u"7", u"Guide.HTML#7"},
        {u"guide.htm", 2, std::nullopt, u"guide.htm#own"},
        {u"guide.htm", 0, u"7", u"guide.htm#"},
        {u"guide.chm", 2, u"7", u"guide.chm#"},
    };
    for (const Case& test : cases) {
        RFHelpSettings settings;
        settings.file = test.file;
        settings.command = test.command;
        settings.typeId = u"own";
        auto page = rfHelpPage(settings, test.topic);
        // File and section are joined by "#", so "Guide.HTML>main" with topic 7 reads
        // "Guide.HTML#7", and no page reads as no text.
        EXPECT_EQ(page ? page->file + u"#" + page->section : u"", test.page) << ShrToUtf8(test.file);
    }
    CompiledReport report("");
    ASSERT_TRUE(report) << report.error;
    EXPECT_FALSE(rfShowHelpTopic(report.report()));
    report.report().settings.help.file = u"no such file.html";
    EXPECT_FALSE(rfShowHelpTopic(report.report()));
}
