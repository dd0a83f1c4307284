// Fields that are read from the right: what lies over the picture, and what is clicked, stands where it is painted.
#include "platform/desktop/clipboard.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/render/paint/items/choice_item.h"
#include "rf/engine/render/row_geometry.h"
#include "tests/rf/editing/form.h"

#include <QApplication>
#include <QLineEdit>

namespace {

// Each entry is the text that is shown, ~t, and the value that is stored: a row that holds "R"
// shows Red.
constexpr const char* kColors = R"(values="Red~tR/Green~tG/Blue~tB/")";

// How much of the item the editor leaves free at its left and its right.
std::pair<int, int> roomBeside(const Form& form) {
    // Only a visible field counts. The item is taken as 80 wide, from cell(1, 1, 0) to cell(1, 1,
    // 80), and what the field does not cover is the room of its button.
    for (const QLineEdit* field : form.widget(Form::kWindow)->findChildren<QLineEdit*>())
        if (field->isVisible())
            return {field->x() - cell(1, 1, 0).x, cell(1, 1, 80).x - field->x() - field->width()};
    // With no visible field both sides answer -1, so a test that expects room at one side fails
    // instead of passing by accident.
    return {-1, -1};
}

// The button has to be at the expected side in three ways: the field leaves room there, leaves
// none at the other side, and a click in that room opens something.
TEST(Directions, ButtonsOpenWhereTheyStand) {
    struct Case {
        FormColumn column;
        const char* row;
        bool isAtLeft;
    };
    const std::string day = R"(editmask.mask="dd.mm.yyyy" editmask.ddcalendar=yes)";
    const std::string typed = "ddlb.allowedit=yes ddlb.useasborder=yes", picked = "ddlb.useasborder=yes";
    const Case cases[] = {
        {{"f", "date", day}, "data(2026-03-14,)", false},
        {{"f", "date", day + " righttoleft=1"}, "data(2026-03-14,)", true},
        {{"f", "char(9)", typed + " righttoleft=1", kColors}, "data(\"R\",)", true},
        {{"f", "char(9)", picked, kColors}, "data(\"R\",)", false},
        {{"f", "char(9)", picked + " righttoleft=1", kColors}, "data(\"R\",)", true},
    };
    for (const auto& [column, row, isAtLeft] : cases) {
        Form form(formOf({column}, row));
        const auto [left, right] = roomBeside(form);
        // More than 10 is the room of a button; less is a mere border.
        EXPECT_EQ(left > 10, isAtLeft) << column.object;
        EXPECT_EQ(right > 10, !isAtLeft) << column.object;
        // Both places lie 5 inside the item, at its left or at its right end, and so on the button
        // and not in the text.
        form.click(cell(1, 1, isAtLeft ? 5 : 75));
        // A list is asked for through the form, while a calendar is found as Qt's active popup.
        // Either will do, since the cases mix both kinds.
        EXPECT_TRUE(form.isListOpen() || QApplication::activePopupWidget()) << column.object;
    }
}

// The bar moves the whole picture, with all that lies over it.
TEST(Directions, ABarAtTheLeftTakesItsRoomFromEverything) {
    // Forty rows are there to overflow the window, because without a scroll bar nothing would be
    // moved.
    std::string rows;
    for (int row = 0; row < 40; ++row)
        rows += "\"R\", null, ";
    Form form(formOf({{"f", "char(9)", "righttoleft=1 ddlb.useasborder=yes", kColors},
                      {"size", "char(1)", "righttoleft=1 radiobuttons.columns=2", R"(values="S~ts/L~tl/")"}},
                     "data(" + rows + ")"),
              RF_RIGHT_TO_LEFT);
    // The window's width less that of its picture is what the bar takes.
    const int bar = form.control().window()->size().width - form.control().window()->pictureSize().width;
    ASSERT_GT(bar, 5);
    // cell() knows nothing of the bar, so the distance at the left holds the bar and then the
    // button.
    EXPECT_GT(roomBeside(form).first, bar + 10);
    // For the same reason the bar's width is added by hand to the places that are clicked.
    form.click({bar + cell(1, 1, 5).x, cell(1, 1).y});
    EXPECT_TRUE(form.isListOpen());
    form.press("Escape");
    form.click({bar + cell(1, 2, 35).x, cell(1, 2).y});
    // The second column starts as null, so "s" can come only from the click.
    EXPECT_EQ(form.item(1, 2), "s");
}

// Its columns begin at the right, and what is edited stays where it is shown.
TEST(Directions, AMirroredTreeReadsFromTheRight) {
    // Mirrored by the tree alone or asked for by the column too, the result must be the same: the
    // two must not cancel each other out.
    for (const std::string own : {"", " righttoleft=1"}) {
        Form form(formOf({{"f", "char(9)", "ddlb.useasborder=yes" + own, kColors},
                          {"size", "char(1)", "radiobuttons.columns=2" + own, R"(values="S~ts/L~tl/")"},
                          {"wide", "char(9)", "x=\"500\""}},
                         "group(level=1 header.height=0 trailer.height=0 by=(\"f\")) tree(type=1 indent=0 "
                         "defaultexpandtolevel=2 rtollayout=yes) data(\"R\", \"s\", \"\",)",
                         "processing=9"),
                  RF_HORIZONTAL_BAR);
        // Rows are counted from 0 here, but columns[1] is the first column and columns[2] the
        // second.
        const CVRect list =
            *rfInstanceGetObjectRect(*form.instance, 0, *form.instance->columns->columns[1].object, false);
        // The column at x=500 makes the picture wide, so the first column, mirrored, stands far
        // from the left edge.
        EXPECT_GT(list.left, 200) << "it begins at its end";
        // Five from the left edge of the item is where a mirrored field has its button.
        form.click({list.left + 5, list.top + 5});
        EXPECT_TRUE(form.isListOpen()) << own;
        EXPECT_EQ(form.control().editor().field().look().alignment, 1);
        form.press("Escape");
        const CVRect boxes =
            *rfInstanceGetObjectRect(*form.instance, 0, *form.instance->columns->columns[2].object, false);
        for (const RFChoice& choice :
             rfLayOutChoices(*form.instance, *form.instance->columns->columns[2].object, 0, boxes))
            EXPECT_GE(choice.box.left, choice.labelRect.right);
    }
}

// What begins at the right does so in a window of any width, and is clicked where it is seen.
TEST(Directions, AReportFromTheRightBeginsAtTheRightEdge) {
    // At 100 the columns lie close together; at 2000 the first one is seen only if the report
    // starts scrolled to its far end.
    for (const std::string x : {"100", "2000"}) {
        Form form(formOf({{"first", "char(9)", "x=\"" + x + "\" righttoleft=1"}, {"last", "char(9)", "x=\"2\""}},
                         "data(\"שלום\", \"b\",)"),
                  RF_HORIZONTAL_BAR);
        const int edge = form.control().window()->pictureSize().width;
        // The focus is put into the other column first, so that only the click can bring it to
        // column 1.
        rfSetCurrentRowCol(form.window, 1, 2);
        form.click({edge - 40, cell(1, 1).y});
        EXPECT_EQ(form.currentColumn(), 1) << x;
    }
}

// People type and paste as they read: the first column is the one at the right.
TEST(Directions, AGridFromTheRightIsWalkedAndFilledFromTheRight) {
    for (const char16_t* pasted : {u"", u"1\t2\t3"}) {
        // Neither the style nor a property asks for right to left. Column a stands furthest right,
        // at 166, and c at 2.
        Form form(formOf({{"a", "long", "x=\"166\""}, {"b", "long", "x=\"84\""}, {"c", "long", "x=\"2\""}},
                         "text(band=header text=\"الاسم\" x=\"166\" y=\"1\" width=\"80\" height=\"18\") "
                         "data(null, null, null,)",
                         "processing=1"),
                  0, RF_EX_FORM_HABITS);
        EXPECT_EQ(form.currentColumn(), 1);
        cvSetClipboardText(pasted);
        *pasted ? form.press("Ctrl+V") : form.type(u"1\t2\t3\t");
        // The data is told in the order a, b, c. Walking from the left would give 3, 2, 1 instead.
        EXPECT_EQ(form.describe(u"rowframe.data"), "1\t2\t3");
        EXPECT_THAT(form.messages, testing::IsEmpty());
    }
}

// Unlike the buttons that open something, those for spinning keep their side although righttoleft
// is set.
TEST(Directions, SpinningStaysAtTheRight) {
    Form form(formOf({{"n", "long", R"(editmask.mask="##0" editmask.spin=yes righttoleft=1)"}}, "data(7,)"));
    EXPECT_GT(roomBeside(form).second, 10);
    form.click(cell(1, 1, 75));
    EXPECT_NE(form.edited(), "7");
}

} // namespace
