#include "rf/output/print/paper_fit.h"

#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/label_layout.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/print/paper.h"
#include "rf/output/print/printer_choice.h"
#include "runtime/text/text.h"

#include <algorithm>

void RFPaperFit::keepOwn() {
    if (!m_own)
        m_own = {m_instance.report->settings.print, m_instance.report->settings.label};
}

void RFPaperFit::restore() {
    if (!m_own || m_instance.hasEnded())
        return;
    using Print = RFPrintSettings;
    RFPrintSettings& print = m_instance.report->settings.print;
    for (const auto margin : {&Print::marginLeft, &Print::marginRight, &Print::marginTop, &Print::marginBottom})
        print.*margin = m_own->print.*margin;
    for (const auto setting : {&Print::paperSize, &Print::orientation, &Print::scale})
        print.*setting = m_own->print.*setting;
    if (m_instance.presentation == RFPresentation::label) {
        m_instance.report->settings.label = m_own->label;
        rfPrepareLabelLayout(*m_instance.report);
    }
    m_own.reset();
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
    const RFLabelCell last =
        rfLabelCell(label, std::max(label.rows, int16_t(1)) * std::max(label.columns, int16_t(1)) - 1);
    const int rounding = rfRoundingOnPaper(sheet.dpiX);
    return units.toPixelsX(last.left + label.width) - rounding <= sheet.size.width - margins.left - margins.right &&
           units.toPixelsY(last.top + label.height) - rounding <= sheet.size.height - margins.top - margins.bottom;
}

// As many stay beside each other as have room. On a narrow roll each label is a sheet.
std::u16string RFPaperFit::fitLabels(CVPrinterSettings& settings) {
    if (m_instance.presentation != RFPresentation::label)
        return {};
    keepOwn();
    if (!cvPrinterObjection(settings).empty()) // it has no such paper
        m_instance.report->settings.print.paperSize = 0;
    for (int columns = m_own->label.columns - 1; columns >= 0; --columns) {
        setLabels(columns);
        const std::optional<CVPrinterSettings> fitted = rfPrinterSettings(m_instance);
        if (!fitted || !cvPrinterObjection(*fitted).empty() || !hasRoomForLabels(m_instance, *fitted))
            continue;
        settings = *fitted;
        rfPrepareLabelLayout(*m_instance.report);
        return columns == 0   ? u"Print &One by One"
               : columns == 1 ? u"Print in &One Column"
                              : u"Print in &" + ShrIntegerText(columns) + u" Columns";
    }
    restore();
    return {};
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
    int16_t& scale = m_instance.report->settings.print.scale;
    scale = int16_t(std::max((scale > 0 ? scale : 100) * percent / 100, 1));
    settings.scale = scale;
    m_isScaled = true;
}
