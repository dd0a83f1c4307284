/*
 * Lays out a nested report for one row of its parent, and later brings the child back to that
 * layout to show the part on the parent's current page. Asking for a height selects a frame, lets
 * the child lay itself out in it and stores the result as the row's place. A view takes up the
 * stored pages, band heights and width, because the child itself holds just its latest layout.
 * After that, turnToColumn points the child's view at one newspaper column at a time. A stored
 * place serves as long as its generation and frame still match.
 */
#include "rf/engine/render/layout/nested_layout.h"

#include "rf/engine/render/band_places.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/layout/nested_width.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/exceptions.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"

#include <algorithm>
#include <cstdlib>
#include <ranges>

namespace {

using Kind = RFNestedFrame::Kind;

// The environment is read at the first call, so later changes have no effect. An unset variable,
// "0" or text that is not a number allows the breaks.
bool rfNestedReportPageBreakAllowed() {
    static const char* const forbids = std::getenv("CV_NoPageBreakForNestedReport");
    static const bool isAllowed = !forbids || std::atoi(forbids) == 0;
    return isAllowed;
}

// The number is kept at the owner, so raising it there outdates the stored places of the reports
// nested in it.
uint64_t generationOf(const RFInstance& member) {
    return rfNestedOwner(member).states.of<RFNesting>().generation;
}

int rowOf(const RFReportGob& object, int row) {
    return rfNestedRowFor(object, row + rfPlaceInLine(object));
}

// A child that is not loaded yet is judged by the flag alone; asking must not load it.
bool grows(const RFReportGob& object) {
    const RFInstance* child = object.defined().loadedChild();
    return object.flags.has(RFObjectFlag::heightAutosize) && !(child && rfFillsItsObject(*child));
}

bool isPartOfComposite(const RFReportGob& object) {
    const RFInstance& parent = object.band->instance;
    return parent.presentation == RFPresentation::composite && !parent.isNestedChild;
}

// On screen, or when the child has nested reports itself, the column setting is ignored. A setting
// of 0 counts as 1, so callers can divide by the result.
int columnsOf(const RFInstance& child) {
    const bool hasColumns = child.units.isOnPaper() && child.report->nestedReports.empty();
    return hasColumns ? std::max<int>(child.report->settings.print.columns, 1) : 1;
}

// Only the layout pass knows where a band stands. Later calls get the frame that it stored.
RFNestedFrame frameFor(const RFReportGob& object, int row, const RFNestedRowEntry* entry) {
    RFInstance& parent = object.band->instance;
    if (!grows(object))
        return {Kind::box, std::clamp(object.GetHeight(parent, row), 0, kTallestBand)};
    if (!rfGrowsOverPages(parent, object))
        return {};
    const std::optional<int32_t> top = rfLayoutOf(parent).measuredBandTop;
    if (!top)
        return entry && entry->place.generation == generationOf(parent) ? entry->place.frame : RFNestedFrame();
    const int32_t page = parent.pages.pageHeight;
    // The offset is where the object begins on its page: with pages of 1000, a band at 2300 and
    // the object 50 below its top, it is 350. The lower bound of 0 prevents a negative remainder.
    return {Kind::pages, page, std::max(0, *top + rfObjectRowY(parent, object, row)) % page};
}

// The view, the empty pages and the first sheet must be set before Relayout, or the child would be
// laid out with what an earlier row left there.
void placeRows(RFInstance& child, Kind kind, int32_t height, int32_t startY) {
    child.view = {.width = child.units.toPixelsX(child.contentWidth), .height = height, .isWhole = kind == Kind::whole};
    child.pages = {};
    rfLayoutOf(child).firstSheet = {startY, columnsOf(child)};
    child.report->Relayout(true);
}

int32_t heightInOnePiece(RFInstance& child) {
    placeRows(child, Kind::whole, kTallestBand, 0);
    // What kTallestBand has more than pageHeight is the room that the child keeps from its rows,
    // as for header and footer. If that is 100 and the rows need 400, the height is 500.
    return kTallestBand - child.pages.pageHeight + std::min(child.pages.totalHeight, kTallestBand);
}

// A nested report begins on the next page when this one has no room for its header, first row and footer.
int32_t heightOverPages(const RFReportGob& object, int row, RFInstance& child, RFNestedPlace& place) {
    // Rows must get at least a twentieth of a page, or there would be far too many pages.
    constexpr int kLeastShare = 20;
    const int32_t page = place.frame.height, offset = place.frame.offset;
    const RFPages& pages = child.pages;
    // At the top of a page there is nothing to skip, even for a part that starts a page.
    place.skipsPage = offset > 0 && rfStartsPage(object, row);
    placeRows(child, Kind::pages, page, place.skipsPage ? 0 : offset);
    // With pages of 1000, rows that get 50 or less are measured in one piece instead. The cap then
    // grows with the rows: 20 rows may take up to 120 pages.
    if (pages.pageHeight <= page / kLeastShare) {
        place.skipsPage = false;
        constexpr int64_t kMostPages = 100; // for absurd headers and footers
        return int32_t(std::min<int64_t>(heightInOnePiece(child), (kMostPages + child.report->RowCount()) * page));
    }
    // A first row at or beyond pageHeight was already pushed off the first page. The layout is
    // repeated from offset 0, because the breaks found for the old offset do not hold on a fresh
    // page.
    if (!place.skipsPage && offset > 0 && rfInstanceRowPosition(child, 0) >= pages.pageHeight) {
        place.skipsPage = true;
        placeRows(child, Kind::pages, page, 0);
    }
    const int columns = columnsOf(child);
    const bool keepsFooterDown = !object.options.has(RFReportOption::trailsFooter) && isPartOfComposite(object);
    // The empty end of the last page is given back to the parent, so that the next object can
    // follow there. That is not possible when the footer stays at the bottom or when the last page
    // is a later column, since the columns before it fill the sheet.
    const int64_t unused = keepsFooterDown || pages.breaks % columns > 0
                               ? 0
                               : std::max<int64_t>(0, int64_t(pages.count()) * pages.pageHeight - pages.totalHeight);
    const int64_t sheets = pages.breaks / columns + 1 + place.skipsPage;
    // With pages of 1000, offset 300, two breaks, one column and 200 unused, the height is 3000 -
    // 200 - 300 = 2500. A skipped page adds 1000, which includes the 700 left empty below the
    // offset.
    return int32_t(std::min<int64_t>(sheets * page - unused - offset, kTallestBand));
}

// Units come first, because the pixel sizes depend on them, and the position across the sheets is
// settled before the rows are measured. The width follows the layout, since it is taken from the
// places of the child's own nested reports. The entry is replaced at the very end, so an exception
// leaves its old place as it was.
void layOut(const RFReportGob& object, int row, const RFNestedReport& nested, const RFNestedFrame& frame) {
    RFInstance& parent = object.band->instance;
    RFInstance& child = nested.child();
    rfNestedInheritSettings(child, parent);
    RFNestedPlace place{.generation = generationOf(parent), .frame = frame};
    place.across = rfNestedStandOnSheets(parent, object, row, child);
    if (!nested.entry().failure.empty()) {
        place.height = object.GetHeight(parent, row);
    } else if (child.report->RowCount() == 0) {
        place.height = 0;
    } else if (frame.kind == Kind::box) {
        placeRows(child, Kind::box, place.height = frame.height, 0);
    } else {
        place.height = frame.kind == Kind::pages ? heightOverPages(object, row, child, place) : heightInOnePiece(child);
    }
    rfInstanceFitNestedReportWidth(child);
    place.contentWidth = child.contentWidth;
    place.pages = child.pages;
    // The heights carry no names: takeUpPlace gives them back in the same order of bands.
    child.report->forEachBand([&](const RFBand& band) { place.bandHeights.push_back(band.laidOutHeight); });
    nested.entry().place = std::move(place);
}

bool isPlaced(const RFNestedRowEntry& entry, const RFNestedFrame& frame, const RFInstance& parent) {
    return entry.place.generation == generationOf(parent) && !entry.place.isOutdated && entry.place.frame == frame;
}

// False when the host destroyed the nested report meanwhile.
bool layOutIfDue(const RFReportGob& object, int row, const RFNestedReport& nested, const RFNestedFrame& frame,
                 bool isForced) {
    const RFInstance& parent = object.band->instance;
    try {
        if (nested && (isForced || !isPlaced(nested.entry(), frame, parent)))
            layOut(object, row, nested, frame);
    } catch (const RFInvalidObjectException&) {
        parent.stopIfEnded();
    }
    return bool(nested);
}

void takeUpPlace(RFInstance& parent, const RFReportGob& object, int row, RFInstance& child,
                 const RFNestedPlace& place) {
    child.pages = place.pages;
    size_t index = 0;
    child.report->forEachBand([&](RFBand& band) {
        // A band beyond the stored heights keeps the height it has.
        if (index < place.bandHeights.size())
            band.laidOutHeight = place.bandHeights[index++];
    });
    if (RFGridColumns* grid = rfLayoutOf(child).gridColumns.get())
        grid->sizeToRows();
    rfNestedStandOnSheets(parent, object, row, child);
    child.contentWidth = place.contentWidth;
}

} // namespace

