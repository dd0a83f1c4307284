/*
 * Runs a report through a sheet target: pages are found from the layout, then chosen by range and
 * by even or odd, and painted sheet by sheet for each copy. Events and messages let the host
 * change or end the report in between, so the job compares the report's change count with the one
 * it laid out and lays out again where they differ. A sheet that is being painted may be given up
 * for that and begun once more. As soon as m_isCancelled is set no further sheet is begun, and the
 * target is not finished.
 */
#include "rf/output/print/print_job.h"

#include "platform/desktop/application.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/nested/kept_connection.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/paint/backgrounds.h"
#include "rf/engine/render/paint/marks/warnings.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/exceptions.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/report/wait_cursor.h"
#include "rf/engine/rows/operations/remaining_rows.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/print/page_ranges.h"
#include "rf/output/print/printing_state.h"
#include "runtime/database/statement.h"
#include "runtime/log.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace {
// Messages are handled at most this often while pages are printed, so that they do not slow down
// each sheet.
constexpr std::chrono::milliseconds kLongestSilence{50};

thread_local RFPrintJob* theRunningJob = nullptr;

// The report and the thread know the job that prints.
class RunningJob {
public:
    // Remembers the job that was running on this thread. A handler may print another report
    // meanwhile, and the outer job is the running one again afterwards.
    RunningJob(RFInstance& instance, RFPrintJob& job)
        : m_instance(instance), m_outer(std::exchange(theRunningJob, &job)) {
        instance.printJob = &job;
    }
    ~RunningJob() {
        theRunningJob = m_outer;
        m_instance.printJob = nullptr;
    }

private:
    RFInstance& m_instance;
    RFPrintJob* m_outer;
};

// Thrown by PumpPrintMessages out of the painting and caught in paintSheet; it leaves no other
// way.
struct SheetInterrupted {};
} // namespace

RFPrintJob::RFPrintJob(RFInstance& instance, CVSheetTarget& target, Options options, Painter painter)
    : m_instance(instance), m_sheets(instance), m_target(target), m_options(std::move(options)),
      m_painter(std::move(painter)) {}

RFPrintJob* RFPrintJob::running() {
    return theRunningJob;
}

bool RFPrintJob::run() {
    // A handler of this job could otherwise print the same report again, and RunningJob would then
    // clear the report's job too early.
    if (m_instance.printJob || m_instance.isNestedChild)
        return false;
    // A faulty range ends the job before any event is fired or sheet begun.
    if (const std::u16string fault = RFPageRanges::faultOf(m_instance.report->settings.print.pageRange);
        !fault.empty()) {
        ShrLog(ShrLogSeverity::error, fault);
        return false;
    }
    try {
        if (!rfMayWriteRows(m_instance))
            return false;
        const RFDataWork work(m_instance, RFDataWork::Kind::leavesSource);
        rfRendererOf(m_instance).Update(); // the window keeps this picture while the job runs
        m_instance.stopIfEnded();
        const RFCursor patience(m_instance);
        const RFKeptConnection connection(m_instance);
        // Optional, so that it can end before the state is restored: the report then no longer
        // counts as printing. Its destructor does the same when an exception leaves the block.
        std::optional<RunningJob> running(std::in_place, m_instance, *this);
        RFPrintingState state(m_instance, m_target.metrics());
        printAll();
        running.reset();
        state.restore();
    } catch (const RFGivenUp&) {
        cancel();
    } catch (const RFInvalidObjectException&) {
        // Returns at once, without finishing the target or touching the report again.
        return false; // the host destroyed the report
    }
    if (m_isUnwanted)
        ShrNoteReason(ShrDbOutcome::kGivenUpText, ShrFailureKind::cancelled);
    return !m_isCancelled && m_target.finish();
}

void RFPrintJob::printAll() {
    RFRowframe& report = *m_instance.report;
    if (m_options.mayPrint && !m_options.mayPrint())
        return cancel();
    // Taken before the event, so that changes by its handler are noticed just below.
    m_laidOutChange = m_instance.changeCount;
    report.FireEvent(RFEventCode::printStart, {int(findPages().size())});
    catchUpWithChanges();
    // Found a second time: the count for printStart was of the layout before the handler ran.
    const std::vector<Page> pages = findPages();
    rfWarnOfSheetsAcross(m_instance);
    rfWarnOfMargins(m_instance);
    m_sheets.warnOfCutColumns();
    rfWarnOfCutLabels(m_instance);
    printCopies(pages);
    const RFPrintSettings& print = report.settings.print;
    // Tells a selection that matched nothing from a job that was cancelled.
    if (m_sheetsDone == 0 && !m_isCancelled && (!print.pageRange.empty() || print.pageRangeInclude != 0))
        ShrLog(ShrLogSeverity::error,
               (print.pageRange.empty() ? u"print.page.rangeinclude" : u"The page range \"" + print.pageRange + u'"') +
                   u" has none of the " + ShrIntegerText(int64_t(pages.size())) + u" pages.");
    report.FireEvent(RFEventCode::printEnd, {m_sheetsDone});
    if (mayGoOn() && !RFDataWork::settle(m_instance)) // from here on the job is finished, and cannot be cancelled
        cancel();
}

