/*
 * Imports text, CSV, dBASE files, the clipboard and typed rows into small reports, and compares
 * the answer and the resulting values. Most tests run a table of cases, each with a fresh report,
 * so that rows of one case can't show up in the next. A positive answer is the number of rows, a
 * negative one the reason for a refusal; rows read before a refusal stay, so the values are
 * checked then too. Files that are read back are first written by the report itself or by the test
 * folder.
 */
#include "platform/desktop/clipboard.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/items.h"
#include "tests/rf/files/saved_report.h"

using namespace std::string_literals;

namespace {

// The text passed in is the data itself, not the name of a file.
constexpr int kCsv = RF_IMPORT_STRING | RF_IMPORT_CSV;
// The initial "-" of the middle column shows up wherever its field is empty or missing.
const std::u16string kThreeTexts = tableOf(u"char(9) a, char(9) b initial=\"-\", char(9) c");

TEST_F(Files, TextAndCsvComeBackEqual) {
    for (const char16_t* region : {u"[intl]\nsDecimal=.\nsThousand=,", u"[intl]\nsDecimal=\u066B\nsThousand=\u066C",
                                   u"[intl]\nsDecimal=,\nsThousand=.\niDate=1"}) {
        // Holds for the whole round, so that the file is read with the same signs for decimals and
        // thousands as it was written.
        const ShrSettingsOverride regional(region);
        SavedReport report(kAwkwardColumns);
        addAwkwardRows(report);
        for (const auto& [name, type, encoding] : {std::tuple{"f.txt", 2, RF_UTF16BE}, {"F.CSV", 3, RF_UTF8}}) {
            // The negative type writes a line of headers, which the import below skips by starting
            // at row 2.
            report.save(folder / name, -type, encoding);
            SavedReport copy(kAwkwardColumns);
            EXPECT_EQ(copy.import(folder / name, RF_IMPORT_BY_ENDING, {.start_row = 2}), 7);
            EXPECT_EQ(copy.values(), report.values());
            EXPECT_EQ(copy.instance->columns->primary.row(6).status(), RFRowStatus::newModified);
        }
    }
    // The file is left from the last region, where the decimal sign is a comma, so the number has
    // to be quoted to stay one field.
    EXPECT_NE(folder.read("F.CSV").find(",\"1234,5"), std::string::npos);
}

TEST_F(Files, DbaseComesBackEqualInEveryRegion) {
    const ShrSettingsOverride german(u"[intl]\nsDecimal=,\nsThousand=.\niDate=1");
    const std::u16string columns = tableOf(u"long id, char(9) name, decimal(2) price, number n, date day, datetime at");
    SavedReport report(columns);
    // Values that are easily damaged: a leading space, Greek letters, a tiny number and half a
    // second.
    report.add({u"1", u" Ελλάδα", u"12.5", u"1e-30", u"2024-02-01", u"2024-01-31 10:20:30.5"});
    report.add({u"2", nullptr, nullptr, u"0.125", nullptr, nullptr});
    for (int type : {RF_SAVE_DBASE2, RF_SAVE_DBASE3}) {
        report.save(folder / "f.dbf", type);
        SavedReport copy(columns);
        // The name has no ending, yet f.dbf is found.
        EXPECT_EQ(copy.import(folder / "f", RF_IMPORT_FILE | RF_IMPORT_DBASE), 2);
        EXPECT_EQ(copy.values(), report.values());
    }
}

TEST_F(Files, FieldsAndRanges) {
    const struct {
        const char16_t* text;
        // Rows are counted as records and not as lines: in the case with "x\ny" row 2 starts after
        // the quoted line break, and the range 2 to 3 gives the rows 2 and 3.
        RFImportRequest range;
        int result;
        // One line for each row. "much too long" doesn't fit char(9), but row 1 and the 2 before
        // it are kept.
        const char* values;
    } cases[] = {
        {u"\uFEFFa,b\r\n", {}, 1, "a|b|null\n"},
        {u"x,\"a,\"\"b\",y,too many", {}, 1, "x|a,\"b|y\n"},
        {u"\"ab\"cd,e\"", {}, 1, "ab|e\"|null\n"},
        {u"a,,c\n\rd", {}, 3, "a|-|c\nnull|-|null\nd|-|null\n"},
        {u"\"open,\nend", {}, 1, "open,\nend|-|null\n"},
        {u"1,\"x\ny\"\n2,\"x\ny\"\n3\n4", {.start_row = 2, .end_row = 3, .end_column = 1}, 2, "2|-|null\n3|-|null\n"},
        {u"1,2,3,4\n1", {.start_column = 2, .first_target = 2}, 2, "null|2|3\nnull|-|null\n"},
        {u"1\n2\n", {.start_row = 3}, RF_IMPORT_NO_ROWS, ""},
        {u"\n", {}, RF_IMPORT_NO_ROWS, ""},
        {u"1", {.start_row = 2, .end_row = 1}, RF_IMPORT_BAD_REQUEST, ""},
        {u"1", {.start_column = 2, .end_column = 1}, RF_IMPORT_BAD_REQUEST, ""},
        {u"1", {.first_target = 4}, RF_IMPORT_BAD_REQUEST, ""},
        {u"1\n2,much too long,3\n4", {}, RF_IMPORT_REJECTED, "1|-|null\n2|-|null\n"},
    };
    // Some results in detail: "\n\r" is two line ends, so an empty row lies between them. What
    // follows a closing quote is dropped up to the comma, while a quote later in a field is kept.
    // With start_column 2 and first_target 2, "1,2,3,4" gives b = 2 and c = 3, and the 4 has no
    // column left.
    for (const auto& [text, range, result, values] : cases) {
        SavedReport report(kThreeTexts);
        EXPECT_EQ(report.import(text, kCsv, range), result) << ShrToUtf8(text);
        EXPECT_EQ(report.values(), values);
    }
}

TEST_F(Files, CsvOfSpreadsheetsIsRead) {
    // With a decimal comma, files separated by semicolons must be read as well as those separated
    // by commas; "7,25" is 7.25 in both.
    const ShrSettingsOverride german(u"[intl]\nsDecimal=,\nsThousand=.");
    const struct {
        const char16_t* text;
        // When this is 2, the skipped first row may name the columns, in upper or lower case.
        // "Size;name;PRICE" sends 1;a;7,25 to a|7.25|1, whereas a name given twice leaves the
        // fields in their order.
        int startRow, result;
        const char* values;
    } cases[] = {
        {u"a;7,25;1\r\nb;\"8,5\";2\r\n\r\n\r\n", 1, 2, "a|7.25|1\nb|8.5|2\n"},
        {u"x;y,\"7,25\",1\n\nz", 1, 3, "x;y|7.25|1\nnull|null|null\nz|null|null\n"},
        {u"Size;\"name\";PRICE\n1;a;7,25", 2, 1, "a|7.25|1\n"},
        {u"size,name\n1,a\n", 2, 1, "a|null|1\n"},
        {u"price,price,size\na,2,3", 2, 1, "a|2|3\n"},
        {u"name,size,price\na,2,3", 1, RF_IMPORT_REJECTED, "name|null|null\n"},
        {u"other;size;name\na;2;3", 2, 1, "3|null|2\n"},
        {u"size;other;name\n2;\"a;b\";x\n3\n", 2, 2, "x|null|2\nnull|null|3\n"},
        {u"name;cost;size\na;2;3", 2, 1, "a|2|3\n"},
        {u"a;b;c\na;2;3", 2, 1, "a|2|3\n"},
        {u"name;price;size\na;2;3,5", 2, RF_IMPORT_REJECTED, "a|2|null\n"},
        {u"size;price;name\nTRUE;false;true\nf;t;t\n", 2, 2, "true|0|1\nt|1|0\n"},
        {u"size;price;name\nWAHR;FALSCH;a\n", 2, 1, "a|0|1\n"},
        {u"size;price;name\nyes;1;a\n", 2, RF_IMPORT_REJECTED, "null|null|null\n"},
        {u"name;price;size\na;2;3,0\nb;2;1,000", 2, RF_IMPORT_REJECTED, "a|2|3\nb|2|null\n"},
    };
    // In "other;size;name" the unknown field is passed over and price stays null. Words for true
    // and false become 1 and 0 in number columns but remain text in name. A long takes 3,0 as 3
    // and refuses 3,5 and also 1,000.
    for (const auto& [text, startRow, result, values] : cases) {
        SavedReport report(tableOf(u"char(9) name, number price, long size"));
        EXPECT_EQ(report.import(text, kCsv, {.start_row = startRow}), result) << ShrToUtf8(text);
        EXPECT_EQ(report.values(), values) << ShrToUtf8(text);
    }
}

TEST_F(Files, DecimalsWithoutPlacesRefuseFractions) {
    SavedReport report(tableOf(u"decimal(0) n, decimal(2) price"));
    // Extra places are rounded where the column has places, 1.239 to 1.24, but 2.9 is refused by a
    // column that has none.
    EXPECT_EQ(report.import(u"7,1.239\n2.9,1", kCsv), RF_IMPORT_REJECTED);
    EXPECT_EQ(report.values(), "7|1.24\nnull|null\n");
    // As a double 0.29 * 100 is slightly less than 29. Such a difference must not count as a
    // fraction, or results of a calculation would be refused.
    EXPECT_EQ(rfTableSetItemTyped(*report.instance->columns, {0, 1, 1}, RFValueView::ofNumber(0.29 * 100)),
              RFItemResult::done);
    EXPECT_NE(rfTableSetItemTyped(*report.instance->columns, {0, 1, 1}, RFValueView::ofNumber(2.9)),
              RFItemResult::done);
    EXPECT_EQ(report.values(), "29|1.24\nnull|null\n");
}

// They are read in pieces, which may end anywhere in a row.
TEST_F(Files, LongFilesGiveTheSameRowsAsTheirText) {
    const std::u16string columns = tableOf(u"char(19) a, char(19) b");
    std::u16string text;
    // Each row has a comma, doubled quotes and a line break within quotes. In UTF-8 é, € and 😀
    // take 2, 3 and 4 bytes, so a piece may also end within a character.
    for (int row = 0; row < 40000; ++row)
        text += u"\"é,\"\"€\"\"\r\n\",😀 and ж\r\n";
    SavedReport fromText(columns), fromFile(columns);
    EXPECT_EQ(fromText.import(text, kCsv), 40000);
    EXPECT_EQ(fromFile.import(folder.write("long.csv", ShrToUtf8(text)), RF_IMPORT_BY_ENDING), 40000);
    EXPECT_EQ(fromFile.values(), fromText.values());
}

TEST_F(Files, ColumnsThatCannotBeFilledArePassedOver) {
    SavedReport report(tableOf(u"blob a, blob b, long c, blob d, long e"));
    // The 3 goes to c, the third column; the next field skips the blob d and goes to e.
    EXPECT_EQ(report.import(u"3\t5", RF_IMPORT_STRING, {.first_target = 3}), 1);
    EXPECT_EQ(report.values(), "null|null|3|null|5\n");
}

TEST_F(Files, SourcesAndTheirFailures) {
    SavedReport report(kThreeTexts);
    // The mark at the start is dropped, and the tab separates while the comma stays part of the
    // text.
    cvSetClipboardText(u"\uFEFFa\tb,c");
    EXPECT_EQ(report.import(u"", RF_IMPORT_CLIPBOARD), 1);
    EXPECT_EQ(report.values(), "a|b,c|null\n");
    EXPECT_EQ(report.import(folder / "missing.txt", RF_IMPORT_BY_ENDING), RF_IMPORT_NO_TEXT);
    EXPECT_EQ(report.import(folder.write("empty.csv", ""), RF_IMPORT_BY_ENDING), RF_IMPORT_NO_TEXT);
    EXPECT_EQ(report.import(folder / "missing.dbf", RF_IMPORT_BY_ENDING), RF_IMPORT_NO_DBASE_FILE);
    // The ending is that of the file; one in the name of its folder doesn't count.
    EXPECT_EQ(report.import(folder / "v1.csv/rows", RF_IMPORT_BY_ENDING), RF_IMPORT_BAD_ENDING);
    // CSV says how to read but not from where, so without a source the request is refused.
    EXPECT_EQ(report.import(u"a", RF_IMPORT_CSV), RF_IMPORT_BAD_REQUEST);
    EXPECT_EQ(report.import(u"a", 0), RF_IMPORT_BAD_REQUEST);
    EXPECT_EQ(report.send(RFM_IMPORTFILE), 0);

    std::u16string name = folder.write("DATA.CSV", "x");
    // The import writes into this buffer: .CSV comes back as .csv, which is no longer than before,
    // and the flags are replaced as well.
    RFImportRequest request = {name.data(), RF_IMPORT_BY_ENDING};
    EXPECT_EQ(report.instance->report->Import(&request), 1);
    EXPECT_EQ(std::pair(name, +request.flags), std::pair(folder / "DATA.csv", 0x808));
}

TEST_F(Files, DamagedDbaseFilesAreRefused) {
    SavedReport source(tableOf(u"date day"));
    source.add({u"2024-01-31"});
    source.add({u"2025-02-03"});
    source.save(folder / "good", RF_SAVE_DBASE3);
    // With a single date field the records start at byte 65 and take 9 bytes each, one mark and
    // eight digits, so the two end at 83. Thirteen blanks from 70 therefore leave "2024" of the
    // first date, read as January 1st, and nothing of the second.
    const std::string good = folder.read("good");
    const struct {
        size_t at;
        std::string bytes;
        int result;
        // Stays empty where the header is refused before a row is read; a file cut within its
        // records keeps the rows it has.
        const char* values = "";
    } changes[] = {
        {0, "\x83", 2, "01/31/2024\n02/03/2025\n"},
        {65, "*2024    ", 1, "02/03/2025\n"},
        {70, "             ", 2, "01/01/2024\nnull\n"},
        {43, "M", 2, "null\nnull\n"},
        {83, "cut", RF_IMPORT_DAMAGED, "01/31/2024\n02/03/2025\n"},
        {0, "\x30", RF_IMPORT_NOT_DBASE},
        {8, "\x20", RF_IMPORT_DAMAGED}, // the header ends before its fields
        {10, "\0"s, RF_IMPORT_DAMAGED}, // records of no length
        {11, "\x80", RF_IMPORT_DAMAGED},
        {48, "\x09", RF_IMPORT_DAMAGED}, // a field beyond the record
        {48, "\x07", RF_IMPORT_DAMAGED},
    };
    for (const auto& [at, bytes, result, values] : changes) {
        SavedReport report(tableOf(u"char(10) day"));
        // Overwrites bytes in a new copy, so that the changes don't add up from case to case.
        const std::u16string file = folder.write("f.dbf", std::string(good).replace(at, bytes.size(), bytes));
        EXPECT_EQ(report.import(file, RF_IMPORT_BY_ENDING), result) << at;
        EXPECT_EQ(report.values(), values) << at;
    }
}

TEST_F(Files, CodeTablesAndRulesApply) {
    const std::u16string columns =
        tableOf(u"long size values=\"Small\t1/None\tnull!/\" initial=\"9\", "
                u"number n validation=\"real(gettext()) > 0\" validationmsg=\"'no ' + gettext()\"");
    // What the host answers to a refused value decides: 0 shows the message and ends the import, 2
    // takes the -2 after all, 3 puts null in its place and goes on.
    const struct {
        int answer, result;
        const char* values;
    } cases[] = {{0, RF_IMPORT_REJECTED, "1|1000\nnull|null\n"},
                 {2, 3, "1|1000\nnull|-2\n3|4\n"},
                 {3, 3, "1|1000\nnull|null\n3|4\n"}};
    for (const auto& [answer, result, values] : cases) {
        SavedReport report(columns);
        rfSetEventFlags(report.window, ~0u, ~0u, nullptr);
        report.answers[RF_ITEM_REFUSED] = answer;
        // The code table turns Small into 1 and None into null; the null isn't replaced by the
        // initial 9.
        EXPECT_EQ(report.import(u"Small\t1,000\nNone\t-2\n3\t4", RF_IMPORT_STRING), result);
        EXPECT_EQ(report.values(), values);
        EXPECT_EQ(report.message(), answer == 0 ? "no -2" : "");
        EXPECT_EQ(report.currentRow(), 1);
    }
}

TEST_F(Files, DropDownListsThatValidateDoSoToo) {
    const std::string kinds = R"(release 25; rowframe() table(column=(type=long name=code dbname="code")
                                 column=(type=char(9) name=word dbname="word")))";
    folder.write("kinds.srf", kinds + R"( data(1, "one", 2, "two"))");
    // A list without rows has nothing to compare with, so the 3 is accepted even with validation
    // on.
    folder.write("unfilled.srf", kinds);
    const std::u16string ddrf = u" ddrf.datacolumn=code ddrf.displaycolumn=word ddrf.allowedit=yes";
    const struct {
        std::u16string values, style;
        const char16_t* text;
        int result;
        const char* rows;
    } cases[] = {
        {u"", u"ddrf.name=kinds ddrf.validation=yes" + ddrf, u"1\ntwo\n3", RF_IMPORT_REJECTED, "1\n2\nnull\n"},
        {u"", u"ddrf.name=kinds" + ddrf, u"1\n3", 2, "1\n3\n"},
        {u"", u"ddrf.name=unfilled ddrf.validation=yes" + ddrf, u"3", 1, "3\n"},
        {u" values=\"one\t1/two\t2/\"", u"ddlb.allowedit=yes ddlb.validation=yes", u"1\ntwo\n3", RF_IMPORT_REJECTED,
         "1\n2\nnull\n"},
        {u" values=\"one\t1/two\t2/\"", u"ddlb.allowedit=no ddlb.validation=yes", u"1\ntwo\n3", RF_IMPORT_REJECTED,
         "1\n2\nnull\n"},
    };
    // An entry may be given by its code or by its shown word: 1 stays 1 and two becomes 2. The 3
    // is in neither, and is refused if the list validates.
    for (const auto& [values, style, text, result, rows] : cases) {
        SavedReport report(tableOf(u"long kind" + values) +
                           uR"( column(band=detail id=1 x="0" y="0" width="9" height="9" )" + style + u")");
        // The lists are looked up by name in this folder, so it must be set before the import.
        report.instance->libraries = {folder / ""};
        EXPECT_EQ(report.import(text, RF_IMPORT_STRING), result) << ShrToUtf8(style);
        EXPECT_EQ(report.values(), rows);
        EXPECT_EQ(report.message().ends_with("exists in the dropdown."), result < 0) << report.message();
    }
}

