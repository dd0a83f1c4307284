/*
 * Changes the settings of a live report so that it fits the paper, and puts them back after the
 * job. Both fitLabels and scale keep the report's own settings first and then write into the
 * report itself, because printer settings and layout are derived from there. Rows chosen by a page
 * range are remembered as flags before the layout changes, and choosePagesAnew turns them into a
 * new range once the report is laid out again. The calls therefore run in the order fit or scale,
 * lay out, choosePagesAnew, print, restore.
 */
#include "rf/output/print/paper_fit.h"

#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/label_layout.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/print/page_ranges.h"
#include "rf/output/print/paper.h"
#include "rf/output/print/printer_choice.h"
#include "rf/output/print/sheets.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <climits>
#include <utility>

namespace {
constexpr int kLeastPercent = 50; // smaller letters cannot be read

// In report units, from the corner of the label. Texts grow with their rows. As much stays white below as above.
CVSize usedOfLabels(RFInstance& instance) {
    const RFRowframe& report = *instance.report;
    CVSize used;
    // Becomes the smallest distance between a label's top and an object on it: 12, then 5, gives
    // 5. An object that starts above its label gives 0, which also keeps the upper bound of the
    // clamp from falling below the lower one.
    int white = INT_MAX;
    for (int row = 0; row < instance.columns->primary.rowCount(); row += instance.rowsPerDetail) {
        rfLayoutOf(instance).sliding.beginRow();
        for (const auto& object : report.detail->objects)
            if (object->labelOriginal && rfIsVisibleInLine(instance, *object, row)) {
                const CVRect label = rfLabelRect(report, rfPlaceInLine(*object));
                const CVRect place = rfObjectRowRect(instance, *object, row);
                // What sticks out of the label on the right or below does not count.
                used.width = std::max(used.width, std::min(place.right, label.right) - label.left);
                used.height = std::max(used.height, std::min(place.bottom, label.bottom) - label.top);
                white = std::clamp(place.top - label.top, 0, white);
            }
    }
    // With nothing visible, white is still INT_MAX and must not be added.
    if (used.height > 0)
        used.height += white;
    return {instance.units.coveringPixelsX(used.width), instance.units.coveringPixelsY(used.height)};
}
} // namespace

// Three rows on sheets 0, 0 and 1 of a report with two sheets give 1, 1, 2, 2. The entry after the
// last row is the last page, where the end of the report stands.
std::vector<int> RFPaperFit::pagesOfRows(RFInstance& instance) {
    const RFSheets sheets(instance);
    std::vector<int> pages;
    for (int row = 0; row < instance.columns->primary.rowCount(); ++row)
        pages.push_back(sheets.sheetOfRow(row) + 1);
    pages.push_back(sheets.countDown());
    return pages;
}

// Only the first change keeps them. A second call would otherwise take settings that are already
// changed for the report's own.
void RFPaperFit::keepOwn() {
    if (!m_own)
        m_own = {m_instance.report->settings.print, m_instance.report->settings.label};
}

// Puts back the print settings that this class changes one by one, so that others which were set
// during the job stay. Without kept settings nothing was changed, and the call does nothing.
void RFPaperFit::restore() {
    if (!m_own || m_instance.hasEnded())
        return;
    using Print = RFPrintSettings;
    RFPrintSettings& print = m_instance.report->settings.print;
    for (const auto margin : {&Print::marginLeft, &Print::marginRight, &Print::marginTop, &Print::marginBottom})
        print.*margin = m_own->print.*margin;
    for (const auto setting : {&Print::paperSize, &Print::orientation, &Print::scale})
        print.*setting = m_own->print.*setting;
    print.pageRange = m_own->print.pageRange;
    if (m_instance.presentation == RFPresentation::label) {
        m_instance.report->settings.label = m_own->label;
        rfPrepareLabelLayout(*m_instance.report);
    }
    // The next job has to keep the settings anew, as they may be different by then.
    m_own.reset();
    m_chosenRows.clear();
    m_instance.report->UpdatePrintMetrics();
    m_instance.report->Relayout(true);
}

