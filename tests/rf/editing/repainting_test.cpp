// A changed value that moves nothing costs no new layout, and still shows wherever it counts.
#include "include/rowframe/graph.h"
#include "tests/rf/editing/form.h"

#include <QApplication>
#include <QImage>
#include <QWidget>

#include <ranges>

namespace {

// Checks that a window which repaints only what a change touched looks the same as one painted
// anew. Most tests grab the window after a change, call invalidateAll, grab it again and compare
// the two pictures. The order matters, since the first grab must be taken before everything is
// marked for painting, or a forgotten part would go unnoticed. Other tests look at single pixels
// or at isLayoutStale, which tells whether a change asks for a new layout. textOver supplies a
// computed field to the right of the columns, in whichever band is wanted.
std::string textOver(const char* band, const char* attributes) {
    return std::string("compute(name=other band=") + band +
           R"( x="170" y="1" width="120" height="18" font.height="-9" )" + attributes + ") ";
}

TEST(Repainting, ShowsAChangedValueWhereverItCounts) {
    constexpr const char* kRows = R"(data(5, "x", 5, "x", 5, "y", 6, "y",))";
    // Each reader depends on n in another way: in its own row, from a neighbouring row, through a
    // total, a colour, the state of the row, a chart, the length of a line or the hiding of
    // repeated values. With n[-1], for instance, a change in row 1 must repaint row 2.
    for (const std::string& reader : {
             textOver("detail", R"x(expression="n * 2")x"),
             textOver("detail", R"x(expression="n[-1]")x"),
             textOver("detail", R"x(expression="cumulativesum(n for all)")x"),
             textOver("detail", R"x(expression="1" color="0~tif(n > 5, 255, 0)")x"),
             textOver("detail", R"x(expression="if(isrowmodified(), 'new', 'old')")x"),
             textOver("header", R"x(expression="sum(n for all)")x"),
             textOver("header", R"x(expression="n")x"),
             textOver("footer", R"x(expression="max(n for page)")x"),
             textOver("summary", R"x(expression="avg(n for all)")x"),
             textOver("background", R"x(expression="n")x"),
             textOver("detail", R"x(expression="describe('evaluate(~'n~', 1)')")x"),
             std::string(R"x(graph(name=g band=foreground x="170" y="0" width="200" height="150" graphtype="7"
                            category="s" values="sum(n for graph)"))x"),
             std::string(R"x(line(band=detail x1="170" y1="2" x2="0~tn * 40" y2="2" pen.width="3"))x"),
             std::string(R"x(sparse(names="n"))x"),
         }) {
        // Zoom, preview, grid and split panes place the same field elsewhere in the window, or in
        // two panes, so the area to repaint has to follow.
        for (const auto& [settings, request] : {std::pair{"", u""},
                                                {"processing=1", u""},
                                                {"", u"rowframe.zoom=150"},
                                                {"", u"rowframe.print.preview=yes"},
                                                {"", u"rowframe.horizontalscrollsplit=100"}}) {
            Form form(formOf({{"n", "long"}, {"s"}}, reader + kRows, settings), RF_HORIZONTAL_BAR | RF_SPLIT_PANES);
            EXPECT_EQ(form.modify(request), "");
            const auto shown = [&] { return form.widget(Form::kWindow)->grab().toImage(); };
            // The first grab lays out and paints the window, so that the changes below start from
            // a finished picture.
            shown();
            // From 5, 5, 5, 6 the column becomes 9, 5, 5, 6, then 9, 5, 6, 6, then 9, 9, 6, 6 and
            // at last 5, 9, 6, 6. Repeats come and go, so with sparse a row also changes its look
            // when only the one above it was set.
            for (const auto& [row, value] : {std::pair{1, 9}, {3, 6}, {2, 9}, {1, 5}}) {
                EXPECT_EQ(rfSetItemLong(form.window, row, 1, &value), 0);
                // Checked before the next grab, as painting could bring a stale layout up to date
                // and hide it.
                EXPECT_FALSE(form.instance->isLayoutStale);
                const QImage changed = shown();
                form.control().window()->invalidateAll();
                EXPECT_TRUE(changed == shown()) << reader << settings << ShrToUtf8(request) << row;
            }
        }
    }
}

