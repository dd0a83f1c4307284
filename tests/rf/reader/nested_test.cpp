// What a nested report has for each row of its parent, as an assistive tool meets it.
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/rowframe.h"
#include "tests/rf/reader/reader.h"
#include "tests/support/test_database.h"

#include <filesystem>
#include <fstream>

namespace {

// Puts select at the end of the table clause, before the bracket that closes it. Without that
// marker in the definition find() gives npos and insert() throws std::out_of_range.
std::u16string withSelect(std::u16string definition, const std::string& select) {
    return definition.insert(definition.find(u") column(band"), ShrFromUtf8(select));
}

// Ann has two sales, Bob one and Cy none, so one parent shows a nested report with several rows,
// with one and without.
class NestedRows : public testing::Test {
protected:
    NestedRows() {
        std::filesystem::create_directories(folder);
        database.run(u"CREATE TABLE people (name TEXT); INSERT INTO people VALUES ('Ann'), ('Bob'), ('Cy');"
                     u"CREATE TABLE sales (who TEXT, what TEXT, paid TEXT);"
                     u"INSERT INTO sales VALUES ('Ann', 'lamp', 'Y'), ('Ann', 'desk', 'N'), ('Bob', 'chair', 'N')");
        // The temporary stream closes at the end of this statement, so the file is complete before
        // a report is loaded from it. :who is filled from the parent's name column, which people()
        // gives in nest_arguments.
        std::ofstream(folder / "sales.srf") << ShrToUtf8(withSelect(
            formOf({{"what"}, {"paid", "char(1)", R"(checkbox.text="Paid" checkbox.on="Y" checkbox.off="N")"}},
                   R"(text(band=header text="Sold" x="2" y="1" width="80" height="16"))"),
            R"(retrieve="SELECT what, paid FROM sales WHERE who = :who" arguments=(("who", string)))"));
    }
    ~NestedRows() override {
        // The destructor's body runs before the members are destroyed, so without this line the
        // folder would vanish under a form that still stands.
        form = nullptr;
        std::filesystem::remove_all(folder);
    }

    // look is added to the name column, for instance to take it out of the tab order. The rows are
    // 64 high, which leaves room for the report's 60.
    static std::u16string people(const std::string& look = {}) {
        const std::string sales = R"(report(band=detail name=sales dataobject="sales" nest_arguments=(("name")) )"
                                  R"(x="100" y="1" width="200" height="60"))";
        return withSelect(formOf({{"name", "char(9)", look}}, sales, {}, 64), R"(retrieve="SELECT name FROM people")");
    }
    void open(std::u16string_view definition, int rows, uint32_t style = 0, uint32_t extendedStyle = 0) {
        form = std::make_unique<ReadForm>(definition, style, extendedStyle);
        const std::u16string library = folder.u16string();
        const char16_t* libraries[] = {library.c_str()};
        rfSetLibrary(form->instance, libraries, 1);
        rfSetTrans(form->window, transaction.get());
        // A failure here leaves open() but not the test that called it.
        ASSERT_EQ(rfRetrieve(form->window, nullptr, 0), rows);
        form->wait();
    }
    // Lists the direct children as name=value, or by name alone where a child has no text
    // interface, like the Paid boxes. On the way it checks that parent, child and index agree.
    static std::string under(Element* element) {
        std::string text;
        for (int i = 0; i < element->childCount(); ++i) {
            Element* child = element->child(i);
            EXPECT_EQ(child->parent(), element);
            EXPECT_EQ(element->indexOfChild(child), i);
            text += (i > 0 ? " " : "") + nameOf(child) + (child->textInterface() ? "=" + valueOf(child) : "");
        }
        return text;
    }