bool RFPaperFit::hasRoomForLabels(const RFInstance& instance, const CVPrinterSettings& settings) {
    if (instance.presentation != RFPresentation::label)
        return true;
    const CVDeviceMetrics sheet = cvPrinterMetrics(settings);
    const RFMargins margins = rfDeviceMargins(instance, sheet);
    const RFLabelSettings& label = instance.report->settings.label;
    const RFUnits units = rfPaperUnits(instance.units, sheet.dpiX, sheet.dpiY);
    // If the last label of the grid fits, those before it do, too. Rows and columns below 1 count
    // as 1; 10 rows of 3 columns ask for cell 29.
    const RFLabelCell last =
        rfLabelCell(label, std::max(label.rows, int16_t(1)) * std::max(label.columns, int16_t(1)) - 1);
    // Sheet and labels are rounded to pixels separately, so a label may exceed its room by this
    // much.
    const int rounding = rfRoundingOnPaper(sheet.dpiX);
    return units.toPixelsX(last.left + label.width) - rounding <= sheet.size.width - margins.left - margins.right &&
           units.toPixelsY(last.top + label.height) - rounding <= sheet.size.height - margins.top - margins.bottom;
}

// As many stay beside each other as have room. On a narrow roll each label is a sheet.
std::u16string RFPaperFit::fitLabels(CVPrinterSettings& settings) {
    if (m_instance.presentation != RFPresentation::label)
        return {};
    keepOwn();
    // Here the page range counts labels: with 2 rows per label, rows 0 and 1 have number 1 and row
    // 2 has number 2. The loop runs one past the last row, for the end of the report.
    std::vector<int> pages;
    for (int row = 0; row <= m_instance.columns->primary.rowCount(); ++row)
        pages.push_back(row / m_instance.rowsPerDetail + 1);
    keepChosenRows(pages);
    if (!cvPrinterObjection(settings).empty()) // it has no such paper
        m_instance.report->settings.print.paperSize = 0;
    // Starts one below the report's own number of columns and takes the first that fits, thus the
    // most. 0 is the last try, one by one; a report with a single column has only that one.
    for (int columns = m_own->label.columns - 1; columns >= 0; --columns) {
        setLabels(columns);
        const std::optional<CVPrinterSettings> fitted = rfPrinterSettings(m_instance);
        if (!fitted || !cvPrinterObjection(*fitted).empty() || !hasRoomForLabels(m_instance, *fitted))
            continue;
        // Asks the kept settings, since the paper in the report may have been set to 0 above.
        if (m_own->print.paperSize >= kFirstOwnPaper && fitted->customPaper != CVSize())
            continue; // somebody has chosen the labels that are in the printer
        // The caller's settings are written only on success, so they are unchanged when nothing
        // helps.
        settings = *fitted;
        rfPrepareLabelLayout(*m_instance.report);
        return columns == 0   ? u"Print &One by One"
               : columns == 1 ? u"Print in &One Column"
                              : u"Print in &" + ShrIntegerText(columns) + u" Columns";
    }
    if (fitOneLabel(settings))
        return u"Print &One by One";
    restore();
    return {};
}

