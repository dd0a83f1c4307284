// The order of the Tab key: the tab stops of a line of rows, those of headers and footers, then the next line.
#include "rf/control/scroll/scroll_service.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/host/host_object.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/tree/branch_keys.h"

namespace {

bool isInDetail(const RFGob* object) {
    return object->band->kind == RFBandKind::detail;
}

// One walk in one direction. The list of stops is taken once, so tabOn makes a new walk after it
// has fetched rows.
class TabWalk {
public:
    // For a header, two detail columns and a footer, the first detail stop is 1 and the last is 2.
    // Without detail stops they are the count and -1, which goesThroughRows relies on.
    TabWalk(RFInstance& instance, int direction)
        : m_instance(instance), m_pass(*instance.columns), m_stops(rfTabStops(*instance.report)),
          m_direction(direction), m_firstDetail(std::ranges::find_if(m_stops, isInDetail) - m_stops.begin()),
          m_lastDetail(std::find_if(m_stops.rbegin(), m_stops.rend(), isInDetail).base() - m_stops.begin() - 1) {}

    bool goesThroughRows() const { return m_lastDetail >= 0; }

    // The next tab stop after `from`, or the first one when `from` is no stop. Null at the end of the line.
    RFGob* next(int line, const RFGob* from, bool isNewLine) const {
        const auto known = std::ranges::find(m_stops, from);
        // An unknown or null start lies just outside the list, so the first step lands on stop 0
        // or on the last one.
        const ptrdiff_t end = m_direction > 0 ? -1 : std::ssize(m_stops);
        return nextFrom(known != m_stops.end() ? known - m_stops.begin() : end, line, isNewLine);
    }

    // From the heading above the line.
    RFGob* nextFromHeading(int line) const {
        // Forward this begins with the first detail stop of the line, backward with the last stop
        // before the details.
        return nextFrom(m_direction > 0 ? m_firstDetail - 1 : m_firstDetail, line, false);
    }

private:
    RFGob* nextFrom(ptrdiff_t start, int line, bool isNewLine) const {
        const ptrdiff_t count = std::ssize(m_stops);
        for (ptrdiff_t index = start + m_direction; index >= 0 && index < count; index += m_direction)
            if (reaches(index, line, isNewLine) && takesFocus(*m_stops[size_t(index)], line))
                return m_stops[size_t(index)];
        return nullptr;
    }

    bool takesFocus(const RFGob& object, int line) const {
        // Where rows stand side by side, an object belongs to its own row of the line, not to the
        // first.
        const int row = line + rfPlaceInLine(object);
        return rfObjectTakesFocus(m_instance, object, row);
    }

    // Whether a stop can be reached from this line. Stops above or below the rows follow the first or last row in view.
    bool reaches(ptrdiff_t index, int line, bool isNewLine) const {
        const RFGob& object = *m_stops[size_t(index)];
        RFStrip strip(m_instance);
        const RFBandKind band = object.band->kind;
        if (band == RFBandKind::detail)
            return rfPlaceInLine(object) < strip.rowsInLine(line) &&
                   strip.lineBottom(line) > m_instance.columns->primary.layout(line).top;
        if (band == RFBandKind::groupHeader || band == RFBandKind::groupTrailer || band == RFBandKind::summary) {
            // Bands of groups and the summary are reached only from the line to which they are
            // attached.
            const std::vector<RFStripBand>& bands = strip.bandsOfLine(line);
            return std::ranges::find(bands, object.band, &RFStripBand::band) != bands.end();
        }
        const bool isBefore = index < m_firstDetail;
        const bool isBehind = index > m_lastDetail;
        if (!goesThroughRows() || (!isBefore && !isBehind))
            return true;
        // These stops lie on the side the walk comes from. They count only in the line where it
        // began; otherwise each new line would lead through the headers again.
        if (isBehind != (m_direction > 0))
            return !isNewLine;
        return isBehind ? line + strip.rowsInLine(line) > m_instance.view.lastRow : line <= m_instance.view.firstRow;
    }

    RFInstance& m_instance;
    const RFRowPass m_pass;
    // Must stay declared before the two indexes below, which are computed from it during
    // construction.
    const std::vector<RFGob*> m_stops;
    const int m_direction;
    const ptrdiff_t m_firstDetail, m_lastDetail;
};

} // namespace

RFGob* RFScrollService::currentObject() const {
    const RFRowframe& report = *m_instance.report;
    if (rfCurrentRow(report) == 0)
        return nullptr;
    // A current column wins. The focus mark counts only while the column is 0.
    return rfCurrentColumn(report) ? rfCurrentObject(report) : rfRendererOf(m_instance).marks.focus.object.get();
}

