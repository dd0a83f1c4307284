// Groups that fold: the operations of hosts, the pages, and the user's clicks and keys.
#include "rf/engine/render/grid/grid_scroll.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/rows/tree/tree_nodes.h"
#include "rf/output/preview/preview.h"
#include "tests/rf/editing/form.h"
#include "tests/rf/nested/family.h"
#include "tests/support/scripted_user.h"

namespace {

// The numbers 1 to 8 in two groups A0 and A1 of two groups B each. All bands are 20 pixels high.
std::string treeOf(const std::string& settings = {}, const std::string& condition = "n <= 8") {
    // n starts at 1, so int((n - 1) / 4) is 0 for 1 to 4 and 1 for 5 to 8: A0 sums to 10 and A1 to
    // 26. The B numbers run on across the A groups, with B0 and B1 in A0, B2 and B3 in A1. A B
    // header ends in '-' while its group is open and in '+' while it is folded, so the printed
    // words show the state of the folds.
    return "detail(height=20) " + numbers(condition) +
           R"srf(group(level=1 header.height=20 trailer.height=0 by=("int((n - 1) / 4)"))
              group(level=2 header.height=20 trailer.height=0 by=("int((n - 1) / 2)")) )srf"
           "tree(type=1 indent=20 showconnectlines=yes showleafnodeconnectlines=yes selectnodebymouse=yes " +
           settings + ") " + field("header.1", "'A' + int((n - 1) / 4) + '=' + sum(n for group 1)", 32) +
           field("header.2", "'B' + int((n - 1) / 2) + if(isExpanded(getRow(), 2), '-', '+')", 52) +
           field("detail", "string(n)", 72);
}

struct Tree : Family {
    // Opens the report and retrieves its rows. What the host heard on the way is dropped, so
    // parent->heard holds what the test itself causes.
    void plant(const std::string& settings = {}, uint32_t style = RF_DATA_STORE,
               const std::string& condition = "n <= 8") {
        open(treeOf(settings, condition), "processing=8 hidegrayline=yes", style);
        retrieve();
        parent->heard.clear();
    }
    RFRowframe& report() const { return *parent->instance->report; }
    std::string shown() const { return printOf(*parent->instance).words(); }
    // The node counts from 0, the Tree calls from 1, hence the added ones; (0, 0) stands for no
    // selection.
    std::pair<int, int> selected() const {
        const auto node = RFTreeNodes::of(*parent->instance)->selected();
        return node ? std::pair(node->row + 1, node->level + 1) : std::pair(0, 0);
    }
    // Paints the window into memory, 400 by 200 pixels of four bytes each; the pixel at x, y has
    // the index y * 400 + x.
    std::vector<uint32_t> pixels() const {
        std::vector<uint32_t> all(400 * 200);
        const RFCanvas canvas{all.data(), 400, 200, 400 * 4};
        rfPaintDC(parent->window, &canvas, nullptr);
        return all;
    }
};

TEST_F(Tree, FoldedRowsAreNotPrintedButCount) {
    plant();
    // The tree starts folded to its first level, and the sums still take in the rows that are not
    // printed.
    EXPECT_EQ(shown(), "A0=10 A1=26");
    int32_t result = 0, isExpanded = 0;
    // Any row of a group names its node: row 7 opens A1, which holds rows 5 to 8, and asking with
    // row 5 finds it open.
    methods->slots->TreeExpand(methods, parent->instance, 7, 1, &result);
    EXPECT_EQ(result, 1);
    methods->slots->TreeIsExpanded(methods, parent->instance, 5, 1, &isExpanded, &result);
    EXPECT_EQ(std::pair(result, isExpanded), std::pair(0, 1));
    EXPECT_EQ(shown(), "A0=10 A1=26 B2+ B3+");
    // Row 2 lies in A0, so A0 opens together with B0 and B1 below it, while A1 keeps its folded B
    // groups.
    report().TreeExpandRecursive(2, 1);
    EXPECT_EQ(shown(), "A0=10 B0- 1 2 B1- 3 4 A1=26 B2+ B3+");
    // Row 4 closes B1. Folding and opening level 1 afterwards must leave level 2 as it was: B0
    // comes back open and B1 closed.
    report().TreeCollapse(4, 2);
    report().TreeCollapseLevel(1);
    report().TreeExpandLevel(1);
    EXPECT_EQ(shown(), "A0=10 B0- 1 2 B1+ A1=26 B2+ B3+");
    // The recursive collapse also folds B0 and B1, which shows once A0 alone is opened again; A1
    // stays open down to its rows.
    report().TreeExpandAll();
    report().TreeCollapseRecursive(1, 1);
    report().TreeExpand(1, 1);
    EXPECT_EQ(shown(), "A0=10 B0+ B1+ A1=26 B2- 5 6 B3- 7 8");
    report().TreeCollapseAll();
    EXPECT_EQ(shown(), "A0=10 A1=26");
}

