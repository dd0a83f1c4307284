// Rows are put in order by their headings, and items are found by what they show.
#include "include/rowframe/dialogs.h"
#include "rf/engine/rows/tree/tree_nodes.h"
#include "tests/rf/editing/form.h"

#include <functional>
#include <ranges>

namespace {

// Clicks and drags the headings of small reports, calls the sort and find functions, and checks
// the order of rows, the look of the headings and the item that is reached. A test builds a
// definition with formOf, opens it in a Form, acts by mouse, keys or a call, and reads the outcome
// with describe or at(). This string follows the data where headings are needed. Its texts lie
// over the first two columns, a from 2 to 82 and b from 84 to 164, so the x of a click chooses the
// column.
const std::string kHeadings = R"(text(name=a_t band=header text="A" x="2" y="0" width="80" height="18")
    text(name=b_t band=header text="B" x="84" y="0" width="80" height="18") )";

TEST(Headings, SortTheRowsByAClickAndTurnThemRoundByTheNext) {
    constexpr CVPoint kHeadingOfB{120, 9};
    // The last case has no habits of forms: neither click may change the order there, so both
    // expected texts are the same.
    struct {
        uint32_t habits;
        const char* grid;
        const char *once, *twice;
    } const cases[] = {
        {RF_EX_FORM_HABITS, "", "y\t1\r\nz\t2\r\nx\t3", "x\t3\r\nz\t2\r\ny\t1"},
        {RF_EX_FORM_HABITS, "processing=1", "y\t1\r\nz\t2\r\nx\t3", "x\t3\r\nz\t2\r\ny\t1"},
        {0, "processing=1", "x\t3\r\ny\t1\r\nz\t2", "x\t3\r\ny\t1\r\nz\t2"},
    };
    for (const auto& [habits, grid, once, twice] : cases) {
        Form form(formOf({{"a"}, {"b", "long"}}, R"(data("x", 3, "y", 1, "z", 2,) )" + kHeadings, grid), 0, habits);
        form.click(kHeadingOfB);
        EXPECT_EQ(form.describe(u"rowframe.data"), once);
        form.click(kHeadingOfB);
        EXPECT_EQ(form.describe(u"rowframe.data"), twice);
    }
}

// Also at the edge of a column, where a drag would make it wider: a short heading at the right stands there.
TEST(Headings, HaveEmptyCellsLastInBothOrders) {
    // The null of y stays last while the other two change places: z 1, x 3 after one click, x 3, z
    // 1 after the next.
    Form form(formOf({{"a"}, {"b", "long"}}, R"(data("x", 3, "y", null, "z", 1,) )" + kHeadings, "processing=1"), 0,
              RF_EX_FORM_HABITS);
    form.click({162, 9});
    EXPECT_EQ(form.describe(u"rowframe.data"), "z\t1\r\nx\t3\r\ny\t");
    form.click({162, 9});
    EXPECT_EQ(form.describe(u"rowframe.data"), "x\t3\r\nz\t1\r\ny\t");
    // The edge goes where the mouse lets go: b begins at 84, so 172 makes it 88 wide, not 90. The
    // rows must keep their order, since a drag is no click.
    form.drag({162, 9}, {172, 9});
    EXPECT_EQ(form.describe(u"b.width rowframe.data"), "88\nx\t3\r\nz\t1\r\ny\t");
}

// Two amounts in one would look like a good value.
TEST(Headings, AreFollowedByAnotherNumberOrTheRestOfAText) {
    Form form(formOf({{"a"}, {"b", "long"}}, R"(data("x", 3,) )" + kHeadings), 0, RF_EX_FORM_HABITS);
    // Both columns get the same steps, with the click on the heading between 10 and 20. The text
    // in a goes on to 1020; the number in b begins again and is 20.
    for (const int column : {1, 2}) {
        form.click(cell(1, column));
        form.type(u"10");
        form.click({120, 9});
        form.type(u"20");
    }
    EXPECT_EQ(form.edited(), "20");
    form.press("Tab");
    EXPECT_EQ(form.describe(u"rowframe.data"), "1020\t20");
}

