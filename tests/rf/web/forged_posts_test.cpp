// A browser can send anything. A post that asks for what its page did not offer changes nothing.
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/store/items.h"
#include "runtime/settings.h"
#include "tests/rf/web/web_report.h"

#include <filesystem>
#include <fstream>
#include <functional>

namespace {

// The common page of these tests: three rows whose key, id, is shown as mere text because its
// column has no tabsequence. Nothing on it can be typed or pressed until objects adds a field or
// button, so a test offers just what it names there.
std::string pageWith(std::string_view objects) {
    return R"x(release 25; rowframe(units=1 htmlrf=yes) header(height=20) detail(height=20)
        table(column=(type=long key=yes update=yes name=id dbname="id") column=(type=char(8) update=yes name=name dbname="name")
              retrieve="select id, name from people" update="people")
        data(1, "Ann", 2, "Bob", 3, "Cy")
        column(band=detail id=1 x="0" y="0" width="90" height="18") )x" +
           std::string(objects);
}

// The form in which WebReport gives its rows: values parted by commas, rows by bars. A null and an
// empty text both show as nothing.
constexpr char kUntouched[] = "1,Ann|2,Bob|3,Cy";
// The tabsequence is what makes this column a field, here for name, the second column of the
// table.
constexpr char kField[] = R"(column(band=detail id=2 tabsequence=10 x="100" y="0" width="90" height="18") )";

// What stands in more comes last within the parentheses, so a caller can add a property such as
// visible.
std::string button(std::string_view band, int action, std::string_view more = {}) {
    return "button(band=" + std::string(band) + " text=\"b\" action=\"" + std::to_string(action) +
           "\" x=\"200\" y=\"0\" width=\"50\" height=\"18\" " + std::string(more) + ") ";
}

// The texts alone would not show a row changed to the value it had, so the first row's flag is
// asked too, and the deleted rows are counted. The comparison of the rows comes first and
// guarantees that row 0 exists when its flag is read.
bool isUntouched(WebReport& report) {
    return report.rows() == kUntouched && report.instance->columns->deleted.rowCount() == 0 &&
           !report.instance->columns->primary.row(0).isModified();
}