TEST_F(Tree, HostsHearRefuseAndAreToldWhatIsMissing) {
    plant();
    std::vector<std::tuple<int, int64_t, int64_t>> heard;
    // Notes the event and its first two arguments, which are the row and level of the call, or -1
    // where the call names none.
    parent->during = [&](int event, const int64_t* arguments) {
        heard.emplace_back(event, arguments[0], arguments[1]);
    };
    EXPECT_EQ(report().TreeExpandLevel(2), 1);
    // Row 9 of eight and level 3 of two groups are refused with -5, yet the list below has 3073
    // and 3074 for them: the host hears of the call before its arguments are refused.
    EXPECT_EQ(report().TreeExpand(9, 1), -5);
    EXPECT_EQ(report().TreeCollapse(1, 3), -5);
    // A host that answers 1 to 3073 stops the expansion: the call returns 0 and no 3075 follows.
    parent->answers[3073] = 1;
    EXPECT_EQ(report().TreeExpandAll(), 0);
    EXPECT_EQ(report().TreeSelectNode(2, 3, true), 1);
    // Taking the selection away succeeds but raises no event; 3077 and 3078 come from the
    // selecting call before it.
    EXPECT_EQ(report().TreeSelectNode(2, 3, false), 1);
    using Event = std::tuple<int, int64_t, int64_t>;
    EXPECT_THAT(heard, ElementsAre(Event(3073, -1, 2), Event(3075, -1, 2), Event(3073, 9, 1), Event(3074, 1, 3),
                                   Event(3073, -1, -1), Event(3077, 2, 3), Event(3078, 2, 3)));
    EXPECT_EQ(selected(), std::pair(0, 0));

    // The host frees the report from within the event, while the call that raised it is still
    // running. The call has to notice this and return -1 instead of going on with the freed
    // instance.
    parent->during = [&](int, const int64_t*) { rfFree(parent->instance); };
    int32_t result = 0;
    methods->slots->TreeCollapseAll(methods, parent->instance, &result);
    EXPECT_EQ(result, -1);
    open("detail(height=20) " + numbers("n < 3"));
    // This report has groups of no kind and no tree, which has an error of its own.
    EXPECT_EQ(report().TreeExpandAll(), -16);
}

