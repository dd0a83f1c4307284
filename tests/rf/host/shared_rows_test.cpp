// Rows that move between reports, and rows that several reports show.
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/report/instance.h"
#include "tests/rf/host/hosted_report.h"
#include "tests/support/test_database.h"

#include <utility>

namespace {

// Checks how rows travel from one report to another and how several reports behave on one set of
// rows. The definitions hold one letter per row, so an expected order reads as a string. After
// rfShareData the first report given shows the rows of the second, its owner; both keep a current
// row and a text being typed, while rows, filter and saving are common to them. Those tests act
// through one report and look at the result through the other.
constexpr std::u16string_view kLook = uR"( detail(height=80)
column(band=detail id=1 x="0" y="0" width="300" height="70" tabsequence=10 font.face="Arial" font.height="-10"))";

std::u16string letters(std::u16string_view rows = u"data('a', 'b', 'c', 'd', 'e', 'f')") {
    return u"release 25; table(column=(type=char(5) name=letter dbname=\"letter\"))" + std::u16string(kLook) + u" " +
           std::u16string(rows);
}

TEST(MovedRows, TheCurrentRowGoesAlong) {
    // The target row is counted in the old order. In the first three cases it lies in or right
    // behind the range 3 to 5, so the order stays. A target of 99 appends, and a last row of 99
    // ends at row 6: 5 to 99 before 1 gives e f a b c d, with mode 0 moving as RF_MOVE does.
    // Copying b and c before row 3 gives a b b c c d e f.
    const struct {
        int first, last, before, mode, current;
        const char *rows, *currentAfter;
    } cases[] = {
        {3, 5, 3, RF_MOVE, 4, "a b c d e f", "d"},     {3, 5, 5, RF_MOVE, 4, "a b c d e f", "d"},
        {3, 5, 6, RF_MOVE, 4, "a b c d e f", "d"},     {1, 2, 99, RF_MOVE, 4, "c d e f a b", "d"},
        {5, 99, 1, 0, 2, "e f a b c d", "b"},          {3, 4, 1, RF_MOVE, 4, "c d a b e f", "d"},
        {2, 3, 3, RF_COPY, 3, "a b b c c d e f", "c"},
    };
    for (const auto& one : cases) {
        const HostedReport report(letters());
        const RFWindow window = report.window;
        rfSetCurrentRowCol(window, one.current, 0);
        EXPECT_EQ(
            rfRowsMove(window, one.first, one.last, RF_PRIMARY, window, one.before, RF_PRIMARY, int16_t(one.mode)), 0);
        EXPECT_EQ(report.rows(), one.rows);
        // The letter counts, not the number: d goes from row 4 to row 2 when c and d are put
        // before a.
        EXPECT_EQ(report.item(report.currentRow(), 1), one.currentAfter) << one.rows;
    }
}

TEST(MovedRows, ArriveAsNewInAnotherReport) {
    const HostedReport from(letters()), to(letters(u""));
    rfSetCurrentRowCol(from.window, 3, 0);
    EXPECT_EQ(rfRowsMove(from.window, 2, 3, RF_PRIMARY, to.window, 1, RF_PRIMARY, RF_MOVE), 0);
    EXPECT_EQ(from.rows(), "a d e f");
    EXPECT_EQ(from.currentRow(), 1);
    EXPECT_EQ(to.rows(), "b c");
    EXPECT_EQ(to.currentRow(), 1);
    EXPECT_EQ(rfGetItemStatus(to.window, 2, 0, RF_PRIMARY), RF_NEW_MODIFIED);
}

TEST(SharedRows, EachReportKeepsItsOwnCurrentRow) {
    const HostedReport owner(letters()), peer(letters(u"data('x')"));
    ASSERT_EQ(rfShareData(peer.window, owner.window), 0);
    EXPECT_EQ(peer.currentRow(), 1);
    rfSetCurrentRowCol(peer.window, 6, 0);
    rfDeleteRow(owner.window, 1);
    // f was row 6 and is row 5 after the owner's deletion, so the peer's current row has to move
    // along.
    EXPECT_EQ(peer.item(peer.currentRow(), 1), "f");
    // Row 0 means the current row of the report that is called, here f; the owner's current row
    // stays.
    rfDeleteRow(peer.window, 0);
    EXPECT_EQ(owner.rows(), "b c d e");
    EXPECT_EQ(owner.currentRow(), 1);
    EXPECT_EQ(peer.currentRow(), 4);
}

