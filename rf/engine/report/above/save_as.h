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

enum class RFSaveAsFormat {
    ask = RF_SAVE_ASK,
    biff2 = RF_SAVE_BIFF2,
    text = RF_SAVE_TEXT,
    csv = RF_SAVE_CSV,
    sylk = RF_SAVE_SYLK,
    wks = RF_SAVE_WKS,
    wk1 = RF_SAVE_WK1,
    dif = RF_SAVE_DIF,
    dbase2 = RF_SAVE_DBASE2,
    dbase3 = RF_SAVE_DBASE3,
    sql = RF_SAVE_SQL,
    clipboard = RF_SAVE_CLIPBOARD,
    reportFile = RF_SAVE_REPORT,
    wmf = RF_SAVE_WMF,
    htmlTable = RF_SAVE_HTML_TABLE,
    biff5 = RF_SAVE_BIFF5,
    htmlPage = RF_SAVE_HTML_PAGE,
    xml = RF_SAVE_XML,
    xslfo = RF_SAVE_XSLFO,
    pdf = RF_SAVE_PDF,
    biff8 = RF_SAVE_BIFF8,
    emf = RF_SAVE_EMF,
    xlsx = RF_SAVE_XLSX,
    xlsb = RF_SAVE_XLSB,
};

// The types that a user gets to choose from.
enum class RFSaveAsChoice { all, common, data, withHeadings };

// One save: what was asked for, completed by the user where it had gaps.
struct RFSaveAsInfo {
    // From the numbers of a host, see include/rowframe/files.h.
    static RFSaveAsInfo of(std::u16string_view file, int type, int encoding);
    int type() const { return hasHeadings ? -int(format) : int(format); }

    std::u16string file;
    RFSaveAsFormat format = RFSaveAsFormat::ask;
    bool hasHeadings = false;
    ShrEncoding encoding = ShrEncoding::none;
    RFSaveAsChoice choice = RFSaveAsChoice::all;
};

enum class RFSaveAsRule : uint8_t {
    asksEncoding = 1 << 0,
    needsAcceptedText = 1 << 1, // the others save the rows as they were before a text that is refused
    givesOne = 1 << 2,          // to the host, not the number of rows
};

struct RFSaveAsType {
    RFSaveAsFormat format;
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
