// People on cards: labels before fields that stand below one another, two cards in the window.
#include "tests/rf/editing/form.h"

#include <QApplication>
#include <QLineEdit>

namespace {

// Passed to cards() as `rest`, this puts a button into the header. EnterNeverLeavesThePerson runs
// its cases with and without it and expects the same rows.
const std::string kNew = button("new", 11, "header", 100);
// kCard is the height of a card. The other two are x positions that have to hit what cards()
// draws: 20 lies in a label (4 to 64), 100 in a field (70 to 190).
constexpr int kCard = 90, kLabel = 20, kField = 100;

// Lines from 0: name, phone, note; the blank below them.
CVPoint at(int card, int line, int x) {
    // The first 20 is the height of the header. An object starts 2 + 20 * line below the top of
    // its card and is 18 high, so 12 hits it near the middle: at(1, 2, kLabel) is {20, 162},
    // within the third label of the second card, from 152 to 170. This holds only while no card
    // above has grown.
    return {x, 20 + kCard * card + 12 + 20 * line};
}

// `rest` is put behind the data, and `noteLook` goes to the note alone. Other tests search the
// finished text for pieces such as "detail(height=90", so changes in its wording or spacing can
// break them.
std::u16string cards(const std::string& rest = {}, const std::string& noteLook = "height.autosize=yes") {
    std::string columns, objects;
    // The ids count from 1 and yield y = 2, 22, 42 and tab sequence 10, 20, 30. A label and its
    // field share their y, which is what makes them a pair for the eye.
    for (int id = 1; const std::string name : {"name", "phone", "note"}) {
        const std::string y = std::to_string(2 + 20 * (id - 1));
        columns += "column=(type=char(99) update=yes name=" + name + " dbname=\"" + name + "\") ";
        objects += "text(band=detail text=\"" + name + ":\" x=\"4\" y=\"" + y + "\" width=\"60\" height=\"18\") " +
                   "column(band=detail id=" + std::to_string(id) + " tabsequence=" + std::to_string(10 * id) +
                   " x=\"70\" y=\"" + y + "\" width=\"120\" height=\"18\" " + (id == 3 ? noteLook : "") + ") ";
        ++id;
    }
    return ShrFromUtf8("release 25; rowframe(units=1) header(height=20) detail(height=" + std::to_string(kCard) +
                       ") table(" + columns + ") " + objects + R"(data("Ann", "1", "", "Bob", "2", "his note",) )" +
                       rest);
}

TEST(Cards, AClickGoesToWhatWasClicked) {
    // Each case starts with "New" typed over "Ann", so that stands in all rows, and the x shows
    // where the click led. In the last five cases the x must turn up nowhere: {400, 100} is to the
    // right of the fields, {400, 10} in the header and {300, 290} below both cards, which end at
    // 200.
    struct {
        CVPoint place;
        const char* rows;
    } const cases[] = {
        {at(0, 1, kLabel), "New\tx\t\r\nBob\t2\this note"},
        {at(1, 0, kLabel), "New\t1\t\r\nx\t2\this note"},
        {at(1, 2, kLabel), "New\t1\t\r\nBob\t2\tx"},
        {at(1, 2, kField), "New\t1\t\r\nBob\t2\tx"},
        {at(0, 0, kLabel), "Newx\t1\t\r\nBob\t2\this note"}, // of the field that was typed in
        // Nothing is there: no field is meant.
        {at(0, 3, kField), "New\t1\t\r\nBob\t2\this note"},
        {at(1, 3, kLabel), "New\t1\t\r\nBob\t2\this note"},
        {{400, 100}, "New\t1\t\r\nBob\t2\this note"},
        {{400, 10}, "New\t1\t\r\nBob\t2\this note"},
        {{300, 290}, "New\t1\t\r\nBob\t2\this note"},
    };
    for (const auto& [place, rows] : cases) {
        Form form(cards(), 0, RF_EX_FORM_HABITS);
        form.type(u"New");
        form.click(place);
        form.type(u"x");
        // Text that is still being edited is not in the data yet; without this message the x would
        // be missing from the rows.
        form.send(RFM_ACCEPTTEXT);
        EXPECT_EQ(form.describe(u"rowframe.data"), rows) << place.x << " " << place.y;
    }
}

TEST(Cards, EnterNeverLeavesThePerson) {
    // Two Enters lead from the name to the note, and further ones stay there: after four of them
    // the x is still in Ann's note. Tab does go on to the next card, as the last two cases show,
    // where "Di" replaces "Bob".
    struct {
        const char16_t* typed;
        const char* rows;
    } const cases[] = {
        {u"Cy\n3\n", "Cy\t3\t\r\nBob\t2\this note"},
        {u"Cy\n3\nline\nsecond", "Cy\t3\tline\r\nBob\t2\this note"}, // it may be the next card's name: it waits for F2
        {u"\n\n\n\nx", "Ann\t1\tx\r\nBob\t2\this note"},
        {u"\t\tline\t\n\n", "Ann\t1\tline\r\nBob\t2\this note"}, // only looks whether something follows
        {u"\t\tline\tDi\n4", "Ann\t1\tline\r\nDi\t4\this note"},
    };
    for (const std::string& rest : {std::string(), kNew})
        for (const auto& [typed, rows] : cases) {
            Form form(cards(rest), 0, RF_EX_FORM_HABITS);
            form.type(typed);
            form.send(RFM_ACCEPTTEXT);
            EXPECT_EQ(form.describe(u"rowframe.data"), rows) << ShrToUtf8(typed) << rest;
        }
}

// However high its field was drawn: what is seen counts.
TEST(Cards, TheFirstClickGoesIntoATextOfSeveralLines) {
    std::u16string grown = cards("", "height.autosize=yes");
    // The count is the length of the text that is looked for, and the 90 is kCard. If the text is
    // not found, replace() gets npos and throws.
    grown.replace(grown.find(u"detail(height=90"), 16, u"detail(height=90 height.autosize=yes");
    grown.replace(grown.find(u"\"1\", \"\""), 7, u"\"1\", \"one~ntwo\"");
    Form form(grown, 0, RF_EX_FORM_HABITS);
    // x = 180 is far to the right of the short line "one", so the caret lands at the end of that
    // line and the "!" goes between "one" and "two".
    form.click(at(0, 2, 180));
    form.type(u"!");
    form.click(at(0, 0, kField));
    EXPECT_EQ(form.item(1, 3), "one!\ntwo");
    // In a field of one line the click before this lets the new text replace the old one: "Cy" and
    // not "AnnCy".
    form.type(u"Cy\t");
    EXPECT_EQ(form.item(1, 1), "Cy");
}

TEST(Cards, WhoDeletesTheLastCardSeesTheItemOfTheOneBefore) {
    Form form(formOf({{"a", "char(20)", "height=\"18\""}},
                     "data(\"1\", \"2\", \"3\",) " + button("drop", 10, "header", 260), "", 300),
              0, RF_EX_FORM_HABITS);
    // Ctrl+End goes to the third of three cards, each 300 high. Once it is deleted, row 2 has to
    // be both current and scrolled into view.
    form.press("Ctrl+End, Alt+D");
    form.wait();
    EXPECT_EQ(form.currentRow(), 2);
    EXPECT_TRUE(form.control().scrolling().isPlaceSeen());
}

TEST(Cards, TheWheelReadsALongNoteAndStaysInItsCard) {
    for (const char* look : {"", "richedit.autovscroll=yes"}) {
        const std::string note = "1~n2~n3~n4~n5~n6~n7~n8~n9~n10~n11~n12~n13~n14~n15~nlast";
        Form form(formOf({{"note", "char(900)", std::string("width=\"900\" height=\"140\" ") + look}},
                         "data(\"" + note + "\", \"next\",)", "", 160),
                  0, RF_EX_FORM_HABITS);
        form.click(cell(1, 1));
        // The note has 16 lines, more than its 140 units of height can show. The wheel has to move
        // the text within the field and leave the current row alone.
        form.turnWheel(-30);
        EXPECT_EQ(form.currentRow(), 1);
        // This point is near the lower edge of the field. The "!" can only come to stand behind
        // "last" if the wheel has brought the final line there.
        form.click({30, 150});
        form.type(u"!\t");
        EXPECT_THAT(form.item(1, 1), testing::HasSubstr("last!")) << "the end is in view";
        EXPECT_EQ(form.item(2, 1), "next");
    }
}

TEST(Cards, ItemsOfAHighCardComeIntoViewBeforeAnybodyTypesThere) {
    std::u16string cards = formOf({{"a", "char(20)", "height=\"18\""},
                                   {"b", "char(20)", "height=\"18\" y=\"900\""},
                                   {"c", "char(20)", "height=\"18\" y=\"930\""}},
                                  R"(data("1", "2", "3", "4", "5", "6",))", "", 960);
    cards.replace(cards.find(u"detail(height=960"), 17, u"detail(height=960 height.autosize=yes");
    Form form(cards, 0, RF_EX_FORM_HABITS);
    // Shift moves nothing, so the first round tests the form as it was opened. The other keys go
    // between fields that are some 900 units apart. The cast gives null if nothing or another kind
    // of widget has the focus.
    for (const char* key : {"Shift", "Tab", "Down", "Shift+Tab", "Up"}) {
        form.press(key);
        EXPECT_TRUE(qobject_cast<QLineEdit*>(QApplication::focusWidget())) << key;
    }
}

// What is typed in the first card makes it higher as soon as somebody clicks on the second one.
TEST(Cards, AClickChoosesWhatWasSeenThereThoughTheCardAboveGrows) {
    // The second card starts at 80 as long as the first has not grown. Its three radio buttons
    // share 54 units from 82 on, 18 each, so 91, 109 and 127 are their middles. The spin field
    // reaches from 82 to 102: 86 is in its upper half and counts up, 98 in its lower half. In
    // `values` real tab characters part the words from the codes and must not become blanks.
    const std::u16string definition =
        uR"(release 25; rowframe(units=1) header(height=20) detail(height=60 height.autosize=yes)
        table(column=(type=char(99) update=yes name=note dbname="note")
              column=(type=char(1) update=yes name=pay dbname="pay" values="Cash	C/Bank	B/Later	L/")
              column=(type=long update=yes name=pieces dbname="pieces"))
        column(band=detail id=1 tabsequence=10 x="4" y="2" width="120" height="18" height.autosize=yes)
        column(band=detail id=2 tabsequence=20 x="200" y="2" width="80" height="54" radiobuttons.columns=1
               radiobuttons.scale=no)
        column(band=detail id=3 tabsequence=30 x="300" y="2" width="60" height="20" editmask.mask="##0"
               editmask.spin=yes editmask.spinincr=1)
        data("one", "", 5, "two", "", 5,))";
    struct {
        CVPoint place;
        const char* rows;
    } const cases[] = {
        {{208, 91}, "C\t5"}, {{208, 109}, "B\t5"}, {{208, 127}, "L\t5"}, {{353, 86}, "\t6"}, {{353, 98}, "\t4"}};
    for (const auto& [place, row] : cases)
        for (const char16_t* typed :
             {u"x", u"a long text that needs more lines than one of them, and then some more"}) {
            Form form(definition, 0, RF_EX_FORM_HABITS);
            form.type(typed);
            form.click(place);
            form.send(RFM_ACCEPTTEXT);
            EXPECT_EQ(form.describe(u"rowframe.data"), ShrToUtf8(typed) + "\t\t5\r\ntwo\t" + row) << place.y;
        }
}

} // namespace