// Each context has a group of earlier changes and a group of new ones, and the same wishes are
// tried in both. In an entry, (2 0 'x') gives column 2 the text x, and the list before it, such as
// ((1 0 '1')), names the row by its key. Rows count from 0. Pictures and rich text are no fields
// even with a tabsequence, and a button that shows only in the row of id 2 offers nothing for id
// 3.
TEST(ForgedPost, GetsNothingThatItsPageDidNotOffer) {
    const std::string
        toRead = pageWith(""),
        toTurn = pageWith(kField + button("header", 4)), toSave = pageWith(kField + button("header", 13)),
        toSee =
            pageWith(R"(column(band=detail id=2 tabsequence=10 bitmapname=yes x="0" y="0" width="90" height="18") )"),
        toReadLetters = pageWith(
            R"(column(band=detail id=2 tabsequence=10 richedit.autoselect=yes x="0" y="0" width="90" height="18") )"),
        ownRows = pageWith(kField + button("detail", 10, "visible=\"1\tif(id = 2, 1, 0)\""));
    const struct {
        const std::string& page;
        const char *action, *context;
        // -5 is the answer to what the page did not offer. The cases with -1 name a row that does
        // not exist, such as 99 of three rows.
        int result = -5;
    } attacks[] = {
        {toRead, "Update", "(htmlrf 0)(7 )((DELETEROW ((1 0 '2'))))"},
        {toRead, "DeleteRow", "(htmlrf 0)(7 )((Row 1))"},
        {toRead, "DeleteRow", "(htmlrf 0)(7 )((Row 1 (((1 0 '2')))))"},
        {toRead, "DeleteRow", ""},
        {toRead, "AppendRow", ""},
        {toRead, "InsertRow", "(htmlrf 0)"},
        {toRead, "Update", ""},
        {toRead, "", "(htmlrf 0)(7 )((InsertRow 0 ((2 0 'New'))))"},
        {toRead, "", "(htmlrf 0)(7 )((ModifyRow 0 ((1 0 '1')) ((2 0 'x'))))"},
        {toRead, "", "(htmlrf 0)(7 (DELETEROW ((1 0 '2'))))()"},
        {toRead, "", "(htmlrf 0)(7 (InsertRow 0 ((1 0 '9')(2 0 'New'))))()"},
        {toRead, "", "(htmlrf 0)(7 (ModifyRow 0 ((1 0 '1')) ((2 0 'x'))))()"},
        {toRead, "", "(htmlrf 0)(7 (ModifyRow 0 ((1 0 '1')) ((2 0 'x')))(Seal ''))()"},
        {toSee, "", "(htmlrf 0)(7 )((ModifyRow 0 ((1 0 '1')) ((2 0 '/x.png'))))"},
        {toReadLetters, "", "(htmlrf 0)(7 )((ModifyRow 0 ((1 0 '1')) ((2 0 'x'))))"},
        {toTurn, "DeleteRow", "(htmlrf 0)(7 )((Row 1))"},
        {toTurn, "Update", "(htmlrf 0)(7 )((ModifyRow 0 ((1 0 '1')) ((1 0 '9'))))"},
        {toTurn, "", "(htmlrf 0)(7 (ModifyRow 0 ((1 0 '1')) ((1 0 '9'))))()"},
        {toSave, "DeleteRow", "(htmlrf 0)(7 )((Row 1))"},
        {toSave, "Update", "(htmlrf 0)(7 )((DeleteRow ((1 0 '2'))))"},
        {ownRows, "DeleteRow", "(htmlrf 0)(7 )((Row 2 (((1 0 '3')))))"},
        {ownRows, "DeleteRow", "(htmlrf 0)(7 )((CurrentRow 2))"},
        {ownRows, "", "(htmlrf 0)(7 (DeleteRow ((1 0 '3'))))()"},
        {ownRows, "DeleteRow", "(htmlrf 0)(7 )((Row 99))", -1},
        {toSave, "", "(htmlrf 0)(7 )((ModifyRow 2147483647 ((1 0 '9')) ((2 0 'x'))))", -1},
        {toRead, "Sort", "(htmlrf 0)(7 )((SortString 'id D,id D,id D,id D,id D'))"}, // each key takes memory
        {toRead, "Sort", "(htmlrf 0)(7 )((SortString '1D 1D 1D 1D 1D'))"},
    };
    for (const auto& attack : attacks) {
        // A new report for each case, so that none starts from what another left behind.
        WebReport report(attack.page);
        EXPECT_EQ(report.post(attack.action, attack.context), attack.result) << attack.action << attack.context;
        EXPECT_TRUE(isUntouched(report)) << attack.action << attack.context << report.rows();
    }
}

