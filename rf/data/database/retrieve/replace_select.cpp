/*
 * Gives a report another select and keeps the table that its updates write to in step with it. A
 * report that has such a table gets the text only after the database has prepared and described it
 * and its columns fit in full; no row is fetched for that. These checks come before the definition
 * is changed, so a select that they refuse leaves the old one in force. The definition is that of
 * the row owner, which is also the report that is checked.
 */
#include "rf/data/database/retrieve/replace_select.h"

#include "include/rowframe.h"
#include "rf/data/database/connection.h"
#include "rf/data/database/retrieve/result_columns.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/exceptions.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/database/select/sql_text.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"

namespace {

constexpr int kDone = 1;

// The select is only described, so its arguments need no values.
std::u16string withPlaceholders(std::u16string_view select, std::span<const RFRetrieveArgument> arguments) {
    std::u16string text(select);
    const std::vector<RFArgumentRef> references =
        rfFindArgumentRefs(select, arguments).value_or(std::vector<RFArgumentRef>());
    const ShrSqlSelectLists lists(select);
    // Goes from the last reference to the first, because each replacement may change the length of
    // the text and so move what stands behind it: in "a = :x and b = :yy" the position of :x still
    // holds once :yy has become "?". The select lists are looked up by the same old positions.
    for (const RFArgumentRef& reference : references | std::views::reverse)
        text.replace(reference.position, reference.length, lists.has(reference.position) ? u"NULL" : u"?");
    return text;
}

// Nothing, and the host has been told, when the database refuses the select or gives other columns.
bool fitsReport(RFRowframe& report, std::u16string_view select) {
    const RFDbContext context = RFDbContext::open(report);
    if (!context)
        return false;
    const auto refuse = [&](RFMessage message, const ShrDbOutcome& outcome) {
        rfReportDbError(report, context.get(),
                        {outcome.status, rfLoadMessage(message, outcome.errorText), std::u16string(select)});
        return false;
    };
    const auto statement = ShrDbPrepare(*context, withPlaceholders(select, report.table->arguments));
    if (!statement)
        return refuse(RFMessage::selectError, *context);
    const std::vector<ShrDbColumn> result = statement->describe();
    if (!statement->succeeded())
        return refuse(RFMessage::selectError, *statement);
    const auto targets = rfMatchColumns(*report.instance.columns, result, *context->connection);
    // More columns than the table fetches are refused as well as fewer, since both leave the match
    // incomplete.
    return (targets && targets->isComplete) || refuse(RFMessage::columnsDiffer, {});
}

} // namespace

int rfReplaceSelect(RFRowframe& report, std::u16string_view select) {
    RFTable& target = *report.rowOwner().table;
    if (!select.data()) // an empty select is allowed, a missing one is an error
        return ShrNoteReason(u"No select was given."), RF_FAILED;
    if (target.kind != RFTableKind::select)
        return ShrNoteReason(u"This report has no select that could be replaced."), RF_FAILED;
    if (!target.arguments.empty() && !rfUsesNewDriver(report))
        return ShrNoteReason(u"This report has arguments: change its rowframe.table.select instead."), RF_FAILED;
    const auto replace = [&] {
        if (target.setSource(RFTableKind::select, select))
            return true;
        return ShrNoteReason(u"The select names an argument that the report does not declare."), false;
    };
    // A report that is not updated needs no check now: the columns are compared when the select runs.
    if (target.updateTable.empty())
        return replace() ? kDone : RF_FAILED;
    try {
        if (!fitsReport(report.rowOwner(), select))
            return RF_FAILED;
    } catch (const RFInvalidObjectException&) {
        return RF_FAILED;
    }
    const std::vector<std::u16string> tables = ShrSqlParseTables(select);
    if (!replace())
        return RF_FAILED;
    // Only a single table is taken over as the one to update. With two, or none, the name is
    // cleared, and a later call then replaces the select without asking the database.
    if (tables.size() != 1)
        target.updateTable.clear();
    else if (!ShrEqualsIgnoringCase(target.updateTable, tables[0]))
        target.updateTable = tables[0];
    return kDone;
}
