/*
 * Saves one changed row by calling a database procedure instead of running a built statement. The
 * update first asks whether the table definition leads here for this kind of change, then hands
 * over the row. Rows still waiting are written first, each argument is computed from the row, and
 * the host may preview, stop or skip the call. Values that the procedure returns go into the row
 * through the journal of the shared work, so a failed update can take them back.
 */
#include "rf/data/database/update/update_procedure.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/report/messages.h"
#include "runtime/database/procedure.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

constexpr int32_t kNoMethodError = -5;

// An answer of 0 announces the statement and calls, 1 ends with an error, and 2 leaves the
// procedure uncalled.
enum PreviewAnswer { kCall = 0, kStop = 1, kSkip = 2 };

RFMessage missingMethodMessage(ShrDbStatementKind kind) {
    switch (kind) {
    case ShrDbStatementKind::remove:
        return RFMessage::noDeleteCriterion;
    case ShrDbStatementKind::insert:
        return RFMessage::noInsertCriterion;
    default:
        return RFMessage::noUpdateCriterion;
    }
}

// Null stays null but gets the string type, so the procedure never receives an empty text in its
// place.
RFValue textOf(const RFValue& value) {
    return value.isNull() ? RFValue(RFValueView(RFValueType::string))
                          : RFValue(RFValueView::ofText(value.view().asText()));
}

// The value starts as a null string, and each case that finds no source leaves it so. The argument
// is still passed, which keeps the later ones in their positions.
ShrDbProcedureArgument argumentFor(const RFUpdateWork& work, const RFUpdatedRow& row, const RFMethodArgument& source) {
    ShrDbProcedureArgument argument;
    argument.value = RFValueView(RFValueType::string);
    const RFEvalContext context = {work.report.instance, work.columns, row.index, row.buffer.GetKind()};
    switch (source.kind) {
    case RFMethodArgumentKind::column: {
        if (!work.columns.isColumn(source.column))
            break;
        const RFColumnDef& column = work.columns.columns[source.column];
        argument.value = row.value(source.column, source.version);
        argument.isHexadecimal = column.flags.has(RFColumnFlag::binaryHex);
        // A direction that is neither in nor out sets both flags: the value is sent and then
        // replaced by the returned one.
        argument.isInput = source.direction != RFMethodDirection::out;
        argument.isOutput = source.direction != RFMethodDirection::in;
        argument.wanted = rfWantedFor(column);
        break;
    }
    case RFMethodArgumentKind::expression:
        if (source.expression)
            argument.value = textOf(rfExprEvaluate(*source.expression, context));
        break;
    case RFMethodArgumentKind::compute: {
        RFGob* const object = work.report.FindObjectByName(ShrLower(source.valueName));
        if (!object || object->kind != RFObjectKind::compute)
            break;
        const auto& field = static_cast<const RFComputeGob&>(*object);
        RFShownText buffer;
        // The text as it is shown. Rows that are filtered out have none, so they get the plain value.
        if (row.buffer.GetKind() == RFBufferKind::primary)
            argument.value = RFValueView::ofText(field.GetText(work.report.instance, row.index, buffer));
        else if (field.expression)
            argument.value = textOf(rfExprEvaluate(*field.expression, context));
        break;
    }
    case RFMethodArgumentKind::unused:
        if (work.transaction.driver) // without a driver module, null is sent
            argument.value = RFValueView::ofUnsignedLong(0);
        break;
    default:
        break;
    }
    return argument;
}

// A row that a procedure has inserted has no key yet if the procedure did not return it.
bool hasKnownKey(const RFUpdateWork& work, const RFUpdatedRow& row) {
    // One key value is enough: with two keys of which one is null the row passes, with both null
    // it does not. A table without keys passes too, as there is nothing to check.
    const std::vector<int>& keys = work.builder.identity.keys;
    return keys.empty() || std::ranges::any_of(keys, [&](int key) { return !row.before(key).isNull(); });
}

RFUpdateFailure call(RFUpdateWork& work, const RFUpdatedRow& row, const RFUpdateMethod& method, ShrDbStatementKind kind,
                     std::u16string& sql) {
    // Checked here, because not every database reports that the procedure found no row.
    if (kind != ShrDbStatementKind::insert && !hasKnownKey(work, row))
        return RFUpdateError::refused(u"The row has no key by which it could be found. Retrieve it first.");
    // Row numbers are passed counting from one, so index 0 is given as 1.
    const int32_t answer =
        rfPreviewSql(work.report, RFSqlRequest::update, kind, sql, int(row.buffer.GetKind()), row.index + 1);
    if (answer == kStop)
        return RFUpdateError::stoppedByHost();
    // A skipped row counts as done if the connection still holds. No values are returned and no
    // affected rows are checked.
    if (answer == kSkip)
        return work.runner.checkConnection();
    if (answer == kCall)
        rfNotifyStatement(work.report, work.transaction, ShrDbStatementKind::procedure, sql);

    std::vector<ShrDbProcedureArgument> arguments;
    for (const RFMethodArgument& source : method.arguments)
        arguments.push_back(argumentFor(work, row, source));
    const ShrDbProcedureResult result = ShrDbCallProcedure(work.transaction, method.procedure, arguments);
    if (!result.isDone)
        return RFUpdateError::of(work.transaction);
    // Arguments were added in the order of the method's own, so index i means the same one in both
    // lists. Values are replaced before the row count is checked; after a conflict the journal
    // restores them.
    for (size_t i = 0; i < arguments.size(); ++i) {
        if (arguments[i].isOutput)
            work.journal.replace(row, method.arguments[i].column, arguments[i].value);
    }
    // Only a count of exactly 0 is a conflict, for inserts as well.
    return result.affectedRows == 0 ? RFUpdateFailure(RFUpdateError::conflict(RFMessage::rowChangedBeforeUpdate))
                                    : std::nullopt;
}

} // namespace

// A method without its own definition still counts when the table name is "Stored Procedure" in
// any case. The write is then refused with the message for the missing method.
bool rfIsWrittenByProcedure(const RFTable& table, const RFUpdateMethod& method) {
    return method.isDefined ? method.kind == RFMethodKind::procedure
                            : ShrEqualsIgnoringCase(table.updateTable, u"Stored Procedure");
}

RFUpdateFailure rfWriteByProcedure(RFUpdateWork& work, const RFUpdatedRow& row, const RFUpdateMethod& method,
                                   ShrDbStatementKind kind) {
    if (!method.isDefined) {
        RFUpdateError error = {kNoMethodError, rfLoadMessage(missingMethodMessage(kind))};
        error.tellsEverything = true;
        return error;
    }
    // Waiting rows came earlier, so they must reach the database before the procedure runs. If
    // they fail, it is not called.
    if (RFUpdateFailure failure = work.waiting.writeAll())
        return failure;
    // Gives the same result as a call that affected no row, without trying one.
    if (work.transaction.rules.callsNothingIfUnable && work.stored.writer.dialect().calls == ShrSqlDialect::Calls::none)
        return RFUpdateError::conflict(RFMessage::rowChangedBeforeUpdate);
    // This text serves the preview, the notification and the error. The call itself uses the
    // procedure name and the arguments.
    std::u16string sql = u"execute " + method.procedure + u" ";
    RFUpdateFailure failure = call(work, row, method, kind, sql);
    if (failure)
        failure->sql = sql;
    return failure;
}
