// What somebody hears who chooses with closed eyes.
#include "rf/control/accessible/accessible_tree.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "tests/rf/reader/reader.h"
#include "tests/support/test_database.h"

namespace {

// Each entry is the text on show, then ~t, then the stored value, and a slash ends it. Data of "1"
// therefore shows as One, and choosing Two stores "2".
const char* const kCodes = R"(values="One~t1/Two~t2/Three~t3/")";

TEST(Choosing, EachEntryIsToldAsSoonAsItIsReached) {
    // Two columns and two values make one row: a starts on One, b is null and so has no chosen
    // entry.
    ReadForm form(formOf({{"a", "char(1)", "ddlb.limit=0", kCodes}, {"b", "char(1)", "ddlb.limit=0", kCodes}},
                         R"(data("1", null,))"));
    // Only the first announcement is compared, because a key can cause more than one. Each call to
    // news() takes what has gathered since the last one, so the steps below depend on their order.
    const auto hears = [&](const char* keys, const char* expected) {
        form.press(keys);
        EXPECT_EQ(form.news().at(0), expected) << keys; // before what becomes of the item
    };
    hears("F4", "focus One=");
    // The word Open belongs to the entry on which the list opens. The next entry has an empty
    // description, so that moving through the list is not slowed by repeating it.
    EXPECT_EQ(form.root->focusChild()->text(QAccessible::Description), QStringLiteral("Open"));
    hears("Down", "focus Two=");
    EXPECT_TRUE(form.root->focusChild()->text(QAccessible::Description).isEmpty());
    hears("Down", "focus Three=");
    // Going past Three tells of the end but leaves the choice on Three. That is why the following
    // Up leads to Two and not back to Three.
    hears("Down", "focus End of the list=");
    hears("Up", "focus Two=");
    hears("Return", "focus a=Two");
    // Return has closed the list with Two chosen. Down now changes the item itself to the
    // following entry without opening the list again.
    hears("Down", "focus Three="); // closed
    hears("Tab", "focus b=");
    // With a null value there is no entry to tell on opening, so Open is spoken by itself. The
    // first Down then enters the list at its first entry.
    hears("F4", "focus Open="); // nothing is chosen yet
    hears("Down", "focus One=");
}

// Readers go through all children of a field that they come to.
TEST(Choosing, ALongListTellsTheEntriesAroundTheChosenOne) {
    // Text and stored value carry the same number, for example "Customer 7~t7/", so an entry's
    // name proves which value was found.
    std::string codes;
    for (int entry = 0; entry < 3000; ++entry)
        codes += "Customer " + std::to_string(entry) + "~t" + std::to_string(entry) + "/";
    // With one column the two values are two rows. The first sits in the middle of the 3000
    // entries, the second has no choice.
    ReadForm form(formOf({{"a", "char(9)", "ddlb.limit=0", "values=\"" + codes + "\""}}, R"(data("1499", null,))"));
    const auto expectChosen = [&](int entry) {
        Element* const chosen = form.root->focusChild();
        ASSERT_EQ(nameOf(chosen), "Customer " + std::to_string(entry));
        Element* const list = chosen->parent();
        // The list may show at most 50 children out of 3000 entries, since a reader that walks
        // through all of them would stall.
        EXPECT_LE(list->childCount(), 50);
        // The index and the child must agree even though the children are a section of the list.
        // An index counted over all 3000 entries would miss here.
        EXPECT_EQ(list->child(list->indexOfChild(chosen)), chosen);
    };
    form.press("F4");
    expectChosen(1499);
    form.press("Down");
    expectChosen(1500);
    // The second row is null, so there is no chosen entry to gather others around and its children
    // begin with the first one.
    EXPECT_EQ(nameOf(form[1]->child(0)), "Customer 0");
}

TEST(Choosing, ASpinFieldTellsWhatItHasComeTo) {
    // The three kinds of spin field step differently: the number by one, the date by its first
    // part, the year, and the code table by one entry.
    ReadForm form(formOf({{"a", "long", R"(editmask.mask="#0" editmask.spin=yes editmask.spinrange="1~~9")"},
                          {"b", "date", R"(editmask.mask="yyyy-mm-dd" editmask.spin=yes)"},
                          {"c", "char(1)", "editmask.mask=\"x\" editmask.spin=yes editmask.codetable=yes", kCodes}},
                         R"(data(7, 2026-02-28, "1",))"));
    EXPECT_EQ(form[0]->role(), QAccessible::SpinBox);
    // Each round raises one field and then tabs to the next, so the expected texts must stand in
    // column order: 7 becomes 8, 2026 becomes 2027, One becomes Two.
    for (const char* heard : {"a is 8", "b is 2027-02-28", "c is Two"}) {
        form.press("Up");
        EXPECT_THAT(form.news(), Contains(heard));
        form.press("Tab");
    }
    // Here the value is set through the accessible interface, as assistive software does it,
    // instead of by key. The wait lets the change take effect before the item is read.
    form[0]->valueInterface()->setCurrentValue(3);
    form.wait();
    EXPECT_EQ(valueOf(form[0]), "3");
    // As a number, a date counts days. One more than 2027-02-28 is 2027-03-01, which also shows
    // that the change carries into the next month.
    form[1]->valueInterface()->setCurrentValue(form[1]->valueInterface()->currentValue().toDouble() + 1);
    form.wait();
    EXPECT_EQ(valueOf(form[1]), "2027-03-01");
    // For a code table the number is the position of the entry, counted from 0, so 2 is Three and
    // not the entry stored as "2".
    form[2]->valueInterface()->setCurrentValue(2);
    form.wait();
    EXPECT_EQ(valueOf(form[2]), "Three");
}

TEST(Choosing, ARadioButtonSaysWhatItChooses) {
    // The explicit tuple in front fixes the element type, and the braced entries after it convert
    // to that. Without it the list has no type that could be deduced.
    for (const auto& [own, name, description] :
         {std::tuple("", "One", "a"), {"accessiblename=\"Way\"", "Way", "One"}}) {
        // With no name of its own, a button is called by its choice and described by its column. A
        // given accessiblename takes the place of the name, and the choice moves to the
        // description, so neither is lost.
        ReadForm form(
            formOf({{"a", "char(1)", std::string("radiobuttons.columns=3 ") + own, kCodes}}, R"(data("1",))"));
        EXPECT_EQ(nameOf(form[0]), name);
        EXPECT_EQ(form[0]->text(QAccessible::Description).toStdString(), description);
    }
}

TEST(Choosing, WhoComesToAnotherRowHearsWhichItIs) {
    // The id has no tabsequence, so Tab does not stop there. It can be heard only as part of the
    // description of another item in the row.
    ReadForm form(uR"rf(release 25; rowframe(units=1) detail(height=20)
        table(column=(type=long name=id dbname="id") column=(type=char(9) name=what dbname="what")
              column=(type=char(1) name=way dbname="way" values="Post~tP/Air~tA/"))
        data(501, "tea", "P", 502, "milk", "A",)
        text(band=detail text="No." x="0" y="0" width="20" height="18")
        column(band=detail id=1 x="20" y="0" width="40" height="18")
        column(band=detail id=2 x="60" y="0" width="60" height="18" tabsequence=1 edit.limit=0)
        column(band=detail id=3 x="120" y="0" width="90" height="18" tabsequence=2 radiobuttons.columns=2))rf");
    // The focus starts on tea. Return enters row 2 and tells its 502, Tab stays in that row and
    // tells just the column, Up changes the row and tells 501 tea before the column, and Shift+Tab
    // stays in the row and adds nothing.
    for (const auto& [keys, value, description] : {std::tuple("Return", "what=milk", "502"),
                                                   {"Tab", "Air", "way"},
                                                   {"Up", "Post", "501 tea, way"},
                                                   {"Shift+Tab", "what=tea", ""}}) {
        form.press(keys);
        // A prefix is enough here, because the radio button's own value follows its name in the
        // announcement.
        EXPECT_THAT(form.news().at(0), testing::StartsWith(std::string("focus ") + value)) << keys;
        EXPECT_EQ(form.root->focusChild()->text(QAccessible::Description).toStdString(), description) << keys;
    }
}

TEST(Choosing, ArrowsGoThroughRowsThatOnlyAReaderMarks) {
    // No column has a tabsequence, so there is nothing to edit. The arrows must still move from
    // row to row and each row must be announced.
    ReadForm form(uR"rf(release 25; rowframe(units=1) detail(height=20)
        table(column=(type=char(9) name=what dbname="what"))
        data("tea", "milk", "salt",)
        text(band=detail text="What:" x="0" y="0" width="40" height="18")
        column(band=detail id=1 x="40" y="0" width="60" height="18"))rf");
    // The first row has the focus at the start, so the first Down already leads to milk.
    for (const auto& [keys, expected] : {std::pair("Down", "milk"), {"Down", "salt"}, {"Up", "milk"}}) {
        form.press(keys);
        EXPECT_EQ(form.news().at(0), std::string("focus what=") + expected);
    }
}

TEST(Choosing, ALineTellsWhatIsTickedInIt) {
    ReadForm form(uR"rf(release 25; rowframe(units=1) detail(height=20)
        table(column=(type=char(9) name=what dbname="what") column=(type=char(1) name=paid dbname="paid")
              column=(type=char(1) name=way dbname="way" values="Post~tP/Air~tA/"))
        data("tea", "Y", "P", "milk", "N", "A",)
        column(band=detail id=1 x="40" y="0" width="60" height="18")
        column(band=detail id=2 x="100" y="0" width="60" height="18" checkbox.text="Paid" checkbox.on="Y"
          checkbox.off="N")
        column(band=detail id=3 x="160" y="0" width="90" height="18" radiobuttons.columns=2))rf");
    // A ticked box adds its text and a chosen radio button its entry. Row 2 holds N and A, which
    // leaves Air alone; row 1 holds Y and P, which gives Paid, Post.
    for (const auto& [keys, line] : {std::pair("Down", "Air"), {"Up", "Paid, Post"}}) {
        form.press(keys);
        EXPECT_EQ(form.root->focusChild()->text(QAccessible::Description).toStdString(), line);
    }
}

TEST(Choosing, APreviewIsToldByTheFirstLineThatIsSeen) {
    // Twenty-six rows of 18 units in a single column are more than a few pages of the preview, so
    // that PgDown has somewhere to go three times.
    std::u16string rows;
    for (char16_t row = u'a'; row <= u'z'; ++row)
        rows += std::u16string(u"\"") + row + u"\",";
    ReadForm form(uR"rf(release 25; rowframe(units=1) detail(height=90)
        table(column=(type=char(9) name=what dbname="what")) column(band=detail id=1 x="0" y="0" width="60" height="18")
        data()rf" +
                  rows + u")");
    // An empty answer from modify means that the change was accepted. The news that follows it is
    // discarded, so the loop hears only what PgDown causes.
    ASSERT_EQ(form.modify(u"rowframe.print.preview=yes"), "");
    form.news();
    for (int page = 0; page < 3; ++page) {
        // The value is read before the key, because the focus has moved afterwards. The rows are
        // single letters in rising order, so a greater string means a later row.
        const std::string before = valueOf(form.root->focusChild());
        form.press("PgDown");
        EXPECT_THAT(form.news(), Contains(testing::StartsWith("focus what=")));
        EXPECT_GT(valueOf(form.root->focusChild()), before);
        // The focus must have moved along with the page and not have stayed on a row that is out
        // of sight.
        EXPECT_FALSE(form.root->focusChild()->state().invisible);
    }
}

TEST(Choosing, APreviewSaysThatItIsOneAndReadsEachLine) {
    std::string rows, heard, expected;
    // Each letter is followed by an empty row, so the list has 52 rows and every second one has no
    // text that could be read.
    for (char row = 'a'; row <= 'z'; ++row)
        rows += std::string("\"") + row + "\", \"\",";
    ReadForm form(formOf({{"what", "char(9)", "height.autosize=yes"}}, "data(" + rows + ")"), 0, RF_EX_FORM_HABITS);
    ASSERT_EQ(form.modify(u"rowframe.print.preview=yes"), "");
    EXPECT_THAT(form.news(), Contains("focus Print preview, page 1="));
    for (char row = 'a'; row <= 'z'; ++row) { // the first one, too, if the user goes on while the page is told
        form.press("Down");
        heard += valueOf(form.root->focusChild());
        // This row is empty, so its value would sound like nothing at all. The description has to
        // say blank instead.
        form.press("Down");
        heard += form.root->focusChild()->text(QAccessible::Description).toStdString() + " ";
        // Two presses of Down give "a" and then "blank ", so the first part expected is "ablank ".
        // A skipped or repeated row shifts all that follows.
        expected += std::string(1, row) + "blank ";
    }
    EXPECT_EQ(heard, expected);
}

TEST(Choosing, ABranchOfATreeTellsItsLineAndWhetherItIsOpen) {
    // The rows are grouped by city, and the tree starts with its branches closed. The group total
    // stands in the header band beside the city, and so becomes the description of the branch.
    ReadForm form(uR"rf(release 25; rowframe(units=1 processing=8) detail(height=20)
        table(column=(type=char(9) name=city dbname="city") column=(type=long name=count dbname="count")
              column=(type=char(9) name=what dbname="what"))
        data("Ayr", 1, "tea", "Ayr", 2, "milk", "Rye", 3, "tea",)
        group(level=1 header.height=20 trailer.height=0 by=("city")) tree(type=1 defaultexpandtolevel=1)
        column(band=header.1 id=1 x="20" y="0" width="60" height="18")
        compute(band=header.1 name=total expression="sum(count for group 1)" x="90" y="0" width="60" height="18")
        column(band=detail id=2 x="40" y="0" width="60" height="18")
        column(band=detail id=3 x="110" y="0" width="60" height="18"))rf");
    const auto hears = [&](const char* keys, const char* expected, const char* description) {
        form.press(keys);
        EXPECT_EQ(form.news().at(0), expected) << keys;
        EXPECT_EQ(form.root->focusChild()->text(QAccessible::Description).toStdString(), description);
    };
    // The 3 is the sum of the counts 1 and 2 in Ayr. Rye has the same total from its single row,
    // so the name tells the two branches apart.
    hears("Down", "focus city=Ayr", "3");
    EXPECT_EQ(form[0]->role(), QAccessible::TreeItem);
    EXPECT_TRUE(form[0]->state().collapsed && form[2]->state().invisible);
    // Opening a branch does not move the focus, so there is no focus announcement. The value is
    // told as changed, which makes a reader speak the branch again.
    hears("Right", "city is Ayr", "3"); // whether it is open
    EXPECT_TRUE(form[0]->state().expanded && !form[2]->state().invisible);
    hears("Down", "focus count=1", "tea");
    hears("Down", "focus count=2", "milk");
    hears("Down", "focus city=Rye", "3");
    // Acting on a branch switches it between open and closed. Rye is still closed here, so it
    // opens, and setting its value to 0 below closes it again.
    form.act(form.root->focusChild());
    EXPECT_TRUE(form.root->focusChild()->state().expanded);
    form.root->focusChild()->valueInterface()->setCurrentValue(0);
    form.wait();
    EXPECT_TRUE(form.root->focusChild()->state().collapsed);
}

// Screen readers take the children of a branch for its name.
TEST(Choosing, ABranchHasNoEntries) {
    ReadForm form(formOf({{"town", "char(1)", "ddlb.showlist=no", R"(values="Ayr~tA/Rye~tR/")"}, {"name"}},
                         R"x(group(level=1 header.height=20 trailer.height=0 by=("town")) tree(type=1)
                            data("A", "Ann", "R", "Bob",)
                            column(band=header.1 id=1 x="20" y="1" width="50" height="18" ddlb.showlist=no))x",
                         "processing=8"),
                  0, RF_EX_FORM_HABITS);
    // The stored A is still told as its text Ayr, although the list behind it offers no children.
    EXPECT_EQ(valueOf(form[0]), "Ayr");
    EXPECT_EQ(form[0]->childCount(), 0);
}

// Its figures sound under their headings, also where some are missing, and the first Down leads on from what was heard.
TEST(Choosing, ATreeToReadIsHeardFromItsFirstBranchToItsTotal) {
    // The format has a part each for positive, negative and zero. The last one is a single space,
    // so a total of zero shows no digit and is expected to be heard as blank.
    const auto sum = [](const char* band, const char* column, int x) {
        return std::string("compute(band=") + band + " expression=\"sum(" + column + ")\" x=\"" + std::to_string(x) +
               "\" y=\"1\" width=\"80\" height=\"18\" format=\"0;-0; \") ";
    };
    // A heading gets the same x as the sum below it. At 84 and 166 with a width of 80 the columns
    // do not overlap, so each figure has one heading above it.
    const auto heading = [](const char* text, int x) {
        return std::string("text(band=header text=\"") + text + "\" x=\"" + std::to_string(x) +
               "\" y=\"1\" width=\"80\" height=\"18\") ";
    };
    ReadForm form(formOf({{"kind", "char(9)", "tabsequence=0"},
                          {"cash", "long", "tabsequence=0"},
                          {"card", "long", "tabsequence=0"},
                          {"town", "char(9)", "tabsequence=0 visible=\"0\""}},
                         R"x(group(level=1 header.height=20 trailer.height=0 by=("town"))
                            tree(type=1 defaultexpandtolevel=2)
                            data("tea", null, 5, "Ayr", "milk", null, 20, "Ayr", "taxi", null, 9, "Rye",)
                            compute(band=header.1 expression="town" x="2" y="1" width="50" height="18")
                            text(band=summary text="All" x="2" y="1" width="50" height="18"))x" +
                             heading("Kind", 2) + heading("Cash", 84) + heading("Card", 166) +
                             sum("header.1", "cash for group 1", 84) + sum("header.1", "card for group 1", 166) +
                             sum("summary", "cash for all", 84) + sum("summary", "card for all", 166),
                         "processing=8"),
                  0, RF_EX_FORM_HABITS);
    // The value and the description together are what a listener gets for a line: first its name,
    // then its figures with their headings.
    const auto heard = [&] {
        Element* const place = form.root->focusChild();
        return valueOf(place) + ": " + place->text(QAccessible::Description).toStdString();
    };
    // No key has been pressed yet, and the focus is already on the first branch. Its card total is
    // 5 + 20 = 25, and both of its cash values are null.
    EXPECT_EQ(heard(), "Ayr: Cash blank, Card 25");
    // The first Down must lead to tea, the line after the branch that was heard at the start. Rows
    // and branches alternate in the order in which they are seen.
    for (const char* line : {"tea: Cash blank, Card 5", "milk: Cash blank, Card 20", "Rye: Cash blank, Card 9",
                             "taxi: Cash blank, Card 9"}) {
        form.press("Down");
        EXPECT_EQ(heard(), line);
    }
    // The presses above have left announcements behind. They are dropped so that at(0) is what the
    // last Down says.
    form.news();
    form.press("Down");
    // The summary is told as a note, with no value after the equals sign. It collects the text All
    // and the totals of the whole tree, 5 + 20 + 9 = 34.
    EXPECT_EQ(form.news().at(0), "focus All, Cash blank, Card 34=");
}