// What a page writes as a text, or not at all, and in which rows.
TEST(ForgedPost, ChangesOnlyRowsThatHaveAFieldOrButton) {
    // Puts the field for name into the given band, which decides the rows it can change: a
    // header's field belongs to the first row, a footer's to the last.
    const auto field = [](const std::string& band) {
        return "column(band=" + band + R"( id=2 tabsequence=10 x="100" y="0" width="90" height="18") )";
    };
    // Gives each detail row a field for column 1, so that a refused change of column 2 is not owed
    // to a row without any field.
    constexpr char kOfRow[] = R"(column(band=detail id=1 tabsequence=20 x="0" y="0" width="90" height="18") )";
    const struct {
        std::string objects;
        const char* request = "";
        // An empty text means that no row may be changed, and likewise for the deleted ones below.
        // With controls disabled, for instance, the field takes nothing while the button in the
        // header still allows all three rows to be deleted.
        const char* changed = ""; // the rows, from 0
        const char* deleted = "";
    } pages[] = {
        {field("detail") + button("header", 10), "", "012", "012"},
        {field("detail") + button("header", 10), "rowframe.print.preview=yes"}, // as a report in it asks for
        {field("detail") + button("header", 10), "rowframe.htmlgen.controldisable=yes", "", "012"},
        {field("header") + kOfRow, "", "0"},
        {field("footer") + kOfRow, "", "2"},
        {field("foreground") + kOfRow + button("background", 10)},
        {field("foreground") + kOfRow + button("background", 10),
         "rowframe.htmlgen.renderforeground=yes rowframe.htmlgen.renderbackground=yes", "0", "012"},
    };
    for (const auto& page : pages) {
        std::string changed, deleted;
        for (const char row : {'0', '1', '2'}) {
            // Turns the digit of the row into that of its key: row '0' has id 1, so the text is
            // ((1 0 '1')).
            const std::string key = "((1 0 '" + std::string(1, char(row + 1)) + "'))";
            // The footer band is added here because the common page has none and one of the cases
            // puts its field there.
            const std::string definition = pageWith("footer(height=20) " + page.objects);
            // Change and deletion are posted to separate reports, so the answer to one cannot
            // depend on the other.
            if (WebReport(definition, page.request)
                    .post("", std::string("(htmlrf 0)(7 )((ModifyRow ") + row + ' ' + key + " ((2 0 'x'))))") == 0)
                changed += row;
            if (WebReport(definition, page.request).post("", "(htmlrf 0)(7 )((DeleteRow " + key + "))") == 0)
                deleted += row;
        }
        EXPECT_EQ(changed, page.changed) << page.objects << page.request;
        EXPECT_EQ(deleted, page.deleted) << page.objects << page.request;
    }
}

// In the first row stands "?", which none of these offers, and in the second nothing.
std::string pageOf(std::string_view style, std::string_view type = "char(9)") {
    // The second column is the one under test: it gets the style, and a code table that shows
    // Adult for A and Pupil for P. The third is a plain field, by which a test sees whether the
    // rest of a row was stored.
    return "release 25; rowframe(units=1 htmlrf=yes) detail(height=20) header(height=20) "
           "table(column=(type=long key=yes update=yes name=id dbname=\"id\") column=(type=" +
           std::string(type) +
           " update=yes name=kind dbname=\"kind\" values=\"Adult\tA/Pupil\tP/\") "
           "column=(type=char(9) update=yes name=note dbname=\"note\") "
           "retrieve=\"select * from people\" update=\"people\") data(1, \"?\", \"\", 2, null, \"\") "
           "column(band=detail id=3 tabsequence=20 x=\"100\" y=\"0\" width=\"90\" height=\"18\") " +
           button("header", 12) + "column(band=detail id=2 tabsequence=10 x=\"0\" y=\"0\" width=\"90\" height=\"18\" " +
           std::string(style) + ")";
}

