// What a report has rooms above the model do for it.
#include "rf/engine/definition/table/table.h"
#include "rf/engine/query/criteria_sql.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/above/data_source.h"
#include "rf/engine/report/above/data_table.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/above/printing.h"
#include "rf/engine/report/above/save_as.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/rows/current/typed_text.h"
#include "runtime/reason.h"

int32_t RFRowframe::Relayout(bool isFull) {
    // The height is read after this, since placing the rows is what brings it up to date.
    instance.layout->placeRows(isFull);
    return instance.pages.totalHeight;
}

void RFRowframe::SetViewSize(int32_t width, int32_t height) {
    instance.layout->setViewSize(width, height);
}

int RFRowframe::SaveAs(RFSaveAsRequest& request) {
    return instance.extensions.files.saveAs(*this, request);
}

int RFRowframe::Import(RFImportRequest* request) {
    return instance.extensions.files.import(*this, request);
}

bool RFRowframe::Print(const RFPrintRequest& request) {
    return instance.extensions.print(*this, request);
}

void RFRowframe::UpdatePrintMetrics() {
    if (instance.units.isPrinting || instance.isNestedChild) // a child is shown on the sheets of its owner
        return;
    // The preview is made on the first call that finds the report in preview; later calls only let
    // it follow the settings.
    if (instance.units.isPreview && !instance.preview)
        instance.preview = instance.extensions.makePreview(instance);
    if (instance.preview)
        instance.preview->followSettings();
}

bool RFRowframe::PrintCancel() {
    if (!instance.printJob)
        return false;
    instance.printJob->cancel();
    return true;
}

// The first report in the list of those that show these rows counts as their owner. The list must
// not be empty.
RFRowframe& RFRowframe::rowOwner() const {
    return *instance.columns->rows().reports().front()->instance.report;
}

void RFRowframe::SetTransaction(CVTransaction* transaction) {
    if (!rowOwner().instance.isRetrieving)
        CancelRetrieve();
    instance.stopIfEnded();
    // Both tables get it, because a report that shows the rows of another works on the database
    // through that one. Where the report owns its rows, the two are the same table.
    table->connection.transaction = rowOwner().table->connection.transaction = transaction;
}

std::optional<std::u16string> RFRowframe::GetSQLText() const {
    return rfCurrentSelect(rowOwner().instance);
}

int RFRowframe::Retrieve(bool tellsEveryRow, const std::vector<RFRetrieveValue>* arguments) {
    // In query mode the text still being typed is accepted first; if that fails, nothing is
    // retrieved.
    if (instance.isQueryMode && instance.columns->typed && !rfAcceptText(*this))
        return -1;
    const RFDataRows dataRows(instance);
    const int result = instance.extensions.data.retrieve(*this, tellsEveryRow, arguments);
    // Rows that came from the database end the link to a data table, so that the next Update goes
    // to the database again. A result of 0 rows counts too, while -1 or -9 leaves the link alone.
    // Whether the report has ended is asked before its owner is looked up.
    if (auto* link = result >= 0 && !instance.hasEnded() ? rowOwner().instance.states.find<RFDataTableLink>() : nullptr)
        link->isBound = link->isLinked = false;
    return result;
}

int RFRowframe::RetrieveMore(bool all) {
    if (instance.isQueryMode && !all)
        return 0; // the view shows criteria
    const RFDataRows dataRows(instance);
    return instance.extensions.data.retrieveMore(*this, all);
}

int RFRowframe::CancelRetrieve() {
    const RFDataRows dataRows(instance);
    return instance.extensions.data.cancelRetrieve(*this);
}

int RFRowframe::Update(bool resetsStatus, bool acceptsText) {
    const RFDataRows dataRows(instance);
    RFInstance& owner = rowOwner().instance;
    // The link is kept with the owner of the rows, so a report that shares them saves through it
    // as well. The update of the link takes neither of the two flags.
    if (const auto* link = owner.states.find<RFDataTableLink>(); link && link->isLinked)
        return link->update(owner);
    return instance.extensions.data.update(*this, resetsStatus, acceptsText);
}

int RFRowframe::ReselectRow(int row) {
    // Declared first, so it goes last and spans the whole call.
    const ShrReasonScope call;
    const RFDataRows dataRows(instance);
    const int result = instance.extensions.data.reselectRow(*this, row);
    // Only 0 gets its reason here; other results are passed on as they come.
    if (result == 0)
        call.fail(u"The database does not give the row any more.");
    return result;
}

int RFRowframe::SetSQLSelect(std::u16string_view select) {
    return instance.extensions.data.setSelect(*this, select);
}
