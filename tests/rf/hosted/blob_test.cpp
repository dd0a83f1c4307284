/*
 * Tests how a report reads, draws, edits and writes binary columns that its main select does not
 * list. The Blobs cases work on a real table: SetUp fills it, open() builds and retrieves a
 * report, change() puts bytes into its buffer, Update() writes them, and a second open() or a
 * plain query shows what arrived. change() and rows() reach through the optional report, so open()
 * has to come first. The error text is kept from the last error event and is not emptied by
 * open(). The BlobObjects cases need no table; they fill reports directly and look at syntax,
 * saved files, pixels, PDF text and typed input.
 */
#include "include/rowframe/storage.h"
#include "platform/draw/painter_device.h"
#include "platform/richtext/rtf.h"
#include "rf/engine/definition/table/table.h"
#include "runtime/database/dialects/sql_writer.h"
#include "tests/rf/hosted/hosted.h"
#include "tests/support/test_database.h"

namespace {

// The last parenthesis is part of the text. The digit after updatewhere= must stay a single
// character, because OthersChangesAreNotOverwritten replaces exactly one.
constexpr char kRetrieve[] = R"(retrieve="select id, name from docs order by id" update="docs" updatewhere=0))";
// Its parenthesis stays open on purpose, so that a test can append further attributes such as a
// keyclause.
const std::string kPicture = R"(tableblob(filetype="img")";

// Gives 100,000 bytes in which the byte at position i is i * 7 modulo 256: 7, 14, 21 and, at
// position 256, 0. Zero bytes and quotes therefore occur in it, and large('a') and large('c')
// differ in their first byte alone.
std::string large(char first) {
    std::string bytes(1, first);
    while (bytes.size() < 100'000)
        bytes += char(bytes.size() * 7);
    return bytes;
}

// Temporary files are made in a folder that can be looked into.
class Blobs : public DatabaseTest {
protected:
    void SetUp() override {
        const std::u16string type = isPostgres() ? u"bytea" : u"longblob";
        // The name of row 2 is x' or '1'='1, which would widen a where clause if it were pasted in
        // as text. Row 3 gets no body and stays null, and back is null everywhere.
        database.run(u"create table docs (id integer primary key, name varchar(20), body " + type + u", back " + type +
                     u"); insert into docs (id, name) values (1, 'Ann'), (2, 'x'' or ''1''=''1'), (3, 'Eve')");
        store(1, large('a'));
        store(2, std::string("b\0b", 3));
        if (const char* before = std::getenv("TMPDIR"))
            m_before = before;
        // Set before a test opens its report, so that the files made for blobs land in the folder
        // that the tests count.
        setenv("TMPDIR", temporary.path.c_str(), 1);
    }
    // An empty m_before stands for a variable that was not set, so it is removed and not set to an
    // empty text.
    void TearDown() override { m_before.empty() ? unsetenv("TMPDIR") : setenv("TMPDIR", m_before.c_str(), 1); }

    // Writes over a connection of its own, past the report, and so also plays the other user who
    // changes a row after it was retrieved. The bytes travel as hex digits. A failed ASSERT leaves
    // this helper only; the calling test goes on.
    void store(int id, const std::string& bytes) {
        const auto transaction = database.connect();
        const std::u16string digits = ShrHexFromBytes(bytes);
        const ShrDbBind values[] = {{RFValueView::ofText(digits), true}, {RFValueView::ofLong(id)}};
        ASSERT_TRUE(ShrDbPrepare(*transaction, u"update docs set body = ? where id = ?")->execute(values) &&
                    ShrDbCommit(*transaction));
    }
    // Replaces the report of an earlier call, along with changes in it that were not written.
    // Returns the result of the retrieve: the number of rows, or -1 when it fails.
    int open(const std::string& object = kPicture) {
        report.emplace(blobReport(object, retrieve));
        report->instance->report->table->connection.login = database.login();
        // The handler holds this fixture, which is sound because the report is a member of it and
        // ends first.
        report->during = [this](int event, const int64_t* arguments) {
            if (event == 1536)
                error = std::to_string(arguments[0]) + " " + textArgument(arguments[1]);
        };
        return rfRetrieve(report->window, nullptr, 0);
    }
    // Takes rows counted from 1, while the buffer counts from 0. Column 3 is the blob, after id
    // and name.
    void change(int row, const std::string& bytes) { report->instance->columns->primary.changeBlob(row - 1, 3, bytes); }
    RFRowframe& rows() { return *report->instance->report; }

    // A copy for each test, since one of them edits the updatewhere digit in it.
    std::string retrieve = kRetrieve;
    // Declared before the report, so it is destroyed after it and outlives the files the report
    // holds.
    const Folder temporary;
    std::optional<HostedReport> report;
    std::string error;

private:
    std::string m_before;
};

TEST_P(Blobs, OfEveryTypeAreReadAndWrittenWithTheirRows) {
    // The first entry goes through c_str() because the elements of the list must share one type.
    for (const std::string object : {kPicture.c_str(), R"(tableblob(filetype="rtf")", R"(tableblob(filetype="xps")",
                                     R"(tableblob(oleclass="None" clientname="c")", R"(inkpic(backimage="back")"}) {
        // The pass before left large('c') in row 1.
        store(1, large('a'));
        ASSERT_EQ(open(object), 3) << error;
        EXPECT_TRUE(blobOf(*report, 1) == large('a'));
        EXPECT_EQ(blobOf(*report, 2), std::string("b\0b", 3));
        // These bytes are no valid picture or document. Drawing them must neither fail nor alter
        // what is written later.
        pdfPages(*report);
        change(1, large('c'));
        // Descending order moves the changed row from 1 to 3, and its blob has to move along.
        rows().SetSort(u"id d");
        rows().Sort();
        EXPECT_TRUE(blobOf(*report, 3) == large('c'));
        // Filters out id 1, the very row that was changed. Update() must still write it.
        rows().SetFilter(u"id > 1");
        rows().ApplyFilter();
        ASSERT_EQ(rows().Update(), 0) << error;
        ASSERT_EQ(open(object), 3);
        EXPECT_TRUE(blobOf(*report, 1) == large('c'));
        EXPECT_EQ(blobOf(*report, 2), std::string("b\0b", 3));
    }
}

TEST_P(Blobs, GoWithCopiesAndNewKeysAndTheirFilesEndWithThem) {
    ASSERT_EQ(open(), 3);
    // Three rows lead to one file: the 100,000 bytes of row 1 have one, the three bytes of row 2
    // and the null of row 3 have none.
    ASSERT_EQ(temporary.fileCount(), 1);
    EXPECT_EQ(std::filesystem::directory_iterator(temporary.path)->status().permissions(),
              std::filesystem::perms(0600));
    // Row 1 is copied to row 4. The copy then gets key 4 and row 2 gets key 9, so the update has
    // to carry blobs through both an insert and a change of key.
    rows().copyRows(1, 1, 0, *report->instance, 4, 0);
    const int32_t four = 4, nine = 9;
    rfSetItemLong(report->window, 4, 1, &four);
    rfSetItemLong(report->window, 2, 1, &nine);
    ASSERT_EQ(rows().Update(), 0) << error;
    rows().DiscardRows(1, 1);
    // With row 1 gone the copy has moved up from 4 to 3. Once both are discarded, no file may be
    // left.
    rows().DiscardRows(3, 3);
    EXPECT_EQ(temporary.fileCount(), 0);
    ASSERT_EQ(open(), 4);
    // The keys are now 1, 3, 4 and 9, so the copy comes back as row 3 and the rekeyed row as row
    // 4.
    EXPECT_TRUE(blobOf(*report, 3) == large('a'));
    EXPECT_EQ(blobOf(*report, 4), std::string("b\0b", 3));
    report.reset();
    EXPECT_EQ(temporary.fileCount(), 0);
}

TEST_P(Blobs, MoveToAnotherReportAndAreEditedInOneThatSharesThem) {
    ASSERT_EQ(open(R"(tableblob(filetype="rtf")"), 3);
    Form other(blobReport(R"(tableblob(filetype="rtf")", ")"));
    rows().MoveRows(1, 1, 0, *other.instance, 1, 0);
    EXPECT_TRUE(blobOf(other, 1) == large('a'));
    Screen{other};
    const auto files = temporary.fileCount(); // Qt may keep some there, too
    // The moved row now belongs to the other report, so emptying that one must delete its file.
    other.send(RFM_RESET);
    EXPECT_EQ(temporary.fileCount(), files - 1);
    // Retrieved anew because row 1 was moved out of this report.
    ASSERT_EQ(open(R"(tableblob(filetype="rtf")"), 3);
    rows().ShareData(*other.instance);
    // Brings row 3 under the point that is clicked next. The text typed into the sharing report
    // must then be written by the report that owns the rows.
    other.send(RFM_SCROLLTOROW, 0, 3);
    other.click({280, 90});
    other.type(u"signed");
    ASSERT_EQ(rows().Update(), 0) << error;
    EXPECT_EQ(rows().ReselectRow(3), 1);
    EXPECT_THAT(blobOf(*report, 3), HasSubstr("signed"));
    // Reads the column again as a picture, which gives the stored bytes without any help from the
    // rich text object.
    ASSERT_EQ(open(), 3);
    EXPECT_THAT(blobOf(*report, 3), HasSubstr("signed"));

    rows().ShareData(*other.instance);
    report->modify(u"destroy shown"); // nobody would write it now
    other.click({280, 90});
    other.type(u"lost");
    EXPECT_THAT(blobOf(other, 2), Not(HasSubstr("lost")));
}

TEST_P(Blobs, ThatCannotBeWrittenFailTheWholeUpdate) {
    ASSERT_EQ(open(), 3);
    rfSetItemString(report->window, 1, 2, u"Changed");
    change(1, large('c'));
    // With its file gone the new blob cannot be read. The changed name must not reach the table
    // either, so the query still finds Ann and 100,000 bytes.
    for (const auto& file : std::filesystem::directory_iterator(temporary.path))
        std::filesystem::remove(file);
    EXPECT_EQ(rows().Update(), -1);
    EXPECT_THAT(error, testing::StartsWith("-4 "));
    EXPECT_EQ(database.query(u"select name, length(body) from docs where id = 1"), "Ann|100000\n");

    ASSERT_EQ(open(), 3);
    // The row vanishes after the retrieve, so the blob statement finds nothing to update. That
    // counts as an error even with updatewhere=0.
    database.run(u"delete from docs where id = 3");
    change(3, "late");
    EXPECT_EQ(rows().Update(), -1);
    EXPECT_THAT(error, testing::AllOf(HasSubstr("Ensure row is inserted"),
                                      HasSubstr("UPDATEBLOB body FROM docs WHERE id = 3")));
}

TEST_P(Blobs, ThatAreTakenBackLeaveNullAsItWas) {
    ASSERT_EQ(open(), 3);
    // Each row is drawn on and then emptied. Row 2 held bytes and ends with length 0; row 3 was
    // null and must be null again, although its changed name is written in the same update.
    for (const int row : {2, 3})
        for (const char* bytes : {"drawn", ""})
            change(row, bytes);
    rfSetItemString(report->window, 3, 2, u"Changed");
    ASSERT_EQ(rows().Update(), 0) << error;
    EXPECT_EQ(database.query(u"select name, length(body) from docs where id > 1 order by id"),
              "x' or '1'='1|0\nChanged|null\n");
}

// Of two people who edit a blob the second is told, where the report looks at values. One's own second change is none.
TEST_P(Blobs, OthersChangesAreNotOverwritten) {
    for (const int where : {0, 1, 2}) {
        store(1, large('a'));
        // 12 is the length of "updatewhere=", so the digit behind it is what gets replaced.
        retrieve.replace(retrieve.find("updatewhere=") + 12, 1, std::to_string(where));
        ASSERT_EQ(open(), 3);
        change(1, "mine");
        ASSERT_EQ(rows().Update(), 0) << error;
        // The value to compare with must follow the report's own write. If it stayed at
        // large('a'), this second update would look like a conflict.
        change(1, "mine again");
        ASSERT_EQ(rows().Update(), 0) << error;
        change(1, "and again");
        // Comes after the edit but before its update. With 0 the edit wins and 9 bytes, "and
        // again", remain; with 1 or 2 the 6 bytes of "theirs" do.
        store(1, "theirs");
        EXPECT_EQ(rows().Update(), where == 0 ? 0 : -1);
        EXPECT_EQ(database.query(u"select length(body) from docs where id = 1"), where == 0 ? "9\n" : "6\n");
        if (where != 0) {
            EXPECT_THAT(error, testing::StartsWith("-3 Row changed between retrieve and update."));
        }

        // Whoever only gives the row another key takes their blob along.
        ASSERT_EQ(open(), 3);
        // 13 bytes that the report has not seen. Finding 13 under key 9 shows that the blob was
        // neither compared nor replaced by the older one in the buffer.
        store(1, "theirs by now");
        const int32_t nine = 9, one = 1;
        rfSetItemLong(report->window, 1, 1, &nine);
        ASSERT_EQ(rows().Update(), 0) << error;
        EXPECT_EQ(database.query(u"select length(body) from docs where id = 9"), "13\n");
        rfSetItemLong(report->window, 1, 1, &one);
        // Fills a binary column that the report does not know. Changing the key is refused while
        // that column holds a value.
        database.run(u"update docs set back = body");
        EXPECT_EQ(rows().Update(), -1) << "nobody would write the picture behind it";
        database.run(u"update docs set back = null");
        // The refused change is still pending and goes through now. It also restores key 1, which
        // the next pass stores to.
        ASSERT_EQ(rows().Update(), 0) << error;
    }
    // An edit of the blob alone still finds out that the rest of the row is another one by now.
    retrieve.replace(retrieve.find("updatewhere=") + 12, 1, "1");
    ASSERT_EQ(open(), 3);
    change(1, "signed");
    database.run(u"update docs set name = 'Bob' where id = 1");
    EXPECT_EQ(rows().Update(), -1);
}

TEST_P(Blobs, NoValueOfARowChangesTheStatement) {
    // Names a column in other letter case and by its number, while ':id' within quotes must stay
    // plain text.
    ASSERT_EQ(open(kPicture + R"( keyclause="name = :NAME and id = :#1 and name <> ':id'")"), 3) << error;
    // If the quotes in this row's name took effect, the statement would match further rows. Only
    // row 2 may end with the 9 bytes of "only this", and row 3 must stay null.
    change(2, "only this");
    change(1, "");
    ASSERT_EQ(rows().Update(), 0) << error;
    EXPECT_EQ(database.query(u"select length(body) from docs order by id"), "0\n9\nnull\n");
    // A placeholder that matches no column makes the retrieve itself fail.
    EXPECT_EQ(open(kPicture + R"( keyclause="id = id :nobody")"), -1);
    database.run(u"update docs set name = 'body from docs --'");
    // A database may refuse this backimage. Where three rows do come back, the name that reads
    // like SQL must arrive as plain data.
    if (open(R"(inkpic(backimage="back	name")") == 3) { // SQLite takes an unknown name in quotes for a text
        EXPECT_EQ(rfBlobCell(blobItem(*report, 1))->picture.read(), "body from docs --");
    }
}

ROWFRAME_ON_EVERY_DATABASE(Blobs);

TEST(BlobObjects, StatementsAreCheckedAndWrittenBack) {
    for (const std::string wrong :
         {R"(tableblob(filetype="pdf")", "tableblob(", R"(tableblob(oleclass="T")", "inkpic(",
          R"(inkpic(backimage="" row_in_detail=2)", R"(inkpic(backimage="" ink.fittocurve=yes)",
          R"(tableblob(filetype="img" type=1)", "custom("})
        EXPECT_EQ(rfCompile(blobReport(wrong).c_str(), nullptr, nullptr), nullptr) << wrong;
    // Both values are normalised when read: XPS becomes lower case and the drawmode of 17 becomes
    // 1.
    const HostedReport blob(blobReport(R"(tableblob(filetype="XPS" drawmode=17)"));
    EXPECT_EQ(blob.describe(u"shown.filetype shown.drawmode shown.type shown.id"), "\"xps\"\n1\ntableblob\n3");
    EXPECT_EQ(blob.modify(u"shown.filetype=rtf shown.richedit.vscrollbar=yes"), "");
    EXPECT_THAT(blob.describe(u"rowframe.syntax"),
                testing::ContainsRegex(R"(keyclause="id = :id" +filetype="rtf" +richedit.vscrollbar=yes)"));
    for (const std::string object :
         {R"(tableblob(template="a" clientname="b" tabsequence=20)",
          R"(inkpic(backimage="" ink.pentip=1 enabled=no inkpic.marginx=3 pointer="Cross!")"}) {
        const HostedReport report(blobReport(object));
        const std::string syntax = report.describe(u"rowframe.syntax");
        // Compares written syntax with itself after another reading, not with the input, so
        // defaults and order may differ from what was typed.
        EXPECT_EQ(HostedReport(ShrFromUtf8(syntax)).describe(u"rowframe.syntax"), syntax);

        const Folder folder;
        putBlob(report, 2, large('z'));
        ASSERT_GE(rfSaveAs(report.window, (folder / "a.kvr").c_str(), 12, 0), 0);
        // The saved file serves twice: here for the definition, which the window is then built on,
        // and in rfLoadData for the rows.
        RFInstance* loaded = rfLoadFile((folder / "a.kvr").c_str(), nullptr);
        const RFWindow window =
            rfCreateWindow(nullptr, nullptr, RF_DATA_STORE, 0, 0, 0, 0, 0, nullptr, nullptr, loaded);
        rfLoadData((folder / "a.kvr").c_str(), window);
        char16_t* again = rfDescribe(window, u"rowframe.syntax");
        EXPECT_EQ(ShrToUtf8(again), syntax);
        // The described text is given back while its window still exists.
        rfStgFree(window, again);
        // row() counts from 0, so this is the row 2 that putBlob filled. It has to be read before
        // the window is destroyed.
        EXPECT_TRUE(rfBlobCell(loaded->columns->primary.row(1).item(3))->content.read() == large('z'));
        rfDestroyWindow(window);
    }
}

TEST(BlobObjects, TravelWithTheChangesOfTheirRows) {
    const HostedReport sender(blobReport(kPicture)), receiver(blobReport(kPicture, ")"));
    sender.instance->report->ResetUpdate();
    sender.instance->columns->primary.changeBlob(1, 3, "abc");
    int rowCount = 0;
    const std::vector<std::byte> changes = sender.instance->report->GetChangeBlob(rowCount);
    const std::string_view bytes(reinterpret_cast<const char*>(changes.data()), changes.size());
    // The length is given because the literal contains zero bytes, which would otherwise end it at
    // once.
    const std::string_view entry("\0\0\0\0\7\3\0\0\0abc\0", 13);
    ASSERT_NE(bytes.find(entry), bytes.npos);
    // Nine bytes precede abc in the entry, so a cut after ten leaves just the a. Such a torn value
    // must be refused, and the same receiver must still accept the whole afterwards.
    EXPECT_LT(receiver.instance->report->SetChangeBlob(std::span(changes).first(bytes.find(entry) + 10)), 0);
    ASSERT_GE(receiver.instance->report->SetChangeBlob(changes), 0);
    EXPECT_EQ(blobOf(receiver, 1), "abc");
}

TEST(BlobObjects, PicturesKeepTheirShape) {
    const HostedReport report(blobReport(kPicture), 0);
    const std::vector<std::byte> png = CVPictureDevice({40, 10}, 96, cvRgb(255, 0, 0)).picture().png();
    putBlob(report, 1, {reinterpret_cast<const char*>(png.data()), png.size()});
    // The 40 x 10 picture is drawn five times as large in both directions, so it keeps its ratio
    // of 4 to 1.
    EXPECT_EQ(Screen(report).count(0xFF0000), 200 * 50);
}

// With this on its one page
std::string xpsDocument(const Folder& folder, std::string_view content) {
    // The script reads the content from a file of its own, so quotes and braces in it need no
    // escaping in Python.
    folder.write("content", content);
    // Writes the smallest chain of parts that leads to a page: the relationship names the
    // sequence, that names the document, and that names the page.
    folder.write("make.py", R"(import zipfile
n = 'xmlns="http://schemas.microsoft.com/xps/2005/06"'
with zipfile.ZipFile("a.xps", "w") as z:
    z.writestr("_rels/.rels", '<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">'
        '<Relationship Id="r" Type="http://schemas.microsoft.com/xps/2005/06/fixedrepresentation" Target="/s.fdseq"/></Relationships>')
    z.writestr("s.fdseq", f'<FixedDocumentSequence {n}><DocumentReference Source="/d.fdoc"/></FixedDocumentSequence>')
    z.writestr("d.fdoc", f'<FixedDocument {n}><PageContent Source="/p.fpage"/></FixedDocument>')
    z.writestr("p.fpage", f'<FixedPage {n} xml:lang="en" Width="156" Height="156">{open("content").read()}</FixedPage>')
)");
    return outputOf(folder, "/usr/bin/python3 make.py && cat a.xps");
}

TEST(BlobObjects, XpsPagesAreDrawn) {
    const Folder folder;
    const HostedReport report(blobReport(R"(tableblob(filetype="xps")"), 0);
    putBlob(report, 1, xpsDocument(folder, R"(<Path Fill="#FF0000FF" Data="M 0,0 L 78,0 78,156 0,156 Z"/>)"));
    // No readable package. It must not disturb row 1, and it adds no blue to the count.
    putBlob(report, 2, "PK broken");
    const Screen screen(report);
    // The page is 156 square with its left half, 78 wide, in blue. It is drawn at half size, 78
    // square, which leaves 39 x 78 blue pixels.
    EXPECT_EQ(screen.count(0x0000FF), 39 * 78);
    EXPECT_EQ(screen.at(101, 1), 0x0000FFu);
    EXPECT_THAT(pdfPages(report)[0], HasSubstr("XpsViewer"));
    ASSERT_GE(rfSavePdf(report.window, (folder / "a.pdf").c_str()), 0);
    // The same page has 487 pixels a side here against 78 on the screen, so it is rendered anew
    // for the PDF and not enlarged.
    EXPECT_THAT(outputOf(folder, "pdfimages -list a.pdf"), testing::ContainsRegex("image +487 +487 ")); // for paper
}

// Each of these ends the process that gives it to the library.
TEST(BlobObjects, ADocumentThatCrashesItsLibraryIsAFrame) {
    const Folder folder;
    // J is no command of the path syntax. It is passed as data, as a clip and as the figures of a
    // geometry.
    for (const char* content : {R"(<Path Data="J"/>)", R"(<Path Clip="J" Data="M 0,0 L 9,9"/>)",
                                R"(<Path><Path.Data><PathGeometry Figures="J"/></Path.Data></Path>)"}) {
        const HostedReport report(blobReport(R"(tableblob(filetype="xps")"), 0);
        putBlob(report, 1, xpsDocument(folder, content));
        EXPECT_THAT(pdfPages(report)[0], HasSubstr("XpsViewer")) << content;
    }
}

TEST(BlobObjects, RichTextIsEditedInItsPlace) {
    Form form(blobReport(R"(tableblob(filetype="rtf")"));
    const std::string odd = R"({\rtf1{\*\generator other;}Hello})";
    putBlob(form, 1, odd);
    form.click({280, 10});
    form.press("Escape");
    // Opening the editor and leaving it without typing must not mark the row as modified, or text
    // from another program would be rewritten just by looking at it.
    EXPECT_EQ(rfGetNextModifiedRow(form.window, 0, 0), 0);
    form.click({280, 10});
    form.type(u" you");
    form.click({280, 90}); // an empty one
    form.type(u"New");
    form.click({20, 10});
    // The tab leaves the name field, so that its text is taken over into the item.
    form.type(u"Eve\t");
    EXPECT_EQ(ShrToUtf8(cvReadRtfFile(blobOf(form, 1)).plainText() + cvReadRtfFile(blobOf(form, 2)).plainText()),
              "Hello youNew");
    EXPECT_EQ(form.item(1, 2), "Eve");
    EXPECT_THAT(pdfPages(form)[0], HasSubstr("Hello you"));
}

TEST(BlobObjects, RichTextIsReachedByTheTabKey) {
    Form form(blobReport(R"(tableblob(filetype="rtf" tabsequence=20)"));
    putBlob(form, 1, R"({\rtf1 one})");
    form.press("Tab");
    // Goes in before "one", so the cursor stands at the start when the editor is reached by Tab.
    form.type(u"Not ");
    form.press("Escape");
    // Escape has left the editor but kept "Not ". What is typed now must not end up in a blob.
    form.type(u"lost");
    form.press("Tab, Tab");
    form.type(u"New");
    // Takes the events so far, so that the check below is about the click.
    form.events();
    form.click({280, 90});
    EXPECT_THAT(form.events(), testing::Contains(RF_CLICKED)) << "also over the editor";
    const auto textOf = [&](int row) { return ShrToUtf8(cvReadRtfFile(blobOf(form, row)).plainText()); };
    EXPECT_EQ(textOf(1), "Not one");
    EXPECT_EQ(textOf(2), "New");
}

} // namespace