TEST_F(Files, TheHostMayTakeRowsOrReportAwayDuringAnImport) {
    for (const uint32_t message : {uint32_t(RFM_RESET), uint32_t(RF_WM_DESTROY)}) {
        SavedReport report(tableOf(u"long a, long b"));
        rfSetEventFlags(report.window, ~0u, ~0u, nullptr);
        // With this answer the import would go on after the x, so a negative result comes from the
        // rows or the window being gone.
        report.answers[RF_ITEM_REFUSED] = 3;
        // Runs in the middle of the import, while row 2 is being filled.
        report.during = [&](int event, const int64_t*) { event == RF_ITEM_REFUSED&& report.send(message); };
        EXPECT_LT(report.import(u"1,2\nx,3", kCsv), 0);
    }
}

TEST_F(Files, ImportedRowsJoinTheirGroups) {
    SavedReport report(
        u"release 25; table(column=(type=long name=a dbname=\"a\") sort=\"a A\") group(level=1 by=(\"a\"))");
    EXPECT_EQ(report.import(u"2\n1\n2", kCsv), 3);
    // The rows come as 2, 1, 2 and stand in the order of their group without a separate sort.
    EXPECT_EQ(report.rows(), "1 2 2");
}

TEST_F(Files, TypedRowsAreCheckedAndConverted) {
    SavedReport report(tableOf(u"char(3) a, number b, real c, date d"));
    const int16_t seven = 7;
    // The year counts from 1900 and the month from 1, so this is 2024-12-31.
    const RFDateTime day = {.yearSince1900 = 124, .month = 12, .day = 31};
    const void* const good[] = {u"abcd", &seven, u"2.5", &day};
    const void* const bad[] = {nullptr, nullptr, u"no number", nullptr};
    // One pointer for each row, leading to one pointer for each column; a null pointer there gives
    // a null value.
    const void* const* const rows[] = {good, bad};
    RFTypedColumn columns[] = {
        {.type = RF_TYPED_TEXT}, {.type = RF_TYPED_INT16}, {.type = RF_TYPED_TEXT}, {.type = RF_TYPED_DATE}};
    // The request is a copy that lives until the lambda returns, so its address is good for this
    // one message.
    const auto load = [&](RFTypedRows request) {
        return report.send(RFM_LOADTYPEDROWS, 0, std::bit_cast<int64_t>(&request));
    };
    EXPECT_EQ(load({4, 1, rows, columns, 0}), 0);
    EXPECT_EQ(load({4, 2, rows, columns, RF_TYPED_ALLOWED}), RF_TYPED_UNREADABLE);
    EXPECT_EQ(load({2, 2, rows, columns, RF_TYPED_ALLOWED | RF_TYPED_REFRESH}), 0);
    // "abcd" is cut to the three characters of its column. The request for two columns leaves c
    // and d null in both of its rows.
    EXPECT_EQ(report.values(), "abc|7|2.5|2024-12-31\nabc|7|null|null\nnull|null|null|null\n");
    columns[0].type = RF_TYPED_DOUBLE;
    EXPECT_EQ(load({4, 1, rows, columns, RF_TYPED_ALLOWED}), RF_TYPED_MISFIT);
    // Replacing needs as many columns as the table has, here 4 and not 3. The call is refused, and
    // no rows are left after it.
    EXPECT_EQ(load({3, 1, rows, columns, RF_TYPED_ALLOWED | RF_TYPED_REPLACE}), RF_TYPED_OTHER_COLUMNS);
    EXPECT_EQ(report.values(), "");
}

} // namespace
