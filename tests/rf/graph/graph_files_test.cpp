// The data of charts to files and back.
#include "platform/dialogs/file_box.h"
#include "platform/files.h"
#include "tests/rf/graph/hosted_graph.h"
#include "tests/support/scripted_user.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <unistd.h>

namespace {

// Each test gets a new folder and a chart with two series of one point each, in different
// categories, so each series also has a gap. The tests write the chart into the folder and compare
// what comes back with table().
class GraphFiles : public testing::Test {
protected:
    GraphFiles() {
        std::filesystem::create_directory(folder);
        ZIV_SetAxisLabel(graph, ZIV_SERIES_AXIS, u"Sales region");
        // The comma, the quotation mark and the signs of markup force the writers of CSV and XML
        // to quote and escape.
        ZIV_InsertItem(graph, ZIV_CreateSeries(graph, u"a <&\">", 0), 0, 1.5, u"x, y");
        ZIV_InsertItem(graph, ZIV_CreateSeries(graph, u"b", 0), 0, -2, u"z");
    }
    // Runs after a failed assertion too, as that only returns from the test.
    ~GraphFiles() override { std::filesystem::remove_all(folder); }

    std::u16string file(const char* name) const { return (folder / name).u16string(); }
    // The flags decide what the text is: the path of a file, the data itself, or nothing when the
    // clipboard is read. It is taken by value because the request wants a pointer to writable
    // characters.
    static int import(RFGraph into, std::u16string text, int flags) {
        RFImportRequest request = {.text = text.data(), .flags = int16_t(flags)};
        return ZIV_Import(into, &request);
    }