    TestDatabase database{TestDatabaseKind::sqlite};
    const std::unique_ptr<CVTransaction> transaction = database.connect();
    const std::filesystem::path folder = testing::TempDir() + "nested_rows_" + std::to_string(getpid());
    std::unique_ptr<ReadForm> form;
};

TEST_F(NestedRows, StandUnderTheObjectOfTheirParentsRow) {
    open(people(), 3);
    EXPECT_EQ(form->all(), "name=Ann sales name=Bob sales name=Cy sales");
    // name and sales alternate, so the reports of Ann, Bob and Cy are numbers 1, 3 and 5. Ann's
    // children are the header text 0, lamp 1 with its box 2, and desk 3 with its box 4.
    Element* const ann = (*form)[1];
    EXPECT_EQ(under(ann), "Sold=Sold what=lamp Paid what=desk Paid");
    EXPECT_EQ(under((*form)[3]), "Sold=Sold what=chair Paid");
    EXPECT_EQ(under((*form)[5]), "");

    Element* const lamp = ann->child(1);
    EXPECT_TRUE(ann->child(2)->state().checked && !ann->child(4)->state().checked);
    EXPECT_TRUE(lamp->state().readOnly && !lamp->state().editable && !lamp->state().focusable);
    EXPECT_THAT(ann->child(2)->actionInterface()->actionNames(), testing::IsEmpty());
    // Where the row is painted: below the headers of both reports
    EXPECT_EQ(lamp->rect(), QRect(form->onScreen({102, 42}), QSize(80, 18)));
    // The cell covers x 102 to 182 and y 42 to 60. Bob's first cell lies one parent row, 64,
    // lower, and a point of the report that no cell covers gives the report itself.
    EXPECT_EQ(form->under({110, 50}), lamp);
    EXPECT_EQ(form->under({110, 64 + 50}), (*form)[3]->child(1));
    EXPECT_EQ(form->under({290, 75}), ann);
}

TEST_F(NestedRows, TellTheirNews) {
    open(people(), 3);
    Element* const ann = (*form)[1];
    Element* const lamp = ann->child(1);
    EXPECT_EQ(under((*form)[3]), "Sold=Sold what=chair Paid");
    EXPECT_EQ(valueOf(lamp), "lamp") << "another row's rows were shown meanwhile";
    form->news();

    RFReportGob& object = *form->instance->report->nestedReports.front();
    {
        // Bob's rows were read last. Row 0 is Ann's, and after this block loadedChild() gives her
        // report, so the edits below show under ann.
        const RFNestedReport kept(object, 0);
        kept.keepForHost();
    }
    const RFWindow sales = rfNestedWindow(object.loadedChild());
    rfSetItemString(sales, 1, 1, u"lamps");
    EXPECT_THAT(form->news(), ElementsAre("+s"));
    rfDeleteRow(sales, 2);
    EXPECT_THAT(form->news(), Contains("removed"));
    EXPECT_EQ(under(ann), "Sold=Sold what=lamps Paid");
    rfInsertRow(sales, 1);
    EXPECT_THAT(form->news(), Contains("added"));
    EXPECT_EQ(valueOf(lamp), "lamps");
    // The element moves with its row: behind the header come the new row's two cells, then lamp,
    // so its index goes from 1 to 3.
    EXPECT_EQ(ann->indexOfChild(lamp), 3);

    ASSERT_EQ(rfRetrieve(form->window, nullptr, 0), 3);
    // Retrieving ends the old elements, but one that is still held has to be there to answer that
    // it is invalid.
    EXPECT_FALSE(lamp->isValid());
}

TEST_F(NestedRows, AreEnteredBehindTheirTable) {
    open(people("tabsequence=0"), 3, RF_SELECTS_CURRENT_ROW, RF_EX_FORM_HABITS);
    // The name column is no tab stop, so arrows do the moving. Right goes from the row into its
    // report and on through the cells. Down keeps the column and, past the last row, leaves for
    // the report of the next parent row. The description tells what is new: the size of a table on
    // entering it, or desk when the row changes within Paid.
    const std::pair<const char*, const char*> heard[] = {{"", "Name=Ann: Sales table with 2 rows"},
                                                         {"Right", "Sales=: table with 2 rows"},
                                                         {"Right", "Sold=lamp: "},
                                                         {"Right", "Paid=: "},
                                                         {"Down", "Paid=: desk"},
                                                         {"Left", "Sold=desk: "},
                                                         {"Down", "Sales=: Bob, table with 1 row"},
                                                         {"Left", "Name=Bob: "}};
    for (const auto& [key, line] : heard) {
        form->press(key);
        form->news();
        Element* const place = form->root->focusChild();
        EXPECT_EQ(nameOf(place) + "=" + valueOf(place) + ": " + place->text(QAccessible::Description).toStdString(),
                  line);
        EXPECT_TRUE(place->state().focused);
    }
}

TEST_F(NestedRows, HaveTheirTotalsBelowThem) {
    std::ofstream(folder / "sales.srf")
        << R"srf(release 25; rowframe(units=1) header(height=15) detail(height=15) summary(height=15)
              table(column=(type=char(9) name=what dbname="what") column=(type=char(1) name=paid dbname="paid")
              retrieve="SELECT what, paid FROM sales WHERE who = :who" arguments=(("who", string)))
              text(band=header text="Sold" x="0" y="0" width="80" height="14")
              text(band=header text="Paid" x="100" y="0" width="50" height="14")
              column(band=detail id=1 x="0" y="0" width="80" height="14")
              column(band=detail id=2 x="100" y="0" width="50" height="14")
              text(band=summary text="In all" x="0" y="0" width="80" height="14")
              compute(band=summary expression="count(paid for all)" x="100" y="0" width="50" height="14"))srf";
    open(people("tabsequence=0"), 3, RF_SELECTS_CURRENT_ROW, RF_EX_FORM_HABITS);
    // Down from Paid=N reaches the total, which stands under that column at x = 100; it counts
    // Ann's two sales, and its name joins the label beside it with the header above. Down from
    // Sold=desk finds just the static text at x = 0, which takes no focus, and so leaves the
    // table.
    const std::pair<const char*, const char*> heard[] = {
        {"Right", "Sales="},       {"Right", "Sold=lamp"}, {"Right", "Paid=Y"},   {"Down", "Paid=N"},
        {"Down", "In all Paid=2"}, {"Up", "Paid=N"},       {"Left", "Sold=desk"}, {"Up", "Sold=lamp"},
        {"Down", "Sold=desk"},     {"Down", "Sales="}};
    for (const auto& [key, cell] : heard) {
        form->press(key);
        form->news();
        Element* const place = form->root->focusChild();
        EXPECT_EQ(nameOf(place) + "=" + valueOf(place), cell);
        EXPECT_NE(place->role(), QAccessible::StaticText) << "of which readers say the name alone";
    }
}

