/*
 * Drives forms with clicks, drags, hovering and keys, and checks what the user and the host
 * program then see: the current item, the marked cells, sizes and places, and the events told, in
 * their order. Most tests build a `Form` from a definition made by `formOf`, act on it in window
 * coordinates, and read the outcome back through `describe`, `at`, `item` or `events`. Steps
 * within a test build on each other, so later coordinates depend on what earlier steps moved. The
 * embedding tests put a report into a Qt widget instead, and watch the focus pass between the two.
 */
#include "platform/desktop/clipboard.h"
#include "rf/control/mouse/mouse.h"
#include "rf/control/mouse/tooltip.h"
#include "rf/output/preview/preview.h"
#include "tests/rf/editing/form.h"

#include <QApplication>
#include <QClipboard>
#include <QLineEdit>
#include <QMimeData>
#include <QTest>

namespace {

// Nine values fill the rows from left to right, so a form of three columns gets the rows a b c, d
// e f and g h i, while a form with the single column a gets nine rows.
constexpr const char* kRows = R"(data("a", "b", "c", "d", "e", "f", "g", "h", "i",))";
// Without form habits, a plain click on a column with tabsequence=0 marks its cell, whereas a
// click on an ordinary column clears the marks. ControlAddsARangeAndShiftStretchesIt needs this
// for its first click.
const FormColumn kShownA{"a", "char(9)", "tabsequence=0"}, kShownB{"b", "char(9)", "tabsequence=0"};

TEST(Clicks, TellTheHostWhatWasHitBeforeTheItemMoves) {
    Form form(formOf({{"a"}, {"b"}, {"c", "char(9)", R"(protect="1")"}}, kRows));
    std::string told;
    // The handler runs inside RF_CLICKED, ahead of the focus events, while the old item is still
    // current. The clicked row and column have to be known by then, not only after the move.
    form.during = [&](int event, const int64_t* arguments) {
        if (event == RF_CLICKED)
            told = std::to_string(arguments[0]) + " " + std::to_string(arguments[2]) + " " +
                   ShrToUtf8(objectArgument(arguments[3]).name) + " " + std::to_string(form.send(RFM_GETCLICKEDROW)) +
                   std::to_string(form.send(RFM_GETCLICKEDCOLUMN));
    };
    form.click(cell(2, 2));
    // Row 2 and the object b come from the arguments. The closing 22 is row 2 and column 2 from
    // the two messages, joined without a space.
    EXPECT_EQ(told, "112 2 b 22");
    EXPECT_THAT(form.events(), ElementsAre(RF_CLICKED, RF_ROW_FOCUS_CHANGING, RF_ROW_FOCUS_CHANGED,
                                           RF_ITEM_FOCUS_CHANGED, RF_MOUSE_RELEASED));
    form.doubleClick(Form::kWindow, cell(1, 1));
    EXPECT_THAT(form.events(), testing::Contains(RF_DOUBLE_CLICKED));
    // Column c is protected, so the click takes the row along but not the column: the form goes
    // from row 1 to row 3 and stays in column 1.
    form.click(cell(3, 3));
    EXPECT_EQ(form.at(), At(3, 1));
    // An answer of 1 to RF_CLICKED keeps the click from moving the current item.
    form.answers[RF_CLICKED] = 1;
    form.click(cell(1, 2));
    EXPECT_EQ(form.at(), At(3, 1));
}

TEST(Clicks, ARowThatIsPartlySeenScrollsIn) {
    std::string rows;
    for (int row = 0; row < 30; ++row)
        rows += R"("a", "b",)";
    Form form(formOf({{"a"}, {"b"}}, "data(" + rows + ")", "", 25));
    form.modify(u"rowframe.detail.height.autosize=yes"); // rows that are all alike are never cut
    // Finds the row that the lower edge cuts, below a header of 20 and with rows of 25. In a
    // picture 200 high, 180 / 25 gives 7 whole rows, and row 8 is the one partly seen.
    const int height = form.control().window()->pictureSize().height, row = (height - 20) / 25 + 1;
    // Were the rest zero, no row would be cut and the click below would test nothing.
    ASSERT_NE((height - 20) % 25, 0);
    // x 100 lies in column b, which reaches from 84 to 164, hence column 2 below.
    form.click({100, height - 1});
    EXPECT_EQ(form.at(), At(row, 2));
    // The form scrolls just so far that the clicked row becomes the last one on the page.
    EXPECT_EQ(form.describe(u"rowframe.lastrowonpage"), std::to_string(row));
}

// The click scrolls the row into view, so a second click or an unsteady hand may find the next row under the pointer.
TEST(Clicks, OnARowThatScrollsInAllMeanThisRow) {
    std::string rows;
    for (int row = 0; row < 30; ++row)
        rows += R"("a", "b",)";
    // The unsteady hand lets go 2 pixels to the right and 1 below the press. This has to count as
    // a click, not as a drag that marks something.
    for (const std::string clicks : {"double", "triple", "unsteady"}) {
        Form form(formOf({{"a"}, {"b"}}, "data(" + rows + ")", "selected.mouse=yes", 25), 0, RF_EX_FORM_HABITS);
        form.modify(u"rowframe.detail.height.autosize=yes");
        const int height = form.control().window()->pictureSize().height, row = (height - 20) / 25 + 1;
        const CVPoint last{100, height - 2};
        if (clicks == "unsteady")
            form.drag(last, {102, height - 1});
        else
            form.doubleClick(Form::kWindow, last);
        if (clicks == "triple")
            form.click(last);
        EXPECT_EQ(form.describe(u"rowframe.selected"), "") << clicks;
        // Typing replaces the whole old text of the clicked row, so the result is new and not
        // bnew. A click that ended up on the next row would leave this one at b.
        form.type(u"new\t");
        EXPECT_EQ(form.describe(ShrFromUtf8("evaluate('b', " + std::to_string(row) + ")").c_str()), "new") << clicks;
    }
}

TEST(Clicks, MarkCellsOfTheRowThatTheyScrollIn) {
    std::string rows;
    for (int row = 0; row < 30; ++row)
        rows += R"("a", "b",)";
    Form form(formOf({{"a"}, {"b"}}, "data(" + rows + ")", "processing=1", 25), 0, RF_EX_FORM_HABITS);
    form.modify(u"rowframe.detail.height.autosize=yes");
    const int height = form.control().window()->pictureSize().height, row = (height - 20) / 25 + 1;
    // The pointer stays at one height while the rows scroll under it, so both ends of the range
    // must come from the row that was pressed. The columns are listed from left to right though
    // the drag ran from b to a.
    form.drag({100, height - 2}, {20, height - 2});
    EXPECT_EQ(form.describe(u"rowframe.selected"), std::to_string(row) + "/" + std::to_string(row) + "/a/b");
}

// Else what is typed next would take the place of another value.
TEST(Clicks, GoIntoAnEmptyItemThatGrowsWithItsText) {
    // Four forms in all: a grid or not, with the habits or without.
    for (const char* settings : {"processing=1", ""})
        for (const uint32_t habits : {0u, uint32_t(RF_EX_FORM_HABITS)}) {
            Form form(formOf({{"a", "char(9)", "height.autosize=yes"}, {"b", "char(9)", "height.autosize=yes"}},
                             R"(data("x", "", "y", "",))", settings),
                      0, habits);
            form.click(cell(2, 2));
            form.type(u"new\t");
            // Row 1 keeps its empty b and row 2 its y, so the text went into the clicked item
            // alone.
            EXPECT_EQ(form.describe(u"rowframe.data"), "x\t\r\ny\tnew") << settings << habits;
        }
}

TEST(Dragging, SizesAndMovesTheColumnsOfAGrid) {
    // Columns are 80 wide with gaps of 2: a starts at 2, b at 84 and c at 166. Above y 20 lie the
    // headings, where an edge sizes a column and the rest of a heading moves it.
    Form form(formOf({{"a"}, {"b"}, {"c"}}, kRows, "processing=1"));
    form.drag({82, 10}, {112, 10});
    // The edge goes 30 to the right, so a grows to 110 and b moves from 84 to 114.
    EXPECT_EQ(form.describe(u"a.width b.x"), "110\n114");
    EXPECT_THAT(form.events(), ElementsAre(RF_CLICKED, RF_MOUSE_RELEASED, RF_OBJECT_DRAGGED, RF_COLUMN_RESIZED));
    form.drag({150, 10}, {10, 10});
    // b takes the first place at 2, and a follows at 2 + 80 + 2 = 84. Dragging the heading has
    // also marked b in rows 1 to 3.
    EXPECT_EQ(form.describe(u"b.x a.x rowframe.selected"), "2\n84\n1/3/b");
    // The right edge of a is now at 84 + 110 = 194. Pulled beyond the left edge of the column, the
    // width stops at 0.
    form.drag({194, 10}, {20, 10});
    EXPECT_EQ(form.describe(u"a.width"), "0");
    // A column of width 0 can still be caught just past its place. The width comes out as the
    // distance from its left edge to the pointer, 124 - 84 = 40, though the pointer itself went
    // only 39.
    form.drag({85, 10}, {124, 10});
    EXPECT_EQ(form.describe(u"a.width"), "40");
}

TEST(Dragging, ALostReleaseChangesNothing) {
    Form form(formOf({{"a"}, {"b"}, {"c"}}, kRows, "processing=1"));
    // A move without a held button means that the release went unseen, and RF_WM_CANCELMODE breaks
    // the drag off. Either way the pending width is dropped, and the release that follows must not
    // bring it back. As the width stays 80, the second round finds the edge at 82 again.
    for (const uint32_t loss : {RF_WM_MOUSEMOVE, RF_WM_CANCELMODE}) {
        form.send(RF_WM_LBUTTONDOWN, 1, RF_PAIR(82, 10));
        form.send(RF_WM_MOUSEMOVE, 1, RF_PAIR(120, 10));
        form.send(loss, 0, RF_PAIR(120, 10));
        form.send(RF_WM_LBUTTONUP, 0, RF_PAIR(120, 10));
        EXPECT_EQ(form.describe(u"a.width"), "80");
    }
}

TEST(Dragging, GivesARowItsOwnHeightButNoneBelowNothing) {
    Form form(formOf({{"a"}, {"b"}, {"c"}}, kRows, "processing=1 row.resize=1"));
    // Row 1 reaches from 20 to 40. Its lower edge is pulled down by 15, which makes it 35 high and
    // leaves row 2 at 20.
    form.drag({300, 39}, {300, 54});
    EXPECT_EQ(form.describe(u"evaluate('rowheight()', 1) evaluate('rowheight()', 2)"), "35\n20");
    // Beside its plain height of 18 the column now has an expression, so that it follows the
    // height of its row.
    EXPECT_THAT(form.describe(u"a.height"), testing::HasSubstr("18\trowheight()-(1)"));
    // Row 2 now reaches from 55 to 75. The pointer ends far above its top, and the height stops at
    // 0.
    form.drag({300, 74}, {300, 2});
    EXPECT_EQ(form.describe(u"evaluate('rowheight()', 2)"), "0");
}

TEST(Dragging, MovesAndSizesObjects) {
    Form form(
        formOf({{"a"}},
               R"(rectangle(name=box band=foreground x="200" y="60" width="60" height="60" moveable=1 resizeable=1))"));
    // A press inside the object moves it as far as the pointer goes, here 10 right and 20 up, from
    // 200, 60 to 210, 40.
    form.drag({230, 90}, {240, 70});
    // The lower right corner now lies at 270, 100. A press one pixel outside it sizes both ways,
    // 10 wider and 5 higher.
    form.drag({271, 101}, {281, 106});
    EXPECT_EQ(form.describe(u"box.x box.y box.width box.height"), "210\n40\n70\n65");
    // The host hears of the release before the drag is reported, and may destroy the object right
    // then. What finishes the drag has to cope with an object that is gone, for which `describe`
    // answers `!`.
    form.during = [&](int event, const int64_t*) {
        if (event == RF_MOUSE_RELEASED)
            form.modify(u"destroy box");
    };
    form.drag({240, 70}, {250, 80});
    EXPECT_EQ(form.describe(u"box.x"), "!");
}

TEST(Dragging, SelectsRangesOfCells) {
    Form form(formOf({kShownA, kShownB, {"c"}}, kRows, "processing=1"));
    form.drag(cell(3, 2), cell(2, 1));
    // The rows of a range stand in the order of the drag, 3 before 2, but its columns from left to
    // right. The data is still read from the top down.
    EXPECT_EQ(form.describe(u"rowframe.selected"), "3/2/a/b");
    EXPECT_THAT(form.describe(u"rowframe.selected.data"), testing::HasSubstr("d\te\r\ng\th"));
    // The point lies in column a of row 2, and shows that a marked cell has a black ground.
    EXPECT_EQ(form.control().window()->picture().pixel({70, 50}), kBlack);
    form.click(cell(1, 3));
    EXPECT_EQ(form.describe(u"rowframe.selected"), "");
    form.drag(cell(2, 3), cell(3, 3));
    EXPECT_EQ(form.describe(u"rowframe.selected"), "2/3/c");
    form.press("Ctrl+C");
    EXPECT_EQ(cvClipboardText().value_or(u"nothing"), u"f\r\ni");
    // In the mouse flags the left button is 1 and Control is 8, which makes 9.
    constexpr int kLeftWithControl = 9;
    form.send(RF_WM_LBUTTONDOWN, kLeftWithControl, RF_PAIR(cell(1, 3).x, cell(1, 3).y));
    form.send(RF_WM_MOUSEMOVE, kLeftWithControl, RF_PAIR(cell(1, 2).x, cell(1, 2).y));
    form.send(RF_WM_LBUTTONUP, 0, RF_PAIR(cell(1, 2).x, cell(1, 2).y));
    // With Control held, the new range is added behind the old one instead of replacing it.
    EXPECT_EQ(form.describe(u"rowframe.selected"), "2/3/c;1/1/b/c");

    // These texts have no column, a row 0, a row past the last, an unknown column, or a good range
    // followed by a bad one. Each must give an error.
    for (const char16_t* wrong : {u"2/3/", u"0/2/a", u"2/99999/a", u"2/3/9x", u"2/3/z", u"1/1/a;x"})
        EXPECT_NE(form.modify((u"rowframe.selected='" + std::u16string(wrong) + u"'").c_str()), "") << ShrToUtf8(wrong);
    // The range 3/3/b goes with the destroyed column. The other two both cover rows 1 and 2 and
    // come back as one, since a/c includes c. A separator at the end is allowed.
    EXPECT_EQ(form.modify(u"rowframe.selected= rowframe.selected='1/2/c/;2/1/a/c;3/3/b;' destroy b"), "");
    EXPECT_EQ(form.describe(u"rowframe.selected"), "1/2/a/c");
    // The call returns 0, yet the marks are gone after it.
    EXPECT_EQ(rfSetCurrentRowCol(form.window, 2, 0), 0);
    EXPECT_EQ(form.describe(u"rowframe.selected"), "");
}

TEST(Dragging, IsDoneInAGridByKeys) {
    Form form(formOf({{"a"}, {"b"}, {"c"}}, kRows, "processing=1"));
    // Each press changes the width by 8: 80 + 8 + 8 - 8 = 88.
    form.press("Alt+Right, Alt+Right, Alt+Left");
    EXPECT_EQ(form.describe(u"a.width"), "88");
    // a is the first column and cannot go further left, so only the second press acts and puts it
    // behind b.
    form.press("Alt+Shift+Left, Alt+Shift+Right");
    EXPECT_EQ(form.describe(u"b.x a.x"), "2\n84");
    // From a in row 1 the range grows to row 2, then right to c, back to a, and on to b, which now
    // stands first. It is therefore listed and copied as b, a, in their order on the screen.
    form.press("Shift+Down, Shift+Right, Shift+Left, Shift+Left, Ctrl+C");
    EXPECT_EQ(form.describe(u"rowframe.selected"), "1/2/b/a");
    EXPECT_EQ(cvClipboardText().value_or(u"nothing"), u"b\ta\r\ne\td");
    form.press("Escape");
    EXPECT_EQ(form.describe(u"rowframe.selected"), "");
}

TEST(Dragging, EveryEdgeOfAnObjectMovesAlone) {
    struct Case {
        CVPoint from, by;
        const char* place;
    };
    // The object covers 200 to 260 across and 60 to 120 down. Points one pixel outside it catch an
    // edge or a corner. Movement along a caught edge is ignored: at 230, 59 the way 5, -10 moves
    // the top alone, to y 50 and height 70.
    for (const Case& c : {Case{{230, 59}, {5, -10}, "200 50 60 70"},
                          {{199, 90}, {-10, 5}, "190 60 70 60"},
                          {{261, 90}, {10, 5}, "200 60 70 60"},
                          {{230, 121}, {5, 10}, "200 60 60 70"},
                          {{199, 59}, {10, 10}, "210 70 50 50"},
                          {{261, 59}, {10, 10}, "200 70 70 50"},
                          {{199, 121}, {10, 10}, "210 60 50 70"},
                          {{261, 90}, {-99, 0}, "200 60 60 60"},
                          {{230, 90}, {-220, 0}, "200 60 60 60"}}) {
        Form form(formOf(
            {{"a"}},
            R"(text(name=t text="t" band=foreground x="200" y="60" width="60" height="60" moveable=1 resizeable=1))"));
        form.drag(c.from, {c.from.x + c.by.x, c.from.y + c.by.y});
        std::string place = form.describe(u"t.x t.y t.width t.height");
        std::ranges::replace(place, '\n', ' ');
        EXPECT_EQ(place, c.place);
        // The last two cases would give a width of 60 - 99 = -39 and an x of 200 - 220 = -20. Such
        // a drag leaves the object as it was, unlike a column, which stops at width 0, but it is
        // still reported.
        EXPECT_THAT(form.events(), ElementsAre(RF_CLICKED, RF_MOUSE_RELEASED, RF_OBJECT_DRAGGED));
    }
}

TEST(Dragging, AnEndOfALineMovesAlone) {
    struct Case {
        const char* line;
        CVPoint from, by;
        const char* place;
    };
    // A press near an end moves that end only, whichever way the line is drawn: in the second case
    // the left end is x2, y2. In the fourth, 260 - 80 = 180 passes the other end at 200, which a
    // line may do. A press in the middle shifts both ends alike.
    for (const Case& c : {Case{"200 60 260 60", {202, 62}, {10, -5}, "210 55 260 60"},
                          {"260 60 200 60", {202, 62}, {10, 5}, "260 60 210 65"},
                          {"200 60 200 120", {201, 119}, {7, 9}, "200 60 207 129"},
                          {"200 120 260 60", {259, 61}, {-80, 20}, "200 120 180 80"},
                          {"200 60 260 60", {230, 60}, {10, 20}, "210 80 270 80"}}) {
        std::istringstream places(c.line);
        std::string x1, y1, x2, y2;
        places >> x1 >> y1 >> x2 >> y2;
        Form form(formOf({{"a"}}, "line(name=l band=foreground x1=\"" + x1 + "\" y1=\"" + y1 + "\" x2=\"" + x2 +
                                      "\" y2=\"" + y2 + "\" moveable=1 resizeable=1)"));
        form.drag(c.from, {c.from.x + c.by.x, c.from.y + c.by.y});
        std::string place = form.describe(u"l.x1 l.y1 l.x2 l.y2");
        std::ranges::replace(place, '\n', ' ');
        EXPECT_EQ(place, c.place);
    }
}

TEST(Dragging, AButtonThatIsMovedIsNotPressed) {
    Form form(formOf({{"a"}}, R"(button(name=b band=foreground text="B" action="0" x="200" y="60" width="60" height="60"
        moveable=1 resizeable=1))"));
    form.drag({230, 90}, {240, 95});
    // The button now reaches from 210 to 270, so 271 catches its right edge.
    form.drag({271, 90}, {281, 90});
    EXPECT_EQ(form.describe(u"b.x b.y b.width"), "210\n65\n70");
    EXPECT_THAT(form.events(), testing::Not(testing::Contains(RF_BUTTON_CLICKED)));
    // Press and release in one place do press the button, even after it was moved and sized.
    form.click({240, 95});
    EXPECT_THAT(form.events(), testing::Contains(RF_BUTTON_CLICKED));
}

TEST(Dragging, SplitsThePanesUnlessItIsRefusedOrLost) {
    Form form(formOf({{"a"}, {"b"}, {"c"}, {"d"}, {"e"}, {"f"}}, R"(data("a", "b", "c", "d", "e", "f",))"),
              RF_HORIZONTAL_BAR | RF_SPLIT_PANES);
    // The box is looked up anew for each drag, since a split may change its place.
    const auto box = [&] { return CVPoint{form.control().window()->splitBox().left + 2, 195}; };
    const auto dragTo = [&](int x) {
        // The box is caught 2 pixels from its left side, and let go 2 pixels past x, so that the
        // split lands on x itself.
        form.drag(box(), {x + 2, 100});
        return form.describe(u"rowframe.horizontalscrollsplit");
    };
    EXPECT_EQ(dragTo(100), "100");
    for (const int event : {RF_CLICKED, RF_MOUSE_RELEASED}) {
        // The assignment drops the earlier answer, so in each round one event alone refuses the
        // split, which stays at 100.
        form.answers = {{event, 1}};
        EXPECT_EQ(dragTo(200), "100");
    }
    form.answers.clear();
    form.pressMouse(Form::kWindow, box());
    // Escape gives up the drag while the button is still down. The release must then do nothing,
    // and the next click and typing must reach an item as usual.
    form.press("Escape");
    form.releaseMouse(Form::kWindow, {200, 100});
    form.click({150, 30});
    form.type(u"x\n");
    EXPECT_EQ(form.item(1, 2), "x");
    // Pulled out to 500, the split is taken away, which reads as 0.
    EXPECT_EQ(dragTo(500), "0");
}

// People split a window to keep its first column in sight.
TEST(Dragging, ASplitFormKeepsItsFirstColumnWhereverTheKeysGo) {
    Form form(formOf({{"a"}, {"b"}, {"c"}, {"d"}, {"e"}, {"f"}}, R"(data("a", "b", "c", "d", "e", "f",))"),
              RF_HORIZONTAL_BAR | RF_SPLIT_PANES, RF_EX_FORM_HABITS);
    form.modify(u"rowframe.horizontalscrollsplit=101");
    const auto places = [&] {
        return form.describe(u"rowframe.horizontalscrollposition rowframe.horizontalscrollposition2");
    };
    const std::string before = places();
    // Five steps lead from column 1 to column 6. The left pane stays at 0, and only the right one
    // scrolls.
    for (int column = 2; column <= 6; ++column)
        form.press("Tab");
    EXPECT_THAT(places(), testing::StartsWith("0\n"));
    EXPECT_NE(places(), before);
    // Five steps back end in column 1, which the left pane shows, and the right pane returns to
    // 100, about where the left one ends.
    for (int column = 5; column >= 1; --column)
        form.press("Shift+Tab");
    EXPECT_EQ(form.at(), At(1, 1));
    EXPECT_EQ(places(), "0\n100") << "what stays in sight is not shown twice";
    form.type(u"x\n");
    EXPECT_EQ(form.item(1, 1), "x");
}

TEST(Dragging, ControlAddsARangeAndShiftStretchesIt) {
    Form form(formOf({kShownA, kShownB, {"c", "char(9)", "tabsequence=0"}}, kRows, "processing=1"));
    constexpr int kShift = 4, kControl = 8;
    // Each click works on the marks that the one before it left. Control adds b in row 2, and
    // Shift stretches this last range to c in row 3 while 1/1/a stays. Clicks at y 10 hit the
    // headings and mark whole columns: Control joins c to a and leaves out b, and Shift then
    // stretches from c back to b, which gives a/b/c.
    for (const auto& [held, point, selected] : {std::tuple{0, cell(1, 1), "1/1/a"},
                                                {kControl, cell(2, 2), "1/1/a;2/2/b"},
                                                {kShift, cell(3, 3), "1/1/a;2/3/b/c"},
                                                {0, CVPoint{30, 10}, "1/3/a"},
                                                {kControl, CVPoint{200, 10}, "1/3/a/c"},
                                                {kShift, CVPoint{120, 10}, "1/3/a/b/c"}}) {
        form.send(RF_WM_LBUTTONDOWN, held, RF_PAIR(point.x, point.y));
        form.send(RF_WM_LBUTTONUP, held, RF_PAIR(point.x, point.y));
        EXPECT_THAT(form.describe(u"rowframe.selected"), selected);
    }
}

TEST(Dragging, MarksCellsFromTheCurrentOneOfAForm) {
    std::string rows;
    for (int row = 0; row < 30; ++row)
        rows += "\"a" + std::to_string(row) + R"(", "b", "<c>",)";
    Form form(formOf({{"a"}, {"b"}, {"c"}}, "data(" + rows + ")", "processing=1"), 0, RF_EX_FORM_HABITS);
    form.click(cell(1, 1));
    form.drag(cell(1, 1), cell(2, 2));
    EXPECT_EQ(form.describe(u"rowframe.selected"), "1/2/a/b");
    // The drag marks cells but does not take the current item along.
    EXPECT_EQ(form.at(), At(1, 1));
    form.click(cell(2, 2));
    constexpr int kLeftWithShift = 5;
    // Shift stretches from the current item in row 2, column 2, and the earlier range is gone.
    form.send(RF_WM_LBUTTONDOWN, kLeftWithShift, RF_PAIR(cell(3, 3).x, cell(3, 3).y));
    form.send(RF_WM_LBUTTONUP, 4, RF_PAIR(cell(3, 3).x, cell(3, 3).y));
    EXPECT_EQ(form.describe(u"rowframe.selected"), "2/3/b/c");
    form.press("Ctrl+C");
    EXPECT_EQ(cvClipboardText(), u"b\t<c>\r\nb\t<c>");
    // The clipboard also holds the cells as an HTML table, where angle brackets in a text have to
    // be escaped or they would be read as a tag.
    EXPECT_THAT(QApplication::clipboard()->mimeData()->html().toStdString(), testing::HasSubstr("<td>&lt;c&gt;</td>"));

