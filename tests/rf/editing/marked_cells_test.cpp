// Marked cells of a grid: what is seen of them is copied, filled, emptied and deleted.
#include "platform/clipboard.h"
#include "tests/rf/editing/form.h"

namespace {

TEST(MarkedCells, TakeCopiesAndLetters) {
    const std::string delete_ = button("delete", 10, "header", 180);
    struct {
        const char* keys;
        const char16_t* copied;
        const char* rows;
    } const cases[] = {
        {"Shift+Down, Shift+Down, Ctrl+V", u"x", "x\t1\r\nx\t2\r\nx\t3\r\nd\t4"},
        {"Shift+Down, Shift+Down, Shift+Down, Ctrl+V", u"x\ny", "x\t1\r\ny\t2\r\nx\t3\r\ny\t4"},
        {"Shift+Down, Shift+Down, Ctrl+V", u"x\ny", "x\t1\r\ny\t2\r\nc\t3\r\nd\t4"}, // which does not fit in
        {"Shift+Down, Ctrl+X, Escape, Down, Down, Ctrl+V", u"", "\t1\r\n\t2\r\na\t3\r\nb\t4"},
    };
    for (const auto& [keys, copied, rows] : cases) {
        Form form(formOf({{"a"}, {"n", "long"}}, R"(data("a", 1, "b", 2, "c", 3, "d", 4,) )" + delete_, "processing=1"),
                  0, RF_EX_FORM_HABITS);
        cvSetClipboardText(copied);
        form.press(keys);
        EXPECT_EQ(form.describe(u"rowframe.data"), rows) << keys;
    }
}

TEST(MarkedCells, AreWhatIsSeen) {
    Form form(formOf({{"pay", "char(1)", "ddlb.limit=0", R"(values="Post~tP/Cash~tC/")"}}, R"(data("P", "C", "P",))",
                     "processing=1"),
              0, RF_EX_FORM_HABITS);
    form.press("Shift+Down, Ctrl+C");
    EXPECT_EQ(cvClipboardText(), u"Post\r\nCash");
    form.press("Escape, Down, Ctrl+V");
    EXPECT_EQ(form.rows(), "P P C");
}

TEST(MarkedCells, GrowByOneWithEachKeyAndStayInView) {
    std::string rows;
    for (int row = 0; row < 60; ++row)
        rows += "\"r\",";
    Form form(formOf({{"a"}}, "data(" + rows + ")", "processing=1"), 0, RF_EX_FORM_HABITS);
    for (int press = 0; press < 40; ++press)
        form.press("Shift+Down");
    EXPECT_EQ(form.describe(u"rowframe.selected"), "1/41/a");
    EXPECT_GE(std::stoi(form.describe(u"rowframe.lastrowonpage")), 41);
    form.type(u"x\t");
    EXPECT_EQ(form.item(1, 1), "x");
}

TEST(MarkedCells, AreDeletedByAClickOnTheButtonAsByItsKey) {
    Form form(formOf({{"a"}}, R"(data("a", "b", "c",) )" + button("delete", 10, "header", 180), "processing=1"), 0,
              RF_EX_FORM_HABITS);
    form.press("Shift+Down");
    form.inNextMessageBox([&] { form.press("Alt+D"); });
    form.click({200, 10});
    EXPECT_EQ(form.rows(), "c");
}

TEST(MarkedCells, AClickBesideAGridIsMeantForNoCell) {
    for (const CVPoint place : {CVPoint{300, 30}, {300, 150}, {30, 150}}) {
        Form form(formOf({{"a"}, {"b"}}, R"(data("1", "2", "3", "4",))", "processing=1"), 0, RF_EX_FORM_HABITS);
        form.type(u"x");
        form.click(place);
        form.type(u"lost");
        EXPECT_EQ(form.describe(u"rowframe.data"), "x\t2\r\n3\t4") << place.x << " " << place.y;
    }
}

TEST(MarkedCells, OfAColumnTakeLettersThere) {
    Form form(formOf({{"a"}, {"b"}}, R"(text(name=b_t band=header text="b" x="84" y="1" width="80" height="18")
                                        data("1", "2", "3", "4",))",
                     "processing=1 grid.columnmove=yes"),
              0, RF_EX_FORM_HABITS);
    rfSendMessage(form.window, RF_WM_LBUTTONDOWN, 8, RF_PAIR(110, 10)); // with Ctrl
    rfSendMessage(form.window, RF_WM_LBUTTONUP, 8, RF_PAIR(110, 10));
    EXPECT_EQ(form.describe(u"rowframe.selected"), "1/2/b");
    form.type(u"x\t");
    EXPECT_EQ(form.describe(u"rowframe.data"), "1\tx\r\n3\t4");
}

} // namespace
