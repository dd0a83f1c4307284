// What the host hears of keys and clicks, in which order, and what its answers do.
#include "include/rowframe/files.h"
#include "rf/engine/report/rowframe.h"
#include "tests/rf/editing/form.h"

#include <QApplication>
#include <QLineEdit>
#include <QMenu>
#include <QtTest/qtestmouse.h>

namespace {

// Columns 1 to 4 are a number, a check box, a list and a date that spins. Both rows start alike
// but for the number, and the rule allows numbers below 100, so 7 passes and 700 is refused.
const std::u16string kItems = formOf({{"n", "long", "", R"(validation="long(gettext()) < 100")"},
                                      {"box", "char(1)", R"(checkbox.text="" checkbox.on="Y" checkbox.off="N")"},
                                      {"list", "char(1)", "ddlb.limit=0", R"(values="One~t1/Two~t2/")"},
                                      {"day", "date", R"(editmask.mask="dd.mm.yyyy" editmask.spin=yes)"}},
                                     R"(data(1, "N", "1", 2026-01-31, 2, "N", "1", 2026-01-31,))");

TEST(Events, ComeInOrderForEveryStyle) {
    using Heard = std::vector<int>;
    Form form(kItems);
    form.type(u"5");
    // Empties the record, so that the next comparison sees nothing of the typing.
    form.events();
    form.press("Return");
    // The typed text is judged before the row is left; otherwise a refusal could no longer hold
    // the user there.
    EXPECT_EQ(form.events(), (Heard{RF_KEY_PRESSED, RF_ENTER_PRESSED, RF_ITEM_CHANGING, RF_ROW_FOCUS_CHANGING,
                                    RF_ROW_FOCUS_CHANGED, RF_ITEM_FOCUS_CHANGED}));
    form.type(u"6");
    form.events();
    form.click(cell(1, 2));
    // There are two changes in one click: the first RF_ITEM_CHANGING is for the 6 left behind in
    // row 2, the second for the box that the click itself switches.
    EXPECT_EQ(form.events(), (Heard{RF_CLICKED, RF_ITEM_CHANGING, RF_ROW_FOCUS_CHANGING, RF_ROW_FOCUS_CHANGED,
                                    RF_ITEM_FOCUS_CHANGED, RF_ITEM_CHANGING, RF_MOUSE_RELEASED}));
    form.click(cell(1, 3));
    // Nothing is left to store here, as the box took its value at once.
    EXPECT_EQ(form.events(), (Heard{RF_CLICKED, RF_ITEM_FOCUS_CHANGED, RF_DROP_DOWN_OPENING, RF_MOUSE_RELEASED}));
    form.press("Down");
    // In the open list Down moves from One to Two and is told as a change, not as a key.
    EXPECT_EQ(form.events(), Heard{RF_ITEM_CHANGING});
    form.press("Tab, Up");
    // The key that is told is Tab. Up spins the date and is heard as edited text.
    EXPECT_EQ(form.events(), (Heard{RF_KEY_PRESSED, RF_ITEM_FOCUS_CHANGED, RF_TEXT_EDITED}));
    form.press("Escape, Tab");
    // Escape takes the spun date back, so Tab finds nothing to store, and the date below is still
    // the 31st.
    EXPECT_THAT(form.events(), testing::Not(testing::Contains(RF_ITEM_CHANGING)));
    EXPECT_EQ(form.describe(u"rowframe.data"), "5\tY\t2\t2026-01-31\r\n6\tN\t1\t2026-01-31");
}

// It would hold what stood there before, while people see what they typed.
TEST(Events, NoFileIsWrittenBesideARefusedText) {
    const std::filesystem::path file = std::filesystem::path(testing::TempDir()) / "rowframe_refused";
    Form form(kItems);
    form.answers[RF_ITEM_REFUSED] = 1; // without a word
    // The rule refuses 700, and saving has to judge the typed text first.
    form.type(u"700");
    for (const int type : {RF_SAVE_TEXT, RF_SAVE_CSV, RF_SAVE_SQL, RF_SAVE_XLSX, RF_SAVE_PDF, RF_SAVE_HTML_PAGE,
                           RF_SAVE_XML, RF_SAVE_REPORT}) {
        // The refusal must stop every one of these formats, not just the first that is tried.
        EXPECT_EQ(rfSaveAs(form.window, file.u16string().c_str(), type, RF_UTF8), RF_FAILED) << type;
        EXPECT_FALSE(std::filesystem::exists(file)) << type;
    }
    // Eight failed attempts have not taken the text away from the user.
    EXPECT_EQ(form.edited(), "700");
}

TEST(Events, AnswersDecideAboutATypedText) {
    struct Case {
        const char16_t* typed;
        // What the host answers to RF_ITEM_CHANGING and to RF_ITEM_REFUSED.
        int changing, refused;
        const char* stored;
        // The row where the focus ends: 1 if the user was held back, 2 if the move went through.
        int row;
        size_t boxes;
    };
    // As the rows show, changing 1 refuses, and 2 drops the text but lets the user go. After a
    // refusal, refused 0 shows a message and stays, 1 stays silently, 2 stores the text all the
    // same, so that 700 gets in, and 3 restores the old value and moves on.
    for (const Case& c : {Case{u"7", 0, 0, "7", 2, 0},
                          {u"7", 1, 0, "1", 1, 1},
                          {u"7", 1, 1, "1", 1, 0},
                          {u"7", 1, 3, "1", 2, 0},
                          {u"7", 2, 0, "1", 2, 0},
                          {u"700", 0, 0, "1", 1, 1},
                          {u"700", 0, 1, "1", 1, 0},
                          {u"700", 0, 2, "700", 2, 0},
                          {u"700", 0, 3, "1", 2, 0},
                          {u"NULL!", 0, 0, "null", 2, 0}}) {
        for (const bool byMouse : {false, true}) {
            Form form(kItems);
            form.answers = {{RF_ITEM_CHANGING, c.changing}, {RF_ITEM_REFUSED, c.refused}};
            form.type(c.typed);
            // Both ways lead from row 1 to row 2, so the same row is expected of either.
            byMouse ? form.click(cell(2, 1)) : form.press("Down");
            EXPECT_EQ(std::tuple(form.item(1, 1), form.currentRow(), form.messages.size()),
                      std::tuple(c.stored, c.row, c.boxes))
                << ShrToUtf8(c.typed) << c.changing << c.refused << byMouse;
        }
    }
}

TEST(Events, ARefusedRowOrListTakesNoClick) {
    Form form(kItems);
    form.answers = {{RF_ROW_FOCUS_CHANGING, 1}, {RF_DROP_DOWN_OPENING, 1}};
    form.click(cell(2, 2));
    form.doubleClick(Form::kWindow, cell(2, 2));
    // Neither the click nor the double click may switch a box, in the row that was refused or in
    // the one that keeps the focus.
    EXPECT_EQ(form.item(1, 2) + form.item(2, 2), "NN");
    // This stays in row 1, so only the answer about the list is at work, first for the mouse and
    // then for F4.
    form.click(cell(1, 3));
    form.press("F4");
    EXPECT_FALSE(form.isListOpen());
}

TEST(Events, TheEditorsMenuComesAfterTheRightButtonUnlessTheHostHasItsOwn) {
    // 0 stands for the pass in which neither of the two events is answered, the only one that
    // shows the menu.
    for (const int answered : {0, int(RF_RIGHT_PRESSED), int(RF_RIGHT_RELEASED)}) {
        Form form(kItems);
        form.answers[answered] = 1;
        // Sent to the window handle and not to the widget, the click takes Qt's own way through
        // the window, where the event for a context menu is made as well.
        QTest::mouseClick(form.widget(Form::kWindow)->windowHandle(), Qt::RightButton, {}, {30, 30});
        form.wait();
        EXPECT_THAT(form.events(), ElementsAre(RF_RIGHT_PRESSED, RF_RIGHT_RELEASED));
        auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        EXPECT_EQ(menu != nullptr, answered == 0);
        // A menu left open would take the input of the next pass.
        if (menu)
            menu->close();
    }
}

TEST(Events, AKeyThatIsSentToTheEditorWorksWithOrWithoutThem) {
    Form form(kItems);
    form.type(u"456");
    form.events();
    // The cursor goes from the end of 456 to before the 6, and the host hears of the key.
    form.toEditor(RF_WM_KEYDOWN, int(CVKey::left));
    // A quiet key does its work without RF_KEY_PRESSED: this one removes the 5 and leaves 46, and
    // the quiet Tab below stores it. What they cause is still told.
    form.toEditor(RF_EM_QUIETKEY, int(CVKey::back));
    form.toEditor(RF_EM_QUIETKEY, int(CVKey::tab));
    EXPECT_THAT(form.events(), ElementsAre(RF_KEY_PRESSED, RF_TEXT_EDITED, RF_ITEM_CHANGING, RF_ITEM_FOCUS_CHANGED));
    EXPECT_EQ(form.item(1, 1), "46");
}

TEST(Events, ADataStoreLetsItsWindowTellOfAMissingValue) {
    const std::u16string definition = formOf({{"a", "char(9)", "edit.required=yes"}}, "data(null,)");
    Form form(definition);
    // The store holds the report, but what has to be shown to a user appears at the form that
    // shares its data.
    HostedReport store(definition);
    ASSERT_EQ(form.instance->report->ShareData(*store.instance), 0);
    // Nobody has typed anything; the null in the required column is enough to fail.
    EXPECT_EQ(store.send(RFM_ACCEPTTEXT), RF_FAILED);
    EXPECT_THAT(form.events(), testing::Contains(RF_ITEM_REFUSED));
    EXPECT_THAT(form.messages, ElementsAre("Value required for this item."));
}

TEST(Focus, GoesThroughObjectsOfAllKindsButNoColumnOutsideTheRows) {
    Form form(formOf(
        {{"a"}, {"b", "char(9)", "band=header"}},
        R"(data("a", "b",) )" + button("first", 0, "header", 200, "tabsequence=5") +
            R"(graph(name=chart band=foreground x="0" y="90" width="99" height="99" tabsequence=30 category="a" values="1")
                            graph(name=off band=foreground x="99" y="90" width="99" height="99" tabsequence=40 enabled="0"))"));
    const auto focused = [&] { return ShrToUtf8(form.control().scrolling().currentObject()->name); };
    std::string way = focused();
    for (int step = 0; step < 3; ++step)
        form.press("Tab"), way += " " + focused();
    // The button has the lowest tabsequence. Column b is passed over because it stands in the
    // header, and the graph "off" because it is disabled, so the last Tab stays on the chart.
    EXPECT_EQ(way, "first a chart chart");
    // Leaves the chart first, so that the click on it has something to change.
    form.click(cell(1, 1));
    form.click({50, 140});
    EXPECT_EQ(focused(), "chart");
}

// It stands outside the test because the callback captures nothing and can reach only what has
// static storage.
std::vector<uint32_t> heardByHost;

TEST(Focus, TheHostHearsWhenAClickTakesItAndAPassiveReportTakesNone) {
    for (const uint32_t style : {uint32_t(RF_PASSIVE), 0u}) {
        ScriptedUser user;
        QWidget host;
        host.resize(400, 200);
        auto* own = new QLineEdit(&host);
        const RFWindow parent =
            rfAdoptWindow(RF_QT_WIDGET, uintptr_t(&host), [](RFWindow, uint32_t message, int64_t, int64_t) -> int64_t {
                return heardByHost.push_back(message), 0;
            });
        rfCreateWindow(nullptr, nullptr, RF_VISIBLE | style, 0, 40, 400, 100, parent, nullptr, nullptr,
                       rfCompile(kItems.c_str(), nullptr, nullptr));
        host.show();
        own->setFocus();
        // Forgets what came of showing the window and setting the focus; from here on only the
        // clicks count.
        heardByHost.clear();
        user.click(ScriptedUser::kWindow, {30, 70});
        user.click(ScriptedUser::kWindow, {30, 90});
        EXPECT_EQ(own->hasFocus(), style != 0);
        // There are two clicks but one message, as the second finds the focus already in the
        // report. A passive report sends none.
        EXPECT_EQ(std::ranges::count(heardByHost, RFM_FOCUSLEAVING), style ? 0 : 1);
        rfDestroyWindow(parent);
    }
}

// The parent ends in every event of a session in turn, and in its message box.
TEST(Events, TheParentMayEndInAnyOfThem) {
    // Static, because the callbacks are plain functions without captures.
    static std::unique_ptr<QWidget> host;
    static int left;
    // With three events in the session, passes 1 to 3 each end at one of them and leave the
    // counter at 0 or below. Pass 4 has one left over, goes on to the message box, and is the
    // last.
    for (int when = 1; when == 1 || left <= 0; ++when) {
        ScriptedUser user;
        host = std::make_unique<QWidget>();
        host->resize(400, 200);
        left = when;
        const RFWindow parent = rfAdoptWindow(RF_QT_WIDGET, uintptr_t(host.get()),
                                              [](RFWindow window, uint32_t message, int64_t, int64_t) -> int64_t {
                                                  // The counter goes on below 0 after the end, so the
                                                  // parent is destroyed once at most.
                                                  if (message == RF_WM_COMMAND && --left == 0)
                                                      rfDestroyWindow(window);
                                                  return 0;
                                              });
        const RFWindow window = rfCreateWindow(nullptr, nullptr, RF_VISIBLE, 0, 0, 400, 200, parent, nullptr, nullptr,
                                               rfCompile(kItems.c_str(), nullptr, nullptr));
        host->show();
        for (const int column : {1, 2, 3, 4, 1})
            user.click(ScriptedUser::kWindow, cell(1, column, 75)), user.press("Down");
        if (left > 0) {
            // Set so high that no further event can end the parent: in this part the message box
            // has to do it. It also stops the loop.
            left = INT32_MAX;
            // Prepared before the typing, because 999 breaks the rule and opens the box while
            // type() is still running.
            user.inNextMessageBox([&] { host.reset(); });
            user.type(u"999\t");
        }
        EXPECT_EQ(rfGetProgram(window), nullptr) << when;
        rfDestroyWindow(parent);
        host.reset();
    }
}

} // namespace