    form.click(cell(2, 1));
    form.pressMouse(Form::kWindow, cell(3, 1));
    // A pointer held at y 250 keeps the form scrolling, which takes time, so each round waits 20
    // ms. After 99 rounds, about two seconds, the loop gives up, and a form that does not scroll
    // fails at the last check instead of hanging the test.
    for (int tries = 0; tries < 99 && form.instance->view.lastRow < 12; ++tries) {
        form.moveMouse(Form::kWindow, {40, 250});
        QTest::qWait(20);
    }
    form.releaseMouse(Form::kWindow, {40, 250});
    // The range still starts in row 3, where the button went down, and its end has followed the
    // scrolling.
    EXPECT_THAT(form.describe(u"rowframe.selected"), testing::MatchesRegex("3/1[2-9]/a"));
}

TEST(Dragging, GivesAGridTheOrderThatHostsCanAskFor) {
    Form form(formOf({{"a"}, {"b"}, {"c", "char(9)", R"(visible="0")"}}, kRows, "processing=1"));
    // Only names are given, so the places have to come from the instance. Both functions must
    // agree on each pair.
    const auto compare = [&](const char16_t* left, const char16_t* right) {
        const RFObjectInfo a{.name = left}, b{.name = right};
        EXPECT_EQ(rfSpreadSheetModifyXSort(form.instance, &a, &b), rfSpreadSheetInitSort(form.instance, &a, &b));
        return rfSpreadSheetInitSort(form.instance, &a, &b);
    };
    form.modify(u"c.x=0");
    EXPECT_EQ(compare(u"a", u"b"), -1);
    // c has x 0, to the left of a, yet comes after it because it is hidden.
    EXPECT_EQ(compare(u"c", u"a"), 1);
    // Dragging b in front of a turns their order round.
    form.drag({100, 10}, {10, 10});
    EXPECT_EQ(compare(u"a", u"b"), 1);
    EXPECT_EQ(compare(u"a", u"a"), 0);
}

