/*
 * Saves small tables in many file types and checks what arrives, by comparing bytes, by loading
 * the file in other programs or by running it on a database. Most tests build a SavedReport from a
 * definition, add rows as texts or nulls, save into the test's folder and look at both the answer
 * and the file. A negative type asks for headings, which are not counted in the answer. Other
 * tests make saving fail through size, disk or file handle limits and expect the old file
 * untouched. Those limits hold for the whole process, so they are put back before the results are
 * checked.
 */
#include "include/rowframe/interfaces.h"
#include "include/rowframe/storage.h"
#include "platform/desktop/clipboard.h"
#include "rf/engine/query/query_mode.h"
#include "rf/output/saveas/facade.h"
#include "runtime/export/exporter.h"
#include "runtime/storage/bytes.h"
#include "tests/rf/files/saved_report.h"
#include "tests/support/test_database.h"

#include <csignal>
#include <gmock/gmock.h>
#include <sys/resource.h>

using namespace std::string_literals;

namespace {

// The full disk test goes through these types; one that is left out here is not tried there.
constexpr int kFileTypes[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 12, 13, 15, 20, 21, 22, 23};

TEST_F(Files, OtherProgramsReadAnAwkwardTable) {
    SavedReport report(kAwkwardColumns);
    addAwkwardRows(report);
    const std::tuple<const char*, int, int> files[] = {
        {"biff2.xls", 1, RF_UTF8},    {"text.txt", 2, RF_UTF8},       {"csv.csv", 3, RF_UTF8},
        {"sylk.slk", 4, RF_UTF8},     {"wks.wks", 5, RF_CODE_PAGE},   {"wk1.wk1", 6, RF_CODE_PAGE},
        {"dif.dif", 7, RF_CODE_PAGE}, {"dbase.dbf", 9, RF_CODE_PAGE}, {"biff5.xls", 15, RF_UTF8},
        {"biff8.xls", 20, RF_UTF8},   {"xlsx.xlsx", 22, RF_UTF8},     {"xlsb.xlsb", 23, RF_UTF8}};
    // The two workbook types at the end answer 1 however many rows they hold, while the others
    // answer the number of rows.
    for (const auto& [name, type, encoding] : files)
        EXPECT_EQ(report.save(folder / name, -type, encoding), type >= RF_SAVE_XLSX ? 1 : 7) << name;
    EXPECT_TRUE(folder.passes("tables"));
}

class SqlScript : public DatabaseTest {};
ROWFRAME_ON_EVERY_DATABASE(SqlScript);

TEST_P(SqlScript, MakesAndFillsATableNamedAfterTheFile) {
    const Folder folder;
    SavedReport report(tableOf(u"long id, char(3) note, decimal(2) price, datetime moment, date order, long id2"));
    // The columns count from one here, so 6 is id2 and 1 is id. Without its table, "other.id" has
    // the same name as the first column, and the script has to call it id_2.
    report.instance->columns->columns[6].databaseName = u"other.id";
    report.instance->columns->columns[1].flags.set(RFColumnFlag::key);
    report.instance->columns->columns[1].flags.set(RFColumnFlag::identity);
    // The note holds a quote, a backslash before a quote, and a semicolon with a comment sign,
    // each of which could end the literal or the statement early. It is also longer than char(3),
    // so the table needs a column wide enough for the text itself.
    report.add({u"1", u"it's \\'); --\nΩ", u"-0.05", u"2024-01-31 10:20:30.000125", u"1850-01-02", u"7"});
    report.add({u"2", nullptr, nullptr, u"1965-01-31 10:20:30.000125", nullptr, nullptr});
    ASSERT_EQ(report.save(folder / "my \"sales\".sql", -RF_SAVE_SQL), 2);

    const std::u16string script = ShrFromUtf8(folder.read("my \"sales\".sql"));
    const std::unique_ptr<CVTransaction> session = database.connect();
    // The script puts names in double quotes, which MariaDB takes for texts unless the mode is
    // ANSI. Its own session also needs NO_BACKSLASH_ESCAPES, or the backslash in the note would
    // swallow the quote behind it. The second mode is for the queries below, which quote the table
    // name too.
    if (isMariaDb()) {
        session->connection->command(u"set sql_mode = 'ANSI,NO_BACKSLASH_ESCAPES'");
        database.run(u"set sql_mode = 'ANSI'");
    }
    // Statements are run one by one without their ending, and the 3 steps over the semicolon and
    // the line break. The semicolon inside the note is followed by a blank, so it does not cut the
    // text.
    for (size_t start = 0, end; (end = script.find(u";\r\n", start)) != script.npos; start = end + 3)
        ASSERT_TRUE(session->connection->prepare(script.substr(start, end - start))->execute({})) << start;
    EXPECT_EQ(database.query(uR"(select id, note, price, cast(moment as char(26)), cast("order" as char(10)), id_2
                                 from "my ""sales""" order by id)"),
              "1|it's \\'); --\nΩ|-0.05|2024-01-31 10:20:30.000125|1850-01-02|7\n2|null|null|1965-01-31 "
              "10:20:30.000125|null|null\n");
    // The row names no id, so the database has to number it. 3 shows that the numbering goes on
    // behind the saved 1 and 2 instead of colliding with them.
    database.run(uR"(insert into "my ""sales""" (note) values ('new'))");
    EXPECT_EQ(database.query(uR"(select id from "my ""sales""" where note = 'new')"), "3\n");
}

// A list that is edited has to keep its key, whatever another database takes for the same.
TEST_P(SqlScript, KeepsAKeyOfTextsWhereEachStandsOnce) {
    // Each second text meets "Ecrou m8". "Écrou" still differs by the missing "m8", so the key
    // stays, but "ÉCROU M8" differs only in case and accent, which some databases take for equal,
    // so the script must do without the key.
    for (const auto& [second, hasKey] : {std::pair(u"M8 x 20", true), {u"Écrou", true}, {u"ÉCROU M8", false}}) {
        const Folder folder;
        SavedReport report(tableOf(u"char(0) part, long pieces"));
        report.instance->columns->columns[1].flags.set(RFColumnFlag::key);
        report.add({u"Ecrou m8", u"5"});
        report.add({second, u"7"});
        ASSERT_EQ(report.save(folder / "parts.sql", -RF_SAVE_SQL), 2);
        std::u16string script = ShrFromUtf8(folder.read("parts.sql"));
        EXPECT_EQ(script.find(u"PRIMARY KEY (\"part\")") != script.npos, hasKey) << ShrToUtf8(script);
        if (isMariaDb())
            database.run(u"set sql_mode = 'ANSI'");
        // The table is dropped in the same run, as the next round makes one of the same name.
        database.run(script + u"drop table parts");
    }
}

TEST_F(Files, TextsThatLookLikeEscapesSurviveInXlsx) {
    SavedReport report(tableOf(u"char(40) note"));
    // In a workbook _x0041_ stands for the letter A, so a text that merely looks like it has to be
    // escaped. The underscore in the middle belongs to two such groups at once, while _x41_ has
    // too few digits to be one.
    report.add({u"_x0041_x0042_ _x005F_\r\n_x41_"});
    ASSERT_EQ(report.save(folder / "f.xlsx", RF_SAVE_XLSX), 1);
    // The shell turns the doubled backslash into a single one, so Python compares with a line
    // feed: the carriage return of the text is not expected back. (?s) lets the pattern run across
    // that line.
    const std::string judge =
        R"(/usr/bin/python3 -c "import re, sys, zipfile; from openpyxl.utils.escape import unescape
text = re.search('(?s)<t>(.*)</t>', zipfile.ZipFile(sys.argv[1]).read('xl/worksheets/sheet1.xml').decode())[1]
assert unescape(text) == '_x0041_x0042_ _x005F_\\n_x41_', text" )";
    EXPECT_EQ(std::system((judge + folder.path + "/f.xlsx").c_str()), 0);

    // This grows to 40,002 characters, more than the 32,767 a cell can hold, and escaping makes it
    // longer still. Only the answer is checked, so saving must not fail on it.
    std::u16string longText;
    while (longText.size() < 40'000)
        longText += u"_x0041";
    report.add({longText.c_str()});
    EXPECT_EQ(report.save(folder / "f.xlsx", RF_SAVE_XLSX), 1);

    SavedReport names(tableOf(u"char(0) note"));
    std::u16string manyNames;
    while (manyNames.size() < 32'760)
        manyNames += u"pos_x,"; // no escapes, so there is room for all
    names.add({manyNames.c_str()});
    ASSERT_EQ(names.save(folder / "g.xlsx", RF_SAVE_XLSX), 1);
    // 5460 times the 6 characters of "pos_x," make 32,760, just below the limit of a cell.
    // Counting each "_x" as an escape would make the text seem too long and cut some of them off.
    const std::string count = R"(/usr/bin/python3 -c "import sys, zipfile
assert zipfile.ZipFile(sys.argv[1]).read('xl/worksheets/sheet1.xml').count(b'pos_x') == 5460" )";
    EXPECT_EQ(std::system((count + folder.path + "/g.xlsx").c_str()), 0);
}

TEST_F(Files, RowsOfAWorkbookAreAsHighAsTheirTextsAndFitTheirPaper) {
    SavedReport report(tableOf(u"char(0) note, char(9) name"));
    std::u16string text;
    for (int i = 0; i < 60; ++i)
        text += u"words ";
    report.add({text.c_str(), u"Ann"});
    report.add({u"one line that is as long as a column may become", u"Bob"});
    report.add({u"two\r\nlines", u"Cid"});
    ASSERT_EQ(report.save(folder / "high.xlsx", -RF_SAVE_XLSX), 1);
    // Row 1 has the headings, so the texts start in row 2. The first has 360 characters and must
    // take 6 to 12 lines of 15 points, that is 30 to 60 characters a line. The text with a line
    // break gets exactly two lines, 30 points. A fitToHeight of 0 leaves the number of pages open,
    // so only the width is fitted.
    const std::string judge = "cd " + folder.path + R"( && /usr/bin/python3 -c "import openpyxl
sheet = openpyxl.load_workbook('high.xlsx').active
high, usual, two = [sheet.row_dimensions[row].height for row in (2, 3, 4)]
assert 6 * 15 <= high <= 12 * 15 and usual in (None, 15) and two == 30, (high, usual, two)
assert sheet['A4'].alignment.wrap_text and sheet['B2'].alignment.vertical == 'top'
assert sheet.sheet_properties.pageSetUpPr.fitToPage and sheet.page_setup.fitToHeight == 0" )";
    EXPECT_EQ(std::system(judge.c_str()), 0);
}

TEST_F(Files, WorkbooksOpenWithFormatsWidthsAndHeadingsThatStay) {
    // The note has no control in the detail band, so no format or place is given for it. It is
    // declared as char(200) but holds 11 characters, and the check below wants a width between 11
    // and 17, which follows the content.
    SavedReport report(u"release 25; detail(height=9) table(column=(type=decimal(2) name=price dbname=\"price\") "
                       u"column=(type=char(200) name=note dbname=\"note\") column=(type=long name=ok dbname=\"ok\")) "
                       u"column(band=detail id=3 x=\"9\" y=\"0\" width=\"9\" height=\"9\" format=\"\\Y;\\Y;\\N\") "
                       u"column(band=detail id=1 x=\"0\" y=\"0\" width=\"9\" height=\"9\" format=\"#,##0.00\")");
    report.add({u"1234567.5", u"a few words", u"1"});
    // This one has a Hebrew heading and its first column to the right of the second, and its sheet
    // is expected to run from right to left. The other report is the counterpart that must not.
    SavedReport fromRight(u"release 25; header(height=9) detail(height=9) table(column=(type=long name=a dbname=\"a\") "
                          u"column=(type=long name=b dbname=\"b\")) "
                          u"text(band=header text=\"שם\" x=\"9\" y=\"0\" width=\"9\" height=\"9\") "
                          u"column(band=detail id=1 x=\"9\" y=\"0\" width=\"9\" height=\"9\") "
                          u"column(band=detail id=2 x=\"0\" y=\"0\" width=\"9\" height=\"9\")");
    fromRight.add({u"1", u"2"});
    for (const auto& [ending, type] : {std::pair(".xlsx", RF_SAVE_XLSX), {".xlsb", RF_SAVE_XLSB}}) {
        ASSERT_EQ(report.save(folder / (std::string("look") + ending), -type), 1);
        ASSERT_EQ(fromRight.save(folder / (std::string("right") + ending), -type), 1);
    }
    // openpyxl cannot read xlsb, so LibreOffice first converts those files. They go to seen, as
    // look.xlsx would otherwise be overwritten by the converted look.xlsb. The profile lies in the
    // test's folder, which keeps the run apart from the user's own settings. The && makes a failed
    // step fail the whole check.
    const std::string judge =
        "cd " + folder.path + R"( && soffice -env:UserInstallation=file://$PWD/profile --headless \
        --convert-to xlsx:"Calc MS Excel 2007 XML" --outdir seen look.xlsb right.xlsb >log 2>&1 && /usr/bin/python3 -c "import openpyxl
for name in ('look.xlsx', 'seen/look.xlsx'):
    sheet = openpyxl.load_workbook(name).active
    widths = [sheet.column_dimensions[column].width for column in 'ABC']
    assert sheet['A1'].font.b and not sheet['A2'].font.b and sheet['A2'].number_format == '#,##0.00', name
    assert 14 < widths[0] < 18 and 11 < widths[1] < 17 and widths[2] < 9, widths
    assert sheet.title == 'look', sheet.title
    assert sheet['A1'].alignment.horizontal == 'right' and sheet['B1'].alignment.indent == 1, 'texts keep off the numbers beside them'
    assert sheet['C2'].alignment.horizontal == 'left' and sheet['C1'].alignment.horizontal != 'right', 'words begin at the left'
    assert sheet['A1'].border.bottom.style == 'thin' and not sheet['A2'].border.bottom.style, name
views = [openpyxl.load_workbook(name).active.sheet_view for name in ('look.xlsx', 'right.xlsx', 'seen/look.xlsx', 'seen/right.xlsx')]
assert [bool(view.rightToLeft) for view in views] == [False, True, False, True]
sheet = openpyxl.load_workbook('look.xlsx').active
assert sheet.freeze_panes == 'A2' and sheet.auto_filter.ref == 'A1:C2'
plain = openpyxl.load_workbook('right.xlsx').active
assert isinstance(plain['A2'].value, int) and plain['A2'].alignment.horizontal == 'right', 'numbers stand at the right'" )";
    EXPECT_EQ(std::system(judge.c_str()), 0);
}

TEST_F(Files, AWorkbookForPeopleHasTheirHeadingsAndAnswers) {
    // Only paid has a heading text, found by the name paid_t, so who falls back on its column
    // name. The line break within "Has~r~npaid" becomes a blank in the sheet.
    SavedReport report(
        u"release 25; header(height=9) detail(height=9) table(column=(type=long name=paid dbname=\"t.paid\" "
        u"values=\"Yes~t1/No~t0/\") column=(type=char(9) name=who dbname=\"t.who\")) "
        u"text(band=header name=paid_t text=\"Has~r~npaid\" x=\"0\" y=\"0\" width=\"9\" height=\"9\") "
        u"column(band=detail id=1 x=\"0\" y=\"0\" width=\"9\" height=\"9\")");
    report.add({u"1", u"Ann"});
    ASSERT_EQ(report.save(folder / "people.xlsx", -RF_SAVE_XLSX, RF_UTF8 | RF_WITH_FIELDS), 1);
    ASSERT_EQ(report.save(folder / "program.xlsx", -RF_SAVE_XLSX), 1);
    // The answers go into the number format while the cell keeps its 1. The third part of a format
    // is for zero, hence "No". chr(34) stands for a double quote, which would end the shell's
    // argument if it were written out.
    const std::string judge = "cd " + folder.path + R"( && /usr/bin/python3 -c "import openpyxl
people, program = [openpyxl.load_workbook(name).active for name in ('people.xlsx', 'program.xlsx')]
assert [[cell.value for cell in row] for row in people] == [['Has paid', 'who'], [1, 'Ann']], 'a value stays a number'
assert people['A2'].number_format.split(';')[2].strip(chr(34)) == 'No' and program['A1'].value == 'paid'" )";
    EXPECT_EQ(std::system(judge.c_str()), 0);
}

TEST_F(Files, AWorkbookHasWhatIsComputedForEachRowWhenItIsWanted) {
    const auto field = [](std::u16string_view name, std::u16string_view expression) {
        return u" compute(band=detail name=" + std::u16string(name) + u" expression=\"" + std::u16string(expression) +
               u"\" x=\"0\" y=\"0\" width=\"9\" height=\"9\" format=\"0.0%\")";
    };
    // The shares are 30 / 40 = 0.75 and 10 / 40 = 0.25. 30 days after 31 January 2024 is 1 March,
    // as February has 29 days that year, and the row without a date must give an empty cell.
    SavedReport report(tableOf(u"decimal(2) price, date sold") + u" header(height=9) detail(height=9)" +
                       u" text(name=share_t band=header text=\"Its share\" x=\"9\" y=\"0\" width=\"9\" height=\"9\")" +
                       field(u"share", u"price / sum(price for all)") + field(u"due", u"relativedate(sold, 30)"));
    report.add({u"30", u"2024-01-31"});
    report.add({u"10", nullptr});
    ASSERT_EQ(report.save(folder / "plain.xlsx", -RF_SAVE_XLSX), 1);
    ASSERT_EQ(report.save(folder / "all.xlsx", -RF_SAVE_XLSX, RF_UTF8 | RF_WITH_FIELDS), 1);
    // The computed values stand behind the columns, so the first two cells of each row must equal
    // the plain file. The date has to come back as a date although its field carries the same
    // percent format as the share.
    const std::string judge = "cd " + folder.path + R"( && /usr/bin/python3 -c "import openpyxl
plain, all = [list(openpyxl.load_workbook(name).active.values) for name in ('plain.xlsx', 'all.xlsx')]
assert [row[:2] for row in all] == plain and [len(row) for row in plain] == [2, 2, 2], plain
assert [row[2] for row in all] == ['Its share', 0.75, 0.25] and str(all[1][3]) == '2024-03-01 00:00:00', all
assert all[2][3] is None and openpyxl.load_workbook('all.xlsx').active['C2'].number_format == '0.0%'" )";
    EXPECT_EQ(std::system(judge.c_str()), 0);
}

TEST_F(Files, InQueryModeRowsAreSavedAndCriteriaImported) {
    SavedReport report(
        u"release 25; table(column=(type=long name=a dbname=\"t.a\") retrieve=\"select a from t\") "
        u"detail(height=9) column(band=detail id=1 x=\"0\" y=\"0\" width=\"9\" height=\"9\" tabsequence=1)");
    report.add({u"7"});
    report.add({u"8"});
    report.modify(u"rowframe.querysort=yes");
    ASSERT_TRUE(report.instance->isQueryMode);
    // In this mode the import goes to the criteria, not to the rows, so the saved report below
    // still has just 7 and 8.
    EXPECT_EQ(report.import(u"> 4", RF_IMPORT_STRING), 1);
    EXPECT_EQ(RFQueryMode::of(*report.instance).text(1, 1), u"> 4"); // not in the sort row

    EXPECT_EQ(report.save(folder / "f.kvr", RF_SAVE_REPORT), 2);
    SavedReport copy(tableOf(u"long a"));
    EXPECT_EQ(rfLoadData((folder / "f.kvr").c_str(), copy.window), 0);
    EXPECT_EQ(copy.values(), "7\n8\n");
}

TEST_F(Files, TextsAreQuotedOnlyWhereNeeded) {
    SavedReport report(tableOf(u"char(20) a, blob b, timestamp c, real d"));
    report.add({u"in\"side", nullptr, nullptr, u"0.1"});
    report.add({u"\"first", nullptr, nullptr, nullptr});
    report.add({u"a,b", nullptr, nullptr, u"2"});
    // The blob and the timestamp are left out, headings included. With tabs a text is quoted if it
    // begins with a quote; a quote further in or a comma changes nothing. CSV quotes for either,
    // wherever it stands, and doubles the quotes inside. A null is an empty field.
    const std::string tabs = "in\"side\t0.1\r\n\"\"\"first\"\t\r\na,b\t2\r\n";
    const std::pair<int, std::string> cases[] = {{2, tabs},
                                                 {99, tabs}, // what names no type is text
                                                 {-2, "a\td\r\n" + tabs},
                                                 {-3, "a,d\r\n\"in\"\"side\",0.1\r\n\"\"\"first\",\r\n\"a,b\",2\r\n"}};
    for (const auto& [type, bytes] : cases) {
        EXPECT_EQ(report.save(folder / "f", type), 3);
        EXPECT_EQ(folder.read("f"), bytes) << type;
    }
    EXPECT_EQ(report.save(u"", RF_SAVE_CLIPBOARD), 3);
    EXPECT_EQ(cvClipboardText(), ShrFromUtf8(tabs));
}

TEST_F(Files, HeadingsAreNamesWithoutTheirQuotes) {
    // Only the last part of a database name becomes the heading, but a dot inside quotes parts
    // nothing: "a.b" stays whole while s.t.c gives c. Doubled backticks inside backticks stand for
    // one.
    SavedReport report(uR"x(release 25; table(column=(type=long name=size dbname="t.~"Size (cm)~"")
        column=(type=long name=dot dbname="~"a.b~"") column=(type=long name=mark dbname="`say ``so```")
        column=(type=long name=plain dbname="s.t.c")))x");
    // The table has no rows, so the answer is 0 although the headings are written.
    EXPECT_EQ(report.save(folder / "f", -RF_SAVE_CSV), 0);
    EXPECT_EQ(folder.read("f"), "Size (cm),a.b,say `so`,c\r\n");
}

TEST_F(Files, HtmlInACodePageRefersToWhatThatLacks) {
    SavedReport report(tableOf(u"char(20) a, date d") +
                       uR"(detail(height=20) column(band=detail id=1 x="0" y="0" width="200" height="20")
                           column(band=detail id=2 x="200" y="0" width="200" height="20" format="mmmm, dddd"))");
    report.add({u"Ωж😀?", u"2024-02-29"});
    // The same name stands in each place, so the page shows whether the given names are used at
    // all, not which one is picked for the date.
    const char16_t *months[12], *days[7];
    std::ranges::fill(months, u"Hornung");
    std::ranges::fill(days, u"Donnerstag");
    ICV_RF_ExternalFunctions* const functions = CreateExternalFunctions();
    functions->slots->SetDateNames(functions, report.instance, months, months, days, days);
    EXPECT_EQ(report.save(folder / "a.html", RF_SAVE_HTML_PAGE, RF_CODE_PAGE), 1);
    // Ω has a byte of its own in the code page. The other two are written as decimal references,
    // the second as one code point, 128512, and not as two halves of a UTF-16 pair. The real
    // question mark stays as it is.
    EXPECT_THAT(folder.read("a.html"), testing::HasSubstr("\xD9&#1078;&#128512;?"));
    EXPECT_THAT(folder.read("a.html"), testing::HasSubstr("Hornung, Donnerstag"));
    // The names set above are for what is displayed. An expression keeps the English ones, so its
    // result does not change with them.
    EXPECT_EQ(report.describe(uR"(evaluate('string(d, "mmmm")', 1))"), "February");
}

TEST_F(Files, OnlyUtf16HasAMark) {
    SavedReport report(tableOf(u"char(20) a"));
    report.add({u"Ωя"});
    // Unlike HTML, CSV has no way to refer to a character the code page lacks, so я becomes a
    // question mark. The s behind the UTF-16 texts keeps their zero bytes, where a plain literal
    // would end.
    const std::pair<int, std::string> cases[] = {{RF_UTF8, "Ωя\r\n"},
                                                 {RF_CODE_PAGE, "\xD9?\r\n"},
                                                 {RF_NO_ENCODING, "\xD9?\r\n"},
                                                 {RF_UTF16LE, "\xFF\xFE\xA9\x03\x4F\x04\r\0\n\0"s},
                                                 {RF_UTF16BE, "\xFE\xFF\x03\xA9\x04\x4F\0\r\0\n"s}};
    for (const auto& [encoding, bytes] : cases) {
        report.save(folder / "f", RF_SAVE_CSV, encoding);
        EXPECT_EQ(folder.read("f"), bytes) << encoding;
    }
}

TEST_F(Files, Biff2HasItsRecordsInOrder) {
    SavedReport report(tableOf(u"char(10) n, long id"));
    report.add({nullptr, u"1"});
    report.save(folder / "f", -RF_SAVE_BIFF2);
    // The whole file is compared, so a record that is added, missing or moved fails here. The null
    // of the first column is written as nothing at all.
    EXPECT_EQ(folder.read("f"), "\x09\0\4\0\2\0\x10\0"
                                "\0\0\x08\0\0\0\2\0\0\0\2\0"
                                "\x24\0\4\0\0\0\0\x0A"
                                "\4\0\x09\0\0\0\0\0\0\0\x7A\1n"
                                "\x24\0\4\0\1\1\0\x08"
                                "\4\0\x0A\0\0\0\1\0\0\0\x7A\2id"
                                "\3\0\x0F\0\1\0\1\0\0\0\0\0\0\0\0\0\0\xF0\x3F"
                                "\x0A\0\0\0"s);
}

TEST_F(Files, Dbase2HasShortUniqueNames) {
    SavedReport report(tableOf(u"char(9) customer_name, decimal(1) customer_nature"));
    report.add({u"Ann", u"-12"});
    report.save(folder / "f", RF_SAVE_DBASE2);
    const std::string bytes = folder.read("f");
    EXPECT_EQ(bytes.substr(0, 3), "\2\1\0"s);
    // Both names are the same in their first ten characters, so the second gives up its last
    // letter for a number: CUSTOMER_N and CUSTOMER_2.
    EXPECT_EQ(bytes.substr(6, 35), "\x09\0CUSTOMER_N\0C\3\0\0\0CUSTOMER_2\0N\5\0\0\1\r"s);
    // The fields are as wide as their longest value and not as declared: "Ann" takes 3 characters
    // instead of 9 and is followed directly by -12.0.
    EXPECT_EQ(bytes.substr(521), " Ann-12.0\x1A");
}

TEST_F(Files, TablesThatAreTooLargeLeaveTheOldFile) {
    using enum ShrExportFormat;
    // These are the most rows and columns that still fit. Where the headings take a row of the
    // sheet, one less is left for values: biff8 has 65536 rows, so 65535 remain.
    const std::tuple<ShrExportFormat, size_t, size_t> limits[] = {{wks, 2047, 256},    {wk1, 8191, 256},
                                                                  {dbase2, 65535, 32}, {biff2, 65534, 256},
                                                                  {biff5, 16383, 256}, {biff8, 65535, 256}};
    for (const auto& [format, rows, columns] : limits) {
        // Writes "old" anew before each export, so a changed file must go with a success and an
        // unchanged one with a refusal. The rows hold no values, which keeps even the largest
        // tables cheap.
        const auto saves = [&, format = format](size_t rowCount, size_t columnCount) {
            ShrValueTable table;
            table.columns.resize(columnCount, {u"c"});
            table.rows.resize(rowCount);
            const bool isSaved = ShrExport(format, table, {folder.write("f", "old"), true});
            EXPECT_EQ(folder.read("f") != "old", isSaved);
            return isSaved;
        };
        EXPECT_TRUE(saves(rows, 1) && saves(1, columns)) << int(format);
        // One row or one column beyond the limit is refused, and so is a table without columns.
        EXPECT_FALSE(saves(rows + 1, 1) || saves(1, columns + 1) || saves(1, 0)) << int(format);
    }
}

TEST_F(Files, AFullDiskLeavesTheOldFile) {
    SavedReport report(kAwkwardColumns);
    addAwkwardRows(report);
    const std::u16string file = folder.write("f", "old");
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // A write beyond the limit sends SIGXFSZ, which would end the process. Ignored, it lets the
    // write fail with an error, as on a full disk.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    // Only the soft limit falls to 100 bytes. The hard one stays, as a process without special
    // rights could not raise it again.
    const rlimit full = {100, before.rlim_max};
    for (int type : kFileTypes) {
        setrlimit(RLIMIT_FSIZE, &full);
        const int result = report.save(file, type);
        // Put back before the check, which may have to write a message itself.
        setrlimit(RLIMIT_FSIZE, &before);
        EXPECT_EQ(result, RF_FAILED) << type;
        EXPECT_EQ(report.save(folder / "no/folder", type), RF_FAILED) << type;
    }
    std::signal(SIGXFSZ, handler);
    EXPECT_EQ(folder.read("f"), "old");
    // Only the old file may be there: a half-written or temporary one left behind would raise the
    // count.
    EXPECT_EQ(folder.fileCount(), 1);
}

TEST_F(Files, AWorkbookWithoutItsTemporaryFileLeavesTheOldOne) {
    SavedReport report(kAwkwardColumns);
    addAwkwardRows(report);
    ASSERT_EQ(report.save(folder / "first", RF_SAVE_XLSX), 1); // loads the module
    const std::u16string file = folder.write("f", "old");
    // dup gives the lowest free descriptor, so after closing it the next file to be opened gets
    // this number.
    const int next = dup(0);
    close(next);
    rlimit before;
    getrlimit(RLIMIT_NOFILE, &before);
    // The limit is one above the highest number allowed. If 3 is the next free one, a limit of 4
    // lets the workbook open as 3 and makes a second file fail.
    const rlimit onlyTheWorkbook = {rlim_t(next) + 1, before.rlim_max};
    setrlimit(RLIMIT_NOFILE, &onlyTheWorkbook);
    const int result = report.save(file, RF_SAVE_XLSX);
    // Has to come before folder.read, which needs a descriptor of its own.
    setrlimit(RLIMIT_NOFILE, &before);
    EXPECT_EQ(result, RF_FAILED);
    EXPECT_EQ(folder.read("f"), "old");
}

TEST_F(Files, RequestsAreResolvedOrRefused) {
    SavedReport report(tableOf(u"long id"));
    // With RF_RESOLVE_ONLY the request comes back with its type and encoding filled in, and no
    // file is made.
    RFSaveAsRequest request = {u"name.csv", -3, RF_RESOLVE_ONLY | RF_UTF16LE};
    const auto send = [&] { return report.send(RFM_SAVEAS, 0, std::bit_cast<int64_t>(&request)); };
    EXPECT_EQ(send(), 1);
    EXPECT_EQ(std::pair(+request.type, +request.encoding), std::pair(-3, 8));
    EXPECT_FALSE(cvFileExists(u"name.csv"));
    for (int type : {0, 888, 999}) {
        request.type = type;
        EXPECT_EQ(send(), RF_NOT_CHOSEN);
    }
    EXPECT_EQ(report.send(RFM_SAVEAS, RF_SAVE_CSV), RF_NOT_CHOSEN);
    // Fills the whole name, so no zero ends it. The type is still 999 from the loop, yet the
    // answer is RF_FAILED, so the name is judged before the type.
    std::memset(&request, 'x', sizeof(request.file));
    EXPECT_EQ(send(), RF_FAILED);
    EXPECT_EQ(report.save(folder / "empty.csv", -RF_SAVE_CSV), 0);
    EXPECT_EQ(folder.read("empty.csv"), "id\r\n");
}

TEST_F(Files, PdfIsMadeInMemory) {
    SavedReport report(tableOf(u"long id") +
                       u" detail(height=80) column(band=detail id=1 x=\"0\" y=\"0\" width=\"300\" height=\"80\")");
    report.add({u"1"});
    RFSaveAsRequest request = {.type = RF_SAVE_CSV};
    // A request for another type is answered with 0 and makes no document.
    EXPECT_EQ(rfSaveAsPdfBlob(*report.instance->report, request), 0);
    request.type = RF_SAVE_PDF;
    ASSERT_EQ(rfSaveAsPdfBlob(*report.instance->report, request), 1);
    const std::string document(static_cast<char*>(request.blob), size_t(request.blob_length));
    EXPECT_THAT(document, testing::AllOf(testing::StartsWith("%PDF"), testing::EndsWith("%%EOF\n")));
    // The blob belongs to the caller, who frees it. The document above is a copy, so the checks do
    // not depend on it.
    rfStgFree(report.window, static_cast<char16_t*>(request.blob));
}

} // namespace
