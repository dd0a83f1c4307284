/*
 * Imports XML from strings, the clipboard and files into small reports and compares the returned
 * row count or error code, and then the values, with what is expected. Without a template the
 * fields go to the columns by position, and with one by the path at which the template has the
 * column. Most cases run through one helper that builds a new report for each. The last tests read
 * the trace file that an import writes about its mapping.
 */
#include "platform/desktop/clipboard.h"
#include "tests/rf/xml/xml_fixture.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

constexpr int kText = RF_IMPORT_STRING | RF_IMPORT_XML;
// The initial value of b shows how a gap was filled: a missing or empty b becomes a dash, while a
// and c become null.
const std::u16string kThree = tableOf(u"char(9) a, char(9) b initial=\"-\", char(9) c");

struct Case {
    const char16_t* xml;
    RFImportRequest range;
    int result;
    // The empty default suits the failing cases, in which no row may be left in the report.
    const char* values = "";
};

void check(const std::u16string& definition, std::initializer_list<Case> cases) {
    for (const auto& [xml, range, result, values] : cases) {
        // A new report for each case keeps the rows of one import out of the next comparison.
        SavedReport report(definition);
        EXPECT_EQ(report.import(xml, kText, range), result) << ShrToUtf8(xml);
        EXPECT_EQ(report.values(), values) << ShrToUtf8(xml);
    }
}

TEST_F(Xml, FieldsGoToColumnsByTheirPlaces) {
    const char16_t* rows = u"<t><r><c>1</c><b>2</b><a>3</a><z>4</z></r> <r><x>5</x><x/></r> <r><x>6</x></r></t>";
    // Names do not count: c, b and a fill columns 1 to 3, and the fourth field has no column.
    // Starting at field 3 with target 2 puts 3 and 4 into b and c and leaves a null. Fields of a
    // group are repeated in its rows, in document order, so 1, 2, 4 and 1, 3, 4 come from one
    // group. Broken XML adds nothing, not even the complete row before the break.
    check(kThree,
          {{rows, {}, 3, "1|2|3\n5|-|null\n6|-|null\n"},
           {rows, {.start_row = 2, .end_row = 2}, 1, "5|-|null\n"},
           {rows, {.end_row = 1, .start_column = 3, .first_target = 2}, 1, "null|3|4\n"},
           {rows, {.end_row = 1, .end_column = 1}, 1, "1|-|null\n"},
           {rows, {.start_row = 4}, RF_IMPORT_NO_ROWS},
           {rows, {.first_target = 4}, RF_IMPORT_BAD_REQUEST},
           {u"<t><title>x</title><r><a> a<![CDATA[<]]><!--c-->&#233;</a></r></t>", {}, 1, " a<é|-|null\n"},
           {u"<t><v>1</v><v>2</v></t>", {}, 2, "1|-|null\n2|-|null\n"},
           {u"<t><r><p><x>1</x></p><q><x>2</x></q></r></t>", {}, 1, "1|2|null\n"},
           {u"<t><g><x>1</x><r><x>2</x></r><r><x>3</x></r><x>4</x></g></t>", {}, 2, "1|2|4\n1|3|4\n"},
           {u"<t><t_row><a>1</a><t_group1/><t_group1/></t_row></t>", {}, 2, "1|-|null\n1|-|null\n"},
           {u"<t/>", {}, RF_IMPORT_NO_ROWS},
           {u"<t><r><a>1</a></r><r><a>cut", {}, RF_IMPORT_BAD_XML},
           {u"<!DOCTYPE t [<!ENTITY e SYSTEM '/etc/passwd'>]><t><r><a>&e;</a></r></t>", {}, RF_IMPORT_BAD_XML}});
}