// A page is usually one sheet. Where the detail is higher than a sheet, all sheets that a row
// covers make one page, so that they are chosen and counted together.
std::vector<RFPrintJob::Page> RFPrintJob::findPages() const {
    const RFBand& detail = *m_instance.report->detail;
    const RFDataBuffer& rows = m_instance.columns->primary;
    const bool hasTallRows = !detail.heightAutosize && m_instance.presentation != RFPresentation::label &&
                             m_instance.units.toPixelsY(detail.height) > m_sheets.stripPerSheet();
    const int count = m_sheets.countDown();
    std::vector<Page> pages;
    int sheet = 0;
    for (int row = 0; hasTallRows && row < rows.rowCount(); ++row) {
        // The last sheet that the row touches. With 100 pixels per sheet, a row at 0 of height 250
        // ends on sheet 2 and makes a page of 3 sheets. The 1 keeps a row of exactly 100 from
        // claiming the next sheet.
        const int last =
            std::min((rows.layout(row).top + rows.layout(row).height - 1) / m_sheets.stripPerSheet(), count - 1);
        // A row that ends on a sheet already taken adds no page.
        if (last >= sheet)
            pages.push_back({sheet, last - sheet + 1});
        sheet = std::max(sheet, last + 1);
    }
    // Sheets behind the last tall row, or all of them without tall rows, are a page each.
    for (; sheet < count; ++sheet)
        pages.push_back({sheet, 1});
    // The number that a page bears starts again at 1 where the report says so; its place in the
    // list goes on.
    for (std::size_t i = 1; i < pages.size(); ++i)
        pages[i].number = m_sheets.startsCount(pages[i].firstSheet) ? 1 : pages[i - 1].number + 1;
    return pages;
}

void RFPrintJob::printCopies(const std::vector<Page>& pages) {
    // A target that makes the copies itself gets each page once: the loops then start at the last
    // copy. For 2 pages and 2 copies made here the order is 1, 1, 2, 2, or collated 1, 2, 1, 2.
    const int count = int(pages.size()), firstCopy = m_options.targetMakesCopies ? m_options.copies : 1;
    if (!m_options.isCollated) {
        for (int number = 1; number <= count; ++number)
            for (int copy = firstCopy; copy <= m_options.copies && !m_isCancelled; ++copy)
                printNumber(number, copy, pages);
        return;
    }
    for (int copy = firstCopy; copy <= m_options.copies && !m_isCancelled; ++copy) {
        for (int number = 1; number <= count && !m_isCancelled; ++number)
            printNumber(number, copy, pages);
    }
}

void RFPrintJob::printNumber(int number, int copy, const std::vector<Page>& pages) {
    RFRowframe& report = *m_instance.report;
    const RFPrintSettings& print = report.settings.print;
    const RFPageRanges ranges(print.pageRange, RFPageRanges::Include(print.pageRangeInclude));
    const Page& page = pages[std::size_t(number - 1)];
    if (page.firstSheet >= m_sheets.countDown()) // the host may have deleted rows
        return;
    // Remembered also when this page is not printed itself; the next one that is then begins the
    // paper.
    m_needsPaper |= page.number == 1;
    if (!ranges.contains(number))
        return;
    // The range goes by the place in the report, but even and odd by the number that the page
    // bears. They differ once the numbers start again.
    if (!ranges.includes(page.number)) {
        m_emptySheets += hasOtherSide(number, ranges, pages) ? 0 : sheetsOf(page);
        return;
    }
    // Empty sheets are owed until another page is printed.
    for (; m_emptySheets > 0 && !m_isCancelled; --m_emptySheets)
        m_isCancelled = !m_target.beginSheet() || !m_target.endSheet();
    // Set before the event, so that its handler finds the report at the page in question. Any
    // answer but 0 leaves the page out.
    m_instance.view.pageNumber = number;
    m_sheets.turnTo(page.firstSheet, 0);
    if (report.FireEvent(RFEventCode::printPage, {number, copy}) != 0)
        return;
    if (m_options.showProgress) {
        m_options.showProgress(number, int(pages.size()), copy);
        m_instance.stopIfEnded();
    }
    printPage(page);
}

