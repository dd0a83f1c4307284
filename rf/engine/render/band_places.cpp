/*
 * Divides the surface of a report among its bands: headers from the top margin down, the footer at
 * the lower end of the view, and the rows in the room between. rfBandPlaces computes this anew
 * from the instance at each call and stores nothing. The check for crowded sheets and the filling
 * rectangle call it themselves, while the conversions between strip and surface take its result
 * from the caller. Panes divide the same surface from left to right.
 */
#include "rf/engine/render/band_places.h"

#include "platform/draw/color.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/settings.h"

#include <algorithm>

namespace {

int32_t gapBelowHeaders(const RFInstance& instance) {
    // The setting is read at the first call and then kept while the process runs.
    static const bool separatesHeaders = ShrProfileGetInt(u"cv", u"DetailPos", 0) == 1;
    return separatesHeaders || rfIsGrid(instance.presentation) ? 1 : 0;
}

int32_t leftEdge(const RFInstance& instance) {
    return instance.units.isOnPaper() || instance.isNestedChild ? instance.view.marginLeft : 0;
}

// A window cuts no row in two when all rows are equally high and there are no groups. Where rows and summary all fit
// into the window, the summary must not be pushed out: there the rows keep all their room.
bool showsWholeRows(const RFInstance& instance, int32_t rowHeight, int32_t room) {
    const RFRowframe& report = *instance.report;
    // A row height below 1 is refused here also because heightOfRows divides by it afterwards.
    if (report.detail->heightAutosize || instance.hasOwnRowHeights || !report.groups.empty() || rowHeight < 1 ||
        rowHeight >= room)
        return false;
    const int across = std::max<int>(instance.rowsPerDetail, 1);
    // Rounds up: 10 rows with 3 across make (10 + 2) / 3 = 4 lines. 64 bits keep the product with
    // the row height from overflowing.
    const int64_t lines = (int64_t(instance.columns->primary.rowCount()) + across - 1) / across;
    return report.summary->objects.empty() ||
           lines * rowHeight + rfBandHeightInPixels(instance, *report.summary) > room;
}

// The header may be higher there than on later pages.
int32_t moreOnFirstPage(const RFInstance& instance) {
    const bool isThere = instance.units.isOnPaper() && !instance.isNestedChild && instance.pages.isPaginated &&
                         instance.view.scrollY < instance.pages.pageHeight;
    return isThere ? rfLayoutOf(instance).firstSheet.top : 0;
}

constexpr int kLeastShare = 20; // the rows need at least a twentieth of a sheet

// The height that rows get between headers and footer. Bands that leave hardly anything of a sheet would spread the
// rows over endless pages: the rows take the whole sheet then.
int32_t heightOfRows(const RFInstance& instance, int32_t above, int32_t below) {
    const int32_t height = instance.view.height;
    if (instance.isNestedChild)
        return std::max(0, height - above - below);
    // Headers that fill the view, or a footer that fills what they leave, are not subtracted at
    // all, so the rows keep some height.
    int32_t rows = above < height ? height - above : height;
    if (below < rows)
        rows -= below;
    // On a sheet of 1000 with 700 above and 260 below, 40 would remain. That is less than 1000 /
    // 20 = 50, so the rows get 1000.
    if (instance.units.isOnPaper() && rows < height / kLeastShare)
        return height;

    const int32_t rowHeight = instance.units.toPixelsY(instance.report->detail->height);
    // With 305 pixels and rows of 20, the height becomes 300.
    if (!instance.units.isOnPaper() && !instance.view.isWhole && showsWholeRows(instance, rowHeight, rows))
        rows -= rows % rowHeight;
    return rows;
}

} // namespace

