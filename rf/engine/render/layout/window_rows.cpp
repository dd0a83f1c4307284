// The layout of windows with many rows that grow. Rows in view are measured at once, the others while the program is
// idle. Until then they have the height that they had before, or the average, and the scroll bar is corrected as they
// are measured.
#include "rf/engine/definition/bands/group.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/layout_pass.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/tree/tree_nodes.h"

#include <algorithm>
#include <utility>

namespace {
constexpr int kFewRows = 5000;  // so many rows are all measured at once
constexpr int kRowsAhead = 500; // measured together with the rows in view, to make scrolling smooth

// A line of rows, or a folded branch of a tree.
struct Stretch {
    int first, end;
    const RFBand* folded; // the only visible band of a folded branch
};

class Stretches {
public:
    explicit Stretches(RFInstance& instance) : m_instance(instance), m_strip(instance) {
        if (const RFTreeNodes* nodes = RFTreeNodes::of(instance); nodes && nodes->hasBranches())
            m_tree = nodes;
    }
    Stretch at(int row) const {
        if (const RFTreeNodes::Node node = m_tree ? m_tree->nodeOf(row, m_tree->shownLevel(row)) : std::nullopt;
            node && node->isCollapsed)
            return {node->row, node->endRow, &m_instance.report->groups[size_t(node->level)]->header};
        const int line = m_strip.lineOf(row);
        return {line, line + m_strip.rowsInLine(line), nullptr};
    }

private:
    const RFInstance& m_instance;
    const RFStrip m_strip;
    const RFTreeNodes* m_tree = nullptr;
};
} // namespace

// Whether measured heights are kept from one layout to the next. Reports with nested ones do not keep them, because the
// heights depend on the place of the row.
bool RFLayoutService::keepsHeights() const {
    const RFRowframe& report = *m_instance.report;
    return report.detail->heightAutosize && report.nestedReports.empty() && !m_instance.units.isOnPaper() &&
           !m_instance.isNestedChild && !m_instance.view.isWhole &&
           m_instance.presentation != RFPresentation::richText && report.RowCount() > kFewRows;
}

void RFLayoutService::placeRowsInWindow(RFStaleLayout reason) {
    if (!keepsHeights())
        return placeRows(reason);
    arrangeBands();
    RFView& view = m_instance.view;
    const int firstRow = std::min(view.firstRow, m_instance.columns->primary.rowCount() - 1);
    const bool isOtherScale =
        std::exchange(m_measuredFor, m_instance.metricsGeneration) != m_instance.metricsGeneration;
    if (isOtherScale || (reason && !reason.keepsHeights())) {
        forgetHeights(isOtherScale);
        m_usualHeight = usualHeight();
    }
    measureAround(firstRow);
    const int64_t growth = growthAbove(firstRow);
    const int32_t within = isOtherScale ? 0 : view.scrollY - rfInstanceRowPosition(m_instance, firstRow);
    place(reason, m_usualHeight);
    // The first row in view stays there, even if rows above it have other heights now.
    if (view.scrollY > 0 && (isOtherScale || (growth != 0 && m_instance.pages.isPaginated)))
        scrollInto(firstRow, within);
    else if (view.scrollY > 0)
        view.scrollY = int32_t(std::clamp<int64_t>(view.scrollY + growth, 0, INT32_MAX));
}

// How much higher the rows above are than they were placed with. Some were measured while the program was idle, and the
// rows have not been placed since. New rows do not count.
int64_t RFLayoutService::growthAbove(int row) const {
    const RFDataBuffer& rows = m_instance.columns->primary;
    int64_t growth = 0;
    for (int above = 0; above < row; ++above)
        if (const RFRowLayout& layout = rows.layout(above);
            layout.measuredHeight >= 0 && layout.height > 0 && layout.placeInLine == 0)
            growth += layout.measuredHeight - layout.height;
    return growth;
}

void RFLayoutService::scrollInto(int row, int32_t within) {
    const int32_t top = rfInstanceRowPosition(m_instance, row);
    const int32_t last = RFStrip(m_instance).lineBottom(lineOf(row)) - 1;
    m_instance.view.scrollY = std::max(0, std::min(top + std::max(0, within), last));
}

// The heights must be measured again. Until then the old ones are used as an estimate, unless `isForGood`: at another
// zoom they are useless.
void RFLayoutService::forgetHeights(bool isForGood) {
    const RFDataBuffer& rows = m_instance.columns->primary;
    for (int row = 0; row < rows.rowCount(); ++row) {
        RFRowLayout& layout = rows.layout(row);
        layout.measuredHeight = -1;
        if (isForGood)
            layout.height = 0;
    }
}

