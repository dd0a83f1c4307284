// Which printer a report goes to, and how.
#pragma once

#include "platform/printing/printers.h"
#include "rf/engine/definition/attributes/attributes.h"
#include "rf/output/print/report_paper.h"

// What the report's settings ask for, without asking the system: the printer may not exist.
CVPrinterSettings rfPrinterWishes(const RFInstance& instance);
// The library's own printer writes files alone and needs not be installed.
inline constexpr std::u16string_view kOwnPrinter = u"Varnholt Rowframe PS";
// Nothing when the report's printer is not installed and no other one may take its place, or when there is none at all.
std::optional<CVPrinterSettings> rfPrinterSettings(const RFInstance& instance);
// "rowframe.printer" answers with that printer, whatever name the report was given.
std::span<const RFAttribute> rfPrinterAnswers();

// The printer's sheet. Without a printer it is the report's paper.
CVDeviceMetrics rfPreviewSheet(const RFInstance& instance);
// The paper for files, which no printer gets. What the report leaves open is taken from its printer, or from the first
// one that is installed.
RFReportPaper rfPaperInFiles(const RFInstance& instance);
