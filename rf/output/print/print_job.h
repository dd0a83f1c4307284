// Puts a report on sheets: lays it out for them, and paints page after page. The same loop serves printers, PDF files,
// pictures and tests; only the target differs.
#pragma once

#include "platform/draw/sheet_target.h"
#include "rf/engine/report/above/printing.h"
#include "rf/output/print/page_ranges.h"
#include "rf/output/print/sheets.h"

#include <chrono>
#include <functional>
#include <vector>

class RFPrintJob final : public RFRunningJob {
public:
    using Painter = RFSheets::Painter;

    struct Options {
        int copies = 1;
        bool isCollated = true;         // otherwise all copies of a page follow each other
        bool targetMakesCopies = false; // every page is painted once
        // Called once the report is laid out for the paper. False: nothing is printed.
        std::function<bool()> mayPrint = {};
        // Called before every page with its number, the count of pages and the copy.
        std::function<void(int page, int pages, int copy)> showProgress;
    };

    RFPrintJob(RFInstance& instance, CVSheetTarget& target, Options options, Painter painter = {});

    // True when every page was printed. Afterwards the report is shown as before, unless the host destroyed it
    // meanwhile. One job prints a report at a time: a second one is refused.
    bool run();
    bool isEmpty() const { return m_sheetsDone == 0; } // the report has no page that was asked for
    // The job that this thread began last and has not ended; none when it prints nothing.
    static RFPrintJob* running();

    void PumpPrintMessages() override;

private:
    // A row that is taller than a sheet goes on over several ones, which count as one page.
    struct Page {
        int firstSheet = 0;
        int sheets = 1;
        int number = 1; // that it bears: counted anew for each reader
    };

    void printAll();
    std::vector<Page> findPages() const;
    void printCopies(const std::vector<Page>& pages);
    void printNumber(int number, int copy, const std::vector<Page>& pages);
    static bool hasOtherSide(int number, const RFPageRanges& ranges, const std::vector<Page>& pages);
    int sheetsOf(const Page& page);
    void printPage(const Page& page);
    void printSheet(int down, int across);
    bool paintSheet(int down, int across, bool mayBeInterrupted);
    void catchUpWithChanges();
    bool mayGoOn();
    bool isSilentForLong() const; // nobody has asked whether the job may go on

    RFInstance& m_instance;
    RFSheets m_sheets;
    CVSheetTarget& m_target;
    Options m_options;
    Painter m_painter;
    bool m_mayBeInterrupted = false;
    bool m_needsPaper = false; // the next page shall not be on the back of the last one
    int m_emptySheets = 0;     // that have a page on their other side alone, and wait before the next page
    int m_sheetsDone = 0;
    uint32_t m_laidOutChange = 0; // the report's count of changes when its rows were placed
    std::chrono::steady_clock::time_point m_lastMessages;
};