TEST(Dragging, MovesTheMarginsOfAPreview) {
    Form form(formOf({{"a"}}, "", "print.margin.left=40 print.margin.right=40"));
    form.modify(u"rowframe.print.preview=yes rowframe.print.preview.rulers=yes rowframe.print.preview.zoom=50");
    form.wait();
    const int x = rfPreviewOf(*form.instance)->canvas().margins.left;
    // At a zoom of 50 one pixel on the screen is two units of the page, so 10 pixels along the
    // upper ruler make the margin 40 + 20 = 60.
    form.drag({x, 8}, {x + 10, 8});
    EXPECT_EQ(form.describe(u"rowframe.print.margin.left"), "60");
    EXPECT_EQ(form.events().back(), RF_MARGINS_CHANGED);
    const int top = std::stoi(form.describe(u"rowframe.print.margin.top")),
              y = rfPreviewOf(*form.instance)->canvas().margins.top;
    form.drag({8, y}, {8, y + 15});
    EXPECT_EQ(form.describe(u"rowframe.print.margin.top"), std::to_string(top + 30));
    form.modify(u"rowframe.print.margin.right=-300"); // the place of the edge
    form.wait();
    const int right = rfPreviewOf(*form.instance)->canvas().margins.right;
    form.drag({right, 8}, {right - 10, 8});
    form.wait();
    // Turning the stored margin into pixels may round, hence the tolerance of one.
    EXPECT_NEAR(rfPreviewOf(*form.instance)->canvas().margins.right, right - 10, 1);
    // The earlier drag left the top margin at y + 15. Pulled up to the top of the window, it ends
    // at 0.
    form.drag({8, y + 15}, {8, 0});
    EXPECT_EQ(form.describe(u"rowframe.print.margin.top"), "0");
}

