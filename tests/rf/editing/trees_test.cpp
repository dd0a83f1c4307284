// People in a tree of orders: what is not seen is neither deleted nor changed.
#include "include/rowframe/dialogs.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/rows/tree/tree_nodes.h"
#include "tests/rf/editing/form.h"

namespace {

// Lines of the orders 4, 4, 5, 5 and 6, below the headings of their orders.
std::u16string orders(const std::string& by = "ord", const std::string& rest = {}) {
    // The column named by by both groups the rows and gives the heading its text. Columns count
    // from 1: ord, pieces, customer.
    return formOf({{"ord", "long"}, {"pieces", "long"}, {"customer", "char(20)", "tabsequence=32766", "update=no"}},
                  "group(level=1 header.height=20 trailer.height=0 by=(\"" + by +
                      "\")) tree(type=1 indent=20 defaultexpandtolevel=2 selectnodebymouse=yes) "
                      "compute(band=header.1 expression=\"" +
                      by + "\" x=\"40\" y=\"0\" width=\"90\" height=\"18\") " + button("del", 10, "header", 100) +
                      button("new", 11, "header", 160) +
                      R"(data(4, 1, "Ann", 4, 2, "Ann", 5, 3, "Bob", 5, 4, "Bob", 6, 5, "Cy",) )" + rest,
                  "processing=8");
}

// The untouched data of orders() as rowframe.data describes it, with no line break after the last
// row. It has to change together with the data above.
const std::string kRows = "4\t1\tAnn\r\n4\t2\tAnn\r\n5\t3\tBob\r\n5\t4\tBob\r\n6\t5\tCy";

struct Tree : Form {
    explicit Tree(const std::u16string& definition) : Form(definition, 0, RF_EX_FORM_HABITS) {}