// Sorted by b the rows are y 1, z 2, x 3. Whoever stood on x is then in row 3, and whoever stood
// on z in row 2. If nobody has come yet, the first row stays the current one.
TEST(Headings, LeaveTheKeysInTheirRecord) {
    struct {
        const char* what;
        std::function<void(Form&)> come;
        int row;
    } const cases[] = {
        {"nobody has come yet", [](Form&) {}, 1},
        {"a click", [](Form& form) { form.click(cell(1, 1)); }, 3},
        {"a click on another row", [](Form& form) { form.click(cell(3, 1)); }, 2},
        {"a key", [](Form& form) { form.press("Down, Up"); }, 3},
        {"a text", [](Form& form) { form.type(u"w"); }, 3},
    };
    for (const auto& [what, come, row] : cases) {
        Form form(formOf({{"a"}, {"b", "long"}}, R"(data("x", 3, "y", 1, "z", 2,) )" + kHeadings), 0,
                  RF_EX_FORM_HABITS);
        // "Down, Up" ends on the row where it began, yet it counts as coming there, so the keys
        // follow x.
        come(form);
        form.click({120, 9});
        EXPECT_EQ(form.at(), At(row, 1)) << what;
    }
}

// Of what has come into a heading, from line to line.
std::vector<int> widthsOfNews(const CVPicture& before, const CVPicture& now, int left) {
    // Counts the changed pixels among the 80 from left, for the 20 lines of the header. Lines
    // without a change are left out, so the list gives the shape of a mark wherever it stands: {1,
    // 3, 5} points up, {5, 3, 1} down.
    std::vector<int> widths;
    for (int y = 0; y < 20; ++y)
        if (const int width = int(std::ranges::count_if(std::views::iota(left, left + 80), [&](int x) {
                return before.pixel({x, y}) != now.pixel({x, y});
            })))
            widths.push_back(width);
    return widths;
}

TEST(Headings, ShowByWhatTheRowsAreSorted) {
    for (const uint32_t habits : {uint32_t(RF_EX_FORM_HABITS), 0u}) {
        Form form(formOf({{"a"}, {"b"}}, R"(data("x", "2", "y", "1",) )" + kHeadings), 0, habits);
        const auto look = [&] { return form.control().window()->picture(); };
        // Taken before the first click, because the later pictures are compared with this one.
        const CVPicture unsorted = look();
        using Widths = std::vector<int>;
        form.click({40, 9});
        form.click({40, 9});
        EXPECT_EQ(widthsOfNews(unsorted, look(), 2), habits ? Widths({5, 3, 1}) : Widths());
        form.click({120, 9});
        // Once b sorts the rows, the mark of a must be gone without a trace.
        EXPECT_EQ(widthsOfNews(unsorted, look(), 2), Widths());
        EXPECT_EQ(widthsOfNews(unsorted, look(), 84), habits ? Widths({1, 3, 5}) : Widths());
    }
}

TEST(Headings, MoveTheirColumnWhenTheyAreDragged) {
    Form form(formOf({{"a"}, {"b"}}, R"(data("x", "2", "y", "1",) )" + kHeadings, "processing=1"), 0,
              RF_EX_FORM_HABITS);
    // Dropped on the heading of a, b takes the first place at x 2. A sort by b would have put y
    // first, so the order shows that none took place.
    form.drag({120, 9}, {10, 9});
    EXPECT_EQ(form.describe(u"b.x rowframe.data"), "2\nx\t2\r\ny\t1");
}