// Whether the sheet on which that page stands has a page on its other side, too. Somebody who prints the odd pages,
// turns the paper and prints the even ones needs each sheet to pass twice, in every copy, also with nothing on this
// side.
bool RFPrintJob::hasOtherSide(int number, const RFPageRanges& ranges, const std::vector<Page>& pages) {
    // Even numbers are backs, and belong to the page before. An odd page has a back only if the
    // next one bears an even number: with the numbers 1, 2, 3, 1 the third page has none.
    const bool isBack = pages[std::size_t(number - 1)].number % 2 == 0;
    const int other = isBack ? number - 1 : number + 1;
    return other <= int(pages.size()) && ranges.contains(other) &&
           (isBack || pages[std::size_t(other - 1)].number % 2 == 0);
}

// Walks the same way as printPage, so that as many empty sheets come as the page would have taken.
// isReached is asked after turning to the sheet.
int RFPrintJob::sheetsOf(const Page& page) {
    int count = 0;
    for (int across = 0; across < m_sheets.countAcross(); ++across)
        for (int sheet = 0; sheet < page.sheets; ++sheet) {
            m_sheets.turnTo(page.firstSheet + sheet, across);
            count += m_sheets.isReached(across);
        }
    return count;
}

void RFPrintJob::printPage(const Page& page) {
    // The exchange uses up the request, so that the paper is begun once and not for each page that
    // follows.
    if (std::exchange(m_needsPaper, false) && !m_target.beginPaper())
        m_isCancelled = true;
    // All sheets of the page downwards come before the next strip to the right.
    for (int across = 0; across < m_sheets.countAcross(); ++across)
        for (int sheet = 0; sheet < page.sheets; ++sheet) {
            if (m_isCancelled || (isSilentForLong() && !mayGoOn()))
                return;
            m_sheets.turnTo(page.firstSheet + sheet, across);
            if (m_sheets.isReached(across))
                printSheet(page.firstSheet + sheet, across);
        }
}

// A sheet under which the report changed is begun again, and then painted in one go.
void RFPrintJob::printSheet(int down, int across) {
    // The second attempt cannot be interrupted, so steady changes cannot keep a sheet from ever
    // being done. It begins the sheet again without ending the first, which the target must take
    // as a fresh start.
    const bool isPainted = paintSheet(down, across, true) || (!m_isCancelled && paintSheet(down, across, false));
    const bool isDelivered = isPainted && !m_isCancelled && m_target.endSheet();
    m_instance.stopIfEnded();
    if (isDelivered)
        ++m_sheetsDone;
    else
        m_isCancelled = true;
}

bool RFPrintJob::paintSheet(int down, int across, bool mayBeInterrupted) {
    // Comes before turning to the sheet, since a new layout moves what stands on it.
    catchUpWithChanges();
    m_sheets.turnTo(down, across);
    CVDevice* device = m_target.beginSheet();
    if (!device) {
        m_isCancelled = true;
        return false;
    }
    if (m_instance.report->settings.print.hasBackground) {
        // Paper is seldom whole pixels, and no edge of it stays white.
        const CVDeviceMetrics& sheet = m_target.metrics();
        rfPaintBackground(m_instance, *device, rfReportBackground(m_instance),
                          CVShape::rectangle({0, 0, sheet.size.width + rfRoundingOnPaper(sheet.dpiX),
                                              sheet.size.height + rfRoundingOnPaper(sheet.dpiY)}));
    }
    // Holds only while the sheets are painted; outside of that an interruption would have nobody
    // to catch it.
    m_mayBeInterrupted = mayBeInterrupted;
    try {
        m_sheets.paint(*device, m_painter);
    } catch (const SheetInterrupted&) {
        return false;
    }
    m_mayBeInterrupted = false;
    return true;
}

void RFPrintJob::PumpPrintMessages() {
    if (!m_mayBeInterrupted || !isSilentForLong())
        return;
    m_mayBeInterrupted = false; // a handler that paints has no sheet to give up
    // Going on would mix two states of the report on one sheet. The flag is already off when this
    // throws, so the second attempt starts without it.
    if (!mayGoOn() || m_instance.changeCount != m_laidOutChange)
        throw SheetInterrupted();
    m_mayBeInterrupted = true;
}

bool RFPrintJob::isSilentForLong() const {
    return std::chrono::steady_clock::now() - m_lastMessages >= kLongestSilence;
}

// Handlers of events and messages may change rows and definition.
void RFPrintJob::catchUpWithChanges() {
    if (m_instance.changeCount == m_laidOutChange)
        return;
    m_instance.report->Relayout(true);
    // Taken after the layout, so that changes counted during it do not cause another one.
    m_laidOutChange = m_instance.changeCount;
}

bool RFPrintJob::mayGoOn() {
    if (!cvProcessMessages() || RFDataWork::isGivenUp())
        cancel();
    m_instance.stopIfEnded();
    // Taken after the messages were handled, so that the time they took does not count as silence.
    m_lastMessages = std::chrono::steady_clock::now();
    return !m_isCancelled;
}