    // Where the heading of an order is, by its first row.
    int headingY(int row) {
        wait();
        RFStrip strip(*instance);
        // The heading is in front only for the first row of an order, which is 1, 3 or 5 in the
        // untouched data. The first 20 passes the header with the buttons, and the last 10 reaches
        // the middle of a heading that is 20 high.
        return 20 + strip.bandsOfLine(row - 1).front().top - instance->view.scrollY + 10;
    }
    // The text of a heading begins at 40. A click at 16 lies left of it, on the sign that opens or
    // closes the branch, and one at 90 hits the text and marks the heading.
    void clickSign(int row) { click({16, headingY(row)}), wait(); }
    void clickHeading(int row) { click({90, headingY(row)}), wait(); }
    void goTo(int row, int16_t column) { rfSetCurrentRowCol(window, row, column), wait(); }
    void pressDelete() { click({125, 10}), wait(); }
    void pressNew() { click({185, 10}), wait(); }
    std::string data() const { return describe(u"rowframe.data"); }
    bool sees(int row) { return wait(), rfTreeIsRowShown(*instance, row - 1); }
};

// In the last case the first press deletes row 4, and the row that moves up to its place lies in
// the closed branch of order 6. The second press must spare that row.
TEST(Trees, DeleteTakesNoRowThatNobodyHasMarked) {
    struct {
        const char* what;
        std::function<void(Tree&)> before;
        std::string data;
    } const cases[] = {
        {"a closed heading", [](Tree& tree) { tree.clickSign(5), tree.clickHeading(5); }, kRows},
        {"an open heading", [](Tree& tree) { tree.clickHeading(3); }, kRows},
        {"a heading that closes over the current row", [](Tree& tree) { tree.goTo(4, 2), tree.clickSign(3); }, kRows},
        {"the last row above a closed branch, once",
         [](Tree& tree) { tree.clickSign(5), tree.goTo(4, 2), tree.pressDelete(); },
         "4\t1\tAnn\r\n4\t2\tAnn\r\n5\t3\tBob\r\n6\t5\tCy"},
    };
    for (const auto& [what, before, data] : cases) {
        Tree tree(orders());
        before(tree);
        tree.pressDelete();
        EXPECT_EQ(tree.data(), data) << what;
        EXPECT_EQ(tree.messages.size(), 1u) << what;
        tree.type(u"7"); // nor does a key land there
        tree.send(RFM_ACCEPTTEXT);
        EXPECT_EQ(tree.data(), data) << what;
    }
}

TEST(Trees, ARowIsSeenWhereItMoves) {
    Tree tree(orders());
    tree.clickSign(1);
    tree.goTo(3, 1);
    // Order 4 ends right above row 3, so the row keeps its number while its order changes from 5
    // to 4. That branch was closed and has to open, or the row would be out of sight before its 6
    // is typed.
    tree.type(u"4\t6\t");
    EXPECT_EQ(tree.data(), "4\t1\tAnn\r\n4\t2\tAnn\r\n4\t6\tBob\r\n5\t4\tBob\r\n6\t5\tCy");
    EXPECT_TRUE(tree.sees(3));
}

// Whoever looks at the cell sees what is saved.
TEST(Trees, WhatWasTypedIsKeptWhenTheKeysLeaveItsRow) {
    const std::string typed = "4\t1\tAnn\r\n4\t2\tAnn\r\n5\t55\tBob\r\n5\t4\tBob\r\n6\t5\tCy";
    struct {
        const char* what;
        std::function<void(Tree&)> leave;
    } const ways[] = {
        {"up to the heading", [](Tree& tree) { tree.press("Up"); }},
        {"its branch is closed", [](Tree& tree) { tree.clickSign(3); }},
        {"another branch is closed", [](Tree& tree) { tree.clickSign(1); }},
        {"a host closes all", [](Tree& tree) { tree.instance->report->TreeCollapseAll(); }},
        {"a click on a heading", [](Tree& tree) { tree.clickHeading(5); }},
    };
    for (const auto& [what, leave] : ways) {
        Tree tree(orders());
        tree.goTo(3, 2);
        tree.type(u"55");
        leave(tree);
        tree.wait();
        EXPECT_EQ(tree.data(), typed) << what;
        // A text that has not reached its row yet is held here. If it were still held now, the 55
        // could go to a different row later.
        EXPECT_FALSE(tree.instance->columns->typed) << what;
    }
}

TEST(Trees, WhatIsTakenBackIsSeen) {
    Tree tree(orders());
    tree.goTo(3, 2);
    tree.type(u"55\t");
    tree.clickSign(3);
    // Unless the row is hidden first, seeing it after the undo proves nothing.
    ASSERT_FALSE(tree.sees(3));
    tree.press("Ctrl+Z");
    EXPECT_EQ(tree.data(), kRows);
    EXPECT_TRUE(tree.sees(3));
}

// The sign was clicked of the branch that the row leaves by what was typed.
TEST(Trees, ABranchIsClosedAlthoughItsFirstRowLeaves) {
    Tree tree(orders());
    tree.goTo(3, 1);
    tree.type(u"4");
    // Accepting the 4 moves row 3 to order 4, so order 5 now begins with row 4. The click has to
    // close the branch it was aimed at, not the one that row 3 has joined.
    tree.clickSign(3);
    EXPECT_TRUE(tree.sees(3));
    EXPECT_FALSE(tree.sees(4));
}

TEST(Trees, ANewRowStandsUnderTheHeadingThatItsKeyJoins) {
    std::u16string definition = orders("customer");
    const std::u16string_view before = u"group(level=1";
    definition.insert(definition.find(before), u" ");
    const size_t end = definition.find(u") column(");
    // The statement ties customer to ord by its join, so the name for a key can be taken from
    // another row that has the same key.
    definition.insert(end,
                      u" retrieve=\"select l.ord, l.pieces, o.customer from line l join orders o on o.id = l.ord\"");
    Tree tree(definition);
    tree.pressNew();
    tree.type(u"5\t9\t");
    EXPECT_THAT(tree.data(), testing::HasSubstr("5\t9\tBob"));
    tree.press("Ctrl+Z, Ctrl+Z");
    // Row 5 is the line of order 6. With the key 4 it takes Ann from the rows of that order, and
    // Cy then stands nowhere else, so undo has to restore the name along with the key.
    tree.goTo(5, 1);
    tree.type(u"4\t");
    EXPECT_THAT(tree.data(), testing::HasSubstr("4\t5\tAnn"));
    tree.press("Ctrl+Z");
    EXPECT_THAT(tree.data(), testing::HasSubstr("6\t5\tCy")) << "which no other row knows any more";
}

// Where the keys are, as eyes see it: "4/2" for an item, "heading 3" for that above row 3, "row 3" for a whole one.
std::string placeOf(Tree& tree) {
    tree.wait();
    const RFTreeNodes& nodes = *RFTreeNodes::of(*tree.instance);
    const RFTreeNodes::Node marked = nodes.selected();
    // A current column of 0 means that no single item has the keys. An item below a marked heading
    // would be two places at once, so it gets an addition that no expected place has.
    if (tree.currentColumn() > 0)
        return std::to_string(tree.currentRow()) + "/" + std::to_string(tree.currentColumn()) +
               (marked && marked->level < nodes.leafLevel() ? " below a marked heading" : "");
    return (marked && marked->level < nodes.leafLevel() ? "heading " : "row ") + std::to_string(tree.currentRow());
}

TEST(Trees, AHeadingHasTheKeysOrAnItemHas) {
    struct {
        const char* what;
        std::function<void(Tree&)> act;
        std::string place;
    } const cases[] = {
        {"up to the heading", [](Tree& tree) { tree.goTo(3, 2), tree.press("Up"); }, "heading 3"},
        {"over it", [](Tree& tree) { tree.goTo(3, 2), tree.press("Up, Up"); }, "2/2"},
        {"and back", [](Tree& tree) { tree.goTo(3, 2), tree.press("Up, Down"); }, "3/2"},
        {"closed and opened by keys", [](Tree& tree) { tree.goTo(3, 2), tree.press("Up, Left, Right"); }, "heading 3"},
        {"closed by its sign", [](Tree& tree) { tree.goTo(4, 2), tree.clickSign(3); }, "heading 3"},
        {"and opened again", [](Tree& tree) { tree.goTo(4, 2), tree.clickSign(3), tree.clickSign(3); }, "heading 3"},
        {"clicked", [](Tree& tree) { tree.goTo(4, 2), tree.clickHeading(3); }, "heading 3"},
        {"Tab into it", [](Tree& tree) { tree.goTo(3, 2), tree.press("Up, Tab"); }, "3/1"},
        {"Tab out of it", [](Tree& tree) { tree.goTo(3, 2), tree.press("Up, Shift+Tab"); }, "2/2"},
        {"Tab over a closed one", [](Tree& tree) { tree.clickSign(3), tree.clickHeading(3), tree.press("Tab"); },
         "5/1"},
        {"Enter into it", [](Tree& tree) { tree.goTo(3, 2), tree.press("Up, Return"); }, "3/2"},
        {"Page Down", [](Tree& tree) { tree.clickHeading(1), tree.press("PgDown"); }, "5/1"},
        {"its host goes to an item", [](Tree& tree) { tree.clickHeading(3), tree.goTo(3, 2); }, "3/2"},
        {"a text is found", [](Tree& tree) { tree.clickHeading(3), rfFindText(tree.window, u"4"); }, "4/2"},
        {"a heading is found", [](Tree& tree) { tree.clickSign(5), rfFindText(tree.window, u"6"); }, "heading 5"},
        {"and then its row", [](Tree& tree) { rfFindText(tree.window, u"6"), rfFindText(tree.window, u"6"); }, "5/1"},
        {"a change is taken back", [](Tree& tree) { tree.goTo(3, 2), tree.type(u"9"), tree.press("Up, Ctrl+Z"); },
         "3/2"},
        {"its host marks it", [](Tree& tree) { tree.goTo(4, 2), tree.instance->report->TreeSelectNode(3, 1, true); },
         "heading 3"},
    };
    for (const auto& [what, act, place] : cases) {
        Tree tree(orders());
        act(tree);
        EXPECT_EQ(placeOf(tree), place) << what;
        // Expected places of items begin with a digit, as in 3/2. There a key starts a text, and
        // it must start none while a heading has the keys.
        const bool isItem = std::isdigit(place.front());
        tree.type(u"7");
        EXPECT_EQ(tree.instance->columns->typed.has_value(), isItem) << what;
    }
}

} // namespace