TEST(ForgedPost, StoresNoValueThatItsFieldCannotGive) {
    const std::filesystem::path folder = testing::TempDir() + "offered_" + std::to_string(getpid());
    std::filesystem::create_directories(folder);
    // The stream is a temporary, so the file is complete and closed at the end of this statement,
    // before a post looks for it. The report shows word and stores code, with the same pairs as
    // the code table of the page.
    std::ofstream(folder / "kinds.srf") << R"(release 25; rowframe(units=1) detail(height=20)
        table(column=(type=char(9) name=code dbname="c") column=(type=char(9) name=word dbname="w"))
        data("A", "Adult", "P", "Pupil") column(band=detail id=2 x="0" y="0" width="90" height="18"))";
    const std::string report = "ddrf.name=kinds ddrf.displaycolumn=word ddrf.datacolumn=code ";
    // Each is the part of an entry after the column number: a flag that is 1 for null, then the
    // text if there is one.
    constexpr const char *kA = "0 'A'", *kX = "0 'X'", *kEmpty = "0 ''", *kNull = "1 ";
    const struct {
        std::string style;
        // Lists compare the stored value exactly: of Adult with the code A, the texts a, "A " and
        // Adult itself are all refused. A list that can be typed into takes anything unless
        // validation is on. A mask of four digits takes fewer, even with a gap, but no letters and
        // no fifth digit. If the report behind a list cannot be found, nothing new is taken.
        std::vector<const char*> taken, refused;
    } cases[] = {
        {"ddlb.allowedit=no", {kA}, {kX, "0 'a'", "0 'A '", "0 'Adult'"}},
        {"ddlb.allowedit=yes", {kA, kX, kNull}, {}},
        {"ddlb.allowedit=yes ddlb.validation=yes", {kA, kNull}, {kX}},
        {"radiobuttons.columns=2", {kA}, {kX}},
        {"checkbox.text=\"Paid\" checkbox.on=\"Y\" checkbox.off=\"N\"", {"0 'Y'", "0 'N'"}, {kA, kX}},
        {"edit.codetable=yes edit.validatecode=yes", {kA, kNull}, {kX, "0 'Adult'"}},
        {"edit.codetable=yes", {kA, kX, kEmpty, kNull}, {}},
        {"editmask.mask=\"##-##\"", {"0 '1234'", "0 '12'", "0 '1 34'", kNull}, {"0 'AB'", "0 '12345'"}},
        {"edit.limit=3", {kA, "0 'abc'", kNull}, {"0 'abcd'"}},
        {"editmask.mask=\"X\" editmask.codetable=yes", {kA, kNull}, {kX}},
        {report, {kA}, {kX}},
        {report + "ddrf.allowedit=yes", {kA, kX, kNull}, {}},
        {report + "ddrf.allowedit=yes ddrf.validation=yes", {kA, kNull}, {kX}},
        {"ddrf.name=missing ddrf.displaycolumn=word ddrf.datacolumn=code", {}, {kX}},
    };
    for (const auto& each : cases) {
        const auto post = [&](std::string_view entry, std::string_view value) {
            WebReport page(pageOf(each.style));
            // Must be set before the post, since the lists of the ddrf styles are looked up by
            // name in this folder.
            page.instance->libraries = {folder.u16string()};
            // A refused value makes the answer -5, though the note in the same entry is stored all
            // the same. That is why the check below holds in both cases.
            const bool isTaken = page.post("Update", "(htmlrf 0)(7 )((" + std::string(entry) + " ((2 " +
                                                         std::string(value) + ")(3 0 'new'))))") != -5;
            EXPECT_THAT(page.rows(), testing::HasSubstr("new")) << "whatever stands beside it";
            return isTaken;
        };
        // The three rows differ in what they held before: a text that is not offered, null, and
        // nothing at all because the row is new.
        for (const char* const entry : {"ModifyRow 0 ((1 0 '1'))", "ModifyRow 1 ((1 0 '2'))", "InsertRow 0"}) {
            for (const char* const value : each.taken)
                EXPECT_TRUE(post(entry, value)) << each.style << entry << value;
            for (const char* const value : each.refused)
                EXPECT_FALSE(post(entry, value)) << each.style << entry << value;
        }
        // What the database holds may come back: null, for which a list has an empty entry, as well.
        EXPECT_TRUE(post("ModifyRow 0 ((1 0 '1'))", "0 '?'")) << each.style;
        // The second row held null, so null is no change, and the empty text is how a list sends
        // it.
        EXPECT_TRUE(post("ModifyRow 1 ((1 0 '2'))", kNull)) << each.style;
        EXPECT_TRUE(post("ModifyRow 1 ((1 0 '2'))", kEmpty)) << each.style;
        // The first row held "?", so here null is a change and needs a style that takes it. The
        // count compares pointers, not texts: the tables must use kNull itself and not another
        // literal "1 ".
        EXPECT_EQ(post("ModifyRow 0 ((1 0 '1'))", kNull), std::ranges::count(each.taken, kNull) > 0) << each.style;
    }
    std::filesystem::remove_all(folder);
}

TEST(ForgedPost, StoresOnlyThePricesOfAList) {
    std::string definition = pageOf("ddlb.allowedit=no", "decimal(2)");
    // 16 is the length of the text replaced, the tabs counted as one character each. The prices
    // are 50 and 25.5, and below the first row gets 7, which is not among them.
    definition.replace(definition.find("Adult\tA/Pupil\tP/"), 16, "Adult\t50/Pupil\t25.5/");
    definition.replace(definition.find("\"?\""), 3, "7");
    // Prices are compared as numbers, so 50.00 matches the 50 of the list. 7 passes because the
    // row already holds it.
    for (const auto& [price, result] : {std::pair{"50.00", 0}, {"25.5", 0}, {"7", 0}, {"1", -5}, {"-50", -5}}) {
        WebReport page(definition);
        const std::string change = "(ModifyRow 0 ((1 0 '1')) ((2 0 '" + std::string(price) + "')))";
        EXPECT_EQ(page.post("", "(htmlrf 0)(7 )(" + change + ")"), result) << price;
    }
}