TEST(SharedRows, WhatIsBeingTypedInOneReportIsUnsavedInEach) {
    const HostedReport list(letters()), form(letters(u""));
    rfShareData(form.window, list.window);
    rfSetCurrentText(form.window, u"x");
    EXPECT_EQ(list.send(RFM_MODIFIEDCOUNT), 1);
    rfSetCurrentText(list.window, u"y");
    EXPECT_EQ(form.send(RFM_MODIFIEDCOUNT), 1) << "in the same row";
    // Leaving row 1 keeps its change counted, so z in row 2 makes the second one.
    rfSetCurrentRowCol(form.window, 2, 0);
    rfSetCurrentText(form.window, u"z");
    EXPECT_EQ(list.send(RFM_MODIFIEDCOUNT), 2);
}

TEST(SharedRows, OfTwoTextsForOneItemTheLastOneCounts) {
    for (const bool isOwnerLast : {false, true}) {
        const HostedReport list(letters()), form(letters(u""));
        rfShareData(form.window, list.window);
        rfSetCurrentText((isOwnerLast ? form : list).window, u"first");
        rfSetCurrentText((isOwnerLast ? list : form).window, u"last");
        rfSetSort(list.window, u"");
        // Six rows and an appended one make 7. By the time the item is read below, both typed
        // texts must have been dealt with in the order in which they were set.
        EXPECT_EQ(rfInsertRow(form.window, 0), 7);
        EXPECT_EQ(list.item(1, 1), "last") << isOwnerLast;
    }
}

TEST(SharedRows, AFormThatIsAskedForItsTextKnowsOfLaterOnes) {
    for (const char16_t* last : {u"last", u"a"}) { // which is what the item has
        const HostedReport list(letters()), form(letters(u""));
        rfShareData(form.window, list.window);
        rfSetCurrentText(form.window, u"older");
        rfSetCurrentText(list.window, last);
        // The form still holds its older text, but the list has a later one for the same item.
        // Accepting must not write the outdated text, even when the later one equals the stored a
        // and so leaves nothing modified.
        EXPECT_EQ(form.send(RFM_ACCEPTTEXT), 1);
        EXPECT_EQ(list.send(RFM_ACCEPTTEXT), 1);
        EXPECT_EQ(list.item(1, 1), ShrToUtf8(last));
        EXPECT_EQ(list.send(RFM_MODIFIEDCOUNT), last[0] == u'l');
    }
}

TEST(SharedRows, ChangesThroughAnyReportFollowTheOwnersDefinition) {
    TestDatabase database(TestDatabaseKind::sqlite);
    database.run(u"create table t (letter text primary key); insert into t values ('a'), ('b'), ('c')");
    const HostedReport owner(uR"(release 25; table(column=(type=char(5) update=yes key=yes initial="z" name=letter
        dbname="letter") retrieve="select letter from t" update="t" updatewhere=0))");
    const HostedReport peer(letters(u""));
    rfSetDBvendor(owner.window, u"SQLite");
    rfSetDBdatabase(owner.window, database.login().database->c_str());
    rfShareData(peer.window, owner.window);

    // Set through the peer, the filter works on the owner's retrieval: two of the three rows come
    // into view.
    EXPECT_EQ(rfSetFilter(peer.window, u"letter <> 'b'"), 0);
    EXPECT_EQ(rfRetrieve(owner.window, nullptr, 0), 2);
    rfDeleteRow(peer.window, 1);
    EXPECT_EQ(peer.item(rfInsertRow(peer.window, 0), 1), "z");
    rfSetCurrentText(peer.window, u"q");
    EXPECT_EQ(rfUpdate(owner.window), 0);
    // a was deleted, and c, then the peer's current row, was overwritten with q. b was merely
    // filtered out and stays; the new row with its untouched initial z is not saved.
    EXPECT_EQ(database.query(u"select letter from t order by 1"), "b\nq\n");
}

