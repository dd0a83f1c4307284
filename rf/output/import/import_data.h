// Readers of rows. They give texts, field by field, and know nothing of reports: charts read their data with them too.
// Results are those of include/rowframe/files.h, 0 when all is well.
#pragma once

#include "include/rowframe/files.h"
#include "runtime/region.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

// What a reader is asked for: a host's request with its gaps filled.
struct RFImportSettings {
    enum class Source { none, file, text, clipboard };

    explicit RFImportSettings(const RFImportRequest& request);

    Source source;
    std::u16string text; // the rows, or the name of a file
    int flags;
    int startRow, endRow; // from 1, both included
    int startColumn, endColumn;
    int firstTarget;
    RFInstance* instance = nullptr; // none when the rows are not for a report
    std::shared_ptr<const ShrRegion> region = ShrUserRegion();
};

struct RFImportField {
    static constexpr int kEndOfRow = -2;

    int result = 0;
    std::u16string_view text; // valid until the reader goes on; an empty one leaves the item as it is
};

class RFImportData {
public:
    static constexpr int kEndOfData = -1, kNextRowBegins = -100;

    explicit RFImportData(RFImportSettings settings) : settings(std::move(settings)) {}
    virtual ~RFImportData() = default;

    // Checks the ranges and goes to the start row.
    virtual int Open();
    virtual int NextRow() = 0;
    virtual RFImportField ReadField() = 0;
    virtual int SkipLeadingColumns();
    // The report's column for the next field, after 0 for the first of a row; or kNextRowBegins.
    virtual int NextColumn(int column) { return column == 0 ? settings.firstTarget : column + 1; }
    virtual bool hasPlainNumbers() const { return false; } // with a point, whatever the region
    // The first that was read in the user's code page because the file names none.
    virtual std::u16string_view doubtfulText() const { return {}; }
    // Known once the reader is open. A field that cannot be read has an empty text for its values.
    struct NamedField {
        std::u16string name;
        bool isRead;
    };
    virtual std::vector<NamedField> fields() const { return {}; } // of files that name them in a header

    RFImportSettings settings;

protected:
    virtual int openSource() = 0; // and goes to its first row
    virtual int SkipToStartRow();
};

// The whole text of a file, the request or the clipboard, without a byte-order mark. Nothing when there is none.
std::optional<std::u16string> rfImportReadText(const RFImportSettings& settings);

struct RFImportChoice {
    std::unique_ptr<RFImportData> reader;
    int failure = 0; // why there is no reader
};
// By the request's flags, or by the ending of its file, which is then noted in the request.
RFImportChoice rfChooseImportReader(RFImportRequest& request, RFInstance* instance = nullptr);
