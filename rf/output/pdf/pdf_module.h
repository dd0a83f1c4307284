// The engine's side of the PDF module: it takes recorded pages and facts about the document, and gives a file or its
// bytes. Without the module nothing is written.
#pragma once

#include "platform/draw/recording.h"
#include "runtime/module.h"

#include <cstddef>
#include <optional>
#include <string>
#include <vector>

// What a PDF document shall be. Codes are those of the report's export settings.
struct RFNativePdfRequest {
    std::u16string fileName; // empty: "temp.pdf"
    bool keepsInMemory = false;

    bool isPrinted = false;              // by the report's own printer: on its paper and scale
    bool usesPrintSpecification = false; // paper and orientation as the report prints
    int paperKind = 0;
    int orientation = 0; // 1 landscape, 2 portrait, else as the report prints

    int standard = 0; // 1 to 7: the levels of PDF/A
    int imageFormat = 0;
    std::u16string author, subject, keywords;
    std::u16string printOf; // see platform/pdf/prints.h
    std::optional<std::u16string> masterPassword, userPassword;
    int permissions = 0;

    std::vector<std::byte> bytes; // the finished document, when it was kept in memory
};

class CHalcyraPDFDllManageEx {
public:
    CHalcyraPDFDllManageEx();
    ~CHalcyraPDFDllManageEx(); // a document that was not finished leaves nothing behind
    CHalcyraPDFDllManageEx(const CHalcyraPDFDllManageEx&) = delete;

    // False when the document cannot be had as it was asked for: protection and standards are never left out.
    bool Begin(const RFNativePdfRequest& request, std::u16string_view file, CVSize page, bool includesFonts);
    void setPaper(CVSize hundredthsOfPoint); // without it a page is as large as its pixels
    void setDocInfo(const RFNativePdfRequest& request, std::u16string_view title, std::u16string_view creator,
                    std::u16string_view language);
    bool SavePageEx(CVRecording page);
    bool Finish();
    std::vector<std::byte> takeBuffer();
    std::u16string GetError() const; // "caption:message"

private:
    bool SetProperty(std::u16string_view name, std::u16string_view value);

    ShrModule m_module;
    int m_id = -1;
};

// "PDFA-1b"; empty for a level that does not exist.
std::u16string_view rfPdfStandardName(int level);