// Who listens to a form knows where the next letter goes.
TEST(Choosing, TheBranchThatIsMarkedIsHeard) {
    // The steps build on each other: Up goes from the first row to its branch, Left closes it,
    // Right opens it, and pasting there is refused with a hint that Tab then follows.
    struct {
        const char *keys, *expected;
    } const steps[] = {
        {"Up", "focus Ayr=Ayr"},   {"Left", "Ayr is Ayr"},
        {"Right", "Ayr is Ayr"},   {"Ctrl+V", "focus This is a heading. Tab leads to the next row.="},
        {"Tab", "focus Name=Ann"},
    };
    ReadForm form(formOf({{"name"}, {"town", "char(9)", "tabsequence=0"}},
                         R"x(group(level=1 header.height=20 trailer.height=0 by=("town"))
                            tree(type=1 defaultexpandtolevel=2) data("Ann", "Ayr", "Bob", "Ayr", "Cy", "Rye",)
                            compute(band=header.1 expression="town" x="20" y="1" width="50" height="18"))x",
                         "processing=8"),
                  0, RF_EX_FORM_HABITS);
    for (const auto& [keys, expected] : steps) {
        form.press(keys);
        EXPECT_THAT(form.news(), Contains(expected)) << keys;
        const Element* heard = form.root->focusChild();
        // Whatever is heard must also count as focused and focusable, or a reader would not follow
        // it. The null check comes first because the pointer is used right after.
        EXPECT_TRUE(heard && heard->state().focused && heard->state().focusable) << keys;
    }
    form.press("Up");
    form.type(u"x");
    EXPECT_THAT(form.news(), Contains("focus This is a heading. Tab leads to the next row.="));
    // Neither the paste nor the letter typed on the branch may have reached a row, so the data is
    // as it was at the start.
    EXPECT_EQ(form.describe(u"rowframe.data"), "Ann\tAyr\r\nBob\tAyr\r\nCy\tRye");
}

