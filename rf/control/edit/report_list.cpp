/*
 * Lets the rows of a column's drop-down report be used through the same interface as a plain list.
 * The report is looked up anew for each call, and control() finds or makes its window and notes
 * the handle in m_window. Entries count from 0 here and report rows from 1, so indexes are shifted
 * by one on the way in and out. Making a row current and selecting it are separate steps, and
 * select, reveal and current depend on that difference.
 */
#include "rf/control/edit/report_list.h"

#include "include/rowframe/editing.h"
#include "rf/control/control_window.h"
#include "rf/control/rows/quick_filter.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/rows/current/current_item.h"
#include "runtime/value/null_code.h"

namespace {

constexpr int kUsualLines = 8;

// The style is built from nothing each time, so an option that has been switched off at the column
// loses its bits too. Of the parent's own style, only RF_DATA_STORE is passed on.
uint32_t styleOf(const RFRowframeCtrl& parent, const RFColumnGob& column) {
    constexpr std::pair<RFEditOption, uint32_t> kStyles[] = {
        {RFEditOption::showList, RF_STAYS_OPEN},
        {RFEditOption::vScrollBar, RF_VERTICAL_BAR},
        {RFEditOption::hScrollBar, RF_HORIZONTAL_BAR},
        {RFEditOption::hSplitScroll, RF_HORIZONTAL_BAR | RF_SPLIT_PANES},
    };
    uint32_t style =
        RF_POP_UP | RF_BORDER | RF_DROP_DOWN | RF_LIVE_SCROLLING | RF_SELECTS_CURRENT_ROW | RF_STAYS_ACROSS;
    for (const auto& [option, bits] : kStyles)
        style |= column.edit.has(option) ? bits : 0;
    if (column.flags.has(RFObjectFlag::rightToLeft))
        style |= RF_RIGHT_TO_LEFT;
    return style | (parent.style() & RF_DATA_STORE);
}

} // namespace

uint32_t rfDropDownWindow(RFRowframeCtrl& parent, const RFColumnGob& column) {
    const RFDropDownReport* report = RFDropDownReport::of(parent.instance(), column);
    if (!report)
        return 0;
    const uint32_t style = styleOf(parent, column);
    if (RFRowframeCtrl* known = rfWindowGetRowframeCtrl(rfControlOf(report->child()))) {
        // Many methods of the list come through here, so an existing control gets a new style only
        // when it differs.
        if (known->style() != style)
            known->SetControlStyle(style);
        return known->handle();
    }
    const uint32_t handle = rfControlCreate(report->child(), style, {}, {}, parent.handle());
    rfWindowGetRowframeCtrl(handle)->OnCreate(parent.extendedStyle() & RF_EX_FLAT_CONTROLS, {}, {});
    return handle;
}

// The cast is not checked: m_column must refer to a column, or to nothing.
RFDropDownReport* RFReportList::report() const {
    const auto* column = static_cast<const RFColumnGob*>(m_column.get());
    return column ? RFDropDownReport::of(m_parent.instance(), *column) : nullptr;
}

RFRowframeCtrl* RFReportList::control() {
    m_window = m_column ? rfDropDownWindow(m_parent, *static_cast<const RFColumnGob*>(m_column.get())) : 0;
    return rfWindowGetRowframeCtrl(m_window);
}

// Rows and entries can differ in number, and the smaller number keeps each index valid for both:
// 10 rows with 8 entries count as 8.
int RFReportList::count() {
    RFDropDownReport* rows = report();
    return rows ? std::min(rows->child().report->RowCount(), int(rows->entries().size())) : 0;
}

// Needs an index from 0 to count() - 1, since neither the report nor the index is checked. Without
// a report count() is 0, so no index is allowed then. The same holds for code().
std::u16string RFReportList::text(int index) {
    return report()->entries()[size_t(index)].display;
}

std::u16string RFReportList::code(int index) {
    return report()->entries()[size_t(index)].code();
}

