// Rows that are written by procedures of the database.
#include "rf/data/database/retrieve.h"
#include "rf/data/database/update.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "runtime/database/procedure.h"
#include "runtime/database/sql_writer.h"
#include "runtime/text/text.h"

namespace {

constexpr int32_t kNoMethodError = -5;

// An answer other than these three still leads to the call, but without the notice that kCall
// gives.
enum PreviewAnswer { kCall = 0, kStop = 1, kSkip = 2 };

int missingMethodMessage(ShrDbStatementKind kind) {
    switch (kind) {
    case ShrDbStatementKind::remove:
        return 111;
    case ShrDbStatementKind::insert:
        return 112;
    default:
        return 110;
    }
}

// Results of expressions go to the procedure as text, whatever their type. Null stays null and
// does not become a text.
RFValue textOf(const RFValue& value) {
    return value.isNull() ? RFValue(RFValueView(RFValueType::string))
                          : RFValue(RFValueView::ofText(value.view().asText()));
}

} // namespace

// Has three results. True and false mean that the matter is settled here, done or failed. No value
// means that the caller has to write the row with a statement of its own.
std::optional<bool> RFUpdateDbi::byMethod(const Row& row, const RFUpdateMethod& method, ShrDbStatementKind kind) {
    blame(row);
    // The waiting batch goes first, so that the procedure finds the rows that were added before
    // this one.
    if (method.isDefined && method.kind == RFMethodKind::procedure)
        return executeBatch() && callProcedure(row, method, kind);
    // This name marks a report that has no table to write to. Without a method for this kind of
    // change a statement would go to a table called Stored Procedure, so the row is refused with a
    // message.
    if (method.isDefined || !ShrEqualsIgnoringCase(m_table.updateTable, u"Stored Procedure"))
        return std::nullopt;
    m_isPlainMessage = true;
    return fail({kNoMethodError, rfLoadMessage(missingMethodMessage(kind))});
}

ShrDbProcedureArgument RFUpdateDbi::argumentFor(const Row& row, const RFMethodArgument& source) {
    ShrDbProcedureArgument argument;
    // Whatever cannot be found, such as a column out of range or a missing compute, is sent as
    // this null text. The number of arguments stays what the definition says.
    argument.value = RFValueView(RFValueType::string);
    const RFEvalContext context = {m_rowframe.instance, m_columns, row.index, row.buffer.GetKind()};
    switch (source.kind) {
    case RFMethodArgumentKind::column: {
        if (!m_columns.isColumn(source.column))
            break;
        const RFColumnDef& column = m_columns.columns[source.column];
        argument.value = row.buffer.item(row.index, source.column, source.version == RFValueVersion::original);
        argument.isHexadecimal = column.flags.has(RFColumnFlag::binaryHex);
        // Any direction but in and out makes the argument both input and output.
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
        // The name is looked up in lower case, and an object of another kind does not count.
        RFGob* const object = m_rowframe.FindObjectByName(ShrLower(source.valueName));
        if (!object || object->kind != RFObjectKind::compute)
            break;
        const auto& field = static_cast<const RFComputeGob&>(*object);
        RFShownText buffer;
        // What people see of the field, unless the row is out of sight.
        if (row.buffer.GetKind() == RFBufferKind::primary)
            argument.value = RFValueView::ofText(field.GetText(m_rowframe.instance, row.index, buffer));
        else if (field.expression)
            argument.value = textOf(rfExprEvaluate(*field.expression, context));
        break;
    }
    case RFMethodArgumentKind::unused:
        if (m_context->driver) // the classic road sends null
            argument.value = RFValueView::ofUnsignedLong(0);
        break;
    default:
        break;
    }
    return argument;
}

// A new row has none when the procedure that wrote it does not tell.
bool RFUpdateDbi::hasKnownKey(const Row& row) const {
    bool hasKey = false, isKnown = false;
    for (int number = 1; number < m_columns.count(); ++number) {
        if (!m_columns.columns[number].flags.has(RFColumnFlag::key))
            continue;
        hasKey = true;
        // The original value is asked for, so a key that was typed in since does not help. One
        // part is enough: the keys null and 4 are known, null and null are not. A table without
        // key columns passes too.
        isKnown |= !row.buffer.item(row.index, number, true).isNull();
    }
    return isKnown || !hasKey;
}

bool RFUpdateDbi::callProcedure(const Row& row, const RFUpdateMethod& method, ShrDbStatementKind kind) {
    if (m_rules.callsNothingIfUnable && m_context->connection->writer().dialect().calls == ShrSqlDialect::Calls::none)
        return failRow(kMessageRowChanged);
    // This text is for the events and the messages. The call itself goes by method.procedure and
    // its arguments.
    std::u16string sql = u"execute " + method.procedure + u" ";
    blame(row, sql);
    // Not every database tells that the procedure found no row.
    if (kind != ShrDbStatementKind::insert && !hasKnownKey(row))
        return fail({-1, u"The row has no key by which it could be found. Retrieve it first."});
    const int32_t answer = rfPreviewSql(m_rowframe, RFSqlRequest::update, kind, sql, m_blamedBuffer, m_blamedRow);
    // The event may have altered the text, so the row is blamed again with the text as it is now.
    blame(row, sql);
    if (answer == kStop)
        m_errorText = kStoppedByHost;
    // A row that is passed over counts as done, provided that the event has left the connection
    // usable.
    if (answer == kStop || answer == kSkip)
        return answer == kSkip && isConnected();
    if (answer == kCall) {
        rfNotifyStatement(m_rowframe, *m_context, ShrDbStatementKind::procedure, sql);
    }

    // Entry i belongs to method.arguments[i], and the loop over the results relies on that.
    std::vector<ShrDbProcedureArgument> arguments;
    for (const RFMethodArgument& source : method.arguments)
        arguments.push_back(argumentFor(row, source));
    const ShrDbProcedureResult result = ShrDbCallProcedure(*m_context, method.procedure, arguments);
    if (!result.isDone)
        return fail(*m_context);
    for (size_t i = 0; i < arguments.size(); ++i) {
        // Outputs exist for valid columns alone, so the column can be used without another check.
        if (arguments[i].isOutput)
            replaceItem(row, method.arguments[i].column, arguments[i].value);
    }
    // A count of 0 fails. More than one row is accepted here, unlike in checkAffected, as a
    // procedure may write several.
    return result.affectedRows != 0 || failRow(kMessageRowChanged);
}
