// Slots: logins, transactions, retrieving and updating.
#include "rf/api/slots/adapters.h"
#include "rf/api/transactions.h"
#include "rf/data/database/retrieve/arguments.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/host/host_settings.h"

#include <cstring>

namespace RFSemanticFunctions {

int32_t GetDBvendor(RFInstance* instance, char16_t* buffer, int16_t capacity, int32_t* result) {
    return rfSlotCalls(instance, result, rfGetDBvendor, buffer, capacity);
}

int32_t GetDBlogid(RFInstance* instance, char16_t* buffer, int16_t capacity, int32_t* result) {
    return rfSlotCalls(instance, result, rfGetDBlogid, buffer, capacity);
}

int32_t GetDBlogpass(RFInstance* instance, char16_t* buffer, int16_t capacity, int32_t* result) {
    return rfSlotCalls(instance, result, rfGetDBlogpass, buffer, capacity);
}

int32_t GetDBserver(RFInstance* instance, char16_t* buffer, int16_t capacity, int32_t* result) {
    return rfSlotCalls(instance, result, rfGetDBserver, buffer, capacity);
}

int32_t GetDBdatabase(RFInstance* instance, char16_t* buffer, int16_t capacity, int32_t* result) {
    return rfSlotCalls(instance, result, rfGetDBdatabase, buffer, capacity);
}

int32_t GetDBuserid(RFInstance* instance, char16_t* buffer, int16_t capacity, int32_t* result) {
    return rfSlotCalls(instance, result, rfGetDBuserid, buffer, capacity);
}

int32_t GetDBdatabasepass(RFInstance* instance, char16_t* buffer, int16_t capacity, int32_t* result) {
    return rfSlotCalls(instance, result, rfGetDBdatabasepass, buffer, capacity);
}

int32_t GetDBparm(RFInstance* instance, char16_t* buffer, int16_t capacity, int32_t* result) {
    return rfSlotCalls(instance, result, rfGetDBparm, buffer, capacity);
}

int32_t GetDBError(RFInstance* instance, char16_t* buffer, int16_t capacity, int32_t* result) {
    int32_t code = 0;
    const int32_t isDone = rfSlotAnswers(instance, result, [&](RFRowframe& report) {
        code = rfGetDBError(rfHandleOf(report.instance), buffer, capacity);
        return 0;
    });
    if (isDone)
        rfPut(result, code);
    return isDone;
}

int32_t SetTransaction(RFInstance* instance, void* transaction, int32_t* result) {
    return rfSlotCalls(instance, result, rfSetTrans, transaction);
}

int32_t ResetTransaction(RFInstance* instance, int32_t* result) {
    return rfSlotCalls(instance, result, rfResetTrans);
}

int32_t CancelRetrieve(RFInstance* instance, int32_t* result) {
    return rfSlotCalls(instance, result, rfDBCancel);
}

int32_t SetSQLSyntax(RFInstance* instance, RFText statement, int32_t* result) {
    return rfSlotCalls(instance, result, rfSQLSetSyntax, statement);
}

int32_t SetTransactionTexts(RFInstance* instance, RFText database, RFText vendor, RFText databasePassword, RFText logId,
                            RFText logPassword, RFText server, RFText userId, RFText parameters, int32_t* result) {
    return rfSlotDoes(instance,
                      [&](RFRowframe& report) {
                          const RFWindow handle = rfHandleOf(report.instance);
                          rfSetDBdatabase(handle, database);
                          rfSetDBvendor(handle, vendor);
                          rfSetDBdatabasepass(handle, databasePassword);
                          rfSetDBlogid(handle, logId);
                          rfSetDBlogpass(handle, logPassword);
                          rfSetDBserver(handle, server);
                          rfSetDBuserid(handle, userId);
                          const int16_t answer = rfSetDBparm(handle, parameters);
                          if (parameters)
                              rfPut(result, answer);
                      }) ||
           (rfPut(result, RF_NOT_AVAILABLE), false);
}

// The data-source object is ignored, because no driver here can use it.
int32_t SetTransactionTextsEx(RFInstance* instance, RFText database, RFText vendor, RFText databasePassword,
                              RFText logId, RFText logPassword, RFText server, RFText userId, RFText parameters, void*,
                              int32_t* result) {
    return SetTransactionTexts(instance, database, vendor, databasePassword, logId, logPassword, server, userId,
                               parameters, result);
}

int32_t ClearTransactionTexts(RFInstance* instance, RFText source, int32_t option, void*, int32_t* result) {
    const RFText blank = u" ";
    return SetTransactionTexts(instance, blank, blank, blank, blank, blank, blank, blank, blank, result) &&
           rfSlotDoes(instance, [&](RFRowframe& report) {
               RFHostSettings& settings = report.instance.states.of<RFHostSettings>();
               settings.dataSource = rfHostText(source);
               settings.dataSourceOption = option;
           });
}

int32_t ObjectGone(RFInstance* instance, int32_t code, int32_t subcode, void*, void* object, int32_t* result) {
    if (code != RF_TYPE_DATA_STORE || subcode != RFM_TRANSACTIONGONE)
        return 1;
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) {
        if (object && report.table->connection.transaction == object)
            rfResetTrans(rfHandleOf(report.instance));
        if (rfLiveReport(instance))
            rfResetNestedTransactions(*instance, object);
        return 0;
    });
}