void rfNestedInheritSettings(RFInstance& child, const RFInstance& parent) {
    RFUnits units = parent.units;
    units.kind = child.units.kind;
    const auto measures = [](const RFUnits& u) {
        return std::tuple(u.screenX, u.screenY, u.printerX, u.printerY, u.zoom, u.isPrinting, u.isPreview);
    };
    // The comparison must come before the units are overwritten. The generation rises by one when
    // resolution, zoom or output differ, and stays otherwise.
    child.metricsGeneration += measures(units) != measures(child.units);
    child.units = units;
    child.printStart = parent.printStart;
}

bool rfStartsPage(const RFGob& object, int row) {
    const RFReportGob* nested = rfAsNestedReport(&object);
    if (!nested || !nested->options.has(RFReportOption::startsPage) || !isPartOfComposite(*nested))
        return false;
    // A part must have a visible one above it in the same band. If the parts above are hidden in
    // this row, it counts as the first and begins no page.
    return std::ranges::any_of(object.band->instance.report->nestedReports, [&](const RFReportGob* other) {
        return other->band == object.band && rfDesignedValue(other->y) < rfDesignedValue(nested->y) &&
               rfIsVisible(object.band->instance, *other, row);
    });
}

bool rfGrowsOverPages(const RFInstance& parent, const RFGob& object) {
    using enum RFBandKind;
    const RFReportGob* nested = rfAsNestedReport(&object);
    const RFBandKind band = object.band->kind;
    return nested && grows(*nested) && object.band->heightAutosize && !object.labelOriginal &&
           (band == detail || band == groupHeader || band == groupTrailer || band == summary) &&
           parent.units.isOnPaper() && parent.pages.isPaginated;
}

