#include "rf/data/updating.h"

#include "rf/data/patience.h"
#include "rf/data/refused_row.h"
#include "rf/data/retrieving.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/exceptions.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/operations/row_changes.h"

namespace {

constexpr int kDone = 0;
constexpr int kFailed = -1;
constexpr int kRefusedByHost = -9;
constexpr int kTryAgain = -100; // without the row that the user gave up

std::unique_ptr<RFUpdateBase> makeUpdate(RFRowframe& rowframe) {
    for (const RFDataSource& source : rowframe.instance.extensions.dataSources)
        if (auto update = source.makeUpdate(rowframe))
            return update;
    return nullptr;
}

// An update inside another one would write the same rows twice, or report the same failure for ever.
class UpdateMark {
public:
    explicit UpdateMark(RFInstance& instance) : m_instance(instance) { isOn(instance) = true; }
    ~UpdateMark() { isOn(m_instance) = false; }
    static bool& isOn(RFInstance& instance) { return instance.states.of<State>().isOn; }

private:
    struct State {
        bool isOn = false;
    };
    RFInstance& m_instance;
};

int update(RFRowframe& rowframe, bool resetsStatus, bool acceptsText) {
    const RFTable& table = *rowframe.table;
    const bool hasMethod = table.insertMethod.isDefined || table.deleteMethod.isDefined || table.updateMethod.isDefined;
    if (table.updateTable.empty() && !hasMethod) {
        RFTableConnection& connection = rowframe.table->connection;
        connection.errorCode = kFailed;
        connection.errorText = rfLoadMessage(RFMessage::notUpdatable);
        rfShowMessage(rowframe.instance, std::u16string(connection.errorText));
        return kFailed;
    }
    if (acceptsText && !rfAcceptTypedTexts(rowframe.instance))
        return kFailed;
    if (rowframe.FireEvent(RFEventCode::updateStart) != 0)
        return kRefusedByHost;

    const RFPatience patience(rowframe.instance, u"Saving changes");
    if (const auto& pending = rowframe.table->connection.retrieve; pending && pending->blocksUpdates()) {
        rfRetrieveMoreRows(rowframe, true);
        rowframe.instance.stopIfEnded();
    }
    RFUpdateCounts counts;
    bool isDone = false, hasChangedItems = false, isRowByRow = false;
    std::optional<RFRefusedRow> givenUp;
    {
        const auto update = makeUpdate(rowframe);
        if (!update || !update->Prepare())
            return kFailed;
        isDone = update->Run();
        counts = update->counts();
        hasChangedItems = update->hasChangedItems();
        isRowByRow = update->savesRowByRow();
        if (update->givenUp())
            givenUp = *update->givenUp();
        if (resetsStatus)
            update->resetSavedRows();
    }
    if (isDone && resetsStatus && !isRowByRow)
        rowframe.ResetUpdate();
    if (hasChangedItems)
        rfInstanceRowsChanged(rowframe.instance, {RFRowsChange::itemChanged});
    if (isRowByRow && !isDone)
        return RFRetrieveBase::kServiceFailed;
    rowframe.FireEvent(RFEventCode::updateEnd, {counts.inserted, counts.updated, counts.deleted});
    if (givenUp && rfGiveUpChanges(rowframe, *givenUp))
        return kTryAgain;
    return isDone ? kDone : kFailed;
}

} // namespace

int rfUpdateRows(RFRowframe& report, bool resetsStatus, bool acceptsText) {
    RFRowframe& owner = report.RowOwner();
    if (owner.instance.isRetrieving || owner.instance.columns->rows().isInPass() || UpdateMark::isOn(owner.instance))
        return kFailed;
    const UpdateMark mark(owner.instance);
    const RFDataWork work(owner.instance, RFDataWork::Kind::leavesSource); // more rows may be to come
    try {
        int result = kTryAgain;
        while (result == kTryAgain)
            result = update(owner, resetsStatus, acceptsText);
        return result;
    } catch (const RFInvalidObjectException&) {
        return kFailed;
    }
}