    // The process number keeps test programs that run side by side out of each other's folder.
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("rowframe-graph-files-" + std::to_string(getpid()));
    const HostedGraph graph;
};

TEST_F(GraphFiles, WhatIsSavedComesBack) {
    const std::tuple<const char*, int, int> cases[] = {
        {"a.txt", 2, RF_UTF16BE}, {"A.CSV", 3, RF_UTF8},     {"two.dbf", 8, RF_UTF8},  {"a.dbf", 9, RF_CODE_PAGE},
        {"a.xml", 12, RF_UTF8},   {"b.xml", 12, RF_UTF16LE}, {"c.xml", 12, RF_UTF16BE}};
    for (const auto& [name, format, encoding] : cases) {
        const HostedGraph copy;
        EXPECT_EQ(ZIV_SaveAs(graph, file(name).c_str(), format, 0, encoding), 1) << name;
        // The format is found by the ending alone, and A.CSV shows that capitals do not matter.
        // The answer of 2 counts the points; gaps are not among them.
        EXPECT_EQ(import(copy, file(name), RF_IMPORT_BY_ENDING), 2) << name;
        EXPECT_EQ(copy.table(), graph.table()) << name;
        if (format == 12) {
            // A second opinion on the XML from outside the program; xmllint must be installed, or
            // the command fails.
            EXPECT_EQ(system(("xmllint --noout " + (folder / name).string()).c_str()), 0) << name;
        }
    }
    const HostedGraph pasted;
    EXPECT_EQ(ZIV_SaveAs(graph, nullptr, ZIV_TO_CLIPBOARD, 0, 0), 1);
    EXPECT_EQ(import(pasted, {}, RF_IMPORT_CLIPBOARD), 2);
    EXPECT_EQ(pasted.table(), graph.table());
}

TEST_F(GraphFiles, EveryFormatHasItsWriter) {
    // Beginnings with zero bytes need their length, since a plain string would end at the first
    // zero.
    const std::pair<int, std::string_view> beginnings[] = {{1, {"\x09\x00", 2}},
                                                           {2, "Sales region\t"},
                                                           {3, "Sales region,"},
                                                           {4, "ID;"},
                                                           {5, {"\0\0\2\0\4", 5}},
                                                           {6, {"\0\0\2\0\6", 5}},
                                                           {7, "TABLE"},
                                                           {8, "\2"},
                                                           {9, "\3"},
                                                           {10, "BEGIN"},
                                                           {11, "\xD0\xCF"},
                                                           {12, "<?xml"},
                                                           {13, "\xD0\xCF"},
                                                           {16, "PK"},
                                                           {17, "PK"}};
    for (const auto& [format, beginning] : beginnings) {
        ASSERT_EQ(ZIV_SaveAs(graph, file("any").c_str(), format, ZIV_WITH_HEADINGS, RF_UTF8), 1) << format;
        EXPECT_EQ(cvReadFile(file("any"))->substr(0, beginning.size()), beginning) << format;
    }
    // The file of the last format in the list, kept to show that a save that fails leaves an
    // existing file as it was.
    const auto before = cvReadFile(file("any"));
    ZIV_InsertItem(graph, 1, 9, 1, nullptr); // it has no category
    EXPECT_EQ(ZIV_SaveAs(graph, file("any").c_str(), 2, 0, RF_UTF8), -1);
    EXPECT_EQ(cvReadFile(file("any")), before);
}

TEST_F(GraphFiles, ImportsEndAtTheFirstWrongRow) {
    // The byte 1A ends the first text without counting as a row, and B gets a gap at y. In the
    // second, "many" is no number: the row before it stays and C is not read. The answer is -2
    // whichever row is wrong, as the third fails in its first.
    const std::tuple<int, const char16_t*, int, const char*> cases[] = {
        {ZIV_TEXTS, u"A\tx\t1\nB\tx\t2\nA\ty\t3\n\x1A", 3, "x y | A: 1 3 | B: 2 -"},
        {ZIV_TEXTS, u"A\tx\t1\nB\tx\tmany\nC\tx\t3", -2, "x | A: 1"},
        {ZIV_TEXTS, u"A\tx", -2, ""},
        {ZIV_DATES, u"A\t2024-01-02\t1\nA\t2024-01-02 10:00:00\t2\nA\t2024-01-01\t3", 3,
         "2024-01-01 00:00:00 2024-01-02 00:00:00 2024-01-02 10:00:00 | A: 3 1 2"},
    };
    for (const auto& [type, text, result, table] : cases) {
        const HostedGraph into;
        // Must come before the import, which reads the categories as this type.
        ZIV_SetCategoryDataType(into, type);
        EXPECT_EQ(import(into, text, RF_IMPORT_STRING), result);
        EXPECT_EQ(into.table(), table);
    }
    EXPECT_EQ(import(graph,
                     u"<!DOCTYPE r [<!ENTITY e SYSTEM '/etc/hostname'>]><r><p><a>&e;</a><b>x</b><c>1</c></p></r>",
                     RF_IMPORT_STRING | RF_IMPORT_XML),
              RF_IMPORT_BAD_XML);
}

TEST_F(GraphFiles, TheUserChoosesTypeEncodingAndHeadings) {
    ScriptedUser user;
    // The steps are handed over before the call that opens the dialog, because that call returns
    // only once the dialog is closed. Escape makes it answer -1.
    user.inNextDialog([&] { user.press("Escape"); });
    EXPECT_EQ(ZIV_SaveAs(graph, nullptr, 2, 0, 0), -1);
    user.inNextDialog([&] {
        EXPECT_EQ(user.title(), "Save Graph Data As");
        EXPECT_EQ(user.text(kFileChoiceList), "Unicode LE");
        // Typed without an ending: the chosen type adds it, and chosen.csv is what is read below.
        user.type(file("chosen"));
        user.pick(kFileTypeList, u"CSV");
        user.pick(kFileChoiceList, u"UTF8");
        user.click(kFileCheckBox);
        user.press("Return");
    });
    EXPECT_EQ(ZIV_SaveAs(graph, u"", 2, 0, 0), 1);
    // A quotation mark inside a name is doubled and the whole name quoted; b and z need no quotes.
    // The first line is there because of the ticked box.
    EXPECT_EQ(cvReadFile(file("chosen.csv")), "Sales region,(None),(None)\r\n\"a <&\"\">\",\"x, y\",1.5\r\nb,z,-2\r\n");
}

TEST_F(GraphFiles, APdfHoldsNothingButTheGraph) {
    const ChartedReport report(
        ChartedReport::kTotals,
        ChartedReport::kSales +
            std::string(
                R"( text(band=detail name=other text="Elsewhere" x="400" y="0" width="99" height="19" font.height="-9"))"));
    ASSERT_EQ(rfGraphSaveAsPdf(report.instance, u"chart", file("graph.pdf").c_str()), 1);
    ASSERT_EQ(rfSavePdf(report.window, file("whole.pdf").c_str()), 1);
    auto mentions = [&](const char* name) {
        // The status of a pipeline is that of its last command, so 0 means that grep found the
        // word. A missing pdftotext would look like a missing word, which the check of whole.pdf
        // rules out.
        return system(("pdftotext " + (folder / name).string() + " - | grep -q Elsewhere").c_str()) == 0;
    };
    EXPECT_FALSE(mentions("graph.pdf"));
    EXPECT_TRUE(mentions("whole.pdf"));
    // The report has an object of this name, but it is a text and not a graph.
    EXPECT_EQ(rfGraphSaveAsPdf(report.instance, u"other", file("graph.pdf").c_str()), RF_FAILED);
}

} // namespace