RFBandPlaces rfBandPlaces(const RFInstance& instance) {
    const RFView& view = instance.view;
    const RFRowframe& report = *instance.report;
    const int32_t left = leftEdge(instance);
    RFBandPlaces places;
    int32_t y = view.marginTop;
    for (const auto& header : report.headers) {
        const int32_t height = rfBandHeightInPixels(instance, *header);
        places.headers.push_back({left, y, view.width, y + height});
        y += height + gapBelowHeaders(instance);
    }
    // Only the rectangle grows. `y` stays as it is, so the rows and the footer are placed without
    // the extra height, and rfBandsExceedPage has to subtract it again.
    if (!places.headers.empty())
        places.headers.back().bottom += moreOnFirstPage(instance);
    const int32_t below = rfBandHeightInPixels(instance, *report.footer);
    // The footer does not move up into the headers, even if it then ends below the view.
    const int32_t footerTop = std::max(y, view.marginTop + view.height - below);
    const int32_t rows = heightOfRows(instance, y - view.marginTop, below);
    // Normally the rows begin at `y`. When heightOfRows gives them the whole sheet, they begin at
    // the top margin, over the headers.
    const int32_t rowsTop = std::min(y, view.marginTop + std::max(0, view.height - rows));
    places.rows = {left, rowsTop, view.width, rowsTop + rows};
    places.footer = {left, footerTop, view.width, footerTop + below};
    places.whole = {left, view.marginTop, view.width, view.marginTop + view.height};
    return places;
}

// Compares addresses. For a header that is not in the report's list the result is the number of
// headers.
size_t rfHeaderPlace(const RFBand& header) {
    const auto& headers = header.instance.report->headers;
    return size_t(std::ranges::find(headers, &header, &std::unique_ptr<RFBand>::get) - headers.begin());
}

bool rfBandsExceedPage(const RFInstance& instance) {
    const int32_t height = instance.view.height;
    if (!instance.units.isOnPaper() || instance.isNestedChild || height <= 0)
        return false;
    // Repeats the test of heightOfRows from the finished places, because the height of the rows no
    // longer tells whether it was replaced by that of the sheet.
    const RFBandPlaces places = rfBandPlaces(instance);
    const int32_t above =
        places.headers.empty() ? 0 : places.headers.back().bottom - instance.view.marginTop - moreOnFirstPage(instance);
    return height - above - places.footer.height() < height / kLeastShare;
}

int32_t rfInstanceReportToClientX(const RFInstance& instance, int32_t x, bool isSecondPane) {
    const RFView& view = instance.view;
    // Report position 60 with the split at 200, a bar of 10, a scroll position of 50 and no margin
    // lies at 220.
    if (isSecondPane)
        return x + view.splitX + rfSplitBarWidth() - view.secondScrollX + view.marginLeft;
    return x - view.scrollX + view.marginLeft;
}

// The strip holds the rows one below the other, unscrolled. With a scroll position of 300 and rows
// from 40, strip position 500 is at 240 on the surface; rfClientToStripY leads back from there.
int32_t rfStripToClientY(const RFInstance& instance, const RFBandPlaces& places, int32_t y) {
    return y - instance.view.scrollY + places.rows.top;
}

int32_t rfClientToStripY(const RFInstance& instance, const RFBandPlaces& places, int32_t y) {
    return y + instance.view.scrollY - places.rows.top;
}

// The bar between two panes takes the room of a window frame.
int32_t rfSplitBarWidth() {
    // Multiplied before it is divided, so that whole numbers lose little: 4 + 4 gives 10.
    return (GetSystemMetrics(CVSystemMetric::paddedBorder) + GetSystemMetrics(CVSystemMetric::frameWidth)) * 5 / 4;
}

CVRect rfPaneRect(const RFInstance& instance, bool isSecondPane) {
    const RFView& view = instance.view;
    const int32_t bottom = view.marginTop + view.height;
    // Begins on the last pixel of the bar. Both panes reach up to 0 and so include the top margin,
    // which rfViewFillingRect cuts off again.
    if (isSecondPane)
        return {view.splitX + rfSplitBarWidth() - 1, 0, view.width, bottom};
    return {leftEdge(instance), 0, view.splitX > 0 ? view.splitX : view.width, bottom};
}

CVRect rfViewFillingRect(const RFInstance& instance, bool isSecondPane) {
    return rfBandPlaces(instance).whole.intersected(rfPaneRect(instance, isSecondPane));
}
