#include "rf/output/print/print_job.h"

#include "platform/application.h"
#include "platform/wait_cursor.h"
#include "rf/engine/common/column_table.h"
#include "rf/engine/common/exceptions.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/render/backgrounds.h"
#include "rf/engine/render/grid_columns.h"
#include "rf/engine/render/paint_service.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/output/print/page_ranges.h"
#include "rf/output/print/printing_state.h"

#include <algorithm>

namespace {
// The report knows the job that prints it.
class RunningJob {
public:
    RunningJob(RFInstance& instance, RFPrintJob& job) : m_instance(instance), m_guard(instance) {
        instance.printJob = &job;
    }
    ~RunningJob() {
        if (m_guard.isAlive())
            m_instance.printJob = nullptr;
    }

private:
    RFInstance& m_instance;
    RFInstanceGuard m_guard;
};

int sheetsFor(int32_t length, int32_t perSheet) {
    return perSheet > 0 ? std::max(1, (length + perSheet - 1) / perSheet) : 1;
}
} // namespace

RFPrintJob::RFPrintJob(RFInstance& instance, CVSheetTarget& target, Options options, Painter painter)
    : m_instance(instance), m_target(target), m_options(std::move(options)), m_painter(std::move(painter)) {
    if (!m_painter)
        m_painter = [](RFInstance& report, CVDevice& device) { rfPaintReport(report, device, device.clipBounds()); };
}

bool RFPrintJob::run() {
    if (m_instance.printJob)
        return false;
    try {
        const RunningJob running(m_instance, *this);
        const auto patience = m_instance.renderer->view() ? std::make_unique<CVWaitCursor>() : nullptr;
        const RFPrintingState state(m_instance, m_target.metrics(), m_options.keepsBorder);
        if (!printAll())
            return false;
    } catch (const RFInvalidObjectException&) {
        return false; // the host destroyed the report
    }
    return !m_options.finishesTarget || m_target.finish();
}

bool RFPrintJob::printAll() {
    RFRowframe& report = *m_instance.rowframe;
    const RFPrintSettings& print = report.settings.print;
    m_pageHeight = m_instance.pages.pageHeight;
    m_printColumns = std::max<int>(print.columns, 1);
    measureWidth();

    const std::vector<Page> pages = findPages();
    const int count = int(pages.size());
    const RFPageRanges ranges(print.pageRange, RFPageRanges::Include(print.pageRangeInclude));
    report.FireEvent(RFEventCode::printStart, {count});
    for (int copy = 1; copy <= m_options.copies; ++copy) {
        for (int number = 1; number <= count; ++number) {
            if (!mayGoOn())
                return false;
            m_instance.view.pageNumber = number;
            if (!ranges.contains(number) || report.FireEvent(RFEventCode::printPage, {number, copy}) != 0)
                continue;
            if (m_options.showProgress)
                m_options.showProgress(number, count, copy);
            printPage(pages[std::size_t(number - 1)]);
        }
    }
    report.FireEvent(RFEventCode::printEnd, {m_sheetsDone});
    return mayGoOn();
}

std::vector<RFPrintJob::Page> RFPrintJob::findPages() const {
    const int rows = m_instance.columns->primary.rowCount();
    if (rows == 0 || m_pageHeight < 1)
        return {Page()};
    const RFBand& detail = *m_instance.rowframe->detail;
    const bool hasTallRows = !detail.heightAutosize && m_instance.units.toPixelsY(detail.height) > m_pageHeight;
    if (hasTallRows && m_instance.presentation != RFPresentation::label)
        return findPagesOfTallRows();

    const int32_t step = m_pageHeight * m_printColumns;
    std::vector<Page> pages(std::size_t(sheetsFor(m_instance.pages.count(), m_printColumns)));
    for (std::size_t i = 0; i < pages.size(); ++i)
        pages[i].top = int32_t(i) * step;
    return pages;
}

// Every row is a page of its own, however many sheets it takes; the summary may need one more.
std::vector<RFPrintJob::Page> RFPrintJob::findPagesOfTallRows() const {
    std::vector<Page> pages;
    const RFDataBuffer& rows = m_instance.columns->primary;
    int32_t top = 0;
    for (int row = 0; row < rows.rowCount(); row += std::max(1, m_instance.rowsPerDetail)) {
        const RFRowLayout& layout = rows.layout(row);
        pages.push_back({top, sheetsFor(layout.top + layout.height - top, m_pageHeight)});
        top += pages.back().sheets * m_pageHeight;
    }
    if (m_instance.pages.totalHeight > top)
        pages.push_back({top, 1});
    return pages;
}

void RFPrintJob::measureWidth() {
    const RFView& view = m_instance.view;
    const int32_t usable = std::max(view.width - view.marginLeft, 1);
    if (m_printColumns > 1) {
        const int32_t asked = m_instance.units.toPixelsX(m_instance.rowframe->settings.print.columnsWidth);
        m_printColumnWidth = asked > 0 ? asked : usable / m_printColumns;
        return;
    }
    if (m_instance.presentation == RFPresentation::label)
        return;
    m_widthPerSheet = usable;
    if (RFGridColumns* grid = m_instance.rowframe->gridColumns.get())
        grid->BreakAtSheets(usable);
    m_sheetsAcross = sheetsFor(m_instance.units.toPixelsX(m_instance.contentWidth), usable);
}

void RFPrintJob::printPage(const Page& page) {
    RFView& view = m_instance.view;
    for (view.sheetAcross = 0; view.sheetAcross < m_sheetsAcross; ++view.sheetAcross) {
        view.scrollX = view.sheetAcross * m_widthPerSheet;
        for (int sheet = 0; sheet < page.sheets && mayGoOn(); ++sheet) {
            view.offsetInRow = sheet * m_pageHeight;
            printSheet(page.top + view.offsetInRow);
        }
    }
    view.sheetAcross = view.scrollX = view.offsetInRow = 0;
}

void RFPrintJob::printSheet(int32_t top) {
    CVDevice* device = m_target.beginSheet();
    if (!device) {
        Cancel();
        return;
    }
    if (m_instance.rowframe->settings.print.hasBackground) {
        const CVSize sheet = m_target.metrics().printable;
        rfPaintBackground(m_instance, *device, rfReportBackground(m_instance),
                          CVShape::rectangle({0, 0, sheet.width, sheet.height}));
    }
    if (m_printColumns == 1) {
        showRows(top);
        m_painter(m_instance, *device);
    } else {
        for (int column = 1; column <= m_printColumns; ++column)
            paintColumn(*device, top + (column - 1) * m_pageHeight, column);
    }
    if (!m_target.endSheet())
        Cancel();
    ++m_sheetsDone;
}

// Newspaper columns stand side by side; each goes on where the one before it ended.
void RFPrintJob::paintColumn(CVDevice& device, int32_t top, int column) {
    RFView& view = m_instance.view;
    const int32_t left = view.marginLeft + (column - 1) * m_printColumnWidth;
    if (top >= m_instance.pages.totalHeight && column > 1)
        return;
    if (left >= view.width)
        return;
    const RFView whole = view;
    view.printColumn = column;
    view.marginLeft = left;
    view.width = std::min(left + m_printColumnWidth, whole.width);
    showRows(top);
    m_painter(m_instance, device);
    view = whole;
}

void RFPrintJob::showRows(int32_t top) {
    m_instance.view.scrollY = top;
    rfInstanceComputeVisibleRows(m_instance);
}

bool RFPrintJob::mayGoOn() {
    const RFInstanceGuard guard(m_instance);
    if (!cvProcessMessages())
        Cancel();
    guard.requireAlive();
    return !m_isCancelled;
}