TEST(Choosing, ABoxIsNeitherOnNorOffUntilItHasAValue) {
    const auto box = [](const char* initial) {
        return FormColumn{"a", "char(1)", R"(checkbox.text="Box" checkbox.on="Y" checkbox.off="N")", initial};
    };
    // The first row covers null and "N" as loaded data. The inserted row covers the same two
    // states through a missing and a given initial value.
    ReadForm form(formOf({box(""), box("initial=\"N\"")}, "data(null, \"N\",)"), 0, RF_EX_FORM_HABITS);
    rfInsertRow(form.window, 0);
    form.wait();
    // The state is a bit field of a wide integer type. The conversion to bool makes the vectors on
    // both sides of the comparison the same type.
    const auto isMixed = [&](int element) { return bool(form[element]->state().checkStateMixed); };
    EXPECT_EQ(std::vector({isMixed(0), isMixed(1), isMixed(2), isMixed(3)}), std::vector({true, false, true, false}));
    // A box that is neither on nor off turns on when it is first pressed.
    form.act(form[2]);
    EXPECT_TRUE(form[2]->state().checked && !isMixed(2));
}

TEST(Choosing, ABoxWithoutACriterionIsNeitherOnNorOff) {
    std::u16string definition =
        formOf({{"a", "char(1)", R"(checkbox.text="Box" checkbox.on="Y" checkbox.off="N")"}}, R"(data("Y",))");
    // The text searched for begins with the bracket that closes the table, so retrieve lands
    // inside the table. If it were not found, insert would throw.
    ReadForm form(definition.insert(definition.find(u") column(band"), u"retrieve=\"SELECT a FROM t\""));
    ASSERT_EQ(form.modify(u"rowframe.querymode=yes"), "");
    // The row holds "Y", but in query mode the box stands for a criterion, and none has been
    // given. The first press makes "Y" the criterion.
    EXPECT_TRUE(form[0]->state().checkStateMixed);
    form.act(form[0]);
    EXPECT_TRUE(form[0]->state().checked && !form[0]->state().checkStateMixed);
}

