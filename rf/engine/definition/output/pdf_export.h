// How a report becomes a PDF, what the file says about itself and who may do what with it.
#pragma once

#include "rf/engine/definition/output/output_setting.h"
#include "runtime/flags.h"

#include <optional>
#include <string>

enum class RFPdfMethod : int32_t { distill = 0, xslFo = 1, native = 2 };

enum class RFPdfRestriction : uint32_t {
    noPrint = 1 << 0,
    noHighResolutionPrint = 1 << 1,
    noModify = 1 << 2,
    noAssemble = 1 << 3,
    noAnnotations = 1 << 4,
    noForms = 1 << 5,
    noCopy = 1 << 6,
    noAccessibility = 1 << 7,
    plainMetadata = 1 << 8,
};
using RFPdfRestrictions = RFFlags<RFPdfRestriction>;

// "noprint!, nocopy!". Nothing for a list with an unknown name.
std::optional<RFPdfRestrictions> rfPdfParseRestrictions(std::u16string_view list);
// Printable ASCII only.
bool rfPdfIsValidPassword(std::u16string_view password);

class RFPDFExport : public RFOutputSetting {
public:
    RFPDFExport() : RFOutputSetting(u"export.pdf") {}
    const RFAttributeTable& attributes() const override;
    void startStatement() override;
    void settle() override;
    bool lastStatementCounts() const override { return true; }
    void keepTextsOf(const RFPDFExport& earlier); // those that this statement did not give

    RFPdfMethod method = RFPdfMethod::native;
    RFProperty customPostScript, printsXslFo;

    // Codes; -1 after a request with a wrong value.
    int32_t paperSize = 0;   // 1 to 4 A1 to A4, 5 letter, 6 legal, else A4
    int32_t orientation = 0; // 0 as the report, 1 landscape, 2 portrait
    int32_t standard = 0;
    int32_t imageFormat = 0;
    int32_t usesPrintSettings = -1; // -1: not set

    std::optional<std::u16string> subject, keywords, author;

    // Protection lives as long as the report: it is never written into a definition. A password or list that a request
    // got wrong must not leave the next file open to everybody, so no file is made until it is mended or removed.
    struct Password {
        std::optional<std::u16string> text;
        bool isRefused = false;
    };
    Password masterPassword, userPassword;
    std::optional<std::u16string> restrictions;
    bool isProtectionSound() const;
};
