/*
 * Deals with rows that have not all come or were not arranged: it fetches the rest, words a note
 * about what is wrong, and asks before such rows are written. In rfMayWriteRows these steps follow
 * each other, and the note is made only after the retrieve. The flaws lie in the row store, so
 * reports that share the rows also share the user's yes. A derived report is judged by the store
 * of its source.
 */
#include "rf/engine/rows/operations/remaining_rows.h"

#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/above/save_as.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/reason.h"

#include <algorithm>

bool rfRowsStayAsTheyCome(const RFInstance& instance) {
    const RFColumnTable& table = *instance.columns;
    const bool areSorted =
        !table.sortKeys.empty() ||
        std::ranges::any_of(instance.report->groups, [](const auto& group) { return !group->sort.empty(); });
    return !areSorted && !table.filtered.condition && table.rows().reports().size() == 1 && !instance.isNestedChild &&
           instance.report->nestedReports.empty();
}

bool rfRetrieveRemainingRows(RFInstance& instance) {
    const RFRowframe& owner = instance.report->rowOwner();
    // True as well while a retrieve or a pass is running. Nothing is started then, and the caller
    // works with the rows that are here.
    if (!owner.table || !owner.table->connection.retrieve || owner.instance.isRetrieving ||
        owner.instance.columns->rows().isInPass())
        return true;
    // The owner of the rows retrieves, but the report that was passed in may have ended meanwhile,
    // so that one is checked.
    return instance.report->RetrieveMore(true) == 1 && !instance.hasEnded();
}

// A crosstab's own rows may look complete.
static RFColumnTable& retrievedTable(const RFInstance& instance) {
    const RFDerivation* const derivation = rfDerivationOf(instance);
    RFColumnTable* const source = derivation ? derivation->sourceTable() : nullptr;
    return source ? *source : *instance.columns;
}

RFRowStore::Flaws& rfFlawsOfRows(const RFInstance& instance) {
    return retrievedTable(instance).rows().flaws;
}

std::u16string rfMissingRowsNote(const RFInstance& instance) {
    const RFColumnTable& table = retrievedTable(instance);
    // Filtered rows were retrieved, too: 80 shown and 20 filtered rows make "the first 100 rows".
    const int rows = table.primary.rowCount() + table.filtered.rowCount();
    if (rows == 0)
        return {};
    std::u16string note;
    if (table.rows().flaws.isPart)
        note = rfFormatMessage(u"Only the first %ld rows are here, as their retrieve was ended.", {rows});
    // Both sentences can stand together. With a filter condition the note speaks of the filter,
    // even if there are sort keys as well.
    if (table.rows().flaws.isUnarranged)
        note += std::u16string(note.empty() ? u"" : u" ") + (instance.columns->owner().filtered.condition
                                                                 ? u"The rows are not filtered, as that was ended."
                                                                 : u"The rows are not sorted, as that was ended.");
    return note;
}

bool rfMayWriteRows(RFInstance& instance) {
    if (!rfRetrieveRemainingRows(instance))
        return false;
    const std::u16string note = rfMissingRowsNote(instance);
    if (note.empty() || rfFlawsOfRows(instance).areWanted)
        return true;
    if (rfMayAskUser(instance)) {
        // The report may end while the question is open, so even a yes counts only if it is still
        // there, and its flaws are not touched before that is known.
        if (!instance.extensions.files.askToGoOn(instance, note + u" Write them?") || instance.hasEnded())
            return ShrNoteReason(note, ShrFailureKind::cancelled), false;
        rfFlawsOfRows(instance).areWanted = true;
        return true;
    }
    ShrNoteReason(note, ShrFailureKind::cancelled);
    rfShowMessage(instance, note);
    return false;
}