TEST(Hovering, ShowsTheTipAndThePointerOfTheRow) {
    Form form(formOf(
        {{"a"},
         {"b", "char(9)",
          R"(pointer="Cross!" tooltip.enabled="1" tooltip.tip="?~t'is ' + b" tooltip.title="B" tooltip.icon="2")"},
         {"c"}},
        kRows));
    form.moveMouse(Form::kWindow, cell(2, 2));
    const RFTooltipWindow* tip = form.control().mouse().tooltip();
    ASSERT_TRUE(tip);
    // The part of the tip behind `~t` is an expression, worked out for the row under the pointer:
    // row 2 holds e in column b, which gives `is e`.
    EXPECT_EQ(ShrToUtf8(tip->look().text), "is e");
    EXPECT_EQ(tip->look().icon, RFTooltipLook::Icon::warning);
    EXPECT_TRUE(tip->window().isShown());
    EXPECT_EQ(form.widget(Form::kWindow)->cursor().shape(), Qt::CrossCursor);
    // Column a has no tip, so the one of b has to go.
    form.moveMouse(Form::kWindow, cell(2, 1));
    EXPECT_FALSE(form.control().mouse().tooltip());
    form.moveMouse(Form::kWindow, cell(2, 2));
    form.press("Down"); // which may bring another row under it
    EXPECT_FALSE(form.control().mouse().tooltip());
}

