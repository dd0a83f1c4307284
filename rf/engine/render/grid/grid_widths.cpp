// Grid columns that take their width from the texts in them.
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/rows/store/column_table.h"

#include <algorithm>
#include <utility>

namespace {

// What "width.autosize" says. No column gets narrower than defined.
enum class Sizing { none = 0, growsWithShownRows = 1, followsShownRows = 2, growsWithAllRows = 3 };

// The cast relies on the numbers of Sizing being those of widthAutosizeMode. Hidden columns are
// not measured.
Sizing sizingOf(const RFGridColumn& column) {
    return column.isHidden() ? Sizing::none : Sizing(column.object->widthAutosizeMode);
}

bool isSizedByShownRows(const RFGridColumn& column) {
    return sizingOf(column) == Sizing::growsWithShownRows || sizingOf(column) == Sizing::followsShownRows;
}

struct Rows {
    int first, last;
};

// The rows in view, estimated from the height of the detail band, so that it works before the layout. Paper shows all
// rows.
Rows shownRows(const RFInstance& instance) {
    // Without rows this is -1, and the range {0, -1} is returned before the clamps below, which
    // need last to be at least 0.
    const int last = instance.columns->primary.rowCount() - 1;
    if (instance.units.isOnPaper() || instance.pages.pageHeight < 1 || last < 0)
        return {0, last};
    const int rowHeight = std::max(1, instance.units.toPixelsY(instance.report->detail->height));
    const int first = std::clamp(instance.view.firstRow, 0, last);
    // With a page height of 610, rows of 20 and first row 10, this gives rows 10 to 39; a row that
    // is only partly in view is not counted. The lower bound keeps at least one row when a row is
    // higher than the page.
    return {first, std::clamp(first + instance.pages.pageHeight / rowHeight - 1, first, last)};
}

} // namespace

// True when the column has another width now.
bool RFGridColumns::size(const RFGridColumn& column) const {
    RFDataGob& object = *column.object;
    const Sizing sizing = sizingOf(column);
    const std::optional<int32_t> before = object.gridWidth;
    // Forgetting the earlier measurement lets a column that follows the shown rows shrink again.
    // The two growing modes keep theirs, so they can only get wider here.
    if (sizing == Sizing::none || sizing == Sizing::followsShownRows)
        object.gridWidth.reset();
    if (sizing != Sizing::none) {
        const Rows rows =
            isSizedByShownRows(column) ? shownRows(m_instance) : Rows{0, m_instance.columns->primary.rowCount() - 1};
        // Texts are measured in pixels, but the width is kept in report units, so it is converted
        // before the comparison.
        const int32_t widest =
            m_instance.units.coveringPixelsX(rfMeasureWidestText(m_instance, object, rows.first, rows.last));
        if (widest > column.width(m_instance))
            object.gridWidth = widest;
    }
    // Compares with the value from before the reset, so a column that was reset and measured the
    // same does not count as changed.
    return object.gridWidth != before;
}

void RFGridColumns::sizeAll() {
    // Texts have other widths on another device and at another zoom.
    const bool isOtherDevice = std::exchange(m_sizedFor, m_instance.metricsGeneration) != m_instance.metricsGeneration;
    for (const RFGridColumn& column : m_columns) {
        // Growing columns would otherwise keep a width measured for the earlier metrics, since
        // size() never makes them narrower.
        if (isOtherDevice)
            column.object->gridWidth.reset();
        size(column);
    }
    // Everything has just been measured, so the marks left by rowsChanged() are settled.
    m_hasNewRows = false;
    m_lastChanged = -1;
}

void RFGridColumns::rowsChanged(const RFRowsEvent& event) {
    // Only a change within one known row can be narrowed down; for anything else all rows count as
    // new.
    if (event.change != RFRowsChange::itemChanged || event.row < 0) {
        m_hasNewRows = true;
        return;
    }
    // A negative m_lastChanged means an empty range, so this has to be read before the next line
    // sets it. Changes in rows 7 and 3 give the range 3 to 7, with the rows between them.
    m_firstChanged = m_lastChanged < 0 ? event.row : std::min(m_firstChanged, event.row);
    m_lastChanged = std::max(m_lastChanged, event.row);
}

void RFGridColumns::sizeToRows() {
    const RFRowPass pass(*m_instance.columns);
    const bool isAllNew = m_hasNewRows || m_sizedFor != m_instance.metricsGeneration;
    // Takes the range and empties it in one step. Rows may have gone since they were marked, hence
    // the limit.
    const int last = std::min(std::exchange(m_lastChanged, -1), m_instance.columns->primary.rowCount() - 1);
    const auto isOutdated = [&](const RFGridColumn& column) {
        const RFDataGob& object = *column.object;
        // A width that is not constant may come out differently with other rows, so such a column
        // has the grid placed again at every call.
        if (sizingOf(column) == Sizing::none)
            return !object.width->isConstant();
        // Measuring is skipped when all rows are new. Otherwise only the changed rows are
        // measured, and only a text wider than the present column counts.
        return isAllNew ||
               rfMeasureWidestText(m_instance, object, m_firstChanged, last) > object.GetWidth(m_instance, kFirstRow);
    };
    if (std::ranges::any_of(m_columns, isOutdated))
        place();
}

bool RFGridColumns::sizeToShownRows() {
    const RFRowPass pass(*m_instance.columns);
    // On paper shownRows() covers all rows, so scrolling brings no others into view.
    if (m_instance.units.isOnPaper())
        return false;
    bool hasChanged = false;
    // The |= does not stop at the first change, so each column sized by the shown rows is measured
    // before the grid is placed once.
    for (const RFGridColumn& column : m_columns)
        hasChanged |= isSizedByShownRows(column) && size(column);
    if (hasChanged)
        place(true);
    return hasChanged;
}
