// Printers of the system, reached through its spooler.
#pragma once

#include "platform/files.h"
#include "platform/pdf/pdf_file.h"

#include <optional>
#include <string>
#include <vector>

// Pages are measured in so many pixels per inch, for whatever they are: lines and rows end at the same places then.
inline constexpr int kPaperResolution = 600;

// Names of all printers, the default one first. Without a spooler there is none.
std::vector<std::u16string> cvPrinterNames();
// Empty when the system has none.
std::u16string cvDefaultPrinterName();

// What a job wants of its printer. Codes are those of printer drivers; 0 leaves the choice to the printer.
struct CVPrinterSettings {
    std::u16string printer, documentName;
    std::u16string fileName; // the pages go into this file, not to the printer

    int paperCode = 0;
    CVSize customPaper; // in tenths of a millimetre; goes before the code
    int paperSource = 0;
    bool isLandscape = false;
    int copies = 1;  // that the printer makes, page by page
    int duplex = 0;  // 1 one side, 2 turned at the short edge, 3 at the long edge
    int color = 0;   // 1 colour, 2 black and white
    int quality = 0; // from 1, high, to 4, draft
    int scale = 0;   // percent

    bool operator==(const CVPrinterSettings&) const = default;
};

// The paper that every printer driver knows by that code, upright. Nothing for a code that none has.
std::optional<CVSize> cvPaperSize(int code, int dpiX, int dpiY);

// The sheet that a job with these settings draws on.
CVDeviceMetrics cvPrinterMetrics(const CVPrinterSettings& settings);

// A print job. Nothing is printed before it is finished.
class CVPrinter final : public CVSheetTarget {
public:
    explicit CVPrinter(const CVPrinterSettings& settings);

    const CVDeviceMetrics& metrics() const override { return m_metrics; }
    CVDevice* beginSheet() override;
    bool endSheet() override;
    bool finish() override;

private:
    bool sendToSpooler() const;

    CVPrinterSettings m_settings;
    CVDeviceMetrics m_metrics;
    double m_scale = 1;
    std::optional<CVTempFile> m_spoolFile;
    std::unique_ptr<CVPdfFile> m_pages;
    bool m_hasSheets = false;
};
