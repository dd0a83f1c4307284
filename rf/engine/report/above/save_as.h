// The kinds of file that a report can be saved as, and what the model knows of saving and importing.
#pragma once

#include "runtime/export/encoding.h"

#include <optional>
#include <string>

class RFRowframe;
struct RFImportRequest;
struct RFInstance;
struct RFSaveAsRequest;

// The numbers are those that hosts use.
enum class RFSaveAsFormat {
    ask = 0,
    biff2,
    text,
    csv,
    sylk,
    wks,
    wk1,
    dif,
    dbase2,
    dbase3,
    sql,
    clipboard,
    reportFile,
    wmf,
    htmlTable,
    biff5,
    htmlPage,
    xml,
    xslfo,
    pdf,
    biff8,
    emf,
    xlsx,
    xlsb,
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

struct RFSaveAsType {
    RFSaveAsFormat format;
    // Gives what the host gets: mostly the number of rows. A failure leaves an older file as it was.
    int (*save)(RFRowframe&, const RFSaveAsInfo&);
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