TEST_F(Xml, AWideGroupIsNotMultipliedByItsRows) {
    std::u16string fields, rows;
    for (int i = 0; i < 50'000; ++i) {
        fields += u"<x>1</x>";
        rows += u"<r><x/></r>";
    }
    // Copying the group's 50,000 fields into each of its 50,000 rows would take 2.5 billion steps,
    // although the report has just three columns.
    EXPECT_EQ(SavedReport(kThree).import(u"<t><g>" + fields + rows + u"</g></t>", kText), 50'000);
}

TEST_F(Xml, ATemplateSaysWhereTheValuesStand) {
    const char16_t* rows =
        u"<t><g a='1'><r><b>2</b><new><b>no</b></new></r><r/><end>3</end></g><g><r><b>4</b></r></g></t>";
    // The field after the rows belongs to the whole group, so both rows of the first group get the
    // 3. The second document lacks the element l, so its rows are not found.
    check(kThree + withTemplate(u"<t><g a='a'><l><r __cvband='detail'><b>b</b></r></l><end>c</end></g></t>"),
          {{u"<t><g a='1'><l><r><b>2</b></r><r/></l><end>3</end></g><g><l><r><b>4</b></r></l></g></t>",
            {},
            3,
            "1|2|3\n1|-|3\nnull|4|null\n"},
           {rows, {}, RF_IMPORT_NO_ROWS}});
    // With a template the column range has no effect, but the first target does: from column 2 on,
    // a stays null. From column 3 on the template has nothing left to fill, and column 4 does not
    // exist, which are two different errors.
    check(kThree + withTemplate(u"<t><g a='a'><r __cvband='detail'><b>b</b></r></g></t>"),
          {{rows, {.start_column = 3, .end_column = 1}, 3, "1|2|null\n1|-|null\nnull|4|null\n"},
           {rows, {.start_row = 3}, 1, "null|4|null\n"},
           {rows, {.end_row = 1, .first_target = 2}, 1, "null|2|null\n"},
           {rows, {.first_target = 3}, RF_IMPORT_BAD_TEMPLATE},
           {rows, {.first_target = 4}, RF_IMPORT_BAD_REQUEST}});
    // Two elements of the same name are told apart by their order, so the first f goes to c and
    // the second to a.
    check(kThree + withTemplate(u"<t><r><f>c</f><f>a</f></r></t>"),
          {{u"<t><r><f>1</f><f>2</f></r><r><f>3</f></r></t>", {}, 2, "2|-|1\nnull|-|3\n"}});
    check(kThree + withTemplate(u"<t>"), {{rows, {}, RF_IMPORT_BAD_TEMPLATE}});
    check(kThree + u" import.xml(usetemplate=\"none\")", {{rows, {}, RF_IMPORT_BAD_TEMPLATE}});
}

TEST_F(Xml, RowsComeFromClipboardAndFilesInAnyEncoding) {
    SavedReport report(tableOf(u"char(9) a"));
    // Text on the clipboard is already decoded, so the encoding it declares must be ignored.
    // ISO-8859-1 has no Ω.
    cvSetClipboardText(u"<?xml version='1.0' encoding='ISO-8859-1'?><t><r><a>Ω</a></r></t>");
    EXPECT_EQ(report.import({}, RF_IMPORT_CLIPBOARD | RF_IMPORT_XML), 1);
    folder.write("a.xml", "<?xml version='1.0' encoding='ISO-8859-1'?><t><r><a>\xE9</a></r></t>");
    // The name is given without its ending, and a.xml is found. Here the declaration counts, as
    // byte E9 is é in ISO-8859-1.
    EXPECT_EQ(report.import(folder / "a", RF_IMPORT_FILE | RF_IMPORT_XML), 1);
    // The export brings back the two rows already there, which makes four.
    EXPECT_EQ(report.import(folder.write("b.xml", report.describe(u"rowframe.data.xml")), RF_IMPORT_BY_ENDING), 2);
    EXPECT_EQ(report.values(), "Ω\né\nΩ\né\n");
    EXPECT_EQ(report.import(folder / "missing.xml", RF_IMPORT_BY_ENDING), RF_IMPORT_BAD_XML);
}

TEST_F(Xml, NumbersAreRegionalOnlyOnRequest) {
    const ShrSettingsOverride german(u"[intl]\nsDecimal=,\nsThousand=.");
    SavedReport report(tableOf(u"number n"));
    report.import(u"<t><r><n>1.500</n></r></t>", kText);
    // The point is a decimal point until this variable is set, so 1.500 is read as 1.5. Afterwards
    // it separates thousands, and 1.500,5 is 1500.5. The variable holds for the whole process and
    // is removed before the check.
    setenv("CV_XML_IMPORT_REGIONAL", "1", 1);
    report.import(u"<t><r><n>1.500,5</n></r></t>", kText);
    unsetenv("CV_XML_IMPORT_REGIONAL");
    EXPECT_EQ(report.values(), "1.5\n1500.5\n");
}

TEST_F(Xml, TheTraceTellsTheMappingAndTheErrors) {
    // Both x and y ask for column a, and the first one keeps it. B matches no column, since the
    // third is called c.
    SavedReport report(kThree + withTemplate(u"<t><r __cvband='detail'><x>a</x><y>a</y><z>B</z></r></t>"));
    report.modify((u"rowframe.import.xml.trace=yes rowframe.import.xml.tracefile='" + folder / "log" + u"'").c_str());
    EXPECT_EQ(report.import(u"<t>\n<r></t>", kText), RF_IMPORT_BAD_XML);
    EXPECT_THAT(report.message(), HasSubstr("Line 2"));
    for (const char* line : {"Template: t", "/t/r, attribute __cvband\r\n#     dropped: it marks a band",
                             "/t/r/x\r\n#     goes to column 1, a", "/t/r/y\r\n#     dropped: column 1, a, has an item",
                             "'B' is no column", "XML Parser Error", "Line 2"})
        EXPECT_THAT(folder.read("log"), HasSubstr(line));
}

TEST_F(Xml, TheTraceHarmsNoOtherFile) {
    const auto import = [&](std::u16string_view file) {
        // The text in the template contains a line break, which would start a new line in the
        // trace if it were copied as it is.
        SavedReport report(kThree + withTemplate(u"<t><r __cvband='detail'><x>a~r~nrm -rf</x></r></t>"));
        const std::u16string request =
            u"rowframe.import.xml.trace=yes rowframe.import.xml.tracefile='" + std::u16string(file) + u"'";
        report.modify(request.c_str());
        report.import(u"<t><r><x>1</x></r></t>", kText);
    };
    import(folder.write("profile", "PATH=/bin\n"));
    // A file that exists and is not a trace stays untouched, whereas an earlier trace is
    // continued, so the second import doubles it.
    EXPECT_EQ(folder.read("profile"), "PATH=/bin\n");
    import(folder / "log");
    const std::string once = folder.read("log");
    import(folder / "log");
    EXPECT_EQ(folder.read("log"), once + once);
    EXPECT_THAT(once, HasSubstr("rm -rf"));
    // Adding 2 steps over CR and LF to the start of the next line, where the comment sign has to
    // stand.
    for (size_t line = 0; line < once.size(); line = once.find_first_of("\r\n", line) + 2)
        EXPECT_EQ(once.substr(line, 2), "# ") << once;
}

} // namespace