// Many label printers have papers of a few sizes alone. One of them takes what is on a label, without the white below
// it, and smaller if need be.
bool RFPaperFit::fitOneLabel(CVPrinterSettings& settings) {
    RFPrintSettings& print = m_instance.report->settings.print;
    RFLabelSettings& label = m_instance.report->settings.label;
    // The last try of fitLabels left a single row and no sheet. The report's own labels come back
    // before they are measured.
    label = m_own->label;
    const CVSize used = usedOfLabels(m_instance);
    label.rows = label.columns = 1;
    label.isSheet = true;
    int best = 0;
    constexpr int16_t kUpright = 2, kOnItsSide = 1;
    // Upright is tried first and wins a tie, because the second has to be better than the first.
    for (const int16_t orientation : {kUpright, kOnItsSide}) {
        const int16_t before = std::exchange(print.orientation, orientation);
        print.scale = 0;
        const std::optional<CVPrinterSettings> tried = rfPrinterSettings(m_instance);
        const CVRect area = tried ? cvPrintedArea(*tried) : CVRect();
        const RFUnits units = rfPaperUnits(m_instance.units, kPaperResolution, kPaperResolution);
        // The tighter direction decides: 300 pixels of room for 400 used give 75. Never more than
        // 100, as nothing is enlarged, and the 1 keeps an empty label from dividing by 0. Without
        // printer settings the area is empty and the try is passed over.
        const int percent = std::min({100, area.width() * 100 / std::max(units.toPixelsX(used.width), 1),
                                      area.height() * 100 / std::max(units.toPixelsY(used.height), 1)});
        if (percent <= best) {
            print.orientation = before;
            continue;
        }
        best = percent;
        // The page is laid out before it is made smaller, so lengths of the paper grow by the
        // inverse: at 75 percent, 300 pixels on paper are 400 in the layout.
        const auto across = [&](int pixels) { return units.fromPixelsX(pixels * 100 / percent); };
        const auto down = [&](int pixels) { return units.fromPixelsY(pixels * 100 / percent); };
        print.marginLeft = across(area.left);
        print.marginTop = down(area.top);
        print.marginRight = print.marginBottom = 0;
        label.width = int16_t(std::min(across(area.width()), INT16_MAX));
        label.height = int16_t(std::min(down(area.height()), INT16_MAX));
    }
    print.scale = int16_t(best);
    // Asked again with the orientation and scale that won, since the tries were made without a
    // scale. On failure the changes stay in the report until fitLabels restores them.
    const std::optional<CVPrinterSettings> fitted = rfPrinterSettings(m_instance);
    if (best < kLeastPercent || !fitted || !cvPrinterObjection(*fitted).empty())
        return false;
    settings = *fitted;
    rfPrepareLabelLayout(*m_instance.report);
    return true;
}

// No columns: one by one.
void RFPaperFit::setLabels(int columns) {
    RFPrintSettings& print = m_instance.report->settings.print;
    RFLabelSettings& label = m_instance.report->settings.label;
    label.columns = int16_t(std::max(columns, 1));
    if (columns > 0)
        return;
    label.rows = 1;
    label.isSheet = false;
    print.orientation = 0; // along the roll, if need be
    print.marginLeft = print.marginRight = print.marginTop = print.marginBottom = 0;
}

void RFPaperFit::scale(int percent, CVPrinterSettings& settings) {
    keepOwn();
    RFPrintSettings& print = m_instance.report->settings.print;
    // Multiplies with a scale that is already set: 80, then 50, gives 40. A scale of 0 counts as
    // 100, and the result is at least 1, since 0 would be full size again. The percentage must be
    // above 0.
    print.scale = int16_t(std::max((print.scale > 0 ? print.scale : 100) * percent / 100, 1));
    for (int32_t* margin : {&print.marginLeft, &print.marginRight, &print.marginTop, &print.marginBottom})
        *margin = int32_t(int64_t(*margin) * 100 / percent); // as wide on the paper as before
    settings.scale = print.scale;
    m_isScaled = true;
}

// An empty range leaves the flags empty, which makes choosePagesAnew do nothing. Even and odd play
// no part here, since they select among the new pages, too.
void RFPaperFit::keepChosenRows(const std::vector<int>& pages) {
    m_chosenRows.clear();
    const std::u16string& range = m_instance.report->settings.print.pageRange;
    if (range.empty())
        return;
    const RFPageRanges ranges(range, RFPageRanges::Include::all);
    for (const int page : pages)
        m_chosenRows.push_back(ranges.contains(page));
}

void RFPaperFit::choosePagesAnew() {
    if (m_chosenRows.empty())
        return;
    const std::vector<int> pages = pagesOfRows(m_instance);
    if (m_chosenRows.size() != pages.size()) // or the host has changed the rows meanwhile
        return;
    std::u16string range;
    int last = 0;
    // Pages do not decrease from row to row, so comparing with the last one is enough to name each
    // once. Pages 1, 1, 2, 3, 3 with the second to fourth flag set give "1,2,3".
    for (size_t row = 0; row < pages.size(); ++row)
        if (m_chosenRows[row] && pages[row] != last) {
            last = pages[row];
            range += (range.empty() ? u"" : u",") + ShrIntegerText(last);
        }
    if (!range.empty()) // which would mean all pages
        m_instance.report->settings.print.pageRange = range;
}
