// Rich text in columns and fields, and the rich-text style.
#include "include/rowframe/dialogs.h"
#include "include/rowframe/rich_text.h"
#include "include/rowframe/storage.h"
#include "platform/desktop/clipboard.h"
#include "platform/draw/painter_device.h"
#include "platform/richtext/merge_rule.h"
#include "platform/richtext/rtf.h"
#include "rf/engine/definition/table/table.h"
#include "runtime/storage/bytes.h"
#include "tests/rf/hosted/hosted.h"
#include "tests/support/test_database.h"

namespace {

std::string numberedLines(int count) {
    std::string lines;
    for (int line = 1; line <= count; ++line)
        lines += "\\fs" + std::to_string(20 + line % 5 * 6) + " line" + std::to_string(line) + "x\\par ";
    return lines;
}

// Counts pages and not occurrences: a line that is lost at a page end gives 0, and one that is
// repeated on the next page gives 2. A repetition within one page would not be noticed.
void expectEachLineOnce(const std::vector<std::string>& pages, int count) {
    for (int line = 1; line <= count; ++line)
        EXPECT_EQ(std::ranges::count_if(pages,
                                        [&](const std::string& page) {
                                            return page.find("line" + std::to_string(line) + "x") != page.npos;
                                        }),
                  1)
            << line;
}

TEST(RichText, GrowsAndGoesOnOverPagesWithEveryLineOnce) {
    // The same text is tried as a column with an editor and as a computed value. Both beginnings
    // leave their bracket open, because place and size are added behind them.
    for (const std::string object : {"column(id=1 richedit.autoselect=no", "compute(expression=\"richtext(note)\""}) {
        const HostedReport report(ShrFromUtf8(
            "release 25; rowframe(units=1) header(height=33) detail(height=20 height.autosize=yes) "
            "table(column=(type=char(9000) name=note dbname=\"note\")) " +
            object + " band=detail x=\"0\" y=\"0\" width=\"300\" height=\"20\" height.autosize=yes) data(\"{\\rtf1 " +
            numberedLines(120) + "}\", null, \"last\")"));
        const std::vector<std::string> pages = pdfPages(report);
        // The row is declared only 20 high, so three pages come about only if it grows with its
        // text and is broken at the page ends.
        EXPECT_EQ(pages.size(), 3u);
        expectEachLineOnce(pages, 120);
        // The data are three rows of one column. The null row adds no words, and the third row
        // starts on the page where the long one ends instead of on a new one.
        EXPECT_THAT(pages.back(), testing::ContainsRegex("line120x\\s+last"));
    }
}

TEST(RichText, IsPlainTextInExpressions) {
    const HostedReport report(
        formOf({{"note", "char(90)"}},
               R"x(compute(name=rich band=detail expression="richtext(note)" x="0" y="0" width="9" height="9")
        data("{\rtf1{\b bold} words}"))x"));
    // The second part is the length of the words, 10 characters, and not that of the longer RTF
    // source. The two results are joined, hence the 10 right behind the text.
    EXPECT_EQ(report.describe(u"evaluate('striprtf(note) + len(rich)', 1)"), "bold words10");
}

TEST(RichText, IsReadInWorkbooksAndWrittenInWhereItIsEmpty) {
    const std::string data = R"x(data("{\rtf1{\b bold} words}", null))x";
    const std::u16string definition =
        formOf({{"note", "char(90)", "richedit.autoselect=no height.autosize=yes"}}, data);
    const Folder folder;
    // The workbook is opened by another program, which must find the words in the cell and none of
    // the RTF codes.
    ASSERT_GE(rfSaveAs(HostedReport(definition).window, (folder / "a.xlsx").c_str(), 22, 0), 0);
    EXPECT_EQ(
        outputOf(folder,
                 "/usr/bin/python3 -c \"import openpyxl; print(openpyxl.load_workbook('a.xlsx').active['A1'].value)\""),
        "bold words\n");
    Form form(definition);
    form.click({30, 20 + 14 + 8}); // into the second
    form.type(u"new");
    // What is typed is still in the editor. This message brings it into the row without moving to
    // another item, so that item() can see it.
    form.send(RFM_ACCEPTTEXT);
    EXPECT_EQ(ShrToUtf8(cvReadRtf(ShrFromUtf8(form.item(2, 1))).plainText()), "new");
}

// The generator group has no effect on the look. Comparing with the whole string therefore tells
// an untouched item from one that was written anew with the same words and styles.
const std::string kOdd = R"({\rtf1{\*\generator other;}plain {\b bold}})";

TEST(RichText, StaysAsItCameUntilItIsEdited) {
    Form form(
        formOf({{"note", "char(900)", "richedit.autoselect=no"}, {"name"}}, "data(\"" + kOdd + "\", \"a\")", {}, 60));
    // Going in and out without typing is the first trial; a letter that is typed and undone before
    // leaving is the second. Neither may cause the item to be rewritten.
    form.press("End, Tab, Shift+Tab");
    form.type(u"x");
    form.press("Ctrl+Z, Tab");
    EXPECT_EQ(form.item(1, 1), kOdd);

    form.press("Shift+Tab, End");
    // A brace is a control sign in RTF, é lies outside ASCII, and the line break starts a new
    // paragraph. All three have to survive being written to the item and read again.
    form.type(u"{é\nnext");
    form.press("Ctrl+I");
    form.type(u"!\t");
    const CVRichText text = cvReadRtf(ShrFromUtf8(form.item(1, 1)));
    EXPECT_EQ(ShrToUtf8(text.plainText()), "plain bold{é\r\nnext!");
    EXPECT_EQ(text.blocks[1].paragraph.runs.back().format.styles, (RFFlags{CVTextStyle::bold, CVTextStyle::italic}));
    int32_t status = 0, flag = 0;
    CALL_SLOT(GetTextStyle, form.instance, 0, &flag, &status);
    EXPECT_EQ(status, -1); // the next column has a plain editor
    EXPECT_EQ(form.edited(), "a");
}

TEST(RichText, UndoTakesAPasteBackWithoutTheWordsBeforeIt) {
    Form form(formOf({{"note", "char(900)", "richedit.autoselect=no"}}, "data(\"\")", {}, 60));
    cvSetClipboardText(u"pasted");
    form.type(u"typed ");
    // The paste has to be an undo step of its own. If it were joined with the typing, this one
    // Ctrl+Z would leave nothing at all.
    form.press("Ctrl+V, Ctrl+Z");
    form.send(RFM_ACCEPTTEXT);
    EXPECT_EQ(ShrToUtf8(cvReadRtf(ShrFromUtf8(form.item(1, 1))).plainText()), "typed ");
}

// A plain note, formatted text and a blob of it, in two rows.
struct Notes : Form {
    Notes()
        : Form(ShrFromUtf8(R"(release 25; rowframe(units=1) header(height=0) detail(height=80) table(
                   column=(type=char(200) name=plain dbname="plain") column=(type=char(900) name=rich dbname="rich")
                   column=(type=blob name=body dbname="docs.body"))
                   column(band=detail id=1 tabsequence=10 x="0" y="0" width="90" height="70")
                   column(band=detail id=2 tabsequence=20 x="100" y="0" width="90" height="70" richedit.autovscroll=yes)
                   tableblob(band=detail id=3 tabsequence=30 x="200" y="0" width="90" height="70" filetype="rtf"
                       table="docs" keyclause="id = 1") data("one", "{\rtf1 one}", "two", "{\rtf1 two}"))"),
               0, RF_EX_FORM_HABITS) {
        // The data clause fills only the first two columns of each row. The blobs get the same two
        // texts here, so that one set of expectations serves all three columns.
        putBlob(*this, 1, "{\\rtf1 one}");
        putBlob(*this, 2, "{\\rtf1 two}");
    }
    // Plain text passes through the RTF reader unchanged, which is why column 1 can be read in the
    // same way as the formatted column and the blob.
    std::string text(int row, int column) const {
        const std::string held = column == 3 ? blobOf(*this, row) : item(row, column);
        return ShrToUtf8(cvReadRtf(ShrFromUtf8(held)).plainText());
    }
};

TEST(RichText, HasTheKeysAndTheMouseOfAPlainNote) {
    Notes form;
    for (int column = 1; column <= 3; ++column) {
        // The columns begin at 0, 100 and 200 and are 90 wide, so 80, 180 and 280 hit them in
        // turn. With rows 80 high, y 60 is still in the first.
        form.click({100 * column - 20, 60});
        form.type(u" more");
        // Once something has been typed, these keys move only within the text and not to row 2.
        // The exclamation mark therefore has to land at the end of row 1.
        form.press("Ctrl+End, PgDown, Down");
        form.type(u"!\nnext\t");
        EXPECT_EQ(form.text(1, column), "one more!\r\nnext");
        EXPECT_EQ(form.text(2, column), "two");
        // Tab has left the item, and from outside its whole editing is one step: both bits of
        // typing go at once.
        form.press("Ctrl+Z");
        EXPECT_EQ(form.text(1, column), "one") << "with all that was written there";
    }
    // Here nothing has been typed, so the same keys change rows. The tabs lead to column 1, back
    // to column 2, to column 3, and on to the first column of row 2, which is the last row and has
    // to stay current.
    for (const char* key : {"Return", "Down", "PgDown", "Ctrl+End"})
        for (const char* tabs : {"Shift+Tab", "Tab, Shift+Tab", "Tab", "Tab, Tab"}) {
            form.click({150, 60});
            form.press(tabs);
            form.press(key);
            EXPECT_EQ(form.currentRow(), 2) << tabs << ", " << key;
        }
    // Walking about must not have changed a word. Each column holds "one" and "two" in its rows,
    // which join to "onetwo".
    for (int column = 1; column <= 3; ++column)
        EXPECT_EQ(form.text(1, column) + form.text(2, column), "onetwo");
    form.click({150, 60});
    // The keys go from the second column to the first and on to the blob. After F2 the typed mark
    // is added behind "one" rather than taking its place.
    form.press("Shift+Tab, Tab, Tab, F2");
    form.type(u"!\t");
    EXPECT_EQ(form.text(1, 3), "one!");
}

TEST(RichText, ListsCountOnBehindANewItem) {
    // The marker is stored as ready text in front of each item, so the editor has to find out from
    // the markers themselves which items belong to one list.
    const auto item = [](const std::string& marker) { return "{\\listtext " + marker + "\\tab}item\\par "; };
    Form form(formOf({{"note", "char(9000)", "richedit.autoselect=no"}},
                     "data(\"{\\rtf1 " + item("1.") + item("2.") + item("a)") + item("b)") + item("3.") + "}\")", {},
                     60));
    // The caret goes to the end of the second item, where Return opens a third. The items a) and
    // b) in between keep their own count, and the old 3. has to become 4.
    form.press("Down, End, Return");
    form.type(u"new");
    form.send(RFM_ACCEPTTEXT);
    const std::string written = form.item(1, 1);
    EXPECT_EQ(ShrToUtf8(cvReadRtf(ShrFromUtf8(written)).plainText()),
              "1.\titem\r\n2.\titem\r\n3.\tnew\r\na)\titem\r\nb)\titem\r\n4.\titem");
    const Folder folder;
    folder.write("list.rtf", written);
    // A second program reads the written file as well, so that the numbers are right in the RTF
    // itself and not just in the reader used above. Line ends become blanks to let one expression
    // cover the page.
    EXPECT_THAT(outputOf(folder,
                         "soffice -env:UserInstallation=file://$PWD/profile --headless --convert-to pdf list.rtf "
                         ">/dev/null && pdftotext -layout list.pdf - | tr '\\n' ' '"),
                testing::ContainsRegex("1. +item +2. +item +3. +new +a\\) +item +b\\) +item +4. +item"));
}

TEST(RichText, WhatIsMovedKeepsItsLook) {
    const std::string mergeField = R"({\field{\*\fldinst MERGEFIELD firm}{\fldrslt <firm>}})";
    Form form(
        formOf({{"note", "char(9000)", "richedit.autoselect=no"}},
               "data(\"{\\rtf1{\\listtext 1.\\tab}\\qc To {\\b\\fs40 " + mergeField +
                   "}{\\footnote\\pard\\plain Or its heirs.} now\\par\\ql{\\listtext 2.\\tab}next\\par{\\listtext "
                   "3.\\tab}last\\par}\")",
               {}, 60));
    form.press("Home");
    // Ten steps to the right select the whole first paragraph together with its end. The end has
    // to be included, because alignment and list marker go with it. The last step then cuts the
    // selection and pastes it one paragraph further down.
    for (const char letter : std::string_view("To F* now\n")) // field and note are one letter each
        form.press(letter == '\n' ? "Shift+Right, Ctrl+X, Down, Ctrl+V" : "Shift+Right");
    form.send(RFM_ACCEPTTEXT);
    const std::string written = form.item(1, 1);
    const CVRichText text = cvReadRtf(ShrFromUtf8(written));
    // The numbers follow the new order: the moved paragraph was 1. and is now 2. The field counts
    // with its stored result, and the text of the footnote comes last.
    EXPECT_EQ(ShrToUtf8(text.plainText()), "1.\tnext\r\n2.\tTo <firm> now\r\n3.\tlast\r\nOr its heirs.");
    EXPECT_THAT(written, HasSubstr(R"({\footnote\pard\plain Or its heirs.})"));
    // Stops here if the field has been merged with its surroundings, since run 1 is read next. Run
    // 0 is the word in front of it.
    ASSERT_GT(text.blocks[1].paragraph.runs.size(), 1u) << written;
    const CVRichRun& moved = text.blocks[1].paragraph.runs[1];
    EXPECT_EQ(moved.field, u"firm");
    EXPECT_EQ(moved.format.halfPoints, 40);
    EXPECT_TRUE(moved.format.styles.has(CVTextStyle::bold));
    EXPECT_EQ(text.blocks[1].paragraph.format.alignment, CVAlignment::center);
    // The paragraph behind the moved one must not take over its centring.
    EXPECT_EQ(text.blocks[2].paragraph.format.alignment, CVAlignment::left);

    // The whole text is cut and then pasted twice. The first copy ends without a new line, so the
    // second starts right behind its last word: "lastnext".
    form.press("Ctrl+A, Ctrl+X, Ctrl+V, Ctrl+V");
    form.send(RFM_ACCEPTTEXT);
    EXPECT_THAT(ShrToUtf8(cvReadRtf(ShrFromUtf8(form.item(1, 1))).plainText()),
                testing::ContainsRegex("next\r\n.*To <firm> now\r\n.*lastnext\r\n.*To <firm> now\r\n.*last"));
}

TEST(RichText, ListsKeepTheirMarkersInAnotherText) {
    // The percent sign is a place for the number format, 0 for 1, 2, 3 and 1 for I, II, III. Both
    // lists made from this have the same id 7 and the same \ls1, so a paste that went by these
    // numbers alone would mix them up.
    const std::string list =
        R"({\*\listtable{\list{\listlevel\levelnfc%{\leveltext\'02\'00.;}{\levelnumbers\'01;}}\listid7}})"
        R"({\*\listoverridetable{\listoverride\listid7\listoverridecount0\ls1}})";
    const auto listOf = [&](int numbers) {
        return std::string(list).replace(list.find('%'), 1, std::to_string(numbers)) +
               R"(\pard\ls1{\listtext x\tab}one\par\pard\ls1{\listtext x\tab}two\par)";
    };
    // The three targets are a text without lists, an empty one, and one whose own list has the
    // same id but counts in Roman numbers.
    for (const std::string target : {R"({\rtf1 Plain})", "", "other"}) {
        Form form(formOf({{"note", "char(9000)", "richedit.autoselect=no"}},
                         "data(\"{\\rtf1" + listOf(0) + "}\", \"" +
                             (target == "other" ? "{\\rtf1" + listOf(1) + "}" : target) + "\")",
                         {}, 60));
        form.press("Ctrl+A, Ctrl+C");
        form.click({60, 90});
        form.press("Ctrl+End, Return, Ctrl+V");
        // Leaves the second row, so that its item holds what was pasted.
        form.click({60, 30});
        const std::string written = form.item(2, 1);
        // The stored markers are just x. The numbers 1. and 2. can therefore come only from the
        // list definition, which has to travel with the pasted paragraphs.
        EXPECT_THAT(ShrToUtf8(cvReadRtf(ShrFromUtf8(written)).plainText()), HasSubstr("1.\tone\r\n2.\ttwo"))
            << target << written;
        if (target == "other") {
            // The list that was there before keeps its Roman numbers next to the pasted one.
            EXPECT_THAT(ShrToUtf8(cvReadRtf(ShrFromUtf8(written)).plainText()),
                        testing::AllOf(testing::StartsWith("I.\tone"), HasSubstr("II.\ttwo")));
        }
    }
}

TEST(RichText, SelectionIsReadAndChangedThroughTheSlots) {
    Form form(formOf({{"note", "char(900)", "richedit.autoselect=yes"}}, R"(data("{\rtf1\fs20 plain {\b\fs30 bold}}"))",
                     {}, 60));
    int32_t status = 0, value = 0;
    CALL_SLOT(GetTextSize, form.instance, &value, &status);
    // The editor selects all of its text on entry, and that has two sizes, \fs20 and \fs30. With
    // no single size to tell, the status is -2.
    EXPECT_EQ(status, -2);
    CALL_SLOT(SetTextSize, form.instance, 14, &status);
    // Adds a style without taking others away: the second word has to stay bold when it is
    // underlined.
    CALL_SLOT(AddTextStyles, form.instance, 0, 1, 0, 0, 0, 0, &status);
    CALL_SLOT(SetTextAlignment, form.instance, 1, &status);
    CALL_SLOT(SetTextFont, form.instance, u"Courier", &status);
    CALL_SLOT(GetTextSize, form.instance, &value, &status);
    EXPECT_EQ(std::pair(value, status), std::pair(14, 0));
    CALL_SLOT(GetTextStyle, form.instance, 5, &value, &status);
    EXPECT_EQ(value, 1);
    form.send(RFM_ACCEPTTEXT);
    // RTF counts in half-points, so size 14 is written as 28. Both runs get the size and the
    // underline, and only the second has \b.
    EXPECT_THAT(form.item(1, 1), testing::AllOf(HasSubstr("Courier;"), HasSubstr("\\qc"), HasSubstr("\\fs28\\ul plain"),
                                                HasSubstr("\\fs28\\b\\ul bold")));
}

TEST(RichText, IsQuotedByItsWordsWhenItIsRefused) {
    Form form(formOf({{"note", "char(60)", "richedit.autoselect=no"}},
                     R"(data("{\rtf1 some words that nearly fill it}"))", {}, 60));
    form.type(u"more and more and more and more");
    form.wait();
    // Typing beyond the limit may already have brought messages. They are dropped, so that the one
    // counted below is that of the refusal.
    form.messages.clear();
    EXPECT_NE(form.send(RFM_ACCEPTTEXT), 1);
    ASSERT_EQ(form.messages.size(), 1u);
    EXPECT_THAT(form.messages[0], testing::AllOf(HasSubstr("some words"), Not(HasSubstr("rtf1"))));
}

TEST(RichText, ThatOutgrowsItsColumnIsTold) {
    Form form(formOf({{"note", "char(50)", "richedit.autoselect=no"}},
                     R"(data("{\rtf1 some words that nearly fill it}"))", {}, 60));
    // The stored text has 38 characters, and one more would still fit into 50. An edited text is
    // written as new RTF, however, with more around its words, and that passes the limit.
    form.type(u"x");
    form.wait();
    EXPECT_THAT(form.messages, ElementsAre(HasSubstr("size of the column (50)")));
    form.press("Escape");
    // With 1 as the host's answer to 3088 the typed letter must not stay, and the editor shows the
    // text as it was.
    form.answers[3088] = 1;
    form.type(u"x");
    form.wait();
    EXPECT_EQ(form.edited(), R"({\rtf1 some words that nearly fill it})");
}

// The stored result is empty, so whatever a letter shows in this place has been put there from the
// row.
std::string field(const std::string& name) {
    return "{\\field{\\*\\fldinst MERGEFIELD " + name + "}{\\fldrslt }}";
}

// Builds a report of two letters. The settings go into the rowframe clause, and more goes into the
// text behind "End". The second row has RTF codes in its name and no firm. Tab stops are the
// amount first and then the name; the firm has none. A typed amount has to be above zero.
std::u16string letter(const std::string& settings = {}, const std::string& more = {}) {
    return ShrFromUtf8(
        "release 25; rowframe(units=1 processing=7 " + settings + ") header(text=\"{\\rtf1 To " + field("name") +
        "\\par}\") footer(text=\"{\\rtf1 " + field("sheet") + "}\") detail(text=\"{\\rtf1 " + field("amount") +
        " is due,\\tab " + field("NAME") + "\\par " + field("firm") + "\\par End\\par " + more +
        R"x(}") table(column=(type=char(30) name=name dbname="name") column=(type=char(30) name=firm dbname="firm")
        column=(type=number name=amount dbname="amount" validation="real(gettext()) > 0"))
        column(id=1 tabsequence=20 width.autosize=yes) column(id=2 lineremove=yes) column(id=3 tabsequence=10 format="#,##0.00" width.autosize=yes)
        compute(name=sheet expression="'Page ' + page() + '/' + pagecount()")
        data("Ann", "Mill & Co", 1200.5, "}\b {Bob", null, 7))x");
}