int32_t Retrieve(RFInstance* instance, int32_t tellsEveryRow, const RFRetrieveArgs* arguments, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) {
        return rfRetrieveForHost(report, tellsEveryRow != 0, arguments ? *arguments : RFRetrieveArgs());
    });
}

int32_t ReselectRow(RFInstance* instance, int32_t row, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) { return report.ReselectRow(row); });
}

int32_t Update(RFInstance* instance, int32_t skipsAccept, int32_t keepsStatus, int32_t* result) {
    return rfSlotAnswers(instance, result,
                         [&](RFRowframe& report) { return report.Update(!keepsStatus, !skipsAccept); });
}

int32_t GetSQLSyntax(RFInstance* instance, const char16_t** statement) {
    return rfSlotGives(instance, statement,
                       [&](RFRowframe& report) { return rfSQLGetSyntax(rfHandleOf(report.instance)); });
}

int32_t GetUpdateRow(RFInstance* instance, int32_t* row, int16_t* rows) {
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        rfPut(row, rfUpdateSQLGetRow(rfHandleOf(report.instance)));
        rfPut(rows, rfUpdateSQLGetQ(rfHandleOf(report.instance)));
    });
}

int32_t GetSQLText(RFInstance* instance, char16_t** select, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) {
        const std::optional<std::u16string> text = report.GetSQLText();
        rfPutOwn(select, text ? rfNewHostText(*text) : nullptr);
        return text ? 0 : RF_FAILED;
    });
}

int32_t SetSQLSelect(RFInstance* instance, RFText select, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) { return report.SetSQLSelect(rfHostText(select)); });
}

} // namespace RFSemanticFunctions

namespace RFExternalFunctions {

int32_t GetDBErrorLength(RFInstance* instance, int16_t* length) {
    return rfSlotMeasures(instance, length, rfGetDBErrorLength);
}

int32_t GetDBvendorLength(RFInstance* instance, int16_t* length) {
    return rfSlotMeasures(instance, length, rfGetDBvendorLength);
}

int32_t GetDBlogidLength(RFInstance* instance, int16_t* length) {
    return rfSlotMeasures(instance, length, rfGetDBlogidLength);
}

int32_t GetDBlogpassLength(RFInstance* instance, int16_t* length) {
    return rfSlotMeasures(instance, length, rfGetDBlogpassLength);
}

int32_t GetDBserverLength(RFInstance* instance, int16_t* length) {
    return rfSlotMeasures(instance, length, rfGetDBserverLength);
}

int32_t GetDBdatabaseLength(RFInstance* instance, int16_t* length) {
    return rfSlotMeasures(instance, length, rfGetDBdatabaseLength);
}

int32_t GetDBuseridLength(RFInstance* instance, int16_t* length) {
    return rfSlotMeasures(instance, length, rfGetDBuseridLength);
}

int32_t GetDBdatabasepassLength(RFInstance* instance, int16_t* length) {
    return rfSlotMeasures(instance, length, rfGetDBdatabasepassLength);
}

int32_t GetDBparmLength(RFInstance* instance, int16_t* length) {
    return rfSlotMeasures(instance, length, rfGetDBparmLength);
}

int32_t IsUpdatable(RFInstance* instance, int32_t* flag) {
    return rfSlotGives(instance, flag, [&](RFRowframe& report) {
        const RFTable& table = *report.table;
        return !table.updateTable.empty() || table.insertMethod.isDefined || table.updateMethod.isDefined ||
               table.deleteMethod.isDefined;
    });
}

int32_t GetTableKind(RFInstance* instance, int32_t* kind) {
    return rfSlotAnswers(instance, kind, [&](RFRowframe& report) { return int(report.table->kind); });
}

int32_t GetTableKindCode(RFInstance* instance, int32_t* code) {
    return rfSlotAnswers(
        instance, code, [&](RFRowframe& report) { return int(report.table->kind); }, int(RFTableKind::none));
}

int32_t BuildRetrieveArgs(RFInstance* instance, const char16_t* const* texts, int32_t count,
                          RFRetrieveArgs** arguments) {
    if (!texts || !arguments || count <= 0)
        return 0;
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        *arguments = nullptr;
        if (size_t(count) != report.table->arguments.size())
            return;
        static_assert(sizeof(RFRetrieveArgs) == sizeof(RFTextList));
        void* block = rfNewHostList({texts, size_t(count)});
        *arguments = static_cast<RFRetrieveArgs*>(block);
    });
}

int32_t FreeRetrieveArgs(RFInstance* instance, RFRetrieveArgs* arguments) {
    FreeBlock(instance, arguments);
    return rfLiveReport(instance) != nullptr;
}

} // namespace RFExternalFunctions
