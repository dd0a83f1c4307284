#include "rf/output/print/printing_state.h"

#include "rf/engine/definition/rowframe.h"
#include "rf/engine/render/grid_columns.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/output/print/paper.h"

RFPrintingState::RFPrintingState(RFInstance& instance, const CVDeviceMetrics& sheet, bool keepsBorder)
    : m_instance(instance), m_guard(instance), m_units(instance.units), m_view(instance.view),
      m_pageHeight(instance.pages.pageHeight) {
    const RFMargins margins = rfDeviceMargins(instance, sheet, keepsBorder);
    instance.view = {};
    instance.view.marginLeft = margins.left;
    instance.view.marginTop = margins.top;
    instance.view.marginRight = margins.right;
    instance.view.marginBottom = margins.bottom;

    instance.units.isPrinting = true;
    instance.units.isPreview = false;
    instance.units.printerX = sheet.dpiX;
    instance.units.printerY = sheet.dpiY;
    ++instance.metricsGeneration;
    instance.printStart = RFDateTime::now();

    layOut(sheet.printable.width - margins.right, sheet.printable.height - margins.top - margins.bottom);
}

void RFPrintingState::layOut(int32_t width, int32_t height) {
    m_instance.rowframe->SetViewSize(width, height);
    m_instance.rowframe->Relayout(true);
    // Headers and footers that size themselves have been measured only now.
    const int32_t assumed = m_instance.pages.pageHeight;
    m_instance.rowframe->SetViewSize(width, height);
    if (m_instance.pages.pageHeight != assumed)
        m_instance.rowframe->Relayout(false);
}

RFPrintingState::~RFPrintingState() {
    if (!m_guard.isAlive())
        return;
    m_instance.printStart = {};
    m_instance.units = m_units;
    ++m_instance.metricsGeneration;
    m_instance.view = m_view;
    m_instance.pages.pageHeight = m_pageHeight;
    if (RFGridColumns* grid = m_instance.rowframe->gridColumns.get())
        grid->BreakAtSheets(0);
    m_instance.rowframe->Relayout(true);
    m_instance.renderer->InvalidateAll();
    m_instance.renderer->Update();
}
