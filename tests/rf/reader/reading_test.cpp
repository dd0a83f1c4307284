/*
 * Builds small forms from definitions in text and reads them through the accessibility tree:
 * names, values, roles, states, places on the screen and the order of the elements. Most tests
 * make a ReadForm, act on it by keys, clicks, messages or modify(), and then look at its elements
 * or at the events it gathered. Elements are made when asked for and are bound to their row, so
 * the later tests check how long they live, how many exist and when the provider must be fetched
 * anew.
 */
#include "rf/control/accessible/accessible_tree.h"
#include "tests/rf/reader/reader.h"

namespace {

// The text carries an ampersand before the name, which the element's name must leave out. At x=300
// the label stands clear of the first columns.
std::string label(const std::string& name, const std::string& band, const std::string& more = {}) {
    return "text(name=" + name + " band=" + band + " text=\"&" + name + R"(" x="300" y="1" width="40" height="16" )" +
           more + ") ";
}

// Column a counts up and b holds the negative: numbers(2) gives "data(1, -1, 2, -2, )". With two
// cells to a row, child 3 is therefore b of the second row, -2.
std::string numbers(int rows) {
    std::string data = "data(";
    for (int row = 1; row <= rows; ++row)
        data += std::to_string(row) + ", " + std::to_string(-row) + ", ";
    return data + ")";
}

const std::vector<FormColumn> kNumbers = {{"a", "long"}, {"b", "long"}};

// The labels are defined in another order than they are read in. Rows 1 and 2 share g=1, so the
// first group trailer counts 2 and the second 1. The cell being edited shows the bare "1", while
// its neighbour shows the formatted "1.0". The line and the rectangle give no element.
TEST(Reading, BandsComeInTheirOrderAndEachCellHasItsOwnRow) {
    ReadForm form(formOf(
        {{"g", "long", R"(format="0.0")"}, {"r", "char(90)", "richedit.limit=0"}},
        R"(group(level=1 header.height=20 trailer.height=20 by=("g")) data(1, "", 1, "", 2, "",))" +
            label("back", "background") + label("foot", "footer") + label("sum", "summary") + label("head", "header") +
            label("fore", "foreground") + label("top", "header.1") +
            R"rf(compute(name=n band=trailer.1 expression="count(g for group 1)" x="1" y="1" width="9" height="9")
               line(band=detail x1="1" y1="1" x2="9" y2="1") rectangle(band=header x="1" y="1" width="9" height="9"))rf"));
    // The first cell is being edited.
    EXPECT_EQ(form.all(), "fore=fore head=head top=top g=1 g=1.0 n=2 top=top g=2.0 n=1 sum=sum foot=foot back=back");
    EXPECT_EQ(nameOf(form.root), "Rowframe");
    // There are twelve elements, 0 to 11, and an index just outside on either side gives null.
    EXPECT_EQ(form[-1], nullptr);
    EXPECT_EQ(form[12], nullptr);
}

// Two rows share each detail line of height 20, so the third row begins a second line. The point
// (70, 5) is in a_2 of the first line, which shows row 2. At (70, 25) there is no fourth row,
// hence no element.
TEST(Reading, RowsSideBySideAreReadOneAfterTheOther) {
    ReadForm form(uR"(release 25; rowframe(units=1 rows_per_detail=2) detail(height=20)
        table(column=(type=long name=a dbname="a")) data(1, 2, 3,)
        column(band=detail id=1 name=a_1 x="0" y="0" width="50" height="18" row_in_detail=1)
        column(band=detail id=1 name=a_2 x="60" y="0" width="50" height="18" row_in_detail=2))");
    EXPECT_EQ(form.all(), "a_1=1 a_2=2 a_1=3");
    EXPECT_EQ(valueOf(form.under({70, 5})), "2");
    EXPECT_EQ(form.under({70, 25}), nullptr);
}

// Two rows of two labels hold four data rows. The fifth must still be read, and none of them
// twice.
TEST(Reading, EachLabelIsReadOnce) {
    ReadForm form(uR"(release 25; rowframe(units=1 processing=2 label.width=100 label.height=40 label.rows=2
          label.columns=2) detail(height=40) table(column=(type=long name=a dbname="a")) data(1, 2, 3, 4, 5,)
        column(band=detail id=1 name=a tabsequence=1 x="0" y="0" width="50" height="18"))");
    EXPECT_EQ(form.all(), "a=1 a=2 a=3 a=4 a=5");
    EXPECT_EQ(form.root->focusChild(), form[0]);
}

