// Writes pages into a PDF file, with text that can be searched and copied.
#pragma once

#include "platform/draw/sheet_target.h"
#include "platform/draw/structure.h"

#include <memory>
#include <optional>
#include <span>
#include <string>

// The standards for documents that are kept for long: part 1 or 3 with conformance A that has a structure, B that only
// looks the same for ever or U that can be searched besides; part 4 with E for engineering or F for attached files.
struct CVPdfArchive {
    int part = 1;
    char conformance = 'B';
};

struct CVPdfOptions {
    CVSize page{794, 1123}; // in pixels of the resolution
    int dpi = 96;
    double widthInPoints = 0, heightInPoints = 0; // of the paper, which is seldom whole pixels; 0: as the page
    std::u16string title, author, subject, keywords, creator;
    std::u16string language; // "de-DE"; empty: the user's
    std::u16string printOf;  // see prints.h; empty: it is no print
    std::optional<CVPdfArchive> archive;
    bool keepsPicturesExact = true; // otherwise large pictures may lose what nobody sees
    bool isColor = true;            // otherwise everything is grey
    CVRect reached = {};            // of a page, by the printer that it is for; empty: all
};

class CVPdfFile final : public CVSheetTarget {
public:
    // The file appears under its name when everything was written; until then nothing is touched.
    CVPdfFile(std::u16string_view file, const CVPdfOptions& options);
    // Keeps the document in memory.
    explicit CVPdfFile(const CVPdfOptions& options);
    ~CVPdfFile() override;

    const CVDeviceMetrics& metrics() const override;
    CVDevice* beginSheet() override;
    bool endSheet() override;
    // What pages to come are read as; only documents with a structure have a use for it.
    void addElements(std::span<const CVElement> elements);
    bool finish() override;
    std::span<const std::byte> bytes() const; // of a finished document in memory
    bool losesText() const;                   // where the printer does not reach
    // Why a document for the archive failed: those must not show boxes for characters that no font has.
    std::optional<char32_t> refusedCharacter() const;
    bool lacksFonts() const; // why any document failed: its text would be missing

private:
    struct Document;
    std::unique_ptr<Document> m_document;
};
