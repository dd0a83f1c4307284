/*
 * Puts a live report on the measures of a printer's sheet, and later takes it back. The
 * constructor copies units, view and page height before it changes them, lets RFSheets fit the
 * view to the sheet and lays out the rows. restoreMeasures() writes the copies back and marks the
 * layout as stale; a failed constructor, restore() and the destructor all go through it. restore()
 * alone goes on to repaint the window.
 */
#include "rf/output/print/printing_state.h"

#include "rf/data/patience.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/totals/totals.h"
#include "rf/output/print/sheets.h"

#include <utility>

RFPrintingState::RFPrintingState(RFInstance& instance, const CVDeviceMetrics& sheet)
    : m_instance(instance), m_units(instance.units), m_view(instance.view), m_pageHeight(instance.pages.pageHeight),
      m_wasLaidOut(instance.pages.totalHeight > 0) {
    instance.units.isPrinting = true;
    instance.units.isPreview = false;
    ++instance.metricsGeneration;
    instance.printStart = RFDateTime::now();
    instance.view.scrollX = instance.view.scrollY = instance.view.firstRow = 0;
    instance.view.lastRow = -1;
    try {
        RFSheets sheets(instance);
        sheets.use(sheet);
        layOut();
        sheets.fitNestedReports();
    } catch (...) {
        // No destructor runs for an object whose constructor throws, so the measures go back here.
        restoreMeasures();
        throw;
    }
}

void RFPrintingState::layOut() {
    constexpr std::chrono::milliseconds kPortion(20);
    // Giving up would leave a nested report without rows.
    if (m_instance.display->isInWindow() && m_instance.report->nestedReports.empty()) {
        // Cleared before the first portion, so that the flag, if set at the end, tells of a change
        // during the work.
        m_instance.isLayoutStale = false;
        RFLayoutService& layout = rfLayoutOf(m_instance);
        layout.beginPlacing();
        const RFPatience patience(m_instance, u"Laying out pages");
        while (layout.measureFurtherRows(kPortion))
            if (!RFPatience::goesOn(layout.rowsPlaced()))
                throw RFGivenUp();
        if (!m_instance.isLayoutStale) // the host may have changed rows meanwhile
            return;
    }
    // Lays out in one go when there is no window, when there are nested reports, or when rows
    // changed during the portions.
    m_instance.report->Relayout(true);
}

RFPrintingState::~RFPrintingState() {
    restoreMeasures();
}

void RFPrintingState::restoreMeasures() {
    // The destructor also runs after restore(), and must not put the old view over what the window
    // has got since.
    if (std::exchange(m_isRestored, true))
        return;
    RFUnits& units = m_instance.units;
    units.isPrinting = false;
    units.isPreview = m_units.isPreview;
    units.printerX = m_units.printerX;
    units.printerY = m_units.printerY;
    ++m_instance.metricsGeneration;
    m_instance.printStart = {};
    // The focus comes and goes meanwhile, as with the dialog that asked for a file.
    m_view.hasFocus = m_instance.view.hasFocus;
    m_instance.view = m_view;
    m_instance.pages.pageHeight = m_pageHeight;
    m_instance.totals->pageChanged();
    m_instance.isLayoutStale = true;
    if (RFGridColumns* grid = rfLayoutOf(m_instance).gridColumns.get())
        grid->breakAtSheets(0);
}

void RFPrintingState::restore() {
    restoreMeasures();
    if (!m_wasLaidOut) {
        rfLayoutOf(m_instance).forgetPlaces();
    } else if (!m_instance.display->isInWindow()) { // which lays out what it shows
        m_instance.report->Relayout(true);
        rfInstanceComputeVisibleRows(m_instance);
    }
    rfRendererOf(m_instance).invalidateAll();
    rfRendererOf(m_instance).Update();
}