int32_t rfNestedHeight(RFReportGob& object, int row) {
    RFInstance& parent = object.band->instance;
    if (!parent.columns->primary.isRow(rowOf(object, row)) || !object.defined().child())
        return 0;
    // The frame is needed before the stored place can be judged, because the same row may now
    // begin at another height of the page.
    const RFNestedFrame frame = frameFor(object, row, rfNestedFindRowEntry(object.defined(), rowOf(object, row)));
    if (const RFNestedRowEntry* entry = rfNestedFindRowEntry(object.defined(), rowOf(object, row));
        entry && isPlaced(*entry, frame, parent))
        return entry->place.height;
    const RFNestedReport nested(object.defined(), rowOf(object, row));
    return layOutIfDue(object, row, nested, frame, false) ? nested.entry().place.height : 0;
}

RFNestedBreaks rfNestedBreaksOf(RFInstance& parent, const RFBand& band, int row, int32_t top) {
    const auto isGrowing = [&](const auto& object) { return rfGrowsOverPages(parent, *object); };
    if (std::ranges::none_of(band.objects, isGrowing))
        return {};
    // The room left on the page where the band begins: with pages of 1000 and a top of 2300 it is
    // 700.
    const int32_t room = parent.pages.pageHeight - top % parent.pages.pageHeight;
    int64_t height = 0;
    bool begins = false, isCut = false;
    for (const auto& object : band.objects) {
        if (!rfIsVisibleInLine(parent, *object, row))
            continue;
        const RFRect rect = rfObjectRowRect(parent, *object, row);
        const RFNestedRowEntry* entry =
            isGrowing(object) ? rfNestedFindRowEntry(*rfAsNestedReport(object.get()), row) : nullptr;
        height += entry ? rect.height() : 0;
        // A growing child that failed or has no pages is treated like an ordinary object. With a
        // room of 700, one from 650 to 750 is cut and forbids the break.
        if (entry && entry->place.pages.isPaginated && entry->failure.empty())
            begins |= rect.top < room && rect.height() > 0 && !entry->place.skipsPage;
        else
            isCut |= rect.top < room && rect.bottom > room;
    }
    return {int32_t(std::min<int64_t>(height, kTallestBand)), begins && !isCut && rfNestedReportPageBreakAllowed()};
}