TEST(Letters, EachRowBeginsAPageAndValuesAreOnlyText) {
    const std::vector<std::string> pages = pdfPages(HostedReport(letter()));
    ASSERT_EQ(pages.size(), 2u);
    // The amount 1200.5 appears in the format of its column. The page number comes from a computed
    // field in the footer.
    EXPECT_THAT(pages[0], testing::ContainsRegex("To Ann\n1,200.50 is due, +Ann\nMill & Co\nEnd\\s+Page 1/2"));
    // The name of row 2 is shown letter by letter, braces and \b included, instead of being taken
    // as RTF. Its firm is null and the column has lineremove, so the line is left out and "End"
    // follows directly.
    EXPECT_THAT(pages[1], testing::ContainsRegex("7.00 is due, +\\}\\\\b \\{Bob\nEnd\\s+Page 2/2"));
    EXPECT_THAT(pdfPages(HostedReport(letter("richtext.headerfooter=no")))[0],
                testing::AllOf(Not(HasSubstr("Page")), Not(HasSubstr("To"))));
}

TEST(Letters, RunOverPagesWhoseNumbersGoOn) {
    // Sixty lines fill two pages, and the forced page makes a third. With two rows that gives 6
    // pages.
    const std::vector<std::string> pages = pdfPages(HostedReport(letter({}, numberedLines(60) + "\\page alone")));
    ASSERT_EQ(pages.size(), 6u);
    // Both letters contain the same lines, so only the first three pages are searched. Over all
    // six each line would be found twice.
    expectEachLineOnce({pages.begin(), pages.begin() + 3}, 60);
    // The number runs on through all letters, 3 of 6 here, and page 4 begins the second letter.
    // The header still shows the name of its own row.
    EXPECT_THAT(pages[2], testing::ContainsRegex("To Ann\nalone\\s+Page 3/6"));
    EXPECT_THAT(pages[3], HasSubstr("7.00 is due"));
}