TEST(Reading, ALetterComesToRestAndItsFieldsCanBeFilledIn) {
    ReadForm form(uR"rf(release 25; rowframe(units=1 processing=7)
        detail(text="{\rtf1 Dear {\field{\*\fldinst MERGEFIELD a}{\fldrslt }},\par}")
        table(column=(type=char(9) name=a dbname="a")) column(id=1 tabsequence=1 width.autosize=yes)
        data("Ann", "Bob",))rf");
    // A letter whose fields size themselves must finish its layout, not remain marked as stale.
    EXPECT_FALSE(form.control().instance().isLayoutStale);
    EXPECT_EQ(form.all(), "a=Ann a=Bob");
    form.set(form[1], "Bert");
    // The new text is longer than "Bob", so the box is asked for again and must still lead back to
    // the same element.
    EXPECT_EQ(form.root->childAt(form[1]->rect().center().x(), form[1]->rect().center().y()), form[1]);
    // The typed text is accepted first, so that the description of the data below includes it.
    form.send(RFM_ACCEPTTEXT);
    EXPECT_EQ(form.describe(u"rowframe.data"), "Ann\r\nBert");
}

// Each case is one column style and what its cell must tell. The values "One" and "Two" go to
// every case, but only the drop-down list has them as child entries.
TEST(Reading, StylesTellRoleNameShortcutAndState) {
    using enum QAccessible::Role;
    struct Case {
        const char *object, *name;
        QAccessible::Role role;
        const char* shortcut = "";
        bool isReadOnly = false;
        int entries = 0;
    };
    // The protect expression yields 1 only where a is 'x', and getrow() is worked out for the
    // cell's own row, so the name becomes "row 2". A single ampersand in a check box text gives
    // the shortcut and leaves the name, while the doubled one in "R&&D" stays and gives none.
    for (const Case& c : {
             Case{"edit.limit=0 accelerator='q'", "a", EditableText, "Alt+q"},
             {"inkedit.displayonly=yes", "a", EditableText, "", true},
             {"edit.limit=0 tabsequence=32766", "a", EditableText, "", true},
             {R"rf(edit.limit=0 protect="0~tif(a = 'x', 1, 0)" accessiblename="n~t'row ' + getrow()")rf", "row 2",
              EditableText, "", true},
             {"edit.limit=0 accessiblerole=30", "a", Link},
             {R"(checkbox.text="&Paid" checkbox.on="x" checkbox.off="y" checkbox.scale=yes)", "Paid", CheckBox,
              "Alt+P"},
             {R"(checkbox.text="R&&D" checkbox.on="x" checkbox.off="y")", "R&&D", CheckBox},
             {"ddlb.sorted=no", "a", ComboBox, "", false, 2},
         }) {
        ReadForm form(formOf({{"a", "char(9)", c.object, R"(values="One~tx/Two~ty/")"}}, R"(data("y", "x",))"));
        // The second row, which holds "x", is looked at because the first one is being edited.
        Element* cell = form[1];
        ASSERT_NE(cell, nullptr) << c.object;
        EXPECT_EQ(nameOf(cell), c.name);
        EXPECT_EQ(cell->role(), c.role) << c.object;
        EXPECT_EQ(cell->text(QAccessible::Accelerator).toStdString(), c.shortcut);
        EXPECT_EQ(bool(cell->state().readOnly), c.isReadOnly) << c.object;
        EXPECT_EQ(cell->childCount(), c.entries);
        EXPECT_FALSE(cell->state().passwordEdit || cell->state().invisible);
    }
}

// Five buttons in two columns need three lines: a, b, c go down the first column, and d begins the
// second. The field is 80 wide and starts at x=2, so d starts at 2 + 80 / 2 = 42.
TEST(Reading, RadioButtonsFillTheirGridColumnByColumn) {
    const auto radios = [](int columns) {
        return formOf({{"a", "char(9)", "radiobuttons.columns=" + std::to_string(columns), R"(values="a/b/c/d/e/")"}},
                      R"(data("d",))", "", 62);
    };
    {
        ReadForm form(radios(2));
        EXPECT_EQ(form.all(), "a b c d e");
        EXPECT_EQ(form[3]->rect(), QRect(form.onScreen({42, 21}), QSize(40, 20)));
        EXPECT_EQ(form.under({50, 25}), form[3]);
        EXPECT_EQ(form.root->focusChild(), form[3]);
        EXPECT_TRUE(form[3]->state().checked && !form[0]->state().checked && !form[0]->state().focused);
    }
    // Zero columns leave no grid to divide. The fifth button still exists, but its box is empty.
    ReadForm none(radios(0));
    EXPECT_TRUE(none[4]->rect().isEmpty());
}