// A rule may compare a value with the one before, and a page allows one step.
TEST(ForgedPost, ChangesAnItemOnceHoweverItIsNamed) {
    std::string definition = pageOf("edit.case=upper");
    // Lets the note grow by only one letter at a time. From the empty note, a passes, and after it
    // ab would pass too, while ab in one step does not.
    definition.replace(definition.find("name=note"), 0, "validation=\"len(gettext()) = len(note) + 1\" ");
    for (const char* const key : {"1", "01"}) {
        WebReport page(definition);
        // The first change stands among the earlier ones and the second among the new. Since 01
        // names the same row as 1, comparing the keys as texts would take them for two rows and
        // let ab through.
        page.post("", "(htmlrf 0)(5 (ModifyRow 0 ((1 0 '1')) ((3 0 'a'))))((ModifyRow 0 ((1 0 '" + std::string(key) +
                          "')) ((3 0 'ab'))))");
        EXPECT_NE(page.rows(), "1,?,ab|2,,") << key;
    }
}

TEST(Post, WritesLettersAsItsFieldDoes) {
    // The Ä shows that letters beyond ASCII change their case as well.
    for (const auto& [style, row] : {std::pair{"edit.case=upper", "1,ÄB,|2,,"}, {"edit.case=lower", "1,äb,|2,,"}}) {
        WebReport page(pageOf(style));
        EXPECT_EQ(page.post("", "(htmlrf 0)(7 )((ModifyRow 0 ((1 0 '1')) ((2 0 'Äb'))))"), 0);
        EXPECT_EQ(page.rows(), row);
    }
}

TEST(ForgedPost, IsToldInWordsAndTakesTheRestOfItsRowAlong) {
    WebReport page(pageOf("ddlb.allowedit=no"));
    // The answer is -5 although the note was stored, so a caller must not take it to mean that
    // nothing has changed.
    EXPECT_EQ(page.post("Update", "(htmlrf 0)(7 )((ModifyRow 0 ((1 0 '1')) ((2 0 'X')(3 0 'new'))))"), -5);
    // The row is named by the texts it shows, the new note among them, and the refused value by
    // its column.
    EXPECT_EQ(ShrToUtf8(rfGetFailure()),
              "\"? new\" does not take what you typed there. What you typed there is not saved: Kind X.");
    EXPECT_EQ(page.rows(), "1,?,new|2,,");
}