TEST(Saving, IsHeard) {
    TestDatabase database{TestDatabaseKind::sqlite};
    database.run(u"create table t (a varchar(9) primary key, b varchar(9)); insert into t values ('x', 'old')");
    // The form gets the bare pointer, while this variable stays the owner. Being declared before
    // the form, it is destroyed after it.
    const auto transaction = database.connect();
    std::u16string definition =
        formOf({{"a", "char(9)", "", "key=yes"}, {"b", "char(9)"}}, button("save", 13, "header", 180));
    definition.insert(definition.find(u") column(band"), uR"(retrieve="select a, b from t" update="t" updatewhere=1)");
    ReadForm form(definition);
    rfSetTrans(form.window, transaction.get());
    // The transaction has to be set before the rows can be fetched. The result is the number of
    // rows.
    ASSERT_EQ(form.instance->report->Retrieve(), 1);
    form.press("Tab");
    form.type(u"new");
    form.news();
    form.press("Alt+S");
    EXPECT_THAT(form.news(), testing::Contains("focus Saved="));
}

TEST(Saving, WhatIsUndoneIsNotSavedAndASearchTellsHowMuchItFound) {
    TestDatabase database{TestDatabaseKind::sqlite};
    // The check on b makes the database refuse "bad", which is how the test gets a save that
    // fails.
    database.run(u"create table t (a varchar(9) primary key, b varchar(9) check (b <> 'bad'));"
                 u"insert into t values ('x', 'old'), ('y', 'old'), ('z', 'new')");
    const auto transaction = database.connect();
    std::u16string definition = formOf({{"a", "char(9)", "", "key=yes"}, {"b", "char(9)"}},
                                       button("save", 13, "header", 180) + button("find", 18, "header", 240));
    definition.insert(definition.find(u") column(band"), uR"(retrieve="select a, b from t" update="t" updatewhere=1)");
    ReadForm form(definition, 0, RF_EX_FORM_HABITS);
    rfSetTrans(form.window, transaction.get());
    ASSERT_EQ(form.instance->report->Retrieve(), 3);
    form.press("Tab");
    form.type(u"bad");
    form.news();
    // The answer has to be prepared before Alt+S, because the message box appears while that key
    // is still being handled. Alt+U takes the change back.
    form.inNextMessageBox([&] { form.press("Alt+U"); });
    form.press("Alt+S");
    EXPECT_THAT(form.news(), Contains("focus Undone, nothing saved="));
    // The first Alt+F turns the form into a search form, and the second one runs the search. Of
    // the keys x, y and z, two are greater than x.
    form.press("Alt+F");
    form.type(u"> x");
    form.news();
    form.press("Alt+F");
    EXPECT_THAT(form.news(), Contains(testing::HasSubstr("2 rows found=")));
}