// Else each figure would be taken for the one before it.
TEST(Reading, WhereNothingIsTypedKeysLeadFromLineToLineAndFromCellToCell) {
    // With tabsequence=0 no field takes input. The header text "Hours" stands at x=84, above the
    // column mon, and replaces its name, while who and tue have no heading and go by their own
    // names.
    ReadForm form(
        formOf(
            {{"who", "char(9)", "tabsequence=0"}, {"mon", "long", "tabsequence=0"}, {"tue", "long", "tabsequence=0"}},
            R"(data("Ann", 8, 7, "", 1, 2, "Bob", 3, null,) )"
            R"(text(band=header text="Hours" x="84" y="0" width="80" height="18"))"),
        RF_SELECTS_CURRENT_ROW, RF_EX_FORM_HABITS);
    // Each line reads name=value: description. A whole line names its other cells in the
    // description. Right goes into single cells, which tell only themselves. Down within a column
    // adds the start of the new row, here "Bob", and "blank" for the null value. Left from the
    // first cell returns to the whole line.
    const std::pair<const char*, const char*> heard[] = {{"", "Who=Ann: Hours 8, Tue 7"},
                                                         {"Down", "Who=: blank, Hours 1, Tue 2"},
                                                         {"Right", "Hours=1: "},
                                                         {"Right", "Tue=2: "},
                                                         {"Down", "Tue=: Bob, blank"},
                                                         {"Left", "Hours=3: "},
                                                         {"Left", "Who=Bob: "},
                                                         {"Left", "Who=Bob: Hours 3, Tue blank"},
                                                         {"Up", "Who=: blank, Hours 1, Tue 2"}};
    // The empty key at the start reads the place where the form opens.
    for (const auto& [key, line] : heard) {
        form.press(key);
        form.news();
        Element* const place = form.root->focusChild();
        EXPECT_EQ(nameOf(place) + "=" + valueOf(place) + ": " + place->text(QAccessible::Description).toStdString(),
                  line);
        // The focus that the root reports and the one in the last event must be the same element,
        // not just equal in text.
        EXPECT_EQ(place, form.lastFocus());
    }
}

TEST(Reading, AHeadingTellsHowTheRowsAreSorted) {
    ReadForm form(formOf({{"a"}}, R"(data("x", "y",) text(band=header text="A" x="2" y="0" width="80" height="18") )"),
                  0, RF_EX_FORM_HABITS);
    // The click comes after the check, so the first pass sees unsorted rows, the second ascending
    // and the third descending ones. The point (40, 9) is inside the heading, which is child 0
    // because the header is read before the rows.
    for (const char* order : {"", "Ascending", "Descending"}) {
        EXPECT_EQ(form[0]->text(QAccessible::Description), order);
        form.click({40, 9});
    }
}

TEST(Reading, PlacesFollowScrollingAndPanes) {
    ReadForm form(formOf({{"a"}, {"b"}, {"c"}, {"d"}, {"e"}, {"f"}, {"g"}}, ""), RF_HORIZONTAL_BAR | RF_SPLIT_PANES);
    for (int row = 0; row < 50; ++row)
        form.send(RFM_INSERTROW);
    // With seven columns the index is row * 7 + column, so far is the seventh cell of row 31.
    // Columns are 82 apart and rows 20: x = 2 + 6 * 82 = 494, and y = 20 for the header + 30 * 20
    // + 1 = 621.
    Element *first = form[0], *far = form[7 * 30 + 6];
    EXPECT_EQ(far->rect(), QRect(form.onScreen({494, 621}), QSize(80, 18)));
    EXPECT_TRUE(far->state().offscreen && far->state().invisible);
    form.news();
    form.control().setViewPosition(RFViewPosition::down, 580);
    EXPECT_THAT(form.news(), Contains("scrolled"));
    EXPECT_TRUE(first->state().offscreen);
    form.control().setViewPosition(RFViewPosition::split, 100);
    // Column 7 is too far right to be seen until the second pane is scrolled across. Scrolling
    // down by 580 has already moved its top from 621 to 41.
    form.control().setViewPosition(RFViewPosition::secondAcross, 9999);
    EXPECT_FALSE(far->state().offscreen);
    EXPECT_EQ(far->rect().top(), form.onScreen({0, 41}).y());
    EXPECT_EQ(form.root->childAt(far->rect().center().x(), far->rect().center().y()), far);
    // rect() is in screen coordinates and click() takes those of the window, so the position of
    // the window's origin is subtracted.
    form.click({far->rect().center().x() - form.onScreen({}).x(), 50});
    EXPECT_EQ(form.at(), At(31, 7));
    // The first pane has not been scrolled across, so the same height there shows the first column
    // of row 31.
    EXPECT_EQ(form.under({30, 50}), form[7 * 30]);
}