TEST(RowMark, MayBeAPictureOfTheHost) {
    Form form(formOf({{"a"}, {"b"}, {"c"}}, kRows));
    uint32_t pixels[4] = {0xFFFF0000, 0xFFFF0000, 0xFFFF0000, 0xFFFF0000};
    // Two pixels of 4 bytes each make the 8 bytes of a line.
    const RFCanvas red{pixels, 2, 2, 8};
    // The place 300, 25 counts from the top of the current row. Row 1 starts at 20, so the mark is
    // found at y 45, and at 65 after the step to row 2, with nothing left at the old place.
    EXPECT_EQ(form.send(RFM_SETROWFOCUSINDICATOR, std::bit_cast<int64_t>(&red), RF_PAIR(300, 25)), 1);
    EXPECT_EQ(form.control().window()->picture().pixel({300, 45}), cvRgb(255, 0, 0));
    form.press("Down");
    EXPECT_EQ(form.control().window()->picture().pixel({300, 45}), kWhite);
    EXPECT_EQ(form.control().window()->picture().pixel({300, 65}), cvRgb(255, 0, 0));
}

// Stands outside the test because the callback captures nothing, and so could not reach a local
// list.
std::vector<int> heardByParent;

TEST(Embedding, AQtHostHearsItsReportGetsTheKeysBackAndTakesItAlong) {
    ScriptedUser user;
    auto host = std::make_unique<QWidget>();
    host->resize(400, 200);
    const RFWindow parent = rfAdoptWindow(RF_QT_WIDGET, uintptr_t(host.get()),
                                          [](RFWindow, uint32_t message, int64_t first, int64_t) -> int64_t {
                                              // The first argument packs two numbers: the id of
                                              // the child in the lower 16 bits, which is the 7
                                              // given to rfCreateWindow below, and the event above
                                              // them.
                                              if (message == RF_WM_COMMAND && (first & 0xFFFF) == 7)
                                                  heardByParent.push_back(int(first >> 16));
                                              return 0;
                                          });
    RFInstance* instance = rfCompile(formOf({{"a"}}, R"(data("a",))").c_str(), nullptr, nullptr);
    const RFWindow window = rfCreateWindow(nullptr, nullptr, RF_VISIBLE | RF_BORDER, 0, 30, 300, 100, parent,
                                           reinterpret_cast<void*>(7), nullptr, instance);
    // Qt passes the focus on in the order in which widgets are made, so this field comes after the
    // report. The host owns it.
    auto* own = new QLineEdit(host.get());
    host->show();
    user.click(ScriptedUser::kWindow, {30, 60});
    // The report has a single item, so Tab finds nothing further inside it and hands the focus to
    // the field, which gets the rest of the text.
    user.type(u"in\tout");
    EXPECT_EQ(own->text().toStdString(), "out");
    EXPECT_THAT(heardByParent, testing::IsSupersetOf({RF_FOCUS_GOT, RF_ITEM_CHANGING, RF_TABBED_OUT, RF_FOCUS_LOST}));
    user.press("Shift+Tab");
    // The caret is still behind ain, so x is added there and does not replace the text.
    user.type(u"x");
    char16_t text[9] = {};
    rfGetCurrentText(window, text, 9);
    EXPECT_EQ(ShrToUtf8(text), "ainx");
    // Destroying the host takes the report's window along, after which its handle leads to no
    // program. The adopted handle of the parent outlives the widget and is given up separately.
    host.reset();
    EXPECT_EQ(rfGetProgram(window), nullptr);
    EXPECT_EQ(rfDestroyWindow(parent), 1);
}