TEST_F(Tree, FoldsFollowTheirRowsUntilANewOrder) {
    plant();
    report().TreeExpandLevel(1);
    report().TreeExpand(5, 2);
    // The higher row goes first, so that row 1 still has its number. Without 5 and 1 the sums are
    // 21 and 9, and B2 stays open although its first row is gone.
    rfDeleteRow(parent->window, 5);
    rfDeleteRow(parent->window, 1);
    EXPECT_EQ(shown(), "A0=9 B0+ B1+ A1=21 B2- 6 B3+");
    // The new row 4 stands before the 6 and has no number yet, so it belongs to neither neighbour
    // until it gets its 5.
    rfInsertRow(parent->window, 4);
    shown(); // for a while it is a group of its own
    const double five = 5;
    rfSetItemDouble(parent->window, 4, 1, &five);
    // With its 5 the row joins B2 again, which must still be open after having been cut off from
    // it.
    EXPECT_EQ(shown(), "A0=9 B0+ B1+ A1=26 B2- 5 6 B3+");
    // Rows 4 to 7, the whole of A1, move before row 1 and take their folds along.
    report().MoveRows(4, 7, RF_PRIMARY, *parent->instance, 1, RF_PRIMARY);
    EXPECT_EQ(shown(), "A1=26 B2- 5 6 B3+ A0=9 B0+ B1+");
    // The sort brings back the first order of the numbers, but the folds are forgotten: B2 was
    // open and A1 is now closed.
    rfSetSort(parent->window, u"n a");
    EXPECT_EQ(shown(), "A0=9 A1=26");
    // With form habits on, folds outlast a sort: A0 stays open although its groups now come in the
    // other order, B1 before B0.
    parent->instance->states.of<RFFormHabits>().turnOn(true);
    report().TreeExpand(1, 1);
    rfSetSort(parent->window, u"n d");
    EXPECT_EQ(shown(), "A1=26 A0=9 B1+ B0+");
    const int row = rfInsertRow(parent->window, 0);
    const double ten = 10;
    rfSetItemDouble(parent->window, row, 1, &ten);
    // 10 gives int(9 / 4) = 2 and int(9 / 2) = 4, groups that no row had before. They stand open
    // down to the row itself.
    EXPECT_THAT(shown(), testing::EndsWith("A2=10 B4- 10"));
}

TEST_F(Tree, ClicksAndKeysOpenCloseAndSelect) {
    ScriptedUser user;
    // Sixty rows make 15 A groups, more than the window can show at once, so that the keys have
    // something to scroll.
    plant("", RF_VERTICAL_BAR, "n <= 60");
    parent->send(RF_WM_SHOWWINDOW, 1);
    // y = 30 is in the second band, A1, and x = 16 on its button, left of the text at 32. The
    // button opens the group without the host hearing a click.
    user.click(ScriptedUser::kWindow, {16, 30});
    EXPECT_THAT(shown(), testing::StartsWith("A0=10 A1=26 B2+ B3+ A2"));
    EXPECT_EQ(std::ranges::count(parent->heard, RF_CLICKED), 0);
    // y = 50 is now in the band of B2, and x = 90 is beyond its button, so the click selects the
    // node and does not open it.
    user.click(ScriptedUser::kWindow, {90, 50});
    EXPECT_EQ(selected(), std::pair(5, 2));
    // Right opens B2, and Down goes through row 5 to row 6. On a detail row the current row
    // follows the selection.
    user.press("Right, Down, Down");
    EXPECT_EQ(selected(), std::pair(6, 3));
    EXPECT_EQ(parent->currentRow(), 6);
    // Up twice leads back to B2, Left closes it, Up reaches A1, Left closes that, and Down goes on
    // to A2, which begins with row 9.
    user.press("Up, Up, Left, Up, Left, Down");
    EXPECT_EQ(selected(), std::pair(9, 1));
    // Twelve steps lead from A2 to A14, which begins with row 57; the other eight must stay there.
    for (int step = 0; step < 20; ++step)
        user.press("Down");
    EXPECT_EQ(selected(), std::pair(57, 1));
    const RFInstance& instance = *parent->instance;
    // All groups are closed again, so the content is 15 bands of 20 pixels and the window has
    // scrolled exactly to its end. One line up is then one band.
    EXPECT_EQ(instance.view.scrollY + instance.pages.pageHeight, 15 * 20);
    parent->send(RF_WM_VSCROLL, 0);
    EXPECT_EQ(instance.view.scrollY + instance.pages.pageHeight, 14 * 20);
}