// Screen readers speak a new text that is selected, but no part of it.
TEST(Choosing, WhatEscapeBringsBackIsToldWhole) {
    ReadForm form(formOf({{"price", "decimal(2)", R"(editmask.mask="##0.00")"}}, "data(45,)"), 0, RF_EX_FORM_HABITS);
    // The letter replaces the whole text, so Escape has to bring all of it back. 45 returns in the
    // form of its mask, as 45.00.
    form.type(u"7");
    form.news();
    form.press("Escape");
    EXPECT_THAT(form.news(), Contains("+45.00"));
}

// Readers speak what comes behind a letter by itself.
TEST(Choosing, WhatCompletesTheLettersIsNews) {
    ReadForm form(formOf({{"town", "char(9)", "ddlb.showlist=no ddlb.allowedit=yes ddlb.autocompletemode=append",
                           R"(values="Ayr~tA/Fjord~tF/")"}},
                         "data(null,)"),
                  0, RF_EX_FORM_HABITS);
    form.news();
    form.type(u"f");
    // The typed f takes the capital of the entry Fjord, and the added rest is told apart from it.
    // After the j, what remains to be added is ord.
    EXPECT_THAT(form.news(), testing::IsSupersetOf({"+F", "+jord"}));
    form.type(u"j");
    EXPECT_THAT(form.news(), testing::Contains("+ord"));
}

// Each key ends what a reader says, so each letter is told anew; and what comes next does not cover it.
TEST(Notes, AreHeardWhereverTheyAreSeen) {
    const FormColumn remark{"remark", "char(9)", "height.autosize=yes"}, day{"day", "date", R"(editmask.mask="yyyy")"},
        choice{"kind", "char(9)", "ddlb.showlist=yes", R"(values="One~t1/Two~t2/")"};
    // Each case has one column and two rows. A line break in the typed text leads to the next row,
    // where the remaining letters wait because that text has not been opened.
    struct {
        FormColumn column;
        std::string data;
        const char *keys, *typed, *told;
    } const cases[] = {
        {remark, R"("Key", "Dog")", "F2", "s\nxy", R"("xy" waits. F2 adds it to this text, Esc drops it.)"},
        {remark, R"("Key", "Dog")", "F2", "s to the flat", "There is room for 9 letters."},
        {day, "null, null", "", "x", "\"x\" has no place there."},
        {choice, R"("1", "2")", "", "z", "\"z\" is not in this list."},
    };
    for (const auto& [column, data, keys, typed, told] : cases) {
        ReadForm form(formOf({column}, "data(" + data + ",)"), 0, RF_EX_FORM_HABITS);
        // The date and the list take letters at once, so their cases have no key to press first.
        if (*keys)
            form.press(keys);
        form.type(ShrFromUtf8(typed));
        EXPECT_THAT(form.news(), Contains("focus " + std::string(told) + "=")) << told;
        // A further message is added behind the note that is still showing. The listener hears
        // both, and the note is not lost.
        form.control().accessible().say(u"Saved");
        EXPECT_THAT(form.news(), Contains("focus " + std::string(told) + " Saved=")) << told;
    }
}

TEST(Notes, TellWhatIsMarkedAndDeleted) {
    ReadForm form(
        formOf({{"a"}, {"b"}},
               R"(data("1", "2", "3", "4", "5", "6", "7", "8", "9", "10",) )" + button("delete", 10, "header", 180),
               "processing=1"),
        0, RF_EX_FORM_HABITS);
    // Five rows become four, which leaves enough for the three that are marked next.
    form.press("Alt+D");
    EXPECT_THAT(form.news(), Contains("focus Deleted="));
    form.press("Shift+Down, Shift+Down, Shift+Right");
    EXPECT_THAT(form.news(), Contains(testing::HasSubstr("Marked: 3 down, 2 across=")));
    // Deleting several rows asks first. The handler is set up before the key that opens the
    // question, and its Alt+D confirms.
    form.inNextMessageBox([&] { form.press("Alt+D"); });
    form.press("Alt+D");
    EXPECT_THAT(form.news(), Contains(testing::HasSubstr("3 rows deleted=")));
}

TEST(Notes, TellWhatIsCopiedPastedAndErased) {
    ReadForm form(formOf({{"a"}, {"b"}}, R"(data("1", "2", "3", "4", "5", "6", "7", "8",))", "processing=1"), 0,
                  RF_EX_FORM_HABITS);
    // The steps continue from each other: the first two rows are copied, pasted over rows 3 and 4,
    // and then the first column of those two is erased, taken back and erased again.
    for (const auto& [keys, told] : {std::pair("Shift+Down, Shift+Right, Ctrl+C", "Copied: 2 down, 2 across"),
                                     {"Escape, Down, Down, Ctrl+V", "Pasted: 2 down, 2 across"},
                                     {"Shift+Down, Del", "Erased: 2 down, 1 across"},
                                     {"Escape, Down, Ctrl+Z", "Taken back"},
                                     {"Ctrl+Y", "Done again"}}) {
        form.press(keys);
        EXPECT_THAT(form.news(), Contains(testing::HasSubstr(told))) << keys;
    }
    // Rows 3 and 4 keep the pasted 2 and 4 in the second column, while the pasted 1 and 3 are
    // gone. The last step was to do it again, so the erasure stands.
    EXPECT_EQ(form.describe(u"rowframe.data"), "1\t2\r\n3\t4\r\n\t2\r\n\t4");

    // Column a has tabsequence=0 and takes no input. Del changes nothing there, so it must not be
    // told as erased.
    ReadForm closed(formOf({{"a", "char(9)", "tabsequence=0"}, {"b"}}, R"(data("1", "2", "3", "4",))", "processing=1"),
                    0, RF_EX_FORM_HABITS);
    closed.drag(cell(1, 1), cell(2, 1));
    closed.press("Del");
    EXPECT_THAT(closed.news(), testing::Not(Contains(testing::HasSubstr("Erased"))));
}

// An empty item is also what many other rows have.
TEST(Choosing, ANewRowIsCalledSoUntilSomethingIsWrittenThere) {
    // A new row comes about by the button or by tabbing on from the last item, and both ways must
    // sound the same.
    for (const char* keys : {"Alt+N", "Tab, Tab"}) {
        ReadForm form(formOf({{"a"}, {"b"}}, R"(data("x", "y",) )" + button("new", 11, "header", 180)), 0,
                      RF_EX_FORM_HABITS);
        const auto title = [&] { return form.root->focusChild()->text(QAccessible::Description).toStdString(); };
        form.press(keys);
        EXPECT_EQ(title(), "New row") << keys;
        form.type(u"z");
        // Leaving the row stores the letter. Up and Tab lead to b in the first row, and Down
        // returns to the new row in its empty b, where the z in a is now what tells the row.
        form.press("Up, Tab, Down");
        EXPECT_EQ(title(), "z") << keys;
    }
}

TEST(Notes, TellThatAListIsEmptied) {
    ReadForm form(formOf({{"a", "char(1)", "ddlb.showlist=no", kCodes}}, R"(data("1",))"), 0, RF_EX_FORM_HABITS);
    form.press("Del");
    EXPECT_THAT(form.news(), Contains("focus Erased="));
}

// The editor is hidden behind the marks, and a letter still replaces the text.
TEST(Notes, LeaveTheTextSelectedBehindMarks) {
    ReadForm form(formOf({{"a"}, {"b"}}, R"(data("1", "2", "3", "4",))", "processing=1"), 0, RF_EX_FORM_HABITS);
    form.press("Shift+Down");
    EXPECT_EQ(form.root->focusChild()->textInterface()->selectionCount(), 1);
}

TEST(Notes, TellWhatKeysDoInTheSortDialog) {
    ReadForm form(formOf({{"a"}, {"b"}}, R"(data("1", "2",))"), 0, RF_EX_FORM_HABITS);
    // The steps are handed over before the message at the end opens the dialog, and they run while
    // it is open. Escape closes it again.
    form.inNextDialog([&] {
        for (const auto& [keys, told] :
             {std::pair("Space", "Added"), {"Down, Space, Tab, Ctrl+Down", "Moved"}, {"Del", "Removed"}}) {
            form.press(keys);
            EXPECT_THAT(form.news(), Contains(testing::HasSubstr(told))) << keys;
        }
        form.press("Escape");
    });
    form.send(RFM_SETSORT);
}

TEST(Notes, TellThatAReportHasBecomeASearchForm) {
    std::u16string definition = formOf({{"a"}}, R"(data("1",) )" + button("find", 18, "header", 180));
    ReadForm form(definition.insert(definition.find(u") column(band"), u"retrieve=\"SELECT a FROM t\""), 0,
                  RF_EX_FORM_HABITS);
    form.press("Alt+F");
    EXPECT_THAT(form.news(), Contains(testing::StartsWith("focus Search form")));
    form.press("Alt+F");
    // The second Alt+F leaves the search form, so announcing it again would tell the listener the
    // wrong state.
    EXPECT_THAT(form.news(), testing::Not(Contains(testing::StartsWith("focus Search form"))));
}

TEST(Notes, AreHeardWhenNoRowIsLeft) {
    ReadForm form(formOf({{"a"}}, R"(data("1",) )" + button("delete", 10, "header", 180)), 0, RF_EX_FORM_HABITS);
    form.press("Alt+D");
    // Both facts come in one note, since there is no row left that could take the focus
    // afterwards.
    EXPECT_THAT(form.news(), Contains("focus Deleted. No rows="));
}

// A screen reader that lags behind skips a focus that has already moved on.
TEST(Notes, WaitForASlowReader) {
    ReadForm form(formOf({{"a"}}, R"(data("1", "2",) )" + button("delete", 10, "header", 180)), 0, RF_EX_FORM_HABITS);
    const auto passes = [&](std::chrono::milliseconds time) {
        // This lets real time pass and keeps the form working meanwhile, as a note ends by time
        // and not by a key.
        for (const auto end = std::chrono::steady_clock::now() + time; std::chrono::steady_clock::now() < end;)
            form.wait();
        return form.news();
    };
    form.press("Alt+D");
    ASSERT_THAT(form.news(), Contains("focus Deleted="));
    // The remaining row is held back while the note is being told. It must come within the second
    // stretch of 900 milliseconds, without any further key.
    EXPECT_THAT(passes(std::chrono::milliseconds(900)), testing::Not(Contains("focus A=2")));
    // The note lies at the place of the row that will have the focus, so what is heard and what is
    // enlarged stay together.
    EXPECT_EQ(form.lastFocus()->rect(), form.root->focusChild()->rect()); // a magnifier stays there
    EXPECT_EQ(nameOf(form.lastFocus()), "Deleted");
    EXPECT_THAT(passes(std::chrono::milliseconds(900)), Contains("focus A=2"));
}

TEST(Notes, TellWhichLettersAreLost) {
    ReadForm form(formOf({{"remark", "char(9)", "height.autosize=yes"}}, R"(data("Key", "Dog",))"), 0,
                  RF_EX_FORM_HABITS);
    form.press("F2");
    form.type(u"s\nxy");
    // Up leaves the row where xy was waiting. The letters are dropped and this is said, and the
    // Dog below stays unchanged.
    form.press("Up");
    EXPECT_THAT(form.news(), Contains("focus \"xy\" was left out.="));
    EXPECT_EQ(form.describe(u"rowframe.data"), "Keys\r\nDog");
}

TEST(Notes, TellThatLettersWaitOnWhereTabLeadsNowhere) {
    ReadForm form(formOf({{"remark", "char(9)", "height.autosize=yes"}}, R"(data("Key", "Dog",))"), 0,
                  RF_EX_FORM_HABITS);
    form.press("F2");
    form.type(u"s\nxy");
    form.news();
    // The focus is on the last row, so Tab has nowhere to go. The letters are kept and the note is
    // told again, and F2 then adds them to Dog with a space between.
    form.press("Tab");
    EXPECT_THAT(form.news(), Contains(testing::HasSubstr("\"xy\" waits.")));
    form.press("F2, Tab");
    EXPECT_EQ(form.describe(u"rowframe.data"), "Keys\r\nDog xy");
}

TEST(Notes, SayNothingOfAPassword) {
    ReadForm form(formOf({{"name"}, {"secret", "char(20)", "edit.password=yes"}}, R"(data("Ann", "abc",))"), 0,
                  RF_EX_FORM_HABITS);
    // F2 opens the text, and Tab ends the editing without leaving the last item. Letters typed
    // after that wait instead of replacing the stored text.
    form.press("Tab, F2, Tab");
    form.type(u"xyz");
    // A note would otherwise quote the waiting letters. Here each of the three is told as an
    // asterisk, both while they wait and when they are left out.
    EXPECT_THAT(form.news(), Contains(testing::HasSubstr("\"***\" waits.")));
    form.press("Shift+Tab");
    EXPECT_THAT(form.news(), Contains(testing::HasSubstr("\"***\" was left out.")));
    form.press("Tab, F2, Tab");
    form.type(u"xyz");
    form.press("F2, Tab");
    // The second attempt adds the letters with F2, so xyz follows abc directly. The dropped ones
    // from the first attempt must not appear.
    EXPECT_EQ(form.describe(u"rowframe.data"), "Ann\tabcxyz");
}

TEST(Groups, TellTheirTotalsAndHeadingsToWhoeverPasses) {
    ReadForm form(formOf({{"town"}, {"rent", "long"}},
                         R"x(group(level=1 header.height=20 trailer.height=20 by=("town"))
                            data("Ayr", 1, "Ayr", 2, "Rye", 3, "Rye", 4,)
                            compute(band=header.1 expression="town" x="1" y="1" width="50" height="18")
                            text(band=trailer.1 text="Total" x="1" y="1" width="50" height="18")
                            compute(band=trailer.1 expression="sum(rent for group 1)" x="60" y="1" width="50" height="18")
                            text(band=summary text="All" x="1" y="1" width="50" height="18")
                            compute(band=summary expression="sum(rent for all)" x="60" y="1" width="50" height="18"))x"),
                  0, RF_EX_FORM_HABITS);
    const auto hears = [&](const char* keys, const char* expected) {
        form.press(keys);
        EXPECT_EQ(form.news().at(0), expected) << keys;
    };
    hears("Down", "focus Ayr="); // nobody has heard it to the end above
    // Crossing into the next group tells the end of the one left behind and the heading of the new
    // one: 1 + 2 = 3, then Rye.
    hears("Down", "focus Total 3. Rye=");
    hears("Down", "focus Rye=");
    // Moving within Rye crosses no boundary, and its heading has been told, so just the item is
    // heard. The next Up enters Ayr and gives the total of Rye, 3 + 4 = 7, before the heading.
    hears("Up", "focus Town=Rye");
    hears("Up", "focus Total 7. Ayr=");
    // This goes to the last row and drops what is told on the way. The Down after it cannot move,
    // and it tells the last group's 7 and the overall 3 + 7 = 10.
    form.press("Ctrl+End");
    form.news();
    hears("Down", "focus Total 7. All 10="); // there is no next row to hear them before
}

} // namespace
