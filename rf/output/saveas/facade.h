// The one way in which a report is saved: the request is completed, then the writer of its type takes over. The writers
// are rows of the save-as types in rf/api/assembly.cpp.
#pragma once

#include "include/rowframe/files.h"
#include "platform/files.h"
#include "rf/engine/report/above/save_as.h"
#include "rf/engine/report/data_work.h"

#include <functional>

// Null for numbers that name no type.
const RFSaveAsType* rfSaveAsType(const RFInstance&, int);

// Asks the user when file or type is missing. False when there is no answer.
bool rfResolveSaveAs(RFInstance& instance, RFSaveAsInfo& info);
// Completes the request like that, then saves. Gives the writer's result, or RF_NOT_CHOSEN.
int rfSaveReportAs(RFRowframe& report, RFSaveAsInfo info);
// The same for a host's record, which may only want to know what the user chooses.
int rfSaveAsRequested(RFRowframe& report, RFSaveAsRequest& request);

// Lives while a writer runs that another thread may end. Once the file is in its place, that is never called cancelled.
class RFFileWork {
public:
    explicit RFFileWork(RFInstance& instance);

private:
    const RFDataWork m_work;
    const CVFileConsent m_consent;
};
// Runs a writer. The log and the host get to know why the file could not be written.
int rfWriteFile(std::u16string_view file, const std::function<int()>& write);

// Writers. A report file that fails gives 0.
int rfSaveAsReportFile(RFRowframe& report, const RFSaveAsInfo& info);
int rfSaveAsPdf(RFRowframe& report, const RFSaveAsInfo& info);
// Leaves the document in the request. 0 for any other type.
int rfSaveAsPdfBlob(RFRowframe& report, RFSaveAsRequest& request);