int32_t RFLayoutService::usualHeight() const {
    constexpr int kSampledRows = 100;
    const RFRowPass pass(*m_instance.columns);
    const int64_t count = m_instance.columns->primary.rowCount();
    int64_t sum = 0;
    for (int i = 0; i < kSampledRows; ++i)
        sum += rfBandHeightForRow(m_instance, *m_instance.report->detail, lineOf(int(count * i / kSampledRows)));
    return int32_t(std::clamp<int64_t>(sum / kSampledRows, 1, INT32_MAX));
}

// Measures rows until they fill `room` pixels. True when one of them has another height than it was placed with.
bool RFLayoutService::measureFrom(int row, int step, int64_t room) {
    const RFDataBuffer& rows = m_instance.columns->primary;
    const RFRowPass pass(*m_instance.columns);
    const Stretches stretches(m_instance);
    bool isWrong = false;
    for (int ahead = 0; rows.isRow(row) && (room > 0 || ahead > 0); --ahead) {
        const Stretch seen = stretches.at(row);
        row = step > 0 ? seen.end : seen.first - 1;
        if (seen.folded) {
            room -= m_instance.units.toPixelsY(seen.folded->height);
            continue;
        }
        RFRowLayout& layout = rows.layout(seen.first);
        if (layout.measuredHeight < 0) {
            layout.measuredHeight = rfBandHeightForRow(m_instance, *m_instance.report->detail, seen.first);
            ahead = room > 0 ? kRowsAhead : ahead;
        }
        isWrong |= layout.measuredHeight != layout.height; // also of rows that were measured while the program was idle
        room -= layout.measuredHeight;
    }
    return isWrong;
}

// Also measures the next and the previous page, and the end of the report, because users scroll there next.
bool RFLayoutService::measureAround(int row) {
    const int32_t page = std::max(1, m_instance.pages.pageHeight);
    // The full height of the row, even if only its end is in view.
    const int64_t rowInView = m_instance.columns->primary.layout(lineOf(row)).height;
    const bool isWrongBelow = measureFrom(row, 1, rowInView + 2 * page);
    const bool isWrongAbove = measureFrom(row - 1, -1, page);
    return measureFrom(m_instance.columns->primary.rowCount() - 1, -1, 3 * page) || isWrongBelow || isWrongAbove;
}

void RFLayoutService::measureRowsInView() {
    if (m_hasGuesses && measureAround(rfInstanceRowAtY(m_instance, m_instance.view.scrollY)))
        placeAgain();
}

// The first row in view stays where it is.
void RFLayoutService::placeAgain() {
    const int32_t y = m_instance.view.scrollY;
    const int first = rfInstanceRowAtY(m_instance, y);
    const int32_t within = y - rfInstanceRowPosition(m_instance, first);
    place(false, m_usualHeight);
    scrollInto(first, within);
}

// False when time is over.
bool RFLayoutService::measureUntil(std::chrono::steady_clock::time_point end) {
    constexpr int kRowsBetweenLooks = 64; // at the clock
    const RFDataBuffer& rows = m_instance.columns->primary;
    const RFRowPass pass(*m_instance.columns);
    const Stretches stretches(m_instance);
    for (int measured = 0; rows.isRow(m_nextToMeasure);) {
        const Stretch next = stretches.at(m_nextToMeasure);
        RFRowLayout& layout = rows.layout(next.first);
        if (!next.folded && layout.measuredHeight < 0) {
            if (++measured % kRowsBetweenLooks == 0 && std::chrono::steady_clock::now() > end)
                return false;
            layout.measuredHeight = rfBandHeightForRow(m_instance, *m_instance.report->detail, next.first);
        }
        m_nextToMeasure = next.end;
    }
    return true;
}

bool RFLayoutService::measureFurtherRows(std::chrono::milliseconds time) {
    const auto end = std::chrono::steady_clock::now() + time;
    if (m_begun)
        return !goOnUntil(end);
    if (m_hasGuesses && !measureUntil(end))
        return true;
    measureAllRows();
    return false;
}

void RFLayoutService::measureAllRows() {
    if (m_begun)
        goOnUntil(std::chrono::steady_clock::time_point::max());
    if (!m_hasGuesses)
        return;
    measureUntil(std::chrono::steady_clock::time_point::max());
    placeAgain();
}