TEST(Reading, PlacesAreThoseOfThePreviewAndCriteriaAreOtherRows) {
    std::u16string definition = formOf(kNumbers, numbers(2));
    // The query goes in just before the parenthesis that closes the table part.
    ReadForm form(definition.insert(definition.find(u") column(band"), u"retrieve=\"SELECT a, b FROM t\""));
    Element* cell = form[3];
    form.modify(u"rowframe.print.preview=yes rowframe.print.preview.zoom=150");
    // A cell 80 wide at 150 percent is 120 wide, give or take rounding.
    EXPECT_NEAR(cell->rect().width(), 120, 2);
    EXPECT_EQ(form.root->childAt(cell->rect().center().x(), cell->rect().center().y()), cell);
    form.set(cell, "7");
    // The preview shows the value but takes no input, so the text set above has no effect.
    EXPECT_EQ(valueOf(cell), "-2");
    form.modify(u"rowframe.print.preview=no");
    ASSERT_EQ(form.modify(u"rowframe.querymode=yes"), "");
    ASSERT_EQ(form.describe(u"rowframe.querymode"), "yes");
    // Criteria are entered in rows of their own, so an element held from before must not speak for
    // them. Child 3 is fetched again and takes "> 1", although the column holds numbers.
    EXPECT_FALSE(cell->isValid());
    form.set(form[3], "> 1");
    EXPECT_EQ(valueOf(form[3]), "> 1");
}

TEST(Reading, AGroupBoxIsCalledAsPeopleSeeIt) {
    ReadForm form(formOf({{"a", "long"}}, "data(1,) groupbox(name=box text=\"&Address\" band=detail x=\"200\" y=\"1\" "
                                          "width=\"90\" height=\"9\")"),
                  0, RF_EX_FORM_HABITS);
    // The ampersand is dropped, and a box has no text interface, so no "=" follows its name.
    EXPECT_EQ(form.all(), "A=1 Address");
}

// Whoever asks for the names of all objects gives it one, such as "obj_1".
TEST(Reading, AFigureWithoutANameIsReadAsItStands) {
    ReadForm form(formOf({{"a", "long"}}, R"x(data(1,) compute(band=header expression="rowcount() + ' row'" x="0" y="0"
                                              width="90" height="9"))x"),
                  0, RF_EX_FORM_HABITS);
    form.describe(u"rowframe.objects");
    // The generated name must not be heard: the figure's own text serves as both name and value.
    EXPECT_EQ(form.all(), "1 row=1 row A=1");
}

// Two fields may be called the same: their boxes tell them apart.
TEST(Reading, WhoeverComesIntoAGroupBoxHearsItsTitle) {
    // Places a field by its options, so that each one lies inside the box it belongs to.
    const auto at = [](int x, int y, int width, int height) {
        return " x=\"" + std::to_string(x) + "\" y=\"" + std::to_string(y) + "\" width=\"" + std::to_string(width) +
               "\" height=\"" + std::to_string(height) + "\"";
    };
    const auto box = [&](const char* title, int y) {
        return "groupbox(band=detail text=\"" + std::string(title) + "\"" + at(0, y, 200, 30) + ") ";
    };
    const auto street = [&](int y) { return "text(band=detail text=\"Street:\"" + at(2, y, 50, 18) + ") "; };
    // The boxes begin at 0, 40 and 80 and are 30 high, with the fields at 10, 50 and 90. Both
    // texts say "Street:", so only the box titles tell a from b.
    ReadForm form(formOf({{"a", "char(9)", at(60, 10, 80, 18)},
                          {"b", "char(9)", at(60, 50, 80, 18)},
                          {"c", "char(9)", at(10, 90, 80, 18) + " radiobuttons.columns=1", R"(values="Cash~tC/")"}},
                         box("&Bill to", 0) + street(10) + box("Ship to", 40) + street(50) + box("Payment", 80) +
                             R"(data("x", "y", "C",))",
                         "", 120),
                  0, RF_EX_FORM_HABITS);
    // The box title comes as a focus event of its own for a text field, while the radio button
    // carries it in its description. Going back two steps, from c over b to a, must tell the first
    // title again.
    form.press("Tab");
    EXPECT_THAT(form.news(), testing::Contains("focus Ship to="));
    form.press("Tab");
    EXPECT_EQ(form.root->focusChild()->text(QAccessible::Description), "Payment");
    form.press("Shift+Tab, Shift+Tab");
    EXPECT_THAT(form.news(), testing::Contains("focus Bill to="));
}