void RFScrollService::findFocusObject() {
    const RFColumnTable& table = *m_instance.columns;
    if (currentObject() || !table.primary.isRow(table.currentRow) || m_instance.units.isPreview ||
        rfBranchHasKeys(m_instance))
        return;
    // Whether a stop is reached depends on the first and last row in view, so these must be up to
    // date.
    UpdateScrollBars();
    const int line = RFStrip(m_instance).lineOf(table.currentRow);
    RFMarks& marks = rfRendererOf(m_instance).marks;
    if (const RFGob* stop = TabWalk(m_instance, 1).next(line, nullptr, false);
        stop && stop->kind != RFObjectKind::column)
        marks.focus = {marks.watch(stop), line};
}

void RFScrollService::beginAtFirstStop() {
    const std::vector<RFGob*> stops = rfTabStops(*m_instance.report);
    if (stops.empty() || stops.front()->kind == RFObjectKind::column)
        return;
    // With a column set, currentObject could already return an object and findFocusObject would do
    // nothing. The column is restored when no other object takes the focus.
    const int column = std::exchange(m_instance.columns->currentColumn, 0);
    findFocusObject();
    if (!currentObject())
        m_instance.columns->currentColumn = column;
}

// The inner loop goes through the lines that are there; the outer one asks for more rows when they
// run out, and goes on from the same line.
bool RFScrollService::tabOn(int direction, bool staysInLine) {
    UpdateScrollBars();
    staysInLine |= rfFormHabits(m_instance).tabStaysOnCard() && showsOneRecord();
    // Without a current row the walk begins at row 0.
    int line = RFStrip(m_instance).lineOf(std::max(0, m_instance.columns->currentRow));
    bool isAtHeading = rfBranchHasKeys(m_instance);
    for (bool isNewLine = false;;) {
        RFGob* stop = nullptr;
        {
            const TabWalk walk(m_instance, direction);
            for (; m_instance.columns->primary.isRow(line); isNewLine = true) {
                // Only the first line can begin at a heading; the exchange clears the mark for all
                // later ones.
                stop = std::exchange(isAtHeading, false)
                           ? walk.nextFromHeading(line)
                           : walk.next(line, isNewLine ? nullptr : currentObject(), isNewLine);
                if (stop)
                    break;
                if (!walk.goesThroughRows() || (direction < 0 && line == 0) || staysInLine)
                    return false;
                const RFStrip strip(m_instance);
                line = direction > 0 ? line + strip.rowsInLine(line) : strip.lineOf(line - 1);
            }
        }
        if (stop) {
            if (goToObject(*stop, line + rfPlaceInLine(*stop)))
                showCurrentItem(RFNavigation::nextColumn);
            // Also true when the host kept the current item: a stop was found, so the key is used
            // up.
            return true;
        }
        if (!reachRow(line))
            return false;
        UpdateScrollBars();
    }
}

void RFScrollService::leaveItem() {
    RFRowframe& report = *m_instance.report;
    // When the move is refused or a column is still current, the focus mark and the editor stay as
    // they are.
    if (rfGoToItem(report, {rfCurrentRow(report), 0}) != 0 || rfCurrentColumn(report) != 0)
        return;
    // Comes before the mark is cleared, while it still names the old object.
    m_instance.display->refreshCurrentItem();
    rfRendererOf(m_instance).marks.focus = {};
    m_instance.display->editorChanged();
}

bool RFScrollService::goToObject(const RFGob& object, int row) {
    RFRowframe& report = *m_instance.report;
    RFMarks& marks = rfRendererOf(m_instance).marks;
    // Watched before the move, because its events may destroy the object. The reference is then
    // empty and the result false.
    const RFObjectRef target = marks.watch(&object);
    const bool isOpen =
        object.kind == RFObjectKind::column && rfIsTabStop(object) && rfObjectTakesFocus(m_instance, object, row);
    // Column 0 stands for an object that is not a column open for entry; the focus mark then holds
    // it.
    const int column = isOpen ? static_cast<const RFColumnGob&>(object).column : 0;
    const RFCurrentItem item{row + 1, column, column ? &object : nullptr};
    rfGoToItem(report, item);
    // The host may refuse the move or go elsewhere, so the item that is really current decides.
    if (item != rfCurrentItem(report) || !target)
        return false;
    rfLeaveBranch(m_instance);
    // Refreshed before and after the mark changes, for the old place and for the new one.
    m_instance.display->refreshCurrentItem();
    marks.focus = {column ? RFObjectRef() : target, row};
    m_instance.display->refreshCurrentItem();
    if (column == 0) {
        const RFHostObject told(target.get());
        const RFBandKind band = target.get()->band->kind;
        // Row 4 is told as 5 for an object in the detail or a group band, and as 0 for one in
        // other bands, such as a page header or the summary.
        const bool hasRow =
            band == RFBandKind::detail || band == RFBandKind::groupHeader || band == RFBandKind::groupTrailer;
        report.FireEvent(RFEventCode::itemFocusChanged, {hasRow ? row + 1 : 0, told.asArgument(), 0});
    }
    return true;
}
