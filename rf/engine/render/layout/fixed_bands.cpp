#include "rf/engine/render/layout/fixed_bands.h"

#include "rf/engine/objects/dependencies.h"
#include "rf/engine/render/layout/geometry.h"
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
        m_instance.view = m_before;
        m_instance.totals->pageChanged();
    }
    TurnedPages(const TurnedPages&) = delete;

    void turnTo(int page) {
        m_instance.view.pageNumber = page;
        m_instance.view.scrollY = (page - 1) * m_instance.pages.pageHeight;
        rfInstanceComputeVisibleRows(m_instance);
    }

private:
    RFInstance& m_instance;
    const RFView m_before;
};

std::vector<RFBand*> bandsThatChange(const RFInstance& instance) {
    std::vector<RFBand*> bands;
    for (const auto& [object, readsOtherRows] : instance.report->dependencies.of(RFDependency::shownRows))
        if (RFBand* band = object->band; (band->kind == RFBandKind::header || band->kind == RFBandKind::footer) &&
                                         band->heightAutosize && object->flags.has(RFObjectFlag::heightAutosize) &&
                                         !std::ranges::count(bands, band))
            bands.push_back(band);
    return bands;
}

} // namespace

bool rfGrowFixedBands(RFInstance& instance) {
    if (!instance.units.isOnPaper() || !instance.pages.isPaginated || instance.columns->primary.rowCount() == 0)
        return false;
    const std::vector<RFBand*> bands = bandsThatChange(instance);
    if (bands.empty())
        return false;
    const RFRowPass pass(*instance.columns);
    // all pages lose the room that one of them needs
    const int32_t most = instance.units.fromPixelsY(instance.pages.pageHeight / 4);
    bool haveGrown = false;
    TurnedPages pages(instance);
    for (int page = 1; page <= instance.pages.count(); ++page) {
        pages.turnTo(page);
        for (RFBand* band : bands) {
            const int row = band->kind == RFBandKind::header ? instance.view.firstRow : instance.view.lastRow;
            const int32_t height =
                instance.units.coveringPixelsY(rfBandHeightForRow(instance, *band, std::max(0, row)));
            if (height <= band->laidOutHeight || height - band->laidOutHeight > most)
                continue;
            band->laidOutHeight = height;
            haveGrown = true;
        }
    }
    return haveGrown;
}
