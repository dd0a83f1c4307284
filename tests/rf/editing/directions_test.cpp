// Fields that are read from the right: what lies over the picture, and what is clicked, stands where it is painted.
#include "tests/rf/editing/form.h"

#include <QApplication>
#include <QLineEdit>

namespace {

constexpr const char* kColors = R"(values="Red~tR/Green~tG/Blue~tB/")";

// How much of the item the editor leaves free at its left and its right.
std::pair<int, int> roomBeside(const Form& form) {
    for (const QLineEdit* field : form.widget(Form::kWindow)->findChildren<QLineEdit*>())
        if (field->isVisible())
            return {field->x() - cell(1, 1, 0).x, cell(1, 1, 80).x - field->x() - field->width()};
    return {-1, -1};
}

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
        EXPECT_EQ(left > 10, isAtLeft) << column.object;
        EXPECT_EQ(right > 10, !isAtLeft) << column.object;
        form.click(cell(1, 1, isAtLeft ? 5 : 75));
        EXPECT_TRUE(form.isListOpen() || QApplication::activePopupWidget()) << column.object;
    }
}

// The bar moves the whole picture, with all that lies over it.
TEST(Directions, ABarAtTheLeftTakesItsRoomFromEverything) {
    std::string rows;
    for (int row = 0; row < 40; ++row)
        rows += "\"R\", null, ";
    Form form(formOf({{"f", "char(9)", "righttoleft=1 ddlb.useasborder=yes", kColors},
                      {"size", "char(1)", "righttoleft=1 radiobuttons.columns=2", R"(values="S~ts/L~tl/")"}},
                     "data(" + rows + ")"),
              RF_RIGHT_TO_LEFT);
    const int bar = form.control().window()->size().width - form.control().window()->pictureSize().width;
    ASSERT_GT(bar, 5);
    EXPECT_GT(roomBeside(form).first, bar + 10);
    form.click({bar + cell(1, 1, 5).x, cell(1, 1).y});
    EXPECT_TRUE(form.isListOpen());
    form.press("Escape");
    form.click({bar + cell(1, 2, 35).x, cell(1, 2).y});
    EXPECT_EQ(form.item(1, 2), "s");
}

TEST(Directions, SpinningStaysAtTheRight) {
    Form form(formOf({{"n", "long", R"(editmask.mask="##0" editmask.spin=yes righttoleft=1)"}}, "data(7,)"));
    EXPECT_GT(roomBeside(form).second, 10);
    form.click(cell(1, 1, 75));
    EXPECT_NE(form.edited(), "7");
}

} // namespace