TEST(Repainting, ShowsAChangedChartAndWhatNamesAChangedField) {
    // The first field reads twice, which reads n, so a new expression for twice must repaint both
    // of them.
    Form form(formOf({{"n", "long"}, {"s"}}, textOver("detail", R"x(expression="twice + 1")x") + R"x(
        compute(name=twice band=detail expression="n * 2" x="300" y="1" width="50" height="18")
        graph(name=g band=foreground x="170" y="60" width="200" height="150" graphtype="7" category="s"
            values="sum(n for graph)") data(5, "x", 6, "y",))x"));
    const auto shown = [&] { return form.widget(Form::kWindow)->grab().toImage(); };
    const auto chart = [&] { return RFGraph(form.send(RFM_GETGRAPH, 0, int64_t(u"g"))); };
    // The changes add up in one form, each starting from the picture the last one left.
    for (const auto& change : std::initializer_list<std::function<void()>>{
             [&] { form.modify(u"twice.expression='n * 3'"); }, [&] { ZIV_SetGraphType(chart(), ZIV_PIE); },
             [&] { ZIV_SetItemColor(chart(), 1, 1, 0x123456); }}) {
        const QImage before = shown();
        change();
        const QImage changed = shown();
        // Without this, a change that showed nowhere would pass the comparison below.
        EXPECT_FALSE(changed == before);
        form.control().window()->invalidateAll();
        EXPECT_TRUE(changed == shown());
    }
}

TEST(Repainting, AnEmptiedTextLeavesNothingBehind) {
    // With "x" only the first column can make the row tall; the longer text keeps the row high
    // even when the first column is emptied.
    for (const char* kept : {"x", "two lines of this very narrow column"}) {
        Form form(formOf({{"a", "char(200)", "height.autosize=yes"}, {"b", "char(200)", "height.autosize=yes"}},
                         std::string(R"(data("something that is much longer", ")") + kept + R"(",))"));
        form.modify(u"rowframe.detail.height.autosize=yes");
        const auto shown = [&] { return form.widget(Form::kWindow)->grab().toImage(); };
        // Moves the cursor to the second column, so that the changed text is painted as a plain
        // field and not by an editor.
        form.press("Tab");
        // The empty text comes second: it has nothing to draw itself, but "short" must still be
        // wiped away.
        for (const char16_t* text : {u"short", u""}) {
            EXPECT_EQ(rfSetItemString(form.window, 1, 1, text), 0);
            const QImage changed = shown();
            form.control().window()->invalidateAll();
            EXPECT_TRUE(changed == shown()) << kept << ShrToUtf8(text);
        }
    }
}

// Their frames reach out of them, and so does what belongs to them.
TEST(Repainting, ShowsAiryFieldsWhole) {
    Form form(formOf({{"a", "char(20)", "name=a"}, {"b", "char(20)", "name=b"}}, R"(data("1", "2", "3", "4",))",
                     "grid.lines=4", 40),
              0, RF_EX_FORM_HABITS);
    EXPECT_EQ(form.modify(u"a.x=10 a.y=10 a.height=16 b.x=120 b.y=10 b.height=16"), "");
    const auto shown = [&] { return form.widget(Form::kWindow)->grab().toImage(); };
    shown();
    // Field b begins at x = 120, so this point lies 3 pixels to its left, where only its frame
    // reaches.
    form.click({117, 38});
    EXPECT_EQ(form.at(), At(1, 2)) << "beside its text, within its frame";
    for (const char* keys : {"Tab", "Shift+Tab", "x", "Down", "Up"}) {
        form.press(keys);
        const QImage changed = shown();
        form.control().window()->invalidateAll();
        EXPECT_TRUE(changed == shown()) << keys;
    }
}

// Typing into one of 100,000 rows measures that one, unless it grows.
TEST(Repainting, ARowThatKeepsItsHeightMovesNoOther) {
    Form form(formOf({{"a", "char(200)", "height.autosize=yes"}, {"b"}}, R"(data("1", "x", "2", "x", "3", "x",))"));
    EXPECT_EQ(form.modify(u"rowframe.detail.height.autosize=yes"), "");
    const auto shown = [&] { return form.widget(Form::kWindow)->grab().toImage(); };
    shown();
    // Only a change of height may ask for a new layout. One line replaced by one line does not,
    // growing does, another text of the same height does not, and shrinking does again.
    for (const auto& [text, moves] : {std::pair{u"short", false},
                                      {u"a text that needs more than one line of this narrow column", true},
                                      {u"another one that needs more than one line of a narrow column", false},
                                      {u"short", true}}) {
        EXPECT_EQ(rfSetItemString(form.window, 2, 1, text), 0);
        EXPECT_EQ(form.instance->isLayoutStale, moves) << ShrToUtf8(text);
        const QImage changed = shown();
        // Ends at the height it had, but after a change that calls for a new layout, so the
        // comparison covers the positions of the rows and not just their painting.
        form.modify(u"rowframe.detail.height=21 rowframe.detail.height=20");
        EXPECT_TRUE(changed == shown()) << ShrToUtf8(text);
    }
}

TEST(Repainting, ShowsWhatARequestCreates) {
    for (const std::string band : {"detail", "header", "footer", "summary", "background"}) {
        Form form(formOf({{"a"}}, R"(data("1",))"));
        // Gives both bands room, as a text created in a band without height could not be seen.
        form.modify(u"rowframe.footer.height=20 rowframe.summary.height=20");
        const auto shown = [&] { return form.widget(Form::kWindow)->grab().toImage(); };
        const QImage before = shown();
        EXPECT_EQ(
            form.modify(ShrFromUtf8("create text(band=" + band + R"( text="new" x="170" y="1" width="80" height="18"))")
                            .c_str()),
            "");
        const QImage changed = shown();
        EXPECT_FALSE(changed == before) << band;
        form.control().window()->invalidateAll();
        EXPECT_TRUE(changed == shown()) << band;
    }
}

// Borders stand partly in the row above.
TEST(Repainting, LeavesTheBordersOfTheNeighboursWhole) {
    // The values of a differ, so each row is a group of its own, and with header and trailer at
    // height 0 the rows still touch.
    Form form(
        formOf({{"a", "char(9)", R"(border="5" height="16")"}, {"b", "char(9)", R"(border="5" height="16")"}},
               R"(group(level=1 header.height=0 trailer.height=0 by=("a")) data("1", "x", "2", "y", "3", "z",))"));
    const auto shown = [&] { return form.widget(Form::kWindow)->grab().toImage(); };
    // The last Up finds the cursor in the first row already, so a key that moves nothing is
    // covered as well.
    for (const char* keys : {"Tab", "Down", "Shift+Tab", "Up", "Up"}) {
        shown();
        form.press(keys);
        const QImage changed = shown();
        form.control().window()->invalidateAll();
        EXPECT_TRUE(changed == shown()) << keys;
    }
}

TEST(Repainting, TheFrameOfTheCurrentItemIsWhole) {
    const Form form(formOf({{"a", "char(9)", R"(y="0" height="20")"}, {"b"}}, R"(data("x", "", "y", "",))"));
    const QImage shown = form.widget(Form::kWindow)->grab().toImage();
    // Counts the dark pixels among 60 in one line of the picture. A dotted line with every second
    // pixel set gives 30; a gap or a solid stretch changes the number.
    const auto dotsAt = [&](int y) {
        int dots = 0;
        for (int x = 10; x < 70; ++x)
            dots += qGray(shown.pixel(x, y)) < 50;
        return dots;
    };
    // The frame runs just outside the field, which is 20 high: its upper edge is at 19 and its
    // lower one at 40.
    EXPECT_EQ(dotsAt(19), 30);
    EXPECT_EQ(dotsAt(40), 30);
}

TEST(Repainting, AnEditorHasAFrameWhereItCoversTheNextRow) {
    Form form(formOf({{"a", "char(99)", "height.autosize=yes"}}, R"(data("x", "y",))"), 0, RF_EX_FORM_HABITS);
    // F2 opens the editor and Alt+Return adds a line to it, which makes it reach over the second
    // row.
    form.press("F2, Alt+Return");
    const QImage shown = form.widget(Form::kWindow)->grab().toImage();
    // A line counts only if none of its pixels from 4 to 79 is light, so a single gap is enough to
    // fail.
    const auto isLine = [&](int y) {
        return std::ranges::none_of(std::views::iota(4, 80), [&](int x) { return qGray(shown.pixel(x, y)) > 200; });
    };
    EXPECT_EQ(std::ranges::count_if(std::views::iota(45, 65), isLine), 1); // below the second row's text
}

TEST(Repainting, AnEditorLeavesTheLineOfTheGridBesideIt) {
    Form form(formOf({{"a", "char(9)", "edit.focusrectangle=no"}, {"b"}}, R"(data("", "", "", "",))", "processing=1"));
    const QImage shown = form.widget(Form::kWindow)->grab().toImage();
    int line = 10;
    // Looks for the upright grid line in the second row, where no editor is open. The fields are
    // empty, so the first change of colour is the grid and not a letter.
    while (line < 200 && shown.pixel(line, 50) == shown.pixel(10, 50))
        ++line;
    ASSERT_LT(line, 200);
    // The same line must have the same colour at y = 30, in the first row, beside the editor.
    EXPECT_EQ(shown.pixel(line, 30), shown.pixel(line, 50));
}

TEST(Repainting, KeepsTheTotalsOfGroupsWhenAFilterHidesTheSameRowsAgain) {
    Form form(formOf({{"a"}, {"n", "long"}}, "group(level=1 header.height=0 trailer.height=20 by=(\"a\")) " +
                                                 textOver("trailer.1", R"x(expression="sum(n for group 1)")x") +
                                                 R"(data("x", 1, "x", 5, "y", 6, "z", 2, "z", 9,))"));
    // Invalidates before each grab, so what is compared are the totals themselves and not which
    // parts get repainted.
    const auto shown = [&] {
        form.control().window()->invalidateAll();
        return form.widget(Form::kWindow)->grab().toImage();
    };
    // Hides the rows with 1 and 2, which leaves 5, 6 and 9 as the sums of x, y and z. The filter n
    // > 3 hides the same two rows, so the sums must not change.
    EXPECT_EQ(rfSetFilter(form.window, u"n > 4"), 2);
    const QImage before = shown();
    EXPECT_EQ(rfSetFilter(form.window, u"n > 3"), 2);
    EXPECT_TRUE(shown() == before);
    EXPECT_TRUE(shown() == before) << "the second time";
}

// It is meant for the host's own fields.
TEST(Repainting, AHostsStyleSheetLeavesWhatIsTypedAsItIs) {
    const std::u16string definition = formOf({{"name"}}, R"(data("Ann",))");
    // typed sets the style sheet before it creates its own form, so the application has to exist
    // by then.
    Form{definition}; // brings the application
    const auto typed = [&](const char* sheet) {
        qApp->setStyleSheet(QString::fromLatin1(sheet));
        Form form(definition);
        form.type(u"Xy");
        // Lets waiting events run first, so that a late effect of the style sheet would be in the
        // picture.
        QApplication::processEvents();
        const QImage shown = form.widget(Form::kWindow)->grab().toImage();
        // The application outlives this form, so a sheet left behind would reach the second
        // picture and later tests.
        qApp->setStyleSheet({});
        return shown;
    };
    // Size, colours and padding from the host's sheet must leave no trace: the picture equals the
    // one taken with an empty sheet.
    EXPECT_EQ(
        typed("* { font-size: 20pt; color: green; background: red } QLineEdit { padding: 5px; min-height: 40px }"),
        typed(""));
}

} // namespace