// Takes the place of a report's window.
struct Watcher : RFReportView {
    explicit Watcher(const HostedReport& report) : renderer(rfRendererOf(*report.instance)), window(renderer.view()) {
        renderer.attachView(this);
    }
    ~Watcher() override { renderer.attachView(window); }
    void Invalidate(const CVRect&, bool) override { isAsked = true; }
    void invalidateAll(bool) override { isAsked = true; }
    void Update() override {}
    bool wasAskedToPaint() { return std::exchange(isAsked, false); }

    // Must stay declared before window, whose initializer asks renderer.view().
    RFRenderingEngine& renderer;
    RFReportView* window;
    bool isAsked = false;
};

TEST(SharedRows, WindowsShowWhatOtherReportsDoToTheRows) {
    const HostedReport owner(letters()), peer(letters(u""), RF_VERTICAL_BAR);
    const RFWindow window = owner.window;
    rfShareData(peer.window, window);
    // The order matters: the filter hides x, from the first change, and f, which gives the move a
    // filtered row to bring back. The owner's end comes last because the others need its window.
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"item", [&] { rfSetItemString(window, 2, 1, u"x"); }},
        {"insert", [&] { rfInsertRow(window, 1); }},
        {"delete", [&] { rfDeleteRow(window, 1); }},
        {"sort", [&] { rfSetSort(window, u"letter d"); }},
        {"filter", [&] { rfSetFilter(window, u"letter < 'f'"); }},
        {"move", [&] { rfRowsMove(window, 1, 1, RF_FILTERED, window, 1, RF_PRIMARY, RF_MOVE); }},
        {"end", [&] { rfFree(owner.instance); }},
    };
    for (const auto& [name, change] : changes) {
        // Asked before the watcher is in place, so that the peer is laid out and a request to
        // paint stems from the change.
        peer.describe(u"rowframe.lastrowonpage");
        Watcher watcher(peer);
        change();
        EXPECT_TRUE(watcher.wasAskedToPaint()) << name;
    }
    EXPECT_EQ(peer.describe(u"rowframe.lastrowonpage"), "0");
    EXPECT_EQ(peer.currentRow(), 0);
}

TEST(SharedRows, OnlyTheirOwnerChangesTheirColumns) {
    const HostedReport owner(letters()), peer(letters(u""));
    rfShareData(peer.window, owner.window);
    EXPECT_NE(peer.modify(u"destroy column letter"), "");
    EXPECT_EQ(owner.rows(), "a b c d e f");
    EXPECT_EQ(owner.modify(u"create tablecolumn(type=long name=number dbname=\"number\")"), "");
    EXPECT_EQ(owner.rows(), "a b c d e f");
    EXPECT_EQ(peer.rows(), "");
}

TEST(SharedRows, TellEachReportWhyTheyCannotBeSaved) {
    TestDatabase database(TestDatabaseKind::sqlite);
    const auto transaction = database.connect();
    for (const auto& [update, reason] : {std::pair(u"update=\"t\" updatewhere=1", u"Row changed between"),
                                         std::pair(u"", u"Rowframe does not have UPDATE capability.")}) {
        // Made anew for both rounds, as the row is changed below.
        database.run(u"drop table if exists t; create table t (id integer primary key, a integer);"
                     u"insert into t values (1, 1)");
        const std::u16string definition =
            u"release 25; table(column=(type=long name=id dbname=\"id\" key=yes) column=(type=long name=a dbname=\"a\" "
            u"update=yes) retrieve=\"select id, a from t\" " +
            std::u16string(update) + u")";
        const HostedReport owner(definition), peer(definition);
        rfSetTrans(owner.window, transaction.get());
        ASSERT_EQ(rfRetrieve(owner.window, nullptr, 0), 1);
        ASSERT_EQ(rfShareData(peer.window, owner.window), 0);
        // Changes the row after it was read. With updatewhere=1 the save looks for the old value
        // 1, no longer finds it and fails; without an update table it fails for that reason
        // instead.
        database.run(u"update t set a = 2");
        const int32_t value = 3;
        rfSetItemLong(peer.window, 1, 2, &value);
        EXPECT_EQ(rfUpdate(peer.window), RF_FAILED);
        char16_t text[200] = {};
        EXPECT_LT(rfGetDBError(peer.window, text, 200), 0);
        EXPECT_TRUE(std::u16string_view(text).starts_with(reason)) << ShrToUtf8(text);
    }
}

} // namespace