RFNestedView::RFNestedView(RFReportGob& object, int row, const CVRect& place)
    : m_nested(object.defined(), rowOf(object, row)) {
    RFInstance& parent = object.band->instance;
    // Rows that are shared have one layout for all rows of the parent.
    const bool isShared = m_nested && !child().columns->ownsRows() && parent.report->RowCount() > 1;
    if (!m_nested || !layOutIfDue(object, row, m_nested, frameFor(object, row, &m_nested.entry()), isShared))
        return;
    const RFNestedPlace& found = m_nested.entry().place;
    rfNestedInheritSettings(child(), parent);
    takeUpPlace(parent, object, row, child(), found);
    m_area = {place.left, place.top, place.left + rfNestedWidth(object, child(), place.width()),
              place.top + found.height};
    if (found.frame.kind != Kind::pages || !found.pages.isPaginated || found.height == 0 || !failure().empty())
        return;

    const RFBandPlaces places = rfBandPlaces(parent);
    const int32_t page = found.frame.height;
    // Without the offset, the object's top is the start of a page. Adding half a page rounds away
    // small differences: 2300 - 300 + 500 gives page 2.
    const int firstPage = (rfClientToStripY(parent, places, place.top) - found.frame.offset + page / 2) / page;
    const int pagesBefore = parent.view.scrollY / page - firstPage;
    // A skipped page makes the sheet -1 on the page where the object begins. The area then gets no
    // height and the view tests false.
    m_sheet = pagesBefore - found.skipsPage;
    m_startY = pagesBefore == 0 ? found.frame.offset : 0;
    // The end is measured from the top of the current page. With offset 300 and height 2500, the
    // third page has 2800 - 2000 = 800 pixels of the child.
    const int64_t end = std::clamp<int64_t>(found.frame.offset + found.height - int64_t(pagesBefore) * page, 0, page);
    m_area.top = pagesBefore == 0 ? place.top : places.rows.top;
    m_area.bottom = m_area.top + (m_sheet < 0 ? 0 : int32_t(end) - m_startY);
}

std::optional<int> RFNestedView::rowsWithRoom() const {
    const RFDataBuffer& rows = child().columns->primary;
    if (m_nested.entry().place.frame.kind != Kind::box || !failure().empty() || rfFillsItsObject(child()) ||
        rows.rowCount() == 0)
        return std::nullopt;
    // A box shows one page per column, and none when header and footer leave no room for rows.
    const int pages = child().pages.pageHeight > 0 ? columnsOf(child()) : 0;
    if (child().pages.count() <= pages)
        return std::nullopt;
    const auto all = std::views::iota(0, rows.rowCount());
    // Pages never fall from row to row, so a binary search finds the first row that is outside.
    // With two columns and rows on pages 1, 1, 2, 3 the answer is 3.
    return int(std::ranges::partition_point(all, [&](int row) { return rows.layout(row).page <= pages; }) -
               all.begin());
}

bool RFNestedView::turnToColumn(int column) const {
    if (!*this || !failure().empty())
        return false;
    RFInstance& shown = child();
    const int columns = shown.pages.isPaginated ? columnsOf(shown) : 1;
    const int32_t asked = shown.units.toPixelsX(shown.report->settings.print.columnsWidth);
    // The test at the beginning ensures that the area has a width, without which the bounds of
    // clamp would be reversed.
    const int32_t width = std::clamp(asked > 0 && columns > 1 ? asked : m_area.width() / columns, 1, m_area.width());
    // The child's pages run through the columns before the next sheet: column 1 of sheet 1 with
    // two columns is page 3, all from 0.
    const int64_t page = int64_t(m_sheet) * columns + column, left = m_area.left + int64_t(column) * width;
    if (column >= columns || page > shown.pages.breaks || left >= m_area.right)
        return false;
    // The width of a view includes its left margin, so it is given as the right edge of the
    // column.
    shown.view = {.width = std::min(int32_t(left) + width, m_area.right),
                  .height = m_area.height(),
                  .scrollY = int32_t(page * shown.pages.pageHeight) + m_startY,
                  .marginLeft = int32_t(left),
                  .marginTop = m_area.top,
                  .isWhole = !shown.pages.isPaginated,
                  .pageNumber = m_sheet + 1,
                  .printColumn = columns > 1 ? column + 1 : 0};
    // This must follow the new view, from which the visible rows are found.
    rfInstanceComputeVisibleRows(shown);
    return true;
}
