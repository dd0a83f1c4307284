// Reports in windows that nobody sees: what they show, how they scroll, and that they may go at any moment.
#include "platform/process/library_call.h"
#include "tests/rf/host/seen_report.h"
#include "tests/support/picture_difference.h"

namespace {

TEST(ViewWindow, ShowsWhatTheReportPaints) {
    SeenReport list(::list(100));
    ASSERT_TRUE(list.view);
    const CVPicture first = list.seen();
    EXPECT_EQ(cvPictureDifference(first, list.expected(), 0), 0);
    EXPECT_EQ(first.pixel({first.size().width - 1, first.size().height - 1}), cvRgb(230, 230, 230));

    list.scroll(CVScrollStep::pageForward);
    const CVPicture second = list.seen();
    EXPECT_EQ(cvPictureDifference(second, list.expected(), 0), 0);
    EXPECT_GT(cvPictureDifference(first, second, 0), 0);
}

TEST(ViewWindow, FollowsChangesOfRowsAndDefinition) {
    SeenReport list(::list(3));
    const CVPicture before = list.seen();
    EXPECT_EQ(list.view->window()->scrollRange(CVBar::vertical).maximum, 0);

    const int32_t value = 77;
    rfSetItemLong(list.window, 2, 1, &value);
    const CVPicture changed = list.seen();
    EXPECT_GT(cvPictureDifference(before, changed, 0), 0);
    EXPECT_EQ(cvPictureDifference(changed, list.expected(), 0), 0);

    for (int row = 0; row < 50; ++row)
        rfInsertRow(list.window, 1);
    EXPECT_EQ(list.difference(), 0);
    EXPECT_GT(list.view->window()->scrollRange(CVBar::vertical).maximum, 0);

    EXPECT_EQ(rfModify(list.window, u"title.text='Other' rowframe.header.height=60"), nullptr);
    EXPECT_EQ(list.difference(), 0);

    rfSetFilter(list.window, u"n = 77");
    EXPECT_EQ(list.difference(), 0);
    EXPECT_EQ(list.view->window()->scrollRange(CVBar::vertical).maximum, 0);
}

TEST(ViewWindow, ScrollsByRowsPagesAndToTheEnd) {
    SeenReport list(::list(100));
    const int rowsInView = (250 - kHeaderHeight) / kRowHeight;
    const int end = (100 - rowsInView) * kRowHeight;
    EXPECT_EQ(list.scroll(CVScrollStep::lineForward), kRowHeight);
    EXPECT_EQ(list.scroll(CVScrollStep::pageForward), (rowsInView + 1) * kRowHeight);
    EXPECT_EQ(list.scroll(CVScrollStep::lineBack), rowsInView * kRowHeight);
    EXPECT_EQ(list.scroll(CVScrollStep::pageBack), 0);
    EXPECT_EQ(list.scroll(CVScrollStep::lineBack), 0);
    EXPECT_EQ(list.scroll(CVScrollStep::position, 5 * kRowHeight + 7), 5 * kRowHeight);
    EXPECT_EQ(list.scroll(CVScrollStep::end), end);
    EXPECT_EQ(list.scroll(CVScrollStep::lineForward), end);
    EXPECT_EQ(list.instance->view.lastRow, 99);
    EXPECT_EQ(list.view->window()->scrollRange(CVBar::vertical), (CVScrollRange{end, end, rowsInView * kRowHeight}));
    EXPECT_EQ(list.scroll(CVScrollStep::start), 0);
}

TEST(ViewWindow, ARowTallerThanTheWindowIsSeenWhole) {
    SeenReport list(::list(3));
    rfSetDetailHeight(list.window, 1, 3, 1000);
    int before = 0, steps = 0;
    for (int y = list.scroll(CVScrollStep::pageForward); y != before; y = list.scroll(CVScrollStep::pageForward)) {
        EXPECT_LE(y - before, list.instance->pages.pageHeight);
        before = y;
        ASSERT_LT(++steps, 100);
    }
    EXPECT_EQ(before, 3000 - list.instance->pages.pageHeight);
}

TEST(ViewWindow, ScrollBarsComeAndGoWithTheSize) {
    SeenReport list(::list(20, 400));
    CVWindow& window = *list.view->window();
    list.seen();
    EXPECT_GT(window.scrollRange(CVBar::horizontal).maximum, 0);
    EXPECT_LT(window.pictureSize().width, 300);
    EXPECT_LT(window.pictureSize().height, 250);

    list.view->scrolling().HScroll(false, CVScrollStep::pageForward);
    EXPECT_EQ(list.instance->view.scrollX, 400 - window.pictureSize().width);
    EXPECT_EQ(list.difference(), 0);
    list.scroll(CVScrollStep::end);

    window.resize({400, 20 * kRowHeight + kHeaderHeight});
    EXPECT_EQ(list.difference(), 0);
    EXPECT_EQ(window.pictureSize(), window.size());
    EXPECT_EQ(list.instance->view.scrollX, 0);
    EXPECT_EQ(list.instance->view.scrollY, 0);

    window.resize({1, 1});
    list.seen();
    list.scroll(CVScrollStep::pageForward);
}

TEST(ViewWindow, DrawingOutsideOfPaintingStays) {
    SeenReport list(::list(3));
    const CVColor red = cvRgb(255, 0, 0);
    list.view->window()->draw([&](CVDevice& device) { device.fillRect({50, 200, 60, 210}, red); });
    EXPECT_EQ(list.seen().pixel({55, 205}), red);
    list.view->invalidateAll(true);
    EXPECT_NE(list.seen().pixel({55, 205}), red);
}

TEST(ViewWindow, TheHostHearsOfScrollingAndMayEndTheReport) {
    const CVLibraryCall call; // as every host comes in
    SeenReport list(::list(100));
    static int position;
    position = -1;
    rfSetEventFlags(list.window, 0, 1u << 23, nullptr);
    DS_SetNotifyFunc(list.instance,
                     [](RFWindow window, uint32_t, uint32_t event, RFWindow, void*, RFInstance* instance) -> int64_t {
                         if (event >> 16 == 2318) {
                             position = int(*rfGetNotifyArgs(window, nullptr));
                             rfFree(instance);
                         }
                         return 0;
                     });
    EXPECT_THROW(list.scroll(CVScrollStep::lineForward), std::exception);
    EXPECT_EQ(position, kRowHeight);
    EXPECT_EQ(rfWindowGetRowframeCtrl(list.window), nullptr);
    EXPECT_EQ(rfFree(list.instance), 0);
}

TEST(ViewWindow, GoesInAnyOrder) {
    SeenReport closed(::list(5), kBars | RF_VISIBLE);
    closed.view->window()->close();
    EXPECT_EQ(rfRowCount(closed.window, RF_PRIMARY), 5);
    closed.view->window()->show();
    rfFree(closed.instance);
    EXPECT_EQ(rfShowWindow(closed.window), RF_UNKNOWN);

    SeenReport hidden(::list(5));
    EXPECT_EQ(rfShowWindow(hidden.window), RF_NOT_AVAILABLE); // there is no display
    SeenReport store(::list(5), RF_DATA_STORE);
    EXPECT_EQ(store.view->window(), nullptr);
    EXPECT_EQ(rfShowWindow(store.window), RF_NOT_AVAILABLE);
}

} // namespace
