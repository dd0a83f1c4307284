// Puts a report on sheets: lays it out for them, and paints page after page. The same loop serves printers, PDF files
// and tests; only the target differs.
#pragma once

#include "platform/draw/sheet_target.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

struct RFInstance;

class RFPrintJob {
public:
    // Paints what `instance.view` says onto the device.
    using Painter = std::function<void(RFInstance& instance, CVDevice& device)>;

    struct Options {
        int copies = 1;             // that the target does not make itself
        bool keepsBorder = false;   // margins count from the edge of the printable area
        bool finishesTarget = true; // false: whoever made it goes on with it
        // Called before every page with its number, the count of pages and the copy.
        std::function<void(int page, int pages, int copy)> showProgress;
    };

    RFPrintJob(RFInstance& instance, CVSheetTarget& target, Options options, Painter painter = {});

    // True when every page was printed. Afterwards the report is shown as before, unless the host destroyed it
    // meanwhile. One job prints a report at a time: a second one is refused.
    bool run();
    void Cancel() { m_isCancelled = true; } // before the next sheet

private:
    // From `top` on the strip of all rows. A row that is taller than a sheet goes on over several ones.
    struct Page {
        int32_t top = 0;
        int sheets = 1;
    };

    bool printAll();
    std::vector<Page> findPages() const;
    std::vector<Page> findPagesOfTallRows() const;
    void measureWidth();
    void printPage(const Page& page);
    void printSheet(int32_t top);
    void paintColumn(CVDevice& device, int32_t top, int column);
    void showRows(int32_t top);
    bool mayGoOn();

    RFInstance& m_instance;
    CVSheetTarget& m_target;
    Options m_options;
    Painter m_painter;
    bool m_isCancelled = false;

    int32_t m_pageHeight = 0; // of the rows on one sheet, or in one of its newspaper columns
    int m_printColumns = 1;
    int32_t m_printColumnWidth = 0;
    int32_t m_widthPerSheet = 0; // of the report
    int m_sheetsAcross = 1;
    int m_sheetsDone = 0;
};