TEST(Sorting, KeepsGroupsWholeHoweverItIsAskedFor) {
    // The rows start as x 2, x 1, y 0, grouped by a. A click on the heading sorts only inside the
    // groups: y stays last although its 0 is the least.
    const std::pair<std::function<void(Form&)>, const char*> ways[] = {
        {[](Form& form) {
             form.click({120, 9});
         },
         "x\t1\r\nx\t2\r\ny\t0"},
        {[](Form& form) { rfSortForUser(form.window, u"b a"); }, "y\t0\r\nx\t1\r\nx\t2"},
        {[](Form& form) { rfSortForUser(form.window, u"b d, a d"); }, "x\t2\r\nx\t1\r\ny\t0"},
        {[](Form& form) { rfSortForUser(form.window, u"a d, b d"); }, "y\t0\r\nx\t2\r\nx\t1"},
        {[](Form& form) {
             // The second sort keeps the order of the first among equals: x 1 comes before x 2,
             // though the data has them the other way round.
             rfSortForUser(form.window, u"b a");
             rfSortForUser(form.window, u"a a");
         },
         "x\t1\r\nx\t2\r\ny\t0"},
        {[](Form& form) { rfSortForUser(form.window, u"count(b for group 1) a"); }, "y\t0\r\nx\t2\r\nx\t1"},
        {[](Form& form) { rfSortForUser(form.window, u"count(b) a, b a"); }, "y\t0\r\nx\t1\r\nx\t2"},
        {[](Form& form) {
             // The keys are laid ready before the call, because they are meant for the dialog that
             // it opens.
             form.inNextDialog([&] { form.press("Down, Space, Return"); });
             rfSetSort(form.window, nullptr);
         },
         "x\t1\r\nx\t2\r\ny\t0"},
    };
    // Among the expressions, count(b for group 1) is 1 for y and 2 for x, so y leads and the x
    // rows keep their order. A plain count(b) is the same for the three rows and leaves the
    // decision to b.
    for (const auto& [ask, rows] : ways) {
        Form form(formOf({{"a"}, {"b"}}, R"(data("x", "2", "x", "1", "y", "0",)
            group(level=1 header.height=0 trailer.height=0 by=("a")) )" +
                                             kHeadings),
                  0, RF_EX_FORM_HABITS);
        ask(form);
        EXPECT_EQ(form.describe(u"rowframe.data"), rows);
    }
}

TEST(Finding, GoesFromItemToItemByWhatTheyShow) {
    Form form(formOf({{"name"}, {"kind", "char(9)", "ddlb.showlist=yes", "values=\"Red fox~tr/Owl~to/\""}},
                     R"(data("Foxglove", "o", "owl", "r", "ann", "o",) )"),
              0, RF_EX_FORM_HABITS);
    // A search starts behind the current item and goes round from the last row to the first. From
    // 2/2, fox finds nothing in row 3 and comes to Foxglove in 1/1.
    const std::pair<const char16_t*, At> steps[] = {{u"OWL", {1, 2}}, {u"OWL", {2, 1}}, {u"OWL", {3, 2}},
                                                    {u"OWL", {1, 2}}, {u"fox", {2, 2}}, {u"fox", {1, 1}}};
    for (const auto& [text, place] : steps) {
        EXPECT_EQ(rfFindText(form.window, text), 1);
        EXPECT_EQ(form.at(), place) << ShrToUtf8(text);
    }
    EXPECT_EQ(rfFindText(form.window, u"badger"), 0);
    EXPECT_EQ(form.at(), At(1, 1));
}

TEST(Finding, GoesByNoCaseOfLettersInAnyLanguage) {
    Form form(formOf({{"a"}}, R"(data("KIRMIZI KAMYON", "ΒΟΛΟΣ", "Hauptstraße",) )"), 0, RF_EX_FORM_HABITS);
    for (const auto& [text, row] : {std::pair(u"βολος", 2), {u"kırmızı", 1}, {u"STRASSE", 3}}) {
        EXPECT_EQ(rfFindText(form.window, text), 1) << ShrToUtf8(text);
        EXPECT_EQ(form.currentRow(), row);
    }
}

