/*
 * Measures the headers and footers whose content depends on the rows shown, once for each page,
 * and adapts their common height. rfGrowFixedBands picks the bands, turns the view through the
 * pages and notes the largest need of the first page and of the others. Only after the last page
 * are the heights changed, so that each page is measured against the same layout. A single header
 * may leave its extra need to the first page through settleHeader; other bands take the largest
 * need everywhere.
 */
#include "rf/engine/render/layout/fixed_bands.h"

#include "rf/engine/objects/dependencies.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/totals/totals.h"

#include <algorithm>
#include <vector>

namespace {

// Sets the view to one page after the other, so that bands are measured with the texts of that page. The view is
// restored in the end.
class TurnedPages {
public:
    explicit TurnedPages(RFInstance& instance) : m_instance(instance), m_before(instance.view) {}
    ~TurnedPages() {
        // The view goes back first, and then the totals are told, so that what they hold for a
        // page is not left from the last page measured.
        m_instance.view = m_before;
        m_instance.totals->pageChanged();
    }
    TurnedPages(const TurnedPages&) = delete;

    void turnTo(int page) {
        m_instance.view.pageNumber = page;
        // Pages count from 1: with a page height of 1000, page 3 begins at 2000. The visible rows
        // are computed after that, since the caller reads firstRow and lastRow from the view.
        m_instance.view.scrollY = (page - 1) * m_instance.pages.pageHeight;
        rfInstanceComputeVisibleRows(m_instance);
    }

private:
    RFInstance& m_instance;
    const RFView m_before;
};

bool mayTakeOtherRoom(const RFGob& object) {
    return object.flags.has(RFObjectFlag::heightAutosize) || (object.visible && !object.visible->isConstant());
}

std::vector<RFBand*> bandsThatChange(const RFInstance& instance) {
    std::vector<RFBand*> bands;
    // A band is listed once, however many of its objects change.
    for (const auto& [object, readsOtherRows] : instance.report->dependencies.of(RFDependency::shownRows))
        if (RFBand* band = object->band; (band->kind == RFBandKind::header || band->kind == RFBandKind::footer) &&
                                         band->heightAutosize && mayTakeOtherRoom(*object) &&
                                         !std::ranges::count(bands, band))
            bands.push_back(band);
    return bands;
}

// In the report's units
struct Need {
    RFBand& band;
    int32_t onFirstPage = 0, onOthers = 0;
};

bool grow(RFBand& band, int32_t height) {
    // Never lowers a band, so repeated calls cannot swing between two heights.
    if (height <= band.laidOutHeight)
        return false;
    band.laidOutHeight = height;
    return true;
}

// What the header needs on the first page alone, such as a letterhead, costs the other pages nothing: there the rows
// begin lower.
bool settleHeader(RFInstance& instance, const Need& need) {
    RFBand& header = need.band;
    int32_t& lower = rfLayoutOf(instance).firstSheet.top;
    // Once it is known, the height of the others only grows, so that this comes to an end.
    const int32_t height = lower > 0 ? std::max(need.onOthers, header.laidOutHeight) : need.onOthers;
    // Needs of 300 pixels on the first page and 100 on the others give a header of 100, and the
    // rows of the first page begin 200 lower.
    const int32_t more = instance.units.toPixelsY(need.onFirstPage) - instance.units.toPixelsY(height);
    const int32_t page = instance.pages.pageHeight + instance.units.toPixelsY(header.laidOutHeight);
    // If the first page needs no more than the others, or so much more that over two thirds of the
    // page would go, the header has one height for all pages.
    if (more <= 0 || more > page * 2 / 3) {
        lower = 0;
        return grow(header, std::max(need.onFirstPage, need.onOthers));
    }
    const bool isNew = height != header.laidOutHeight || more != lower;
    header.laidOutHeight = height;
    lower = more;
    return isNew;
}

} // namespace

bool rfGrowFixedBands(RFInstance& instance) {
    if (!instance.units.isOnPaper() || !instance.pages.isPaginated || instance.columns->primary.rowCount() == 0)
        return false;
    std::vector<Need> needs;
    for (RFBand* band : bandsThatChange(instance))
        needs.push_back({*band});
    if (needs.empty())
        return false;
    const RFRowPass pass(*instance.columns);
    // all pages lose the room that one of them needs
    const int32_t most = instance.units.fromPixelsY(instance.pages.pageHeight / 4);
    const int32_t lower = instance.isNestedChild ? 0 : instance.units.fromPixelsY(rfLayoutOf(instance).firstSheet.top);
    TurnedPages pages(instance);
    for (int page = 1; page <= instance.pages.count(); ++page) {
        pages.turnTo(page);
        for (Need& need : needs) {
            // A header shows values of the first row on its page, a footer those of the last. The
            // index is raised to 0 for a page without rows.
            const int row = need.band.kind == RFBandKind::header ? instance.view.firstRow : instance.view.lastRow;
            const int32_t height =
                instance.units.coveringPixelsY(rfBandHeightForRow(instance, need.band, std::max(0, row)));
            int32_t& needed = page == 1 ? need.onFirstPage : need.onOthers;
            // A need that exceeds the present room by more than a quarter of the page height is
            // ignored, not cut down to the limit. On the first page the present room includes what
            // firstSheet.top already gives.
            if (height - need.band.laidOutHeight - (page == 1 ? lower : 0) <= most)
                needed = std::max(needed, height);
        }
    }
    bool haveChanged = false;
    for (const Need& need : needs) {
        // Even with a single page left, a header that has extra room goes on to settleHeader; grow
        // would add the same room to the band a second time.
        const bool hasFirstPage = need.band.kind == RFBandKind::header && instance.report->headers.size() == 1 &&
                                  !instance.isNestedChild &&
                                  (instance.pages.count() > 1 || rfLayoutOf(instance).firstSheet.top > 0);
        // The operator does not short-circuit, so the remaining bands are settled even after one
        // has changed.
        haveChanged |=
            hasFirstPage ? settleHeader(instance, need) : grow(need.band, std::max(need.onFirstPage, need.onOthers));
    }
    return haveChanged;
}