TEST_F(NestedRows, OfACompositeAreToldTogether) {
    std::ofstream(folder / "people.srf") << ShrToUtf8(people());
    open(uR"(release 25; rowframe(units=1 processing=5) detail(height=190) table(column=(type=char(1) name=a dbname="a")
             unbound="yes") report(band=detail name=all dataobject="people" x="0" y="0" width="350" height="80")
             report(band=detail name=again dataobject="people" x="0" y="90" width="350" height="80"))",
         1, RF_SELECTS_CURRENT_ROW, RF_EX_FORM_HABITS);
    // The focus is on the first report, so its description leaves out its own name, while the
    // second report is introduced by name.
    EXPECT_EQ(form->root->focusChild()->text(QAccessible::Description).toStdString(),
              "table with 3 rows, Again table with 3 rows");
}

TEST_F(NestedRows, GoAsDeepAsTheReports) {
    std::ofstream(folder / "people.srf") << ShrToUtf8(people());
    open(uR"(release 25; rowframe(units=1 processing=5) detail(height=190) table(column=(type=char(1) name=a dbname="a")
             unbound="yes") report(band=detail name=all dataobject="people" x="0" y="0" width="350" height="180"))",
         1);
    Element* const all = (*form)[0];
    EXPECT_EQ(under(all), "name=Ann sales name=Bob sales name=Cy sales");
    EXPECT_EQ(under(all->child(1)), "Sold=Sold what=lamp Paid what=desk Paid");
    EXPECT_EQ(under(all->child(3)), "Sold=Sold what=chair Paid");
    // The outer report starts at 0, 0 with no header above it, so this is the same point that met
    // lamp when people() was opened alone. The innermost cell wins over both reports around it.
    EXPECT_EQ(form->under({110, 50}), all->child(1)->child(1));
}

} // namespace