// Tab leads to a new row where Enter does, and never to another card instead of the host's next field.
TEST(Embedding, TabLeavesAReportBehindWhatBelongsToIt) {
    const std::u16string card = formOf({{"a", "char(9)", R"(height="18")"}, {"b", "char(9)", R"(y="30" height="18")"}},
                                       R"(data("a", "1", "b", "2",) )", "", 60);
    const std::u16string grid =
        formOf({{"a"}}, R"(data("a", "b",) )" + button("new", 11, "header", 200), "processing=1");
    // In the grid the first Tab goes to row 2, the second adds row 3 with a null, and the third
    // leaves and takes the untouched row away again. On the card the first Tab goes from a to b,
    // and the second leaves although row 2 is still to come.
    const struct {
        std::u16string definition;
        const char* keys;
        const char* rows;
        bool isOut;
    } cases[] = {
        {grid, "Tab, Tab", "a b null", false},
        {grid, "Tab, Tab, Tab", "a b", true}, // nobody has written there
        {card, "Tab", "a b", false},
        {card, "Tab, Tab", "a b", true},
    };
    for (const auto& [definition, keys, rows, isOut] : cases) {
        ScriptedUser user;
        QWidget host;
        host.resize(400, 200);
        const RFWindow parent = rfAdoptWindow(RF_QT_WIDGET, uintptr_t(&host), nullptr);
        RFInstance* instance = rfCompile(definition.c_str(), nullptr, nullptr);
        const RFWindow window = rfCreateWindowEx(RF_EX_FORM_HABITS, nullptr, nullptr, RF_VISIBLE | RF_VERTICAL_BAR, 0,
                                                 30, 300, 160, parent, nullptr, nullptr, instance);
        // Declared after the host, the field is destroyed first and takes itself off the host,
        // which would otherwise delete an object on the stack.
        QLineEdit next(&host);
        host.show();
        user.click(ScriptedUser::kWindow, {30, 60});
        user.press(keys);
        EXPECT_EQ(next.hasFocus(), isOut) << keys << rows;
        std::string found;
        for (int row = 1; row <= rfRowCount(window, RF_PRIMARY); ++row) {
            char16_t text[9] = {};
            // The return value tells a null, which the text in the buffer alone would not.
            const bool isNull = rfGetItemString(window, row, 1, text, 9, RF_PRIMARY, 0) == RF_NULL;
            found += (row > 1 ? " " : "") + (isNull ? "null" : ShrToUtf8(text));
        }
        EXPECT_EQ(found, rows) << keys;
    }
}

// The row that was selected goes out of sight, and comes back.
TEST(Selection, OneRowIsSelectedAfterAFilterToo) {
    Form form(formOf({{"a"}}, kRows), RF_SELECTS_CURRENT_ROW);
    // Two steps lead to row 3, which holds c and is the one that the filter hides.
    form.press("Down, Down");
    rfSetFilter(form.window, u"a <> 'c'");
    const int64_t current = form.send(RFM_GETROW);
    rfSetFilter(form.window, u"");
    const int64_t selected = form.send(RFM_GETSELECTEDROW, 0, 0);
    EXPECT_EQ(selected, form.send(RFM_GETROW)) << "it was " << current;
    // The search goes on behind the row that was found, and 0 means that no second row is
    // selected.
    EXPECT_EQ(form.send(RFM_GETSELECTEDROW, 0, selected), 0);
}

} // namespace
