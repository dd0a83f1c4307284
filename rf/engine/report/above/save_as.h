// The kinds of file that a report can be saved as, and what the model knows of saving and importing.
#pragma once

#include "include/rowframe/files.h"
#include "runtime/export/exporter.h"
#include "runtime/flags.h"

#include <optional>
#include <string>

class RFRowframe;
struct RFImportRequest;
struct RFInstance;
struct RFSaveAsRequest;

// The types that a user gets to choose from.
enum class RFSaveAsChoice { all, common, data, withHeadings };

// One save: what was asked for, completed by the user where it had gaps.
struct RFSaveAsInfo {
    // From the numbers of a host, see include/rowframe/files.h.
    static RFSaveAsInfo of(std::u16string_view file, int type, int encoding);
    int type() const { return hasHeadings ? -format : format; }

    std::u16string file;
    int format = RF_SAVE_ASK; // one of RF_SAVE_...
    bool hasHeadings = false;
    bool hasFields = false; // a workbook also gets what is computed for each row
    ShrEncoding encoding = ShrEncoding::none;
    RFSaveAsChoice choice = RFSaveAsChoice::all;
};

enum class RFSaveAsRule : uint8_t {
    asksEncoding = 1 << 0,
    givesOne = 1 << 1,    // to the host, not the number of rows
    hasHeadings = 1 << 2, // when users want them
};

struct RFSaveAsType {
    int format;                       // its number: one of RF_SAVE_...
    std::u16string_view name, ending; // as users choose them; without a name only hosts ask for the type
    // Gives what the host gets: mostly the number of rows. A failure leaves an older file as it was.
    int (*save)(RFRowframe&, const RFSaveAsInfo&);
    std::optional<ShrExportFormat> table = {}; // when the file holds rows and no more
    RFFlags<RFSaveAsRule> rules = {};
};

// See the members of RFRowframe.
struct RFFileAccess {
    int (*saveAs)(RFRowframe&, RFSaveAsRequest&);
    int (*import)(RFRowframe&, RFImportRequest*);

    // Questions to the user, who may be missing. Any of them may run host code.
    bool (*askSaveAs)(RFInstance&, RFSaveAsInfo&);
    std::optional<std::u16string> (*askImportFile)(RFInstance&);
    bool (*askToGoOn)(RFInstance&, std::u16string_view question);
};