TEST(TreeOfEditedRows, OpensAndClosesByTheSameTwoKeys) {
    Form form(uR"(release 25; rowframe(units=1 processing=8) header(height=0) detail(height=20) table(
                  column=(type=char(9) name=kind dbname="kind") column=(type=char(9) name=name dbname="name"))
                  group(level=1 header.height=20 trailer.height=0 by=("kind")) tree(type=1 indent=20
                  defaultexpandtolevel=1 selectnodebymouse=yes) column(band=header.1 id=1 x="30" y="0" width="80" height="18")
                  column(band=detail id=2 x="50" y="0" width="80" height="18" tabsequence=10)
                  data("bolt", "a", "nut", "b"))",
              0, RF_EX_FORM_HABITS);
    // Row 0 is the bolt, the one row of the first group, so it is shown exactly while that group
    // is open.
    const auto isOpen = [&] { return rfTreeIsRowShown(*form.instance, 0); };
    form.press("Right");
    EXPECT_TRUE(isOpen());
    form.type(u"x");
    form.press("Left");
    EXPECT_FALSE(isOpen());
    // The x was typed while the tree had the keys, so it must not have reached the row.
    EXPECT_EQ(form.item(1, 2), "a");
    for (const char* way : {"Right, Down", "Up, Tab", "Down", "Tab"}) {
        if (way[0] == 'D' || way[0] == 'T') // behind a click there is no current item
            form.click({40, 8});
        form.press(way);
        // Types the first letter of the way, so that each pass leaves a value of its own: R, U, D,
        // T. A way that misses the column is found out, since the letter of the pass before still
        // stands there.
        form.type(ShrFromUtf8(way).substr(0, 1));
        form.send(RFM_ACCEPTTEXT);
        EXPECT_EQ(form.item(1, 2), std::string(way, 1)) << way;
    }
}

TEST_F(Tree, TheSelectedNodeIsMarkedOverItsWholeBand) {
    plant("", RF_VERTICAL_BAR);
    EXPECT_EQ(parent->modify(u"rowframe.header.2.color='65535'"), "");
    const auto marked = [&](int row, int level) {
        report().TreeExpandAll();
        EXPECT_EQ(report().TreeSelectNode(row, level, true), 1);
        const std::vector<uint32_t> all = pixels();
        const CVColor color = GetSysColor(CVSystemColor::highlight);
        // The pixels hold alpha, red, green and blue from the top byte down, so the parts of the
        // system colour are put together in that order.
        const uint32_t mark = 0xFF000000 | uint32_t(cvRed(color)) << 16 | uint32_t(cvGreen(color)) << 8 | cvBlue(color);
        std::vector<int> bands;
        // Looks at the middle of each band, at x = 370, well to the right of the texts, where a
        // mark over the text alone would not reach.
        for (int band = 0; band < 10; ++band)
            if (all[size_t(band * 20 + 10) * 400 + 370] == mark)
                bands.push_back(band);
        return bands;
    };
    // With everything open, band 0 is A0, band 1 is B0 and band 2 is row 1.
    EXPECT_THAT(marked(1, 3), ElementsAre(2));
    EXPECT_THAT(marked(1, 2), ElementsAre(1));
    EXPECT_THAT(marked(1, 1), ElementsAre()) << "a band without a colour";
}

TEST_F(Tree, LinesAndButtonsChangeSides) {
    constexpr uint32_t kGrey = 0x7A7A7A;
    for (const bool isMirrored : {false, true}) {
        // Expanding to level 2 opens the A groups and leaves the B groups folded, so both kinds of
        // button are in the picture.
        plant(isMirrored ? "defaultexpandtolevel=2 rtollayout=yes" : "defaultexpandtolevel=2", RF_PASSIVE);
        const std::vector<uint32_t> picture = pixels();
        // A mirrored picture is read from its right edge, 399 - x, so one set of places serves
        // both directions. The mask drops the alpha byte.
        const auto at = [&](int x, int y) { return picture[size_t(y * 400 + (isMirrored ? 399 - x : x))] & 0xFFFFFF; };
        EXPECT_EQ(at(12, 10), kGrey);    // the box of an open node
        EXPECT_EQ(at(14, 10), 0u);       // its minus
        EXPECT_EQ(at(16, 8), 0xFFFFFFu); // which is no plus
        EXPECT_EQ(at(36, 28), 0u);       // as that of the closed one below it is
        // The line at x = 16 passes B0, between y = 20 and 40, as a dot on every other pixel. It
        // ends in the band of B1, from 40 to 60, as B1 is the last node in A0.
        EXPECT_EQ(at(16, 38), kGrey);    // dots lead on to the next
        EXPECT_NE(at(16, 39), kGrey);
        EXPECT_NE(at(16, 56), kGrey); // but not behind the last
    }
}

