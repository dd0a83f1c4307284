// Printers of the system, reached through its spooler.
#pragma once

#include "platform/files.h"
#include "platform/pdf/pdf_file.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

// Pages are measured in so many pixels per inch, for whatever they are: lines and rows end at the same places then.
inline constexpr int kPaperResolution = 600;

// Names of all printers, the default one first. Without a spooler there is none.
std::vector<std::u16string> cvPrinterNames();
// Empty when the system has none.
std::u16string cvDefaultPrinterName();
// Why no printer can be found, when it is not that there is none.
std::u16string cvSpoolerTrouble();
// What is known of printers is asked anew: before somebody prints.
void cvForgetPrinters();

// From these codes on the printer's own papers and trays are counted, in its order.
inline constexpr int kFirstOwnPaper = 257, kFirstOwnTray = 256;

// What a job wants of its printer. Codes are those of printer drivers; 0 leaves the choice to the printer.
struct CVPrinterSettings {
    std::u16string printer, documentName;
    std::u16string fileName; // the pages go into this file, not to the printer
    std::u16string printOf;  // by which such a file is known as an earlier print (pdf/prints.h)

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

struct CVPrinterChoice {
    int code; // that a job asks with
    std::u16string name;
};
struct CVPrinterAbilities {
    std::vector<CVPrinterChoice> papers, trays; // none: the printer does not say
    bool hasColor = true, hasBothSides = true;
};
CVPrinterAbilities cvPrinterAbilities(std::u16string_view printer);
// What the printer cannot do of all that, or why it does nothing at all now. Empty when all is well.
std::u16string cvPrinterObjection(const CVPrinterSettings& settings);

// The paper that every printer driver knows by that code, upright. Nothing for a code that none has.
std::optional<CVSize> cvPaperSize(int code, int dpiX, int dpiY);
int cvPaperCode(CVSize size, int dpi); // of such a paper, upright or turned; 0 when none has that size

// The sheet that a job with these settings draws on.
CVDeviceMetrics cvPrinterMetrics(const CVPrinterSettings& settings);
// What of the sheet itself the printer can reach, in pixels of kPaperResolution.
CVRect cvPrintedArea(const CVPrinterSettings& settings);

// A print job. Nothing is printed before it is finished.
class CVPrinter final : public CVSheetTarget {
public:
    // Before the printer gets pages with letters where it leaves the paper white, somebody may think again.
    explicit CVPrinter(const CVPrinterSettings& settings, std::function<bool()> mayLoseText = {});

    const CVDeviceMetrics& metrics() const override { return m_metrics; }
    CVDevice* beginSheet() override;
    bool endSheet() override;
    bool beginPaper() override;
    bool finish() override;
    const std::u16string& refusal() const { return m_refusal; } // the spooler's, when finish() failed

private:
    bool sendToSpooler();

    CVPrinterSettings m_settings;
    std::function<bool()> m_mayLoseText;
    CVDeviceMetrics m_metrics;
    double m_scale = 1;
    std::optional<CVTempFile> m_spoolFile;
    std::unique_ptr<CVPdfFile> m_pages;
    bool m_printsBothSides = false;
    int m_sheets = 0;
    std::u16string m_refusal;
};
