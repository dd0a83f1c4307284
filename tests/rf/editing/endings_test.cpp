// A host may end the report in any event of a user's work. Most faults show under the sanitizers only; the events of
// functions are tried in tests/rf/host/mischief_test.cpp.
#include "rf/output/preview/preview.h"
#include "tests/rf/editing/form.h"

#include <QWidget>

#include <set>

namespace {

// A session that can be repeated: play has no state of its own, so it runs the same way on a fresh
// form, once to listen and then once for each kind of event heard.
struct Work {
    std::u16string definition;
    void (*play)(Form&);
    uint32_t style = 0;
};

// The second column holds 1, 1, 2, 2, which gives the tree below two groups of two rows.
const std::string kFourRows = R"(data("a", "1", "b", "1", "c", "2", "d", "2",))";

void editItems(Form& form) {
    // The line feed stores the 5 and goes on to row 2.
    form.type(u"5\n");
    // From row 2 the first Up reaches row 1 and the second leaves at the top; Shift+Tab leaves
    // backwards from the first item; of the four Downs three reach row 4 and the last leaves at
    // the bottom.
    form.press("Up, Up, Shift+Tab, Down, Down, Down, Down");
    form.doubleClick(Form::kWindow, cell(1, 2));
    // This is on the button "go", which stands at 230 in the header.
    form.click({250, 10});
    form.press("F4, Down, Escape, Ctrl+End, Tab, Tab");
    for (const uint32_t message : {RF_WM_RBUTTONDOWN, RF_WM_RBUTTONUP, RF_WM_RBUTTONDBLCLK})
        form.send(message, 0, RF_PAIR(30, 30));
}

void changeGrid(Form& form) {
    form.press("Alt+Right, Alt+Shift+Right");
    // The first drag pulls the edge between the two headings, the second carries the second
    // heading to the place of the first.
    form.drag({82, 10}, {95, 10});
    form.drag({100, 10}, {10, 10});
}

void dragMargin(Form& form) {
    form.modify(u"rowframe.print.preview=yes rowframe.print.preview.rulers=yes rowframe.print.preview.zoom=50");
    form.wait();
    // The host may have ended the report by now, and then form.instance must not be touched. The
    // drag still happens, at a place that no longer matters.
    const int x = rfGetProgram(form.window) ? rfPreviewOf(*form.instance)->canvas().margins.left : 0;
    form.drag({x, 8}, {x + 10, 8});
}

// The same spot is clicked twice, so that the node is switched and switched back, and the events
// of both directions are heard.
void walkThroughTree(Form& form) {
    form.click({16, 30});
    form.click({90, 50});
    form.press("Down");
    form.click({16, 30});
}

// Together these sessions have to raise all the events listed at the end of the test. Whoever
// changes a definition or a place to click may lose one of them there.
const Work kWorks[] = {
    {formOf({{"a"}, {"list", "char(1)", "ddlb.limit=0", R"(values="One~t1/Two~t2/")"}},
            kFourRows + button("go", 0, "header", 230)),
     editItems},
    {formOf({{"a"}, {"b"}}, kFourRows, "processing=1"), changeGrid},
    {formOf({{"a"}, {"b"}}, kFourRows, "print.margin.left=40 print.margin.right=40"), dragMargin},
    {formOf({{"a"}, {"b"}},
            R"x(group(level=1 header.height=20 trailer.height=0 by=("b"))
                tree(type=1 indent=20 selectnodebymouse=yes)
                compute(band=header.1 expression="b" x="40" y="0" width="90" height="18") )x" +
                kFourRows,
            "processing=8"),
     walkThroughTree},
    {formOf({{"note", "char(50)", "richedit.autoselect=no"}, {"b"}},
            R"(data("{\rtf1 some words that nearly fill it}", "b"))", {}, 60),
     [](Form& form) { form.type(u"x\t"); }},
    {formOf({{"a"}, {"b"}}, kFourRows), [](Form& form) { form.press("Down"); }, RF_SELECTS_CURRENT_ROW},
    {formOf({{"a"}, {"b"}}, kFourRows + R"(graph(name=chart band=foreground x="0" y="90" width="99" height="99"
                                               category="a" values="1"))"),
     [](Form& form) {
         form.modify(u"chart.title='again'");
         form.wait();
     }},
};

// Each session runs once undisturbed to learn which events it raises. Then it runs anew for each
// of them, and the host frees the report the first time that event comes.
TEST(Events, OfAllKindsMayEndTheReport) {
    std::set<int> ended;
    for (const Work& work : kWorks) {
        std::set<int> heard;
        {
            // The block closes this form before the next ones open.
            Form form(work.definition, work.style);
            work.play(form);
            heard.insert(form.heard.begin(), form.heard.end());
        }
        for (const int wanted : heard) {
            Form form(work.definition, work.style);
            QWidget* const window = form.widget(Form::kWindow);
            QWidget behind; // gets what users do once the report has gone
            behind.resize(400, 200);
            behind.show();
            // The window has to come back in front of the one just shown behind it, or the session
            // would not reach it.
            window->activateWindow();
            form.wait();
            bool hasEnded = false;
            form.during = [&](int event, const int64_t*) {
                // Asked before the report is freed, so the event that ends it passes, and whatever
                // is still told afterwards fails.
                EXPECT_FALSE(hasEnded) << event << " follows " << wanted;
                if (event == wanted) {
                    hasEnded = true;
                    // The free is made from inside the report's own event and must succeed there;
                    // play goes on all the same.
                    EXPECT_EQ(rfFree(form.instance), 1);
                }
            };
            work.play(form);
            // What was still queued when the report ended runs now, and must do so without it.
            form.wait();
            EXPECT_EQ(rfGetProgram(form.window), nullptr) << wanted;
            ended.insert(wanted);
        }
    }
    // An event that no session raises would be left untried without a sign, so the events tried
    // are compared with those wanted.
    EXPECT_THAT(ended, testing::IsSupersetOf(
                           {RF_DOUBLE_CLICKED,   RF_CLICKED,         RF_RIGHT_DOUBLE_CLICKED, RF_SELECTION_MOVED,
                            RF_TABBED_OUT,       RF_TABBED_BACK_OUT, RF_MOVED_UP_OUT,         RF_MOVED_DOWN_OUT,
                            RF_ENTER_PRESSED,    RF_MOUSE_MOVED,     RF_MOUSE_RELEASED,       RF_RIGHT_PRESSED,
                            RF_RIGHT_RELEASED,   RF_TEXT_EDITED,     RF_DROP_DOWN_OPENING,    RF_GRAPH_MADE,
                            RF_MARGINS_CHANGED,  RF_BUTTON_CLICKING, RF_BUTTON_CLICKED,       RF_OBJECT_DRAGGED,
                            RF_COLUMN_RESIZED,   RF_NODE_EXPANDING,  RF_NODE_COLLAPSING,      RF_NODE_EXPANDED,
                            RF_NODE_COLLAPSED,   RF_NODE_SELECTING,  RF_NODE_SELECTED,        RF_RICH_TEXT_FULL,
                            RF_RICH_TEXT_EDITED, RF_DROP_DOWN_CLOSED}));
}

} // namespace