TEST(Reading, ObjectsOfOtherRoomsAreOneElementEach) {
    const std::string place = R"( band=detail x="200" y="1" width="20" height="9") )";
    ReadForm form(formOf({{"a", "long"}}, "data(1,) report(name=inner dataobject=\"none\" accessiblename=\"Lines\"" +
                                              place + "graph(name=chart category=\"a\" values=\"a\"" + place +
                                              "ole(name=thing accessiblename=\"Sheet\"" + place + "groupbox(name=box" +
                                              place));
    // An accessiblename goes before the object's own name: "Lines" and "Sheet" are read, while
    // chart and box go by their names.
    EXPECT_EQ(form.all(), "a=1 Lines chart Sheet box");
    std::vector<QAccessible::Role> roles;
    // Child 0 is the cell of column a, so the roles start at 1.
    for (int index = 1; index < form.root->childCount(); ++index)
        roles.push_back(form[index]->role());
    EXPECT_THAT(roles,
                ElementsAre(QAccessible::Window, QAccessible::Graphic, QAccessible::Window, QAccessible::Grouping));
}

TEST(Reading, AChartTellsItsValues) {
    const auto told = [](const std::string& series) {
        ReadForm form(formOf({{"place"}, {"amount", "long"}, {"year", "char(4)"}},
                             R"x(data("North", 120, "2025", "South", 95, "2025", "South", 80, "2026",)
                                 graph(name=chart band=background category="place" values="sum(amount for graph)"
                                       title="Sales" x="0" y="80" width="200" height="99" )x" +
                                 series + ")"));
        form.wait();
        // The chart is in the background band, which is read last, so it is the last child.
        return form[form.root->childCount() - 1]->text(QAccessible::Description).toStdString();
    };
    // Without a series the two rows of South are added up, 95 + 80 = 175. A series splits them by
    // year again.
    EXPECT_EQ(told(""), "North: 120; South: 175");
    EXPECT_EQ(told(R"(series="year")"), "North: 2025 120; South: 2025 95, 2026 80");
}

// Also one that was not scrolled to.
TEST(Reading, KeysLeadToTheChartsAroundTheRows) {
    const auto chart = [](const char* band, const char* title, const char* y) {
        return std::string("graph(name=chart band=") + band + " category=\"place\" values=\"amount\" title=\"" + title +
               "\" x=\"0\" y=\"" + y + "\" width=\"200\" height=\"99\") ";
    };
    const std::string data = R"(data("North", 120, "South", null,) )";
    ReadForm table(formOf({{"place"}, {"amount", "long"}}, data + chart("summary", "Sales", "900")), 0,
                   RF_EX_FORM_HABITS);
    table.modify(u"rowframe.summary.height=1000");
    // The first Down goes to the second and last row, the next one leaves the rows for the chart
    // at y=900. News is cleared before each key, so only the last step is checked.
    for (const char* keys : {"Down", "Down"}) {
        table.news();
        table.press(keys);
    }
    EXPECT_THAT(table.news(), Contains("focus Sales. North: 120; South: blank="));

    ReadForm alone(ShrFromUtf8(R"(release 25; rowframe(units=1 processing=3) detail(height=0)
                                  table(column=(type=char(9) name=place dbname="place")
                                        column=(type=long name=amount dbname="amount")) )" +
                               data + chart("background", "Sales", "0")),
                   0, RF_EX_FORM_HABITS);
    // Where a chart is all there is, it has the focus without a key being pressed.
    Element* const heard = alone.root->focusChild();
    ASSERT_NE(heard, nullptr);
    EXPECT_EQ(nameOf(heard) + ": " + heard->text(QAccessible::Description).toStdString(),
              "Sales: North: 120; South: blank");
}