TEST(Letters, HaveAsManyPagesAsTheyNeed) {
    const std::vector<std::string> pages = pdfPages(HostedReport(letter({}, numberedLines(6500))));
    // Each letter has more than 101 pages. A row that was cut off at a hundred would stay below
    // this number.
    ASSERT_GT(pages.size(), 202u); // of two letters
    expectEachLineOnce({pages.begin(), pages.begin() + std::ptrdiff_t(pages.size() / 2)}, 6500);
}

TEST(Letters, CountTheirOwnPagesWhereAWordProcessorDoes) {
    std::u16string text = letter({}, "\\page two");
    // These two fields go into the header with a stored result of 9, which the real numbers have
    // to replace. The second has its result in bold and a switch behind its name, as is common in
    // real files.
    text.insert(text.find(u"To "), uR"(Sheet {\field{\*\fldinst { PAGE }}{\fldrslt 9}} of )"
                                   uR"({\field{\*\fldinst  NUMPAGES \\* MERGEFORMAT }{\fldrslt{\b 9}}} )");
    const std::vector<std::string> pages = pdfPages(HostedReport(text));
    ASSERT_EQ(pages.size(), 4u);
    // Unlike page() and pagecount(), these fields start anew with each letter. The four pages are
    // numbered 1, 2, 1 and 2, each of 2.
    for (size_t page = 0; page < pages.size(); ++page)
        EXPECT_THAT(pages[page], HasSubstr("Sheet " + std::to_string(page % 2 + 1) + " of 2 To"));
    // Writing keeps the field as a field. Were its result written instead, the next print would
    // show a fixed number.
    EXPECT_THAT(cvWriteRtf(cvReadRtf(uR"({\rtf1{\field{\*\fldinst PAGE}{\fldrslt 9}}})")), HasSubstr("fldinst PAGE}"));
}

// What is not certain shows the answer that is stored; the log tells of it.
TEST(Letters, AnswerTheRuleIf) {
    // The doubled backslash that remains in the RTF stands for a single one in the field's
    // instruction, where it begins a switch.
    const std::string amount = "{\\field{\\*\\fldinst { MERGEFIELD amount \\\\* MERGEFORMAT}}{\\fldrslt 5}}";
    const auto rule = [](const std::string& instruction) {
        return "{\\field{\\*\\fldinst {" + instruction + "}}{\\fldrslt stored}}";
    };
    // The first answer is for Ann with 1200.5, the second for the odd name with 7. In the first
    // case 7 equals "7.0" as a number, so row 2 takes the small branch with the name in it. In the
    // third, Ann gets "Her", and the other row goes on to the nested rule, where 7 gives "His".
    // The last two show their stored results in both letters.
    const struct {
        std::string instruction, first, second;
    } cases[] = {
        {" IF " + amount + R"( = ~"7.0~" ~"small )" + field("name") + R"(~" ~"much~" )", "much", R"(small }\b {Bob)"},
        {" if " + field("firm") + R"( <> ~"~" ~"a firm~" \\* MERGEFORMAT)", "a firm", ""},
        {" IF " + field("name") + " = Ann Her " + rule("IF " + amount + " = 7 His Its"), "Her", "His"},
        {" IF " + field("name") + R"( = “Ann” ~"says „yes“ and “no”~" ~"~")", "says „yes“ and “no”", ""},
        {" IF " + amount + R"( > 5 ~"more~" ~"less~")", "stored", "stored"},
        {" = " + amount + " * 2", "stored", "stored"}};
    for (const auto& test : cases) {
        // The angle brackets enclose the answer, so that an empty one can be told as "<>" and
        // nothing extra can stand beside it unnoticed.
        const std::vector<std::string> pages = pdfPages(HostedReport(letter({}, "<" + rule(test.instruction) + ">")));
        ASSERT_EQ(pages.size(), 2u);
        EXPECT_THAT(pages[0], HasSubstr("<" + test.first + ">")) << test.instruction;
        EXPECT_THAT(pages[1], HasSubstr("<" + test.second + ">")) << test.instruction;
    }
}