// A page cannot ask all of them, and a forged post asks none.
TEST(Post, MeetsTheRulesOfItsColumns) {
    // The rules of low and high look at each other, and that of town at all rows, so the result
    // depends on the order in which the values of one entry are applied.
    constexpr char kRanges[] = R"x(release 25; rowframe(units=1 htmlrf=yes) detail(height=20)
        table(column=(type=long key=yes update=yes name=id dbname="id")
              column=(type=long update=yes name=low dbname="low" validation="long(gettext()) < high")
              column=(type=long update=yes name=high dbname="high" validation="long(gettext()) > low"
                      validationmsg="'Not above ' + string(low) + ': ' + gettext()")
              column=(type=char(9) update=yes name=town dbname="town" validation="gettext() <> min(town for all)")
              retrieve="select * from ranges" update="ranges") data(1, 3, 5, "Bern", 2, 9, 7, "Chur")
        column(band=detail id=2 tabsequence=10 x="0" y="0" width="90" height="18")
        column(band=detail id=3 tabsequence=20 x="100" y="0" width="90" height="18")
        column(band=detail id=4 tabsequence=30 x="200" y="0" width="90" height="18"))x";
    // With 3 and 5 in the row, 15 and 20 pass only if high goes first, as 15 is not below 5. For 1
    // and 2 low must go first, as 2 is not above 3. A 7 that was there before passes although low
    // is 9. A value that breaks its rule stays out, while Ulm beside it is stored.
    const struct {
        const char *change, *rows, *told = "";
    } cases[] = {
        {"ModifyRow 0 ((1 0 '1')) ((2 0 '4'))", "1,4,5,Bern|2,9,7,Chur"},
        {"ModifyRow 0 ((1 0 '1')) ((2 0 '15')(3 0 '20'))", "1,15,20,Bern|2,9,7,Chur"}, // typed in one order
        {"ModifyRow 0 ((1 0 '1')) ((2 0 '1')(3 0 '2'))", "1,1,2,Bern|2,9,7,Chur"},     // and in the other
        {"ModifyRow 1 ((1 0 '2')) ((3 0 '7')(4 0 'Ulm'))", "1,3,5,Bern|2,9,7,Ulm"},    // was there before
        {"ModifyRow 0 ((1 0 '1')) ((3 0 '2')(4 0 'Ulm'))", "1,3,5,Ulm|2,9,7,Chur",
         "\"3 5 Ulm\" does not take what you typed there. What you typed there is not saved: High 2.\nNot above 3: 2"},
        {"ModifyRow 1 ((1 0 '2')) ((4 0 'Bern'))", "1,3,5,Bern|2,9,7,Chur",
         "\"9 7 Chur\" does not take what you typed there. What you typed there is not saved: Town Bern."},
        {"ModifyRow 0 ((1 0 '1')) ((3 1 ))", "1,3,5,Bern|2,9,7,Chur",
         "\"3 5 Bern\" does not take what you typed there. What you typed there is not saved: High (nothing).\n"
         "Not above 3: "},
    };
    for (const auto& each : cases) {
        WebReport page(kRanges);
        const bool isTaken = page.post("", "(htmlrf 0)(7 )((" + std::string(each.change) + "))") == 0;
        // The text of the failure is asked for only after a refusal; a post that was taken counts
        // as told nothing.
        EXPECT_EQ(isTaken ? "" : ShrToUtf8(rfGetFailure()), each.told) << each.change;
        EXPECT_EQ(page.rows(), each.rows) << each.change;
    }
}