TEST_F(Tree, AGridMakesRoomForItsLevels) {
    open(treeOf("defaultexpandtolevel=3") + field("detail", "'second'", 200) + field("header", "'title'", 72) +
             "header(height=20)",
         "processing=9");
    retrieve();
    const Printout printout = printOf(*parent->instance);
    const auto xOf = [&](const char* text) { return printout.startingWith(text).at(0).x; };
    // The tree's texts come out 2 to the right of their given 32, 52 and 72. The title, given 72
    // as well, starts at 2, before all the levels, and the second column moves up from 200 to 176.
    EXPECT_THAT((std::vector{xOf("title"), xOf("A0"), xOf("B0"), xOf("1"), xOf("second")}),
                ElementsAre(2, 34, 54, 74, 176));
}

TEST_F(Tree, TheColumnsOfAMirroredGridWidenToTheLeft) {
    ScriptedUser user;
    open(treeOf("rtollayout=yes") + field("detail", "'second'", 200, 0, "name=second") + "header(height=20)",
         "processing=9", 0);
    retrieve();
    parent->send(RF_WM_SHOWWINDOW, 1);
    // Places are counted from the right edge of a window 400 wide. The second column begins at 176
    // and is 100 wide, so its outer edge is at 276; pulling it 30 further left makes 130.
    user.drag(ScriptedUser::kWindow, {400 - 276, 10}, ScriptedUser::kWindow, {400 - 306, 10});
    EXPECT_EQ(parent->describe(u"second.width"), "130");
}

TEST_F(Tree, AMirroredGridScrollsToTheEdgesOfItsColumns) {
    std::string columns;
    for (int column = 0; column < 6; ++column)
        columns += field("detail", "'c'", 200 + 100 * column, 0, R"(width="60")");
    open(treeOf("rtollayout=yes") + columns, "processing=9", RF_HORIZONTAL_BAR);
    retrieve();
    RFInstance& grid = *parent->instance;
    grid.view.scrollX = 10;
    const int32_t position = 10 + rfGridScrollAmount(grid, RFSidewaysScroll::lineRight, false, 7);
    // The scroll has to stop at the edge of a column. The object begins 2 pixels behind that edge,
    // and it is the last but one in the detail band.
    EXPECT_EQ(position + 2, rfObjectRowX(grid, **(report().detail->objects.end() - 2), 0));
}

TEST_F(Tree, EachRowOfAParentHasItsOwnFolds) {
    define("c", treeOf(), "processing=8");
    open("detail(height=20 height.autosize=yes) " + numbers("n <= 2") + child("detail", "c"));
    retrieve();
    RFInstance* nested = nullptr;
    // Fetches the report nested in row 2, so the one in row 1 has to stay folded.
    acquire(u"c", 2, &nested);
    nested->report->TreeExpand(1, 1);
    EXPECT_EQ(shown(), "A0=10 A1=26 A0=10 B0+ B1+ A1=26");
}

TEST_F(Tree, AClickReachesTheTreeOfANestedReport) {
    ScriptedUser user;
    define("c", treeOf(), "processing=8");
    open("detail(height=20 height.autosize=yes) " + numbers("n <= 2") + child("detail", "c"), "", RF_VERTICAL_BAR);
    retrieve();
    parent->send(RF_WM_SHOWWINDOW, 1);
    const CVRect paper = rfPreviewOf(*parent->instance)->canvas().paper;
    // Each nested report shows two bands of 20, so the second begins at 40 and its A1 covers 60 to
    // 80. The click is counted from the corner of the paper, which does not start at the corner of
    // the window.
    user.click(ScriptedUser::kWindow, {paper.left + 16, paper.top + 70});
    EXPECT_EQ(shown(), "A0=10 A1=26 A0=10 A1=26 B2+ B3+");
}

} // namespace