TEST(Letters, ShowValuesAsTheirFieldsSay) {
    // A pattern in the field goes before the format of the column. In "0,0" the comma separates
    // the decimals, and the result has the point of the report's region. The texts behind \b and
    // \f are put before and after the value.
    const std::pair<const char*, const char*> cases[] = {
        {R"(amount \\# ~"#,##0.000~")", "<1,200.500>"},
        {R"(amount \\# ~"0,0~" \\* MERGEFORMAT)", "<1200.5>"},
        {R"(name \\* Upper)", "<ANN>"},
        {R"(name \\b ~"Dear ~" \\f !)", "<Dear Ann!>"},
        {R"(firm \\b ~"of ~")", "<of Mill & Co>"},
    };
    for (const auto& [field, shown] : cases) {
        const std::string text = "<{\\field{\\*\\fldinst MERGEFIELD " + std::string(field) + "}{\\fldrslt <name>}}>";
        EXPECT_THAT(pdfPages(HostedReport(letter({}, text)))[0], HasSubstr(shown)) << field;
    }
    // Capitals can also come from the format around the field. They have to apply to the value
    // that is filled in, which is stored as "Ann".
    EXPECT_THAT(
        pdfPages(HostedReport(letter({}, "<{\\caps " + field("name") + "}{\\scaps " + field("name") + "}>")))[0],
        HasSubstr("<ANNANN>"));
}

// A letter of a German office, whose report has the region of its country.
std::vector<std::string> germanPages(const std::string& rtf, const ShrRegion& region = *ShrRegion::named(u"de_DE")) {
    // The text comes from a file and not from the definition, so quotes need no tilde before them.
    // Row 1 has 12500, a date in November and a padded title; row 2 has 0, a date in June and no
    // title.
    const Folder folder;
    const HostedReport report(u"release 25; rowframe(units=1 processing=7 richtext.initialfile=\"" +
                              folder.write("letter.rtf", "{\\rtf1\\ansi\\deflang1031\\pard\\plain " + rtf + "\\par}") +
                              u"\") table(column=(type=decimal(2) name=open dbname=\"open\") column=(type=datetime "
                              u"name=due dbname=\"due\") column=(type=char(10) name=title dbname=\"title\")) "
                              u"column(id=1 format=\"#,##0.00\" width.autosize=yes) "
                              u"column(id=2 format=\"dd.mm.yyyy\" width.autosize=yes) "
                              u"data(12500, 2026-11-30 09:05:00, \"Frau      \", 0, 2026-06-19 14:30:00, null)");
    // The region has to be set before the pages are made, since numbers and dates are put into
    // words at that time.
    report.instance->formats.setRegion(std::make_shared<const ShrRegion>(region));
    return pdfPages(report);
}

TEST(Letters, FollowThePatternsOfTheirWordProcessor) {
    // Numbers come out with German signs whether the pattern is written in the German way or the
    // English. The third section of a pattern is for zero, and % is only a sign here: 12500 does
    // not become 1250000. The blanks behind "Frau" are dropped. A language given in the field,
    // 1036 for French, goes before that of the letter.
    const struct {
        const char *field, *first, *second, *language = "";
    } cases[] = {
        {R"(open \\# "#.##0 'EUR'")", "<12.500 EUR>", "<0 EUR>"},
        {R"(open \\# "#.##0,00")", "<12.500,00>", "<0,00>"},
        {R"(open \\# "# ##0,00")", "<12.500,00>", "<0,00>"},
        {R"(open \\# "#,##0.00")", "<12.500,00>", "<0,00>"},
        {R"(open \\# "#.##0,-- p.a.")", "<12.500,-- p.a.>", "<0,-- p.a.>"},
        {R"(open \\# "0.00;;'none'")", "<12500,00>", "<none>"},
        {R"(open \\# 0%)", "<12500%>", "<0%>"},
        {"title", "<Frau>", "<>"}, // as a database pads it
        {R"(due \\@ "HH:mm 'Uhr'")", "<09:05 Uhr>", "<14:30 Uhr>"},
        {R"(due \\@ "dddd, d. MMMM")", "<Montag, 30. November>", "<Freitag, 19. Juni>"},
        {R"(due \\@ "d MMMM")", "<30 novembre>", "<19 juin>", "\\lang1036 "},
        {R"(due \\@ "d MMMM")", "<30 novembre>", "<19 juin>", "\\lang1024\\langnp1036 "},
    };
    // All the cases go into one text, each in a paragraph of its own, so a single print covers
    // them.
    std::string text;
    for (const auto& test : cases)
        text += "<{\\field{\\*\\fldinst {" + std::string(test.language) + "MERGEFIELD " + test.field +
                "}}{\\fldrslt x}}>\\par ";
    const std::vector<std::string> pages = germanPages(text);
    ASSERT_EQ(pages.size(), 2u);
    for (const auto& test : cases) {
        EXPECT_THAT(pages[0], HasSubstr(test.first)) << test.field;
        EXPECT_THAT(pages[1], HasSubstr(test.second)) << test.field;
    }
}

// A rule holds for what stands in the letter, and for the plain value.
TEST(Letters, RulesSeeWhatTheReaderSees) {
    // The two flags are the answers for 12500 and for 0. A zero equals both "0,00", as the letter
    // shows it, and 0, its plain value. "12.500" is twelve thousand five hundred, because the
    // point groups digits in German. A date is compared in the form its field gives it, and a
    // missing title equals an empty text.
    const struct {
        std::string comparison;
        bool first, second;
    } cases[] = {
        {field("open") + R"( = "0,00")", false, true},
        {field("open") + R"( = 0)", false, true},
        {field("open") + R"( <> "0.00")", true, false},
        {field("open") + R"( = "12.500")", true, false},
        {R"("12500" = )" + field("open"), true, false},
        {field("due") + R"( = "30.11.2026")", true, false},
        {field(R"(due \\@ "MMMM")") + R"( = "Juni")", false, true},
        {field("title") + R"( = "Frau")", true, false},
        {field("title") + R"( = "")", false, true},
        {field("open") + " = " + field("open"), true, true},
    };
    std::string text;
    for (const auto& test : cases)
        text += "<{\\field{\\*\\fldinst {IF " + test.comparison + R"( "yes" "no"}}{\fldrslt stored}}>\par )";
    const std::vector<std::string> pages = germanPages(text);
    ASSERT_EQ(pages.size(), 2u);
    const auto answers = [](const std::string& page) {
        std::vector<bool> all;
        // Each opening bracket starts one answer, in the order of the cases. Anything other than
        // yes counts as false, the stored result too.
        for (size_t at = 0; (at = page.find('<', at)) != page.npos; ++at)
            all.push_back(page.substr(at).starts_with("<yes>"));
        return all;
    };
    for (size_t i = 0; i < std::size(cases); ++i) {
        // With at() a missing answer ends the test with an exception instead of reading behind the
        // end.
        EXPECT_EQ(answers(pages[0]).at(i), cases[i].first) << cases[i].comparison;
        EXPECT_EQ(answers(pages[1]).at(i), cases[i].second) << cases[i].comparison;
    }
}

// As at night, when no user's country is set.
TEST(Letters, RulesAreReadInTheLanguageOfTheLetterWhereTheUsersHasNoSuchNumber) {
    // One region is unset and the other is English, and "0,00" is no proper number in either. The
    // language of the letter, 1031 for German, has to decide then: 12500 gives "pay" and "much", 0
    // gives "thanks" and "little".
    for (const ShrRegion& region : {ShrRegion(), *ShrRegion::named(u"en_GB")}) {
        const std::vector<std::string> pages = germanPages(
            "{\\field{\\*\\fldinst {IF " + field("open") + R"( = "0,00" "thanks" "pay"}}{\fldrslt stored}})" +
                "{\\field{\\*\\fldinst {IF " + field("open") + R"( = "12.500,00" "much" "little"}}{\fldrslt stored}})",
            region);
        ASSERT_EQ(pages.size(), 2u);
        EXPECT_THAT(pages[0], HasSubstr("paymuch"));
        EXPECT_THAT(pages[1], HasSubstr("thankslittle"));
    }
}

// Pictures are told apart by their width, which can still be read from the finished PDF. Each byte
// becomes two hexadecimal digits, the higher half first: 0x5A turns into "5a".
std::string pictureOfWidth(int width) {
    CVPictureDevice device({width, 10});
    std::string rtf = "{\\*\\shppict{\\pict\\pngblip ";
    for (const std::byte byte : device.picture().png())
        for (const int digit : {int(byte) >> 4, int(byte) & 15})
            rtf += "0123456789abcdef"[digit];
    return rtf + "}}";
}

TEST(Letters, ARuleChoosesItsPicture) {
    const Folder folder;
    // Ann gets the picture of width 21, any other name that of 32. The stored result is the first
    // one, so the second page shows whether the rule was really answered.
    const std::u16string file =
        folder.write("letter.rtf", "{\\rtf1\\pard\\plain {\\field{\\*\\fldinst { IF " + field("name") + " = Ann \"}" +
                                       pictureOfWidth(21) + "{\" \"}" + pictureOfWidth(32) + "{\"}}{\\fldrslt " +
                                       pictureOfWidth(21) + "}}\\par}");
    const HostedReport report(u"release 25; rowframe(processing=7 richtext.initialfile=\"" + file +
                              u"\") table(column=(type=char(9) name=name dbname=\"name\")) data(\"Ann\", \"Bob\")");
    ASSERT_GE(rfSavePdf(report.window, (folder / "letters.pdf").c_str()), 0);
    // The first two lines are headings and are skipped. What remains is page and width, one
    // picture for each letter.
    EXPECT_EQ(outputOf(folder, "pdfimages -list letters.pdf | awk 'NR > 2 { print $1, $4 }'"), "1 21\n2 32\n");
}

TEST(Letters, ShowTheDayAndRomanNumbersAsAWordProcessorDoes) {
    std::u16string text = letter();
    text.insert(text.find(u"To "), uR"({\field{\*\fldinst  DATE \\@~"d. MMMM yyyy~" }{\fldrslt 1. May 1999}} )"
                                   uR"({\field{\*\fldinst PAGE \\* ROMAN}{\fldrslt 9}} )");
    // The day is asked from the system in the same form as the field's pattern, without a leading
    // zero.
    const std::string day = outputOf(Folder(), "date +'%-d. %B %Y' | tr -d '\\n'");
    EXPECT_THAT(pdfPages(HostedReport(text))[0], HasSubstr(day + " I To"));
}

TEST(Letters, RowsOfATableThatAreHigherThanAPageAreBrokenBetweenTheirLines) {
    // The second cell alone is higher than a page, so the table row cannot be moved to the next
    // page as a whole and has to be divided.
    const std::vector<std::string> pages =
        pdfPages(HostedReport(letter({}, "\\trowd\\cellx3000\\cellx6000\\intbl " + field("name") + "\\cell " +
                                             numberedLines(150) + "\\cell\\row\\pard behind")));
    // The first half of the pages is Ann's letter. Bob's repeats the lines and would spoil the
    // count.
    const std::vector<std::string> first(pages.begin(), pages.begin() + ptrdiff_t(pages.size() / 2));
    expectEachLineOnce(first, 150);
    // The paragraph behind the table has to follow its last line, which also shows that nothing of
    // the row was put off beyond it.
    EXPECT_THAT(first.back(), testing::ContainsRegex("line150x\\s+behind"));
}

TEST(Letters, AreWholeInAMetafile) {
    const Folder folder;
    const HostedReport report(letter());
    ASSERT_GE(rfSaveAs(report.window, (folder / "a.emf").c_str(), 21, 0), 0);
    const std::string picture = folder.read("a.emf");
    int32_t right = 0;
    // In the header of an enhanced metafile the right edge of the bounds is at byte 16. It is
    // copied out, since the bytes of a string need not be aligned for an int32_t.
    std::memcpy(&right, picture.data() + 16, sizeof(right));
    EXPECT_GT(right, 600);
    // Metafiles hold text as UTF-16, so the search is for those bytes. The firm belongs to the
    // first letter and 7.00 to the second: both have to be in the one picture.
    EXPECT_THAT(picture, testing::AllOf(HasSubstr(std::string(ShrBytesOf(u"Mill & Co"))),
                                        HasSubstr(std::string(ShrBytesOf(u"7.00")))));
}

TEST(Letters, ThatAreHigherThanTheWindowCanBeReadToTheirEnd) {
    // The last word has a red background, and its colour on the screen tells that the end has been
    // reached.
    Form form(letter({}, numberedLines(40) + "{\\colortbl;\\red255;}\\highlight1 signed"));
    int pagesDown = 0;
    // Code 3 scrolls down by a page. The bound of 30 ends the loop if the red never shows, and the
    // check below then fails.
    for (; Screen(form).count(0xFF0000) == 0 && pagesDown < 30; ++pagesDown)
        form.send(RF_WM_VSCROLL, 3);
    EXPECT_THAT(pagesDown, testing::AllOf(testing::Gt(0), testing::Lt(12)));
}

TEST(Letters, TheKeysWorkInTheOneThatTheWheelHasLedToAndItLeadsNobodyAwayWhoWrites) {
    Form form(letter(), 0, RF_EX_FORM_HABITS);
    // The wheel brings the second letter into view, and what is typed next has to go to its
    // amount, the first tab stop. Row 1 keeps its 1200.5.
    form.turnWheel(-30);
    form.type(u"9\t");
    EXPECT_EQ(form.item(1, 3) + " " + form.item(2, 3), "1200.5 9");
    form.press("F2");
    // F2 has begun writing in the text of the letter. The same wheel that changed letters before
    // must now leave the row alone, or the words would end up elsewhere.
    form.turnWheel(30);
    form.type(u"Dear ");
    EXPECT_EQ(form.currentRow(), 2);
    EXPECT_THAT(form.describe(u"rowframe.detail.text"), HasSubstr("Dear "));
}

TEST(Letters, AnswerTheMessagesOfAWordProcessor) {
    Form form(letter());
    // Messages carry pointers as 64-bit numbers. bit_cast compiles only where both have the same
    // size.
    const auto address = [](const auto* text) { return std::bit_cast<int64_t>(text); };
    // Two of the three settings are accepted and answer 1. The number 17 is none of them and adds
    // 0.
    EXPECT_EQ(form.send(3070, 3086, 1) + form.send(3070, 3082, 255) + form.send(3070, 17, 1), 2);
    EXPECT_EQ(form.describe(u"rowframe.richtext.toolbar rowframe.richtext.backcolor"), "yes\n255");
    EXPECT_EQ(form.send(3071, 3082) + form.send(3071, 3072) + form.send(3071, 3087), 256);

    form.send(3050, 2, address(u"{\\rtf1 Below}"));
    form.send(3058);
    // The length comes first and does not include a closing zero; the next message then fills a
    // buffer of just that size.
    std::u16string text(size_t(form.send(3049)), u'?');
    form.send(3048, 0, address(text.data()));
    EXPECT_EQ(ShrToUtf8(text), "{\\rtf1 Below}");

    // There are two letters, so 9 is refused and 2 is accepted. "Eve" goes into that second
    // letter, as its page shows further down.
    EXPECT_EQ(form.send(3122, 1, 9), 0);
    EXPECT_EQ(form.send(3122, 1, 2), 1);
    EXPECT_EQ(form.send(3096), 2);
    EXPECT_EQ(form.send(3004, 0, address(u"Eve")), 0);
    EXPECT_EQ(textArgument(form.send(3100)) + std::to_string(form.send(3101)) + form.edited(), "Eve3Eve");
    form.send(RFM_ACCEPTTEXT);
    EXPECT_THAT(pdfPages(form)[1], testing::ContainsRegex("To Eve.*Below"));
    EXPECT_EQ(form.send(3010), 2);
    form.send(3013, 1);
    EXPECT_EQ(form.describe(u"rowframe.print.preview"), "yes");
    form.send(RFM_SCROLLNEXTPAGE);
    EXPECT_EQ(std::to_string(form.send(3055)) + "/" + std::to_string(form.send(3010)), "2/2");
    // A report that has no letters answers 0 to the same message.
    EXPECT_EQ(HostedReport(blobReport(R"(tableblob(filetype="rtf")")).send(3096), 0);

    // The settings have to work without a window too.
    const HostedReport dataStore(letter());
    EXPECT_EQ(dataStore.send(3070, 3086, 1), 1);
    EXPECT_EQ(dataStore.describe(u"rowframe.richtext.toolbar"), "yes");
}

class LettersOfADatabase : public DatabaseTest {};

TEST_P(LettersOfADatabase, AreFetchedAsNeeded) {
    database.run(u"create table t (id integer); insert into t values (1), (2), (3), (4), (5), (6), (7), (8), (9)");
    Form form(ShrFromUtf8(
        "release 25; rowframe(processing=7 richtext.toolbar=yes) detail(text=\"{\\rtf1 " + field("id") +
        R"(}") table(column=(type=long name=id dbname="id") retrieve="select id from t order by id" retrieve.asneeded=yes))"));
    form.instance->report->table->connection.login = database.login();
    // Nine rows are there, but only two are fetched at first, as many as are needed for now.
    EXPECT_EQ(rfRetrieve(form.window, nullptr, 0), 2);
    // Each click on this button of the toolbar leads one letter on, from row 1 to row 4, and
    // fetches what is missing on the way.
    for (int turn = 0; turn < 3; ++turn)
        form.click({180, 14});
    EXPECT_EQ(form.currentRow(), 4);
    // This button leads to the last letter, so all the other rows have to be fetched before it can
    // be known which one that is.
    form.click({250, 14});
    EXPECT_EQ(form.currentRow(), 9);
}

ROWFRAME_ON_EVERY_DATABASE(LettersOfADatabase);

TEST(Letters, AreWrittenBackAndTravelInReportFiles) {
    const HostedReport report(letter());
    const std::string syntax = report.describe(u"rowframe.syntax");
    EXPECT_THAT(
        syntax,
        HasSubstr("column(id=2 format=\"[general]\" tabsequence=0 lineremove=yes multiline=no width.autosize=no )"));
    // Definition and data together have to be enough to build the same report once more, down to
    // the text on its pages.
    EXPECT_EQ(pdfPages(HostedReport(ShrFromUtf8(syntax + report.describe(u"rowframe.syntax.data")))), pdfPages(report));
    const Folder folder;
    ASSERT_GE(rfSaveAs(report.window, (folder / "a.kvr").c_str(), 12, 0), 0);
    RFInstance* loaded = rfLoadFile((folder / "a.kvr").c_str(), nullptr);
    ASSERT_NE(loaded, nullptr);
    // A mismatch does not end the test here, so the loaded instance is freed in any case.
    EXPECT_EQ(loaded->report->detail->text(), report.instance->report->detail->text());
    rfFree(loaded);
}

TEST(Letters, TakeTheirTextFromTheInitialFile) {
    const Folder folder;
    // The footer group of the file has to reach the foot of the page, and its words must not
    // appear in the letter itself.
    const std::u16string file =
        folder.write("start.rtf", "{\\rtf1{\\footer Below\\par}Hello " + field("name") + "\\par}");
    const HostedReport report(u"release 25; rowframe(processing=7 richtext.initialfile=\"" + file +
                              u"\") table(column=(type=char(9) name=name dbname=\"name\")) data(\"Ann\")");
    EXPECT_THAT(pdfPages(report), ElementsAre(testing::ContainsRegex("Hello Ann\\s+Below")));
}

TEST(Letters, HaveThePaperOfTheirFileUnlessTheReportNamesOne) {
    // The file measures its paper in twentieths of a point: 16838 / 20 = 841.9 and 12240 / 20 =
    // 612. In the third case the report names paper 9, which goes before the size in the file.
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"\\paperw16838\\paperh11906\\landscape", "", "841 x 595"},
        {"\\paperw12240\\paperh15840", "", "612 x 792"},
        {"\\paperw12240\\paperh15840", "print.paper.size=9", "595 x 841"},
        {"\\paperw6120\\paperh7920", "", "306 x 396"}, // a card, whose size has no name
    };
    for (const auto& [paper, setting, size] : cases) {
        const Folder folder;
        const HostedReport report(
            ShrFromUtf8("release 25; rowframe(processing=7 " + std::string(setting) + " richtext.initialfile=\"") +
            folder.write("a.rtf", "{\\rtf1" + std::string(paper) + "\\pard Words\\par}") +
            u"\") table(column=(type=char(9) name=name dbname=\"name\")) data(\"Ann\")");
        ASSERT_GE(rfSavePdf(report.window, (folder / "a.pdf").c_str()), 0);
        // The decimals are cut off and not rounded, which is why 841.9 is expected as 841.
        EXPECT_THAT(outputOf(folder, "pdfinfo a.pdf | sed -E 's/[.][0-9]+//g'"), HasSubstr(size)) << paper << setting;
    }
}

TEST(Letters, AreNotMadeOfHalfAFile) {
    const Folder folder;
    // The text breaks off inside an open group, as after an interrupted copy. Not even its
    // complete first paragraph may be shown.
    const HostedReport report(u"release 25; rowframe(processing=7 richtext.initialfile=\"" +
                              folder.write("a.rtf", "{\\rtf1\\pard Dear all,\\par {\\b we a") +
                              u"\") table(column=(type=char(9) name=name dbname=\"name\")) data(\"Ann\")");
    EXPECT_THAT(pdfPages(report)[0], Not(HasSubstr("Dear")));
}

TEST(Letters, AnAnswerHasTheLookThatItIsWrittenIn) {
    // Fills in a rule whose parts have different looks. The given end goes behind the last
    // quotation mark, as a place for switches.
    const auto answer = [](const std::u16string& value, const std::u16string& end) {
        CVRichText text = cvReadRtf(
            uR"({\rtf1{\field{\*\fldinst{ IF }{\field{\*\fldinst{\i MERGEFIELD paid}}{\fldrslt}}{ = "1" "{\b Thanks} )"
            uR"({\field{\*\fldinst{\i MERGEFIELD name}}{\fldrslt}}!" {\ul "Please }pay"}{ )" +
            end + uR"(}}{\fldrslt{\b stored}}}.})");
        text.fillFields([&](const CVRichRun& run) {
            // The first character of the field's text is left off before the rule is read. If it
            // cannot be read, "no rule" appears in the result and the comparison shows it.
            const auto rule = CVMergeRule::read(std::u16string_view(run.field).substr(1));
            // Each merge field gets the same value, whatever its name. With "1" the condition
            // holds and the name in the answer reads 1 as well. isMeantBy accepts no other
            // reading, so only the text itself is compared.
            return CVRichText::FieldValue{
                rule ? rule->answer({.text = [&](const CVMergeField&) { return value; },
                                     .isMeantBy = [](const CVMergeField&, std::u16string_view) { return false; }})
                     : u"no rule"};
        });
        return ShrToUtf8(text.html());
    };
    // Bold comes from the word in the branch and italic from the field inside it, while the
    // exclamation mark is plain. The bold of the stored result must not spread to the answer.
    EXPECT_THAT(answer(u"1", u""), HasSubstr("<b>Thanks</b> <i>1</i>!."));
    EXPECT_THAT(answer(u"2", u""), HasSubstr("<u>Please </u>pay."));
    // Even the switch that asks for the old format leaves the look of the branch alone.
    EXPECT_THAT(answer(u"2", uR"(\\* MERGEFORMAT)"), HasSubstr("<u>Please </u>pay."));
}

TEST(Letters, AnswersHaveSignsWhereTheirFontHas) {
    const std::string paid = R"({\field{\*\fldinst MERGEFIELD paid}{\fldrslt}})";
    for (const std::string& rule :
         {"IF " + paid + R"( = "Y" "{\f1\u-4077 ?\'fe} paid" "{\f1\u-3928 ?} open")",
          R"(\f1 IF )" + paid + R"( = "Y" "\'fe{\f0  paid}" "\'a8{\f0  open}" \\* MERGEFORMAT)",
          "IF " + paid + R"( = "" "" "{\field{\*\fldinst \f1 IF )" + paid +
              R"( = "Y" "\'fe{\f0  paid}" "\'a8{\f0  open}"}{\fldrslt x}}")"})
        for (const auto& [value, answer] : {std::pair(u"Y", "☑ paid"), std::pair(u"N", "☐ open")}) {
            CVRichText text =
                cvReadRtf(ShrFromUtf8(R"({\rtf1{\fonttbl{\f0 A;}{\f1\fcharset2 Wingdings;}}{\field{\*\fldinst )" +
                                      rule + R"(}{\fldrslt stored}}})"));
            text.fillFields([&](const CVRichRun& run) {
                const auto read = CVMergeRule::read(std::u16string_view(run.field).substr(1));
                return CVRichText::FieldValue{
                    read ? read->answer({.text = [&](const CVMergeField&) { return std::u16string(value); },
                                         .isMeantBy = [](const CVMergeField&, std::u16string_view) { return false; }})
                         : u"no rule"};
            });
            EXPECT_EQ(ShrToUtf8(text.plainText()), answer) << rule;
        }
}

// In the window once the letters are seen, and so before any paper comes out.
TEST(Letters, TellWhatTheyWillNotSay) {
    // No column is called "born", and the rule with > is one that is not answered. Both have to be
    // named in a single message.
    Form form(letter({}, "born " + field("born") + "{\\field{\\*\\fldinst IF " + field("amount") +
                             " > 5 a b}{\\fldrslt stored}}"));
    form.wait();
    ASSERT_EQ(form.messages.size(), 1u);
    EXPECT_THAT(form.messages[0],
                testing::AllOf(HasSubstr("a field \"born\""), HasSubstr("a field IF amount > 5 a b,")));
    // The second letter has the same two faults, but they have been told already.
    form.press("PageDown");
    form.wait();
    EXPECT_EQ(form.messages.size(), 1u);
}

// As when somebody pastes a paragraph and prints at once.
TEST(Letters, WithNewFieldsAskBeforeTheyArePrinted) {
    const Folder folder;
    Form form(letter("print.filename=\"" + folder.path + "/a.pdf\" "));
    // The text is replaced after the report was made, so the check of its fields has to take place
    // once more before printing.
    form.instance->report->detail->setText(ShrFromUtf8("{\\rtf1 born " + field("born") + "\\par}"));
    // This has to be set up first, because the print message does not return until its question is
    // answered. Escape refuses, and then no file may be written.
    form.inNextMessageBox([&] { form.press("Escape"); });
    EXPECT_EQ(form.send(RFM_PRINT), RF_FAILED);
    EXPECT_FALSE(std::filesystem::exists(folder / "a.pdf"));
    EXPECT_THAT(form.messages, ElementsAre(testing::AllOf(HasSubstr("\"born\""), HasSubstr("Print nevertheless?"))));
}

TEST(Letters, ShowNoFileThatIsNoRichText) {
    const Folder folder;
    // The content does not begin like RTF. The letter stays empty instead of showing the file as
    // plain text.
    const HostedReport report(u"release 25; rowframe(processing=7 richtext.initialfile=\"" +
                              folder.write("users.txt", "root:secret") +
                              u"\") table(column=(type=char(9) name=name dbname=\"name\")) data(\"Ann\")");
    EXPECT_EQ(ShrToUtf8(report.instance->report->detail->text()), "");
}

TEST(Letters, HaveTheMarginsAndTheLetterheadOfTheirDocument) {
    const Folder folder;
    const std::u16string file = folder.write(
        "start.rtf",
        R"({\rtf1\margl1440\margt2880\headery1440\titlepg{\headerf Mill & Co\par York\par England\par}{\header More\par})"
        R"({\*\secret kept}\pard\plain First\par\page Second\par})");
    const HostedReport report(u"release 25; rowframe(units=1 processing=7 richtext.initialfile=\"" + file +
                              u"\") table(column=(type=char(9) name=name dbname=\"name\")) data(\"Ann\")");
    // In the file 1440 is an inch, or 96 pixels. The top margin of the report is the distance of
    // the header from the edge, while the body, which begins at 2880, is pushed down within the
    // page.
    EXPECT_EQ(report.describe(u"rowframe.print.margin.left rowframe.print.margin.top"), "96\n96");
    EXPECT_THAT(ShrToUtf8(report.instance->report->detail->text()), HasSubstr(R"({\*\secret kept})"));
    // Gives each word with the height at which it begins, in whole points. Comparing these lists
    // compares the layout and not only the text.
    const auto wordsOf = [&](const HostedReport& printed) {
        rfSavePdf(printed.window, (folder / "letter.pdf").c_str());
        return outputOf(folder, "pdftotext -bbox letter.pdf - | "
                                "sed -En 's/.*yMin=.([0-9]+).*>(.+)<.word>/\\2 \\1,/p' | tr '\\n' ' '");
    };
    const std::string words = wordsOf(report);
    const std::string kept = report.describe(u"rowframe.syntax") + report.describe(u"rowframe.syntax.data");
    // A report that is rebuilt from its own definition has to place each word as the first one
    // did, although the margins are now settings and no longer read from the file.
    EXPECT_EQ(wordsOf(HostedReport(ShrFromUtf8(kept))), words);
    int first = 0, second = 0;
    EXPECT_THAT(words, testing::ContainsRegex(
                           "Mill [0-9]+, &amp; [0-9]+, Co [0-9]+, York [0-9]+, England [0-9]+, First [0-9]+, More"));
    std::sscanf(words.c_str() + words.find("First"), "First %d", &first);
    std::sscanf(words.c_str() + words.find("Second"), "Second %d", &second);
    // The body starts at 2880 / 20 = 144 points on both pages, although the header of the first
    // has three lines and that of the other only one.
    EXPECT_NEAR(second, 144, 3); // two inches
    EXPECT_NEAR(first, 144, 3);
}

// A heading with the text below it, and no line of a paragraph alone, wherever the page ends.
TEST(Letters, KeepTogetherWhatTheirDocumentDoes) {
    const Folder folder;
    // Fourteen lengths of text move the page end line by line across the heading and the four
    // lines behind it, so each possible break is tried.
    for (int before = 36; before < 50; ++before) {
        std::string lines;
        for (int line = 0; line < before; ++line)
            lines += "line\\par ";
        const HostedReport report(
            u"release 25; rowframe(units=1 processing=7 print.paper.size=1 richtext.initialfile=\"" +
            folder.write("start.rtf", "{\\rtf1\\fs24 " + lines +
                                          "\\pard\\keepn Heading\\par\\pard\\widctlpar one\\line two\\line three\\line "
                                          "four\\par\\pard end\\par}") +
            u"\") table(column=(type=char(9) name=name dbname=\"name\")) data(\"Ann\")");
        // No page may end with the heading, which is to stay with the next paragraph, nor with
        // that paragraph's first line. None may begin with its last line.
        for (const std::string& page : pdfPages(report))
            EXPECT_THAT(page, Not(testing::ContainsRegex("(Heading|one)\\s*$|^\\s*four"))) << before;
    }
}

TEST(Letters, HaveTheirFooterAtItsEdgeOfTheSheet) {
    const Folder folder;
    const HostedReport report(u"release 25; rowframe(units=1 processing=7 print.paper.size=1 richtext.initialfile=\"" +
                              folder.write("start.rtf", "{\\rtf1\\margb2880\\footery720{\\footer Low\\par}High\\par}") +
                              u"\") table(column=(type=char(9) name=name dbname=\"name\")) data(\"Ann\") "
                              u"export.pdf(method=2 nativepdf.useprintspec=yes)");
    rfSavePdf(report.window, (folder / "letter.pdf").c_str());
    const std::string bottom =
        outputOf(folder, "pdftotext -bbox letter.pdf - | sed -En 's/.*yMax=.([0-9]+).*>Low<.*/\\1/p'");
    // Paper 1 is 792 points high and the footer keeps 720 / 20 = 36 points from its lower edge.
    // The bottom margin of 2880 must not lift it.
    EXPECT_NEAR(std::atoi(bottom.c_str()), 792 - 36, 4);
}

// In the margin, and counted from the sheet as well as from the paragraph that it hangs on.
TEST(Letters, ShowTheLogoOfALetterheadWhereItsWriterPutIt) {
    const std::string redDot = "89504e470d0a1a0a0000000d4948445200000001000000010802000000907753de0000"
                               "000c49444154789c63f8cfc0000003010100c9fe92ef0000000049454e44ae426082";
    // Both places are the same spot on the sheet. Counted from the margin at 1440, -1080 gives
    // 360, and from the header at 720, -432 gives 288.
    for (const std::string place : {R"(\shpleft360\shptop288\shpright1080\shpbottom648\shpbxpage\shpbypage)",
                                    R"(\shpleft-1080\shptop-432\shpright-360\shpbottom-72\shpbxcolumn\shpbypara)"}) {
        const Folder folder;
        const std::u16string file = folder.write(
            "logo.rtf", R"({\rtf1\margl1440\margt2880\headery720{\header {\shp{\*\shpinst)" + place +
                            R"({\sp{\sn pib}{\sv {\pict\pngblip )" + redDot + R"(}}}}}Mill\par}First\par})");
        const HostedReport report(u"release 25; rowframe(units=1 processing=7 richtext.initialfile=\"" + file +
                                  u"\") table(column=(type=char(9) name=name dbname=\"name\")) data(\"Ann\")");
        rfSavePdf(report.window, (folder / "logo.pdf").c_str());
        // At 72 dots an inch one pixel is one point, so the pixels below can be worked out from
        // the file.
        outputOf(folder, "pdftoppm -r 72 -png -singlefile logo.pdf page");
        const std::string png = folder.read("page.png");
        const CVPicture page = CVPicture::load(std::as_bytes(std::span(png)));
        // The picture reaches from 360 / 20 = 18 to 54 across and from 14.4 to 32.4 down. The
        // first two points lie just inside opposite corners, the third just outside.
        EXPECT_EQ(page.pixel({20, 16}), cvRgb(255, 0, 0)) << place;
        EXPECT_EQ(page.pixel({52, 31}), cvRgb(255, 0, 0)) << place;
        EXPECT_EQ(page.pixel({56, 34}), kWhite) << place;
    }
}

TEST(Letters, HaveAnInchOnEachSideThatTheirFileLeavesOpen) {
    const Folder folder;
    const auto marginsOf = [&](const std::string& head) {
        const HostedReport report(u"release 25; rowframe(units=1 processing=7 richtext.initialfile=\"" +
                                  folder.write("start.rtf", "{\\rtf1" + head + " Hello\\par}") +
                                  u"\") table(column=(type=char(9) name=name dbname=\"name\")) data(\"Ann\")");
        return report.describe(u"rowframe.print.margin.left rowframe.print.margin.top rowframe.print.margin.right");
    };
    // Without any margin in the file each side gets an inch, 96 pixels.
    EXPECT_EQ(marginsOf(""), "96\n96\n96");
    // A margin of 0 is a value and must not be taken for a missing one. The top is still left open
    // and gets its inch.
    EXPECT_EQ(marginsOf("\\margl720\\margr0"), "48\n96\n0");
}

TEST(Letters, WhatIsTypedIntoAFieldIsCheckedAndReachesTheRow) {
    Form form(letter());
    // The amount comes first in the tab order, and its rule asks for more than zero, so the value
    // is refused and the caret stays.
    form.type(u"-5\t");
    EXPECT_EQ(form.messages.size(), 1u);
    form.press("Escape");
    // The amount is followed by the name, as the firm has no tab stop. The second Tab leaves the
    // last field of this letter and goes on to the amount of the next.
    form.type(u"42\tEve\t");
    EXPECT_EQ(form.item(1, 3) + form.item(1, 1), "42Eve");
    EXPECT_EQ(form.at(), At(2, 3));
    EXPECT_EQ(form.describe(u"rowframe.firstrowonpage"), "2");
    form.click({125, 50});
    EXPECT_EQ(form.at(), At(2, 1));
    // From now on typing must have no effect, on the fields of the row either.
    form.modify(u"rowframe.richtext.displayonly=yes");
    form.type(u"no\t");
    EXPECT_EQ(form.item(2, 1), "}\\b {Bob");
}

TEST(Letters, AreWrittenInLikeADocument) {
    std::u16string definition = letter();
    // The field of the firm is given a stored result that no letter shows. It has to be found
    // again after the editing, since fields are to be kept as they came.
    const std::u16string field = u"MERGEFIELD firm}{\\fldrslt ";
    definition.insert(definition.find(field) + field.size(), u"its result");
    Form form(definition);
    form.click({200, 150}); // below the text
    // Inside the text Tab writes a tab and does not leave for the next field, and braces are
    // ordinary signs.
    form.type(u" of {it}\nNext\t");
    // The letter begins with the amount. One step to the right passes the whole field, and the
    // typed words come behind it.
    form.press("Ctrl+Home, Right"); // one field is one letter
    form.type(u" $");
    // The field is cut from the beginning and pasted at the end, where it has to go on working:
    // each letter shows its own amount there.
    form.press("Ctrl+Home, Shift+Right, Ctrl+X, Ctrl+End, Ctrl+V");
    form.type(u"!");
    form.press("F2"); // on to the header
    form.press("End");
    form.type(u", dear");
    // Escape ends the writing in the header. What is typed afterwards must not get into the text.
    form.press("Escape");
    form.type(u"lost");
    std::vector<std::string> pages = pdfPages(form);
    // There is one text for all the letters, so both pages show the changes, each with the values
    // of its row.
    EXPECT_THAT(pages[0],
                testing::ContainsRegex("To Ann, dear\n\\$ is due, +Ann\nMill & Co\nEnd of \\{it\\}\nNext +1,200.50!"));
    EXPECT_THAT(pages[1],
                testing::ContainsRegex("To \\}.*Bob, dear\n\\$ is due, +\\}.*Bob\nEnd of \\{it\\}\nNext +7.00!"));
    EXPECT_EQ(form.describe(u"rowframe.syntax.modified"), "yes");
    EXPECT_THAT(ShrToUtf8(form.instance->report->detail->text()), HasSubstr("its result}}}"));

    const std::u16string written = form.instance->report->detail->text();
    form.modify(u"rowframe.richtext.displayonly=yes");
    form.click({200, 150});
    form.type(u"no");
    EXPECT_EQ(form.instance->report->detail->text(), written);
}

TEST(Letters, TellWhoeverWritesForHowManyAndAreTakenBackOnceTheyWereLeft) {
    Form form(letter(), 0, RF_EX_FORM_HABITS);
    const std::u16string before = form.instance->report->detail->text();
    // Kept to compare with: a click into the text already has to change the picture, although
    // nothing is written yet.
    const Screen unwritten(form);
    form.click({200, 150});
    EXPECT_FALSE(Screen(form) == unwritten) << "before the first word";
    form.press("Ctrl+A, Delete, Escape");
    EXPECT_EQ(form.instance->report->detail->text(), u"");
    // The writing has ended, so the whole of it is taken back in one step and brought back in one
    // by Ctrl+Y.
    form.press("Ctrl+Z");
    EXPECT_EQ(form.instance->report->detail->text(), before);
    form.press("Ctrl+Y");
    EXPECT_EQ(form.instance->report->detail->text(), u"");
}

// Word processors store one for programs that know no other form.
TEST(Letters, WhatIsWrittenKeepsEachPictureOnce) {
    // The same picture follows a second time in an older form, for readers that do not know the
    // first.
    const std::string second = "{\\nonshppict{\\pict\\wmetafile8 " + std::string(200, '0') + "}}";
    Form form(letter({}, "{\\*\\shppict{\\pict\\pngblip 89504e47}}" + second));
    const std::u16string before = form.instance->report->detail->text();
    form.click({200, 150});
    // Placing the caret opens the text for writing, but it must not be written anew by that alone.
    EXPECT_EQ(form.instance->report->detail->text(), before) << "until somebody writes";
    form.type(u"x");
    const std::string written = ShrToUtf8(form.instance->report->detail->text());
    EXPECT_THAT(written, HasSubstr("{\\pict\\pngblip 89504e47}"));
    // The second copy is left out, or it would go on showing the old picture in some programs
    // after the first had been changed.
    EXPECT_THAT(written, Not(HasSubstr("nonshppict")));
}

// Returns header, footer and body as one RTF document. It has to be chosen first, because the
// length and the text that follow are those of the chosen part; the buffer is made to that length.
std::string wholeLetter(const Form& form) {
    form.send(RF_RT_CHOOSEDOCUMENT);
    std::u16string whole(size_t(form.send(RF_RT_GETTEXTLENGTH)), u'\0');
    form.send(RF_RT_GETTEXT, 0, std::bit_cast<int64_t>(whole.data()));
    return ShrToUtf8(whole);
}

// As word processors write it, with lines to sign on and a rule that chooses a picture.
TEST(Letters, AHundredSavesChangeNothingButWhatIsTyped) {
    const Folder folder;
    // Fields in this form carry languages, blanks and groups of their own. They are of no use to
    // the letter, but they have to come back unchanged.
    const std::string rule =
        R"({\field\flddirty{\*\fldinst {\lang1031 IF }{\field{\*\fldinst { MERGEFIELD name }}{\fldrslt x}})"
        R"({ = "Ann" "})" +
        pictureOfWidth(20) + R"({" "none"}}{\fldrslt )" + pictureOfWidth(20) + "}}";
    // The tab kinds, the style and the underlined tab make a line to sign on. Nobody types in this
    // paragraph, so it is expected back character for character.
    const std::string slip = R"(\pard\plain \s1\tqr\tldot\tx8000\tlul\tx9000\lang1031 Choir\tab 7\tab {\ul\tab }\par )";
    const std::string text =
        R"({\rtf1\ansi\deff0{\fonttbl{\f0\froman Serif;}}{\stylesheet{\s1 Slip;}}\paperw11906\paperh16838\pard\plain )"
        R"(\tlhyph\tx5000 First\tab\par )" +
        slip + "\\pard\\plain Signed " + rule + "\\par}\n{\\rtf1 Another document}";
    folder.write("letter.rtf", text);
    // Opens the file, types at its very beginning and writes the whole document over it. Each
    // round thus starts from what the one before has left, and small losses would add up.
    const auto save = [&](const char16_t* typed) {
        Form form(u"release 25; rowframe(units=1 processing=7 richtext.initialfile=\"" + (folder / "letter.rtf") +
                  u"\") table(column=(type=char(9) name=name dbname=\"name\")) data(\"Ann\")");
        form.press("F2, Ctrl+Home");
        form.type(typed);
        folder.write("letter.rtf", wholeLetter(form));
    };
    save(u"Q");
    // The first save is the one that may put the typed paragraph into a new form, so the later
    // ones are compared with it. Even the second document behind the closing bracket has to be
    // kept.
    const std::string once = folder.read("letter.rtf");
    EXPECT_THAT(once, testing::AllOf(HasSubstr("QFirst"), HasSubstr("\\tlhyph\\tx5000"), HasSubstr(slip),
                                     HasSubstr(rule), testing::EndsWith("}\n{\\rtf1 Another document}")));
    for (int i = 0; i < 100; ++i)
        save(u"Z");
    std::string last = folder.read("letter.rtf");
    // Without the typed letters the text has to be the same as after the first save. The count
    // shows that none of the hundred was lost.
    EXPECT_EQ(std::erase(last, 'Z'), 100u);
    EXPECT_EQ(last, once);
}

TEST(Letters, HeadersOfTheFirstPageAndOfTheOthersAreWrittenOneAfterTheOther) {
    const Folder folder;
    const std::u16string file = folder.write(
        "start.rtf", R"({\rtf1\titlepg{\headerf First\par}{\header Others\par}\pard\plain One\par\page Two\par})");
    Form form(u"release 25; rowframe(units=1 processing=7 richtext.initialfile=\"" + file +
              u"\") table(column=(type=char(9) name=name dbname=\"name\")) data(\"Ann\")");
    // Each F2 goes on to another part: the body first, then the header of the first page, then
    // that of the others. Ctrl+Home puts the letter at the start of it.
    for (const char16_t* more : {u"a", u"b", u"c"}) {
        form.press("F2, Ctrl+Home");
        form.type(more);
    }
    EXPECT_THAT(pdfPages(form),
                ElementsAre(testing::ContainsRegex("bFirst\\s+aOne"), testing::ContainsRegex("cOthers\\s+Two")));
    // The parts are also read singly from the whole document, to see that each letter was stored
    // in its own part and nowhere else.
    const std::u16string whole = ShrFromUtf8(wholeLetter(form));
    EXPECT_EQ(cvReadRtf(whole, CVRtfPart::firstHeader).plainText(), u"bFirst");
    EXPECT_EQ(cvReadRtf(whole, CVRtfPart::header).plainText(), u"cOthers");
    EXPECT_EQ(cvReadRtf(whole).plainText(), u"aOne\r\nTwo");
}

TEST(Letters, AreSearchedAsEachIsFilled) {
    static constexpr uint32_t kMark = 0xFFE260;
    Form form(letter("richtext.inputfieldsvisible=yes"), 0, RF_EX_FORM_HABITS);
    struct Case {
        const char16_t* text;
        int row;
    };
    // Letters are found by what they show, in any case: a value, a value with fixed text in front,
    // or an amount in its format. "is due" is in both, so the second search goes on from row 1 to
    // row 2. The search for Ann has to begin again at the top after Bob.
    const Case cases[] = {{u"mill & co", 1}, {u"bob", 2},    {u"to ann", 1},
                          {u"is due", 1},    {u"is due", 2}, {u"7.00 IS", 2}};
    for (const Case& test : cases) {
        EXPECT_EQ(rfFindText(form.window, test.text), 1);
        EXPECT_EQ(form.currentRow(), test.row) << ShrToUtf8(test.text);
        EXPECT_GT(Screen(form).count(kMark), 20) << ShrToUtf8(test.text);
    }
    EXPECT_EQ(rfFindText(form.window, u"nobody"), 0);
    EXPECT_THAT(form.messages, ElementsAre("No letter shows \"nobody\"."));
    // The coloured mark is only for the screen and goes away with Escape.
    form.press("Escape");
    EXPECT_EQ(Screen(form).count(kMark), 0);
}

TEST(Letters, TheButtonSaveIsTheKeyForTheHost) {
    Form form(letter());
    form.send(RF_RT_SETSETTING, RF_RT_SAVE_BUTTON, 1);
    form.click({200, 150});
    form.type(u"more");
    // Takes away the events so far, so that the ones read next belong to the click on the button.
    form.events();
    form.click({375, 14});
    EXPECT_THAT(form.events(), testing::Contains(RF_KEY_PRESSED));
    // The button must not end the writing: these words have to follow the first.
    form.type(u" words");
    EXPECT_THAT(ShrToUtf8(cvReadRtf(form.instance->report->detail->text()).plainText()), HasSubstr("more words"));
    // The host switched the button on by a message. That is no part of the definition and must not
    // be saved with it.
    EXPECT_THAT(form.describe(u"rowframe.syntax"), Not(HasSubstr("toolbar=yes")));
}

// Nobody has opened a window, which would read the file.
TEST(Letters, TakeTheTextOfTheirFileIntoLibraries) {
    const Folder folder;
    const std::u16string file = folder.write("start.rtf", "{\\rtf1{\\footer Below\\par}Hello\\par}"),
                         library = folder / "a.cvl";
    const std::u16string definition =
        u"release 25; rowframe(processing=7 richtext.statusbar=yes richtext.initialfile=\"" + file +
        u"\") table(column=(type=char(9) name=name dbname=\"name\")) data(\"Ann\")";
    // Compiled without a window, so the file has not been read yet and saving has to do it. The
    // pointer frees the instance also when an ASSERT leaves the test.
    const std::unique_ptr<RFInstance, decltype(&rfFree)> made(rfCompile(definition.c_str(), nullptr, nullptr), rfFree);
    ASSERT_EQ(rfSaveRfoFile(made.get(), library.c_str(), u"letter", 1), 1);
    // With the file gone, the text of the loaded report can only come from the library.
    std::filesystem::remove(std::filesystem::path(file));
    const char16_t* const libraries[] = {library.c_str()};
    const std::unique_ptr<RFInstance, decltype(&rfFree)> kept(rfLoadLibrary(libraries, 1, u"letter", nullptr), rfFree);
    ASSERT_NE(kept, nullptr);
    EXPECT_EQ(cvReadRtf(kept->report->detail->text()).plainText(), u"Hello");
    EXPECT_EQ(cvReadRtf(kept->report->footer->text()).plainText(), u"Below");
    EXPECT_TRUE(kept->report->settings.richText.hasStatusBar);
    // The file is missing this time. Saving has to fail, since a library with an empty text would
    // look like a success.
    const std::u16string lost = folder / "b.cvl";
    const std::unique_ptr<RFInstance, decltype(&rfFree)> without(rfCompile(definition.c_str(), nullptr, nullptr),
                                                                 rfFree);
    EXPECT_NE(rfSaveRfoFile(without.get(), lost.c_str(), u"letter", 1), 1) << "empty letters";
}

TEST(Letters, BecomeOneDocumentAgain) {
    static constexpr CVColor kRed = cvRgb(255, 0, 0), kBlue = cvRgb(0, 0, 255);
    const std::string file = R"({\rtf1\ansi{\fonttbl{\f0 Arial;}}{\colortbl;\red255\green0\blue0;})"
                             R"({\header\pard\cf1 Mill & Co\par}{\footer\pard Page 1\par})"
                             R"(\pard\f0 Dear all,\par{\*\kept words}})";
    const std::u16string whole = ShrFromUtf8(file);
    // Changes a part as an editor would: a run with a font and a colour that the original tables
    // do not have is added to the first paragraph, and the part is written as a document of its
    // own.
    const auto edited = [](std::u16string text, std::u16string_view more) {
        CVRichText read = cvReadRtf(text, CVRtfPart::body, CVRtfUse::edit);
        CVParagraph& paragraph = read.blocks[0].paragraph;
        paragraph.runs.push_back({std::u16string(more), {.face = u"Georgia", .color = kBlue}});
        paragraph.place.end = 0;
        return ShrFromUtf8(cvWriteRtf(read));
    };
    const std::u16string header = cvRtfOfPart(whole, CVRtfPart::header), footer = cvRtfOfPart(whole, CVRtfPart::footer);
    // Putting back a part that was not changed has to give the same document, character for
    // character.
    EXPECT_EQ(cvRtfWithPart(whole, CVRtfPart::header, header), whole);
    // Body, header and footer are put together one after the other, each taking the result of the
    // one before.
    const std::u16string made = cvRtfWithPart(
        cvRtfWithPart(edited(whole, u"!"), CVRtfPart::header, edited(header, u" Ltd")), CVRtfPart::footer, footer);
    EXPECT_EQ(cvReadRtf(made).plainText(), u"Dear all,!");
    EXPECT_EQ(cvReadRtf(made, CVRtfPart::footer).plainText(), u"Page 1");
    const CVRichText read = cvReadRtf(made, CVRtfPart::header);
    EXPECT_EQ(read.plainText(), u"Mill & Co Ltd");
    const std::vector<CVRichRun>& runs = read.blocks[0].paragraph.runs;
    // The header was red from the first colour of the old table, and the added run brings its own.
    // If the tables were not brought together, both runs would point to the same entry.
    EXPECT_EQ(runs.front().format.color, kRed);
    EXPECT_EQ(runs.back().format.color, kBlue);
    EXPECT_EQ(runs.back().format.face, u"Georgia");
    // A group that the reader does not know has to come through all these steps.
    EXPECT_NE(made.find(u"{\\*\\kept words}"), made.npos);
    // A header can also be put into a document that has none, and into an empty text.
    for (const std::u16string_view other : {u"{\\rtf1 Dear}", u""})
        EXPECT_EQ(cvReadRtf(cvRtfWithPart(other, CVRtfPart::header, header), CVRtfPart::header).plainText(),
                  u"Mill & Co");
    // An empty part takes the old header away.
    EXPECT_EQ(cvReadRtf(cvRtfWithPart(whole, CVRtfPart::header, u""), CVRtfPart::header).plainText(), u"");
}

TEST(Letters, AreWrittenInWhereTheyWereScrolledTo) {
    Form form(letter({}, numberedLines(60)));
    // Scrolls far enough for the click below to hit another line than it would at the top of the
    // letter.
    for (int page = 0; page < 3; ++page)
        form.send(RF_WM_VSCROLL, 3);
    form.click({40, 100});
    form.type(u"XYZ");
    form.press("Escape");
    EXPECT_THAT(ShrToUtf8(cvReadRtf(form.instance->report->detail->text()).plainText()), HasSubstr("linXYZe18x"));
}

TEST(Letters, CanBecomeReportsOfAnotherStyle) {
    const HostedReport report(letter());
    // After the change the definition has to be one that can be compiled again and does not turn
    // back into letters.
    report.modify(u"rowframe.processing=0");
    EXPECT_EQ(HostedReport(ShrFromUtf8(report.describe(u"rowframe.syntax"))).describe(u"rowframe.processing"), "0");
}

TEST(Letters, EverySettingOfTheWindowShowsThereAndNotOnPaper) {
    // A tab, a paragraph end and a word of 60 letters give the settings something to show; without
    // the long word a change of the wrapping could go unseen.
    const std::string more = "\\tx2000 " + std::string(60, 'm') + "\\par";
    const HostedReport usual(letter("richtext.inputfieldbackcolor=65535", more), 0);
    for (const std::string setting : {"wordwrap=no", "spacesvisible=yes", "tabsvisible=yes", "returnsvisible=yes",
                                      "controlcharsvisible=yes", "inputfieldsvisible=yes", "inputfieldnamesvisible=yes",
                                      "backcolor=255", "toolbar=yes", "rulerbar=yes", "tabbar=yes", "statusbar=yes"}) {
        const HostedReport report(letter("richtext.inputfieldbackcolor=65535", more), 0);
        EXPECT_EQ(report.modify(ShrFromUtf8("rowframe.richtext." + setting).c_str()), "");
        EXPECT_FALSE(Screen(report) == Screen(usual)) << setting;
        // A setting has to look the same whether it is changed later or stands in the definition
        // from the start.
        const HostedReport defined(letter("richtext.inputfieldbackcolor=65535 richtext." + setting, more), 0);
        EXPECT_TRUE(Screen(defined) == Screen(report)) << setting;
        // The pages are compared with those of the untouched report, since these settings are for
        // writing and not for print.
        EXPECT_EQ(pdfPages(report), pdfPages(usual)) << setting;
    }
    Form form(letter("richtext.toolbar=yes"));
    // The same spot of the toolbar as in the database test leads to the next letter.
    form.click({180, 14});
    EXPECT_EQ(form.currentRow(), 2);
    form.modify(u"rowframe.print.preview=yes");
    EXPECT_EQ(form.describe(u"evaluate('pagecount()', 1)"), "2");
}

TEST(Letters, ServeAWordProcessorOfTheHost) {
    HostedReport report(letter());
    RFRichTextHostSettings settings = {};
    ASSERT_EQ(
        CreateExternalFunctions()->slots->GetRichTextSettings(CreateExternalFunctions(), report.instance, &settings),
        1);
    void* second = nullptr;
    // Goes from the first column to the second, which is the one with lineremove=yes and without a
    // width of its own choosing, hence the three flags.
    rfrte_next_column(nullptr, settings.column_fields, &second);
    RFRichTextColumn column = {};
    rfrte_column(nullptr, report.instance, second, &column);
    EXPECT_EQ(int(column.flags), RF_FIELD_VISIBLE | RF_FIELD_LINE_REMOVE | RF_FIELD_FIXED_WIDTH);
    char16_t* text = nullptr;
    rfrte_expr_compute(nullptr, report.instance, settings.computed_fields, 0, 1, &text);
    // The host makes the pages itself, so the page number is left as a mark for it to fill in. The
    // returned text has to be freed by the caller.
    EXPECT_THAT(ShrToUtf8(text), testing::StartsWith("Page $$PAGENO$$/"));
    rfStgFree(report.window, text);

    const auto update = [&](const char16_t* typed) {
        // Starts with a value that is not among the expected answers, so that a call which stores
        // nothing is noticed.
        int32_t result = -9;
        rfrte_update_inputfield(nullptr, report.instance, 2, 3, typed, settings.column_fields, 1, 1, &result);
        return std::to_string(result) + " " + report.item(2, 3);
    };
    // The rule of the column refuses -1, and the row keeps its 7. The 8 is taken.
    EXPECT_EQ(update(u"-1"), "0 7");
    EXPECT_EQ(update(u"8"), "1 8");
    // The host now answers 1 to event 256 and so refuses a value that the rule would allow; the 8
    // stays.
    report.answers[256] = 1;
    EXPECT_EQ(update(u"9"), "0 8");
}

} // namespace
