// A report that the paper has no room for may be printed otherwise than it is defined: smaller, or with its labels one
// by one. That counts for a single job.
#pragma once

#include "platform/printing/printers.h"
#include "rf/engine/definition/settings/report_settings.h"

#include <optional>
#include <string>
#include <vector>

struct RFInstance;

class RFPaperFit {
public:
    explicit RFPaperFit(RFInstance& instance) : m_instance(instance) {}
    void restore(); // once the job is done

    static bool hasRoomForLabels(const RFInstance& instance, const CVPrinterSettings& settings);
    // Changes report and job, so that the labels have room. Gives the words that say how; none when nothing helps.
    std::u16string fitLabels(CVPrinterSettings& settings);
    void scale(int percent, CVPrinterSettings& settings); // of what it has now
    bool isScaled() const { return m_isScaled; }
    // Other pages hold other rows. Those that are printed then have the rows of the pages that were asked for: call the
    // one before, with the page of each row and that of the end, and the other one once the report is laid out anew.
    void keepChosenRows(const std::vector<int>& pages);
    static std::vector<int> pagesOfRows(RFInstance& instance); // as it is laid out, counted from 1
    void choosePagesAnew();

private:
    void setLabels(int columns);
    bool fitOneLabel(CVPrinterSettings& settings);

    struct Own {
        RFPrintSettings print;
        RFLabelSettings label;
    };
    void keepOwn();

    RFInstance& m_instance;
    std::optional<Own> m_own;
    bool m_isScaled = false;
    std::vector<bool> m_chosenRows; // none: all pages. The last one stands for the end of the report
};