TEST(Finding, TakesNumbersAndDaysAsPeopleTypeThem) {
    Form form(formOf({{"a", "char(9)"},
                      {"price", "decimal(2)", "format=\"#,##0.00\""},
                      {"day", "date", "format=\"d mmmm yyyy\""},
                      {"kind", "long", "ddlb.showlist=yes", "values=\"Red~t1234/Owl~t7/\""}},
                     R"(data("x", 7, 2026-01-31, 1234, "y", 1234.5, 2026-07-12, 7, "z", 1234, 2026-07-13, 7,) )"),
              0, RF_EX_FORM_HABITS);
    // Set before the searches, since both the shown numbers and the typed ones follow the region:
    // in Poland a comma stands before the decimals.
    form.instance->formats.setRegion(ShrRegion::named(u"pl_PL"));
    // The second 1234 has to go all the way round: past the 1234 in row 1, which shows Red, and
    // past 1234.5 in row 2, back to 3/2.
    for (const auto& [text, place] : {std::pair(u"1 234,50", At(2, 2)),
                                      {u"1234,5", {2, 2}},
                                      {u"12.07.2026", {2, 3}},
                                      {u"1234", {3, 2}},
                                      {u"1234", {3, 2}}}) {
        EXPECT_EQ(rfFindText(form.window, text), 1) << ShrToUtf8(text);
        EXPECT_EQ(form.at(), place) << ShrToUtf8(text);
    }
}

TEST(Finding, LooksIntoClosedBranchesAndAtTheHeadingsOfGroups) {
    Form form(formOf({{"a"}, {"b"}}, R"x(data("x", "1", "x", "2", "y", "3",) tree(type=1 defaultexpandtolevel=1)
        group(level=1 header.height=20 trailer.height=0 by=("a"))
        compute(name=total band=header.1 x="90" y="1" width="80" height="18" expression="'All ' + a"))x",
                     "processing=8"),
              0, RF_EX_FORM_HABITS);
    // A heading counts once for its group and leads to the first row of it. So "all" goes from row
    // 3 round to row 1 and then to row 3, with no stop at row 2.
    for (const auto& [text, row] : {std::pair(u"2", 2), {u"all y", 3}, {u"all", 1}, {u"all", 3}}) {
        EXPECT_EQ(rfFindText(form.window, text), 1);
        EXPECT_EQ(form.currentRow(), row) << ShrToUtf8(text);
        // The tree counts rows from 0. A row found in a closed branch must have been opened to
        // view.
        EXPECT_TRUE(rfTreeIsRowShown(*form.instance, row - 1));
    }
}

TEST(Finding, ReadsRichTextAsPeopleDo) {
    Form form(
        formOf({{"a", "char(99)", "richedit.autoselect=no"}}, R"x(data("{\rtf1 one}", "{\rtf1 gr\'fc{\b n}er}",))x"), 0,
        RF_EX_FORM_HABITS);
    EXPECT_EQ(rfFindText(form.window, u"grüner"), 1);
    EXPECT_EQ(form.currentRow(), 2);
    // Both stored values contain rtf1, but it is not part of what a reader sees.
    EXPECT_EQ(rfFindText(form.window, u"rtf1"), 0);
}

TEST(Finding, MarksWhatCannotBeEdited) {
    const std::string closed = "tabsequence=0";
    Form form(formOf({{"a", "char(9)", closed}, {"b", "char(9)", closed}}, R"(data("x", "y", "y", "z",) )"), 0,
              RF_EX_FORM_HABITS);
    // The selection is read as first row, last row and column. The third search comes round from
    // 2/2/a to 1/1/b.
    for (const char* place : {"1/1/b", "2/2/a", "1/1/b"}) {
        EXPECT_EQ(rfFindText(form.window, u"y"), 1);
        EXPECT_EQ(form.describe(u"rowframe.selected"), place);
    }
}

} // namespace