TEST(Reading, ElementsFollowTheirRowAndDieWithIt) {
    // Held by pointer, so that the form can be destroyed in the middle of the test.
    auto form = std::make_unique<ReadForm>(formOf(kNumbers, numbers(4)));
    const auto held = [&](int index) { return QAccessible::uniqueId((*form)[index]); };
    const auto read = [](QAccessible::Id id) {
        const Element* element = QAccessible::accessibleInterface(id);
        // The value is added after "dead", so an element that is invalid but still answers with a
        // value fails the comparison.
        return element && element->isValid() ? valueOf(element) : "dead" + (element ? valueOf(element) : "");
    };
    // The children are 1, -1, 2, -2 and so on, so indexes 0, 2 and 6 are column a of rows 1, 2 and
    // 4.
    const QAccessible::Id one = held(0), two = held(2), four = held(6), minusFour = held(7);
    form->send(RFM_SETSORT, 0, address(u"a D"));
    form->send(RFM_SORT);
    EXPECT_THAT(form->news(), Contains("removed"));
    // After sorting downwards row 4 comes first, and its element keeps its id. Row 2 is now the
    // third, which is the one deleted next.
    EXPECT_EQ(held(0), four);
    form->send(RFM_DELETEROW, 0, 3);
    EXPECT_EQ(read(two), "dead");
    EXPECT_EQ(read(one), "1");
    EXPECT_EQ(form->modify(u"destroy b"), "");
    EXPECT_EQ(read(minusFour), "dead");
    form->news();
    form->send(RFM_RESET); // ids begin anew
    for (int row = 0; row < 4; ++row)
        form->send(RFM_INSERTROW);
    // The new rows may get the row ids of the old ones, yet an element from before the reset must
    // not come back to life in them.
    EXPECT_EQ(read(four), "dead");
    EXPECT_THAT(form->news(), Contains("added"));
    const QAccessible::Id last = held(3);
    form.reset();
    EXPECT_EQ(read(last), "dead");
    rfProcessMessages();
    // The form's end makes its elements invalid at once, but they may leave Qt's registry only
    // when messages are processed.
    EXPECT_EQ(QAccessible::accessibleInterface(last), nullptr);
}

TEST(Reading, OnlyWhatIsAskedForExistsAndNotWithoutEnd) {
    // A plain Form, because ReadForm listens for events and asks for the children, which would
    // spoil the count of zero.
    Form form(formOf(kNumbers, numbers(12000)));
    form.press("Tab, Tab");
    EXPECT_EQ(form.control().accessible().elementsMade(), 0u);
    auto* root = static_cast<Element*>(CreateRowframeProvider(form.window));
    EXPECT_EQ(valueOf(root->child(root->childCount() - 1)), "-12000");
    EXPECT_EQ(form.control().accessible().elementsMade(), 1u);
    for (int index = 0; index < 24000; ++index)
        root->child(index);
    // There are 24000 cells, more than may be kept, so older elements have to give way during the
    // walk.
    EXPECT_LE(form.control().accessible().elementsMade(), 20000u);
}

TEST(Reading, TheProviderIsInvalidOnceAfterEachChange) {
    Form form(formOf(kNumbers, numbers(2)));
    // A braced list is evaluated from left to right, so the first entry is the earlier question.
    // Asking can itself reset the answer.
    const auto twice = [&] { return std::vector{IsProviderInvalid(form.window), IsProviderInvalid(form.window)}; };
    // While no provider exists, asking changes nothing and both answers are 1. Once there is one,
    // typing a value leaves it valid, and a new row or a hidden column makes it invalid for one
    // question.
    EXPECT_THAT(twice(), ElementsAre(1, 1));
    void* root = nullptr;
    EXPECT_EQ(CV_CreateRowframeAccessible(form.window, &root), 0);
    EXPECT_EQ(root, CreateRowframeProvider(form.window));
    form.type(u"7\t");
    EXPECT_THAT(twice(), ElementsAre(0, 0));
    form.send(RFM_INSERTROW);
    EXPECT_THAT(twice(), ElementsAre(1, 0));
    form.modify(u"a.visible='0'");
    EXPECT_THAT(twice(), ElementsAre(1, 0));
}

} // namespace
