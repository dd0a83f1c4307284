// Writes a report as a PDF document through the PDF module.
#pragma once

#include "rf/output/pdf/pdf_module.h"
#include "rf/output/print/print_job.h"

// Every finished sheet goes to the module as a recorded page.
class RFPdfTarget final : public CVSheetTarget {
public:
    // The report is laid out on the sheet and painted at that scale.
    RFPdfTarget(CHalcyraPDFDllManageEx& module, const CVDeviceMetrics& page, CVSize sheet, double scale);

    const CVDeviceMetrics& metrics() const override { return m_metrics; }
    CVDevice* beginSheet() override;
    bool endSheet() override { return m_module.SavePageEx(m_recorder.take()); }
    bool finish() override { return m_module.Finish(); }

private:
    CHalcyraPDFDllManageEx& m_module;
    CVDeviceMetrics m_metrics; // of the sheet
    const double m_scale;
    CVRecorder m_recorder;
};

// True when the document is complete: under its name, or in the request. Otherwise nothing is left behind.
bool rfRunNativePdfJob(RFInstance& instance, RFNativePdfRequest& request, RFPrintJob::Painter painter = {});

// ".pdf" behind a name whose last part has no ending.
std::u16string rfEnsurePdfExtension(std::u16string_view name);

// Saves the report as its PDF settings say. False when a password or restriction was refused: such a document must not
// be written open. Every method of the settings leads here; "distill" and "xslfop" print the report into the document.
bool rfPdfSaveAs(RFInstance& instance, std::u16string_view file);
std::vector<std::byte> rfPdfSaveToBlob(RFInstance& instance); // empty: failed