// A button that no row shows is looked for in all of them, and 16 MB hold 700,000 such wishes.
TEST(ForgedPost, OfManyWishesIsGivenUpSoon) {
    // Nobody has this name, so the button shows in no row and a search for it runs through all of
    // them without success.
    WebReport report(pageWith(kField + button("header", 10, "visible=\"1\tif(name = 'Nobody', 1, 0)\"")));
    std::string wishes = "(htmlrf 0)(7 )(";
    for (int wish = 0; wish < 200'000; ++wish)
        wishes += "(DeleteRow ((1 0 '2')))";
    // Measures processor time, not time on the wall, so other work on the machine hardly counts.
    const clock_t start = clock();
    EXPECT_EQ(report.post("", wishes + ")"), -5);
    EXPECT_LT(double(clock() - start) / CLOCKS_PER_SEC, 20) << "seconds";
    EXPECT_TRUE(isUntouched(report));
}

TEST(ForgedPost, IsToldFromOneThatThePageOffered) {
    // The counterpart of the refusals above: the same kinds of entries pass once the page has the
    // field or button for them. The button of ownRows shows in Bob's row alone.
    const std::string all = pageWith(kField + button("header", 10) + button("header", 12)),
                      ownRows = pageWith(kField + button("detail", 10, "visible=\"1\tif(name = 'Bob', 1, 0)\""));
    const struct {
        const std::string& page;
        const char *action, *context, *rows;
    } posts[] = {
        {all, "DeleteRow", "(htmlrf 0)(7 )((Row 1))", "1,Ann|3,Cy"},
        {all, "", "(htmlrf 0)(7 (DeleteRow ((1 0 '2'))))()", "1,Ann|3,Cy"},
        {all, "", "(htmlrf 0)(7 )((InsertRow 0 ((2 0 'New'))))", ",New|1,Ann|2,Bob|3,Cy"},
        // The change hides the button, which the user still saw.
        {ownRows, "DeleteRow", "(htmlrf 0)(7 )((ModifyRow 1 ((1 0 '2')) ((2 0 'x')))(Row 1 (((1 0 '2')))))",
         "1,Ann|3,Cy"},
    };
    for (const auto& post : posts) {
        WebReport report(post.page);
        // Not compared with 0, because a post with an action may answer with a positive number.
        EXPECT_GE(report.post(post.action, post.context), 0) << post.context;
        EXPECT_EQ(report.rows(), post.rows) << post.context;
    }
    // With this setting the page has no button, yet DeleteRow is taken.
    WebReport scripted(pageWith(""), "rowframe.htmlgen.clientscriptable='1'");
    EXPECT_GE(scripted.post("DeleteRow", "(htmlrf 0)(7 )((Row 1))"), 0);
    EXPECT_EQ(scripted.rows(), "1,Ann|3,Cy");
}

// Gives count rows in all, for a count of 3 or more. The new ones go in front of the three of the
// common page, so the rows with the keys 1 to 3 stand at the very end, where a search from the top
// finds them last.
std::string pageOfRows(int count) {
    std::string page = pageWith(kField + button("detail", 10) + button("header", 13) + button("header", 12)), rows;
    for (int row = 4; row <= count; ++row)
        rows += std::to_string(row) + ", \"x\", ";
    // Five is the length of "data(", so the rows go right behind the parenthesis. Each ends with a
    // comma, which parts the last one from the 1 that follows.
    return page.insert(page.find("data(") + 5, rows);
}

// Each of these would look at all rows for every entry.
TEST(Post, TakesTimeByItsLengthAlone) {
    WebReport report(pageOfRows(20'000));
    // With 20,000 entries on 20,000 rows, a look at each row for each entry would make 400 million
    // steps. Most kinds put the number into the entry, so that remembering the last answer does
    // not help; the deletions repeat one key, whose row is gone after the first.
    const std::function<std::string(int)> kinds[] = {
        [](int number) { return "(CurrentKey " + std::to_string(number) + " ())"; },
        [](int number) { return "(SelectRow () 99999999 " + std::to_string(100'000'000 + number) + " 1)"; },
        [](int) { return std::string("(DeleteRow ((1 0 '2')))"); },
        [](int number) { // each names other columns
            std::string keys;
            // Each bit picks the column of one key: 5, which is 101 in binary, gives the columns
            // 1, 2, 1 and then nine times 2. Twelve bits make 4,096 different lists.
            for (int bit = 0; bit < 12; ++bit)
                keys += number >> bit & 1 ? "(1 0 '0')" : "(2 0 '0')";
            return "(SelectRow (" + keys + ") 99999999 0 1)";
        },
    };
    for (const auto& kind : kinds) {
        std::string entries;
        for (int number = 0; number < 20'000; ++number)
            entries += kind(number);
        const clock_t start = clock();
        // The answer is left unchecked, as only the time matters here.
        report.post("", "(htmlrf 0)(7 )(" + entries + ")");
        EXPECT_LT(double(clock() - start) / CLOCKS_PER_SEC, 3) << "seconds for " << kind(0);
    }
}

// A check of every row for each of them would take hours. More of them would fill the memory with the next page.
TEST(Post, OfManyNewRowsIsJudgedSoonAndBounded) {
    // The most new rows that may wait in a report. It must agree with the limit of the engine, as
    // the test posts exactly this many and then more.
    constexpr int kRows = 20'000, kMostNew = 1'000;
    WebReport report(pageOfRows(kRows));
    std::string entries;
    for (int row = 0; row < kMostNew; ++row)
        entries += "(InsertRow 0 ((2 0 'New')))";
    // The full number is still taken; the limit refuses only what goes beyond it.
    EXPECT_EQ(report.post("", "(htmlrf 0)(7 )(" + entries + ")"), 0);
    EXPECT_EQ(report.post("", "(htmlrf 0)(7 )(" + entries + entries + ")"), -5);
    // 999 line breaks part 1,000 lines, so the message does not stop at the first row it refuses.
    EXPECT_EQ(std::ranges::count(std::u16string_view(rfGetFailure()), u'\n'), kMostNew - 1);
    // An action that adds a row meets the same limit as entries do, but with a message of its own.
    EXPECT_EQ(report.post("InsertRow", "(htmlrf 0)(7 )()"), -5);
    EXPECT_EQ(ShrToUtf8(rfGetFailure()), "Save first: too many new rows wait.");
    // The first thousand are still there, and neither of the refused posts has added to them.
    EXPECT_EQ(report.instance->columns->primary.rowCount(), kRows + kMostNew);
}

TEST(Post, ToATableThatHasBecomeEmptyTellsSo) {
    std::string page = pageWith(kField + button("header", 13));
    const size_t rows = page.find("data(");
    // Cuts from "data(" to its closing parenthesis. This works because none of the values contains
    // one.
    page.erase(rows, page.find(')', rows) + 1 - rows);
    WebReport report(page);
    // The answer is -1 and not -5: the page did offer the field, but the row is gone. With no row
    // left to show, the message names it by its key, and it repeats what was typed so that the
    // user does not lose it.
    EXPECT_EQ(report.post("", "(htmlrf 0)(7 )((ModifyRow 0 ((1 0 '1')) ((2 0 'x'))))"), -1);
    EXPECT_EQ(ShrToUtf8(rfGetFailure()),
              "\"1\" has gone since the page was made. What you typed there is not saved: Name x.");
}

// The host set a column without a field.
std::string contextOfHost() {
    // The page has no field for name, so a change of it can come back from the browser only under
    // the seal in this context.
    WebReport report(pageWith(""));
    rfTableSetItemTyped(*report.instance->columns, {0, 1, 2}, RFValueView::ofText(u"Host"));
    return report.context();
}

TEST(ForgedHistory, HasNoSealOfTheServer) {
    // Posts the context to a new report, with the first place of one text replaced by another if
    // asked. It also checks that a refused context changes nothing and an accepted one changes
    // something.
    const auto post = [](std::string context, std::string_view from = {}, std::string_view to = {}) {
        if (!from.empty())
            context.replace(context.find(from), from.size(), to);
        WebReport report(pageWith(""));
        const int64_t result = report.post("", context);
        EXPECT_EQ(isUntouched(report), result != 0) << context;
        return result;
    };
    const std::string context = contextOfHost();
    // Another report of the same process accepts the seal, so it is not bound to the one that made
    // it.
    EXPECT_EQ(post(context), 0);
    // The seal covers the new value and the key of the row, and it must itself be exact: one
    // character more is enough for a refusal.
    EXPECT_EQ(post(context, "'Host'", "'Thief'"), -5);
    EXPECT_EQ(post(context, "(1 0 '1')", "(1 0 '2')"), -5);
    EXPECT_EQ(post(context, "Seal '", "Seal '0"), -5);

    // What is typed but not saved on one page goes to none that only shows it, or protects it.
    WebReport typed(pageWith(kField));
    EXPECT_EQ(typed.post("", "(htmlrf 0)(7 )((ModifyRow 0 ((1 0 '1')) ((2 0 'x'))))"), 0);
    for (const std::string& page :
         {pageWith(""), pageWith(std::string(kField).insert(std::string(kField).find(" x="), " protect=\"1\""))}) {
        WebReport other(page);
        EXPECT_EQ(other.post("", typed.context()), -5);
        EXPECT_TRUE(isUntouched(other));
    }

    // Processes that serve the same pages share a key.
    std::string shared;
    {
        // Holds only until the end of this block. In it, the report that makes the context and the
        // one that receives it have the same key.
        const ShrSettingsOverride settings(u"[DataStore Behavior]\nHTMLContextKey=one");
        shared = contextOfHost();
        EXPECT_EQ(post(shared), 0);
    }
    // The key is no longer set, so the seal made with it does not match, although the context is
    // the one accepted above.
    EXPECT_EQ(post(shared), -5);
}

} // namespace