// The code for null is looked up as an empty text. A match at or beyond count() is treated as not
// found, because text() and code() may not be asked for it.
int RFReportList::findCode(std::u16string_view code) {
    const int index = report() ? report()->findData(code == kNullCode ? u"" : code) : -1;
    return index < count() ? index : -1;
}

int RFReportList::current() {
    if (!report())
        return -1;
    const RFRowframe& rows = *report()->child().report;
    const int row = rfCurrentRow(rows);
    // A row can be current without being selected, as after reveal, and then no entry is chosen.
    // Selected row 3 gives entry 2.
    return rfIsRowSelected(rows, row) == 1 && row <= count() ? row - 1 : -1;
}

// The order matters: reveal ends by removing the selection, so a row selected before it would lose
// it again. With index -1 only reveal runs, which leaves nothing selected.
void RFReportList::select(int index) {
    reveal(index);
    if (report() && index >= 0)
        rfSelectRow(*report()->child().report, index + 1, true);
}

// Navigate scrolls to a row by making it current, which also selects it. The selection is removed again.
void RFReportList::reveal(int index) {
    RFRowframeCtrl* child = control();
    if (!child)
        return;
    child->scrolling().Navigate(RFNavigation::row, index + 1);
    rfSelectRow(*child->instance().report, 0, false);
}

void RFReportList::setFilter(std::u16string_view text) {
    const RFDropDownReport* rows = report();
    if (!rows)
        return;
    const auto* settings = static_cast<const RFColumnGob*>(m_column.get())->editAs<RFDropDownSettings>();
    std::vector<std::u16string> columns = {settings->displayColumn};
    // The data column takes part in the filter only while the list shows it.
    if (rows->showsData())
        columns.push_back(settings->dataColumn);
    rfQuickFilter(*rows->child().report, columns, text);
}

// Makes the window if there is none yet, whereas isOpen asks only for the handle found last and
// creates nothing.
CVWindow* RFReportList::window() {
    const RFRowframeCtrl* known = rfWindowGetRowframeCtrl(m_window);
    if (!known)
        known = control();
    return known ? known->window() : nullptr;
}

bool RFReportList::isOpen() {
    const RFRowframeCtrl* known = rfWindowGetRowframeCtrl(m_window);
    return known && known->window() && known->window()->isShown();
}

int RFReportList::wantedHeight() {
    RFRowframeCtrl* child = control();
    if (!child)
        return 0;
    if (m_plan.lines <= 0) {
        // Without a planned number of lines, the height comes from the column's font: a font
        // height of 15 gives 8 * 16 - 1 = 127. The rows of the report are not measured in this
        // case.
        const auto& column = static_cast<const RFColumnGob&>(*m_column.get());
        return kUsualLines *
                   (column.fontAt(m_parent.instance(), m_parent.instance().columns->currentRow).metrics().height + 1) -
               1;
    }
    // The heights and places read below are those of the updated control, so this must come first.
    child->bringUpToDate();
    const RFInstance& instance = child->instance();
    const RFDataBuffer& rows = instance.columns->primary;
    const RFBandPlaces places = rfBandPlaces(instance);
    int height = 0;
    // Rows without height do not use up a line. With 3 lines and heights of 20, 0, 20 and 20, the
    // loop passes four rows and gives 60.
    for (int row = 0, left = m_plan.lines; left > 0 && row < rows.rowCount(); ++row) {
        height += rows.layout(row).height;
        left -= rows.layout(row).height > 0;
    }
    // What the window has beyond its picture, such as a horizontal bar, is added so that it covers
    // no row. A list with no rows, or very low ones, still gets the height of one detail band.
    const int bar = child->window()->size().height - child->window()->pictureSize().height;
    return places.rows.top + std::max(height, instance.units.toPixelsY(instance.report->detail->height)) +
           places.footer.height() + bar;
}

void RFReportList::turnWheel(int angle) {
    if (RFRowframeCtrl* child = control())
        child->onWheel(angle, {});
}
