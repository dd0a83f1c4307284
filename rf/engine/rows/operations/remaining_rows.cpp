#include "rf/engine/rows/operations/remaining_rows.h"

#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/above/save_as.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/changes/known_rows.h"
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
    if (!owner.table || !owner.table->connection.retrieve || owner.instance.isRetrieving ||
        owner.instance.columns->rows().isInPass())
        return true;
    return instance.report->RetrieveMore(true) == 1 && !instance.hasEnded();
}

std::u16string rfMissingRowsNote(const RFInstance& instance) {
    const RFInstance& owner = instance.report->rowOwner().instance;
    const auto* const known = owner.states.find<RFKnownRows>();
    const RFDerivation* const derivation = rfDerivationOf(owner); // its few rows may look complete
    const int rows = derivation ? derivation->sourceRowCount()
                                : owner.columns->primary.rowCount() + owner.columns->filtered.rowCount();
    if (!known || rows == 0)
        return {};
    std::u16string note;
    if (known->areEnded())
        note = rfFormatMessage(u"Only the first %ld rows are here, as their retrieve was ended.", {rows});
    if (known->areUnarranged())
        note += std::u16string(note.empty() ? u"" : u" ") + (owner.columns->filtered.condition
                                                                 ? u"The rows are not filtered, as that was ended."
                                                                 : u"The rows are not sorted, as that was ended.");
    return note;
}

bool rfMayWriteRows(RFInstance& instance) {
    if (!rfRetrieveRemainingRows(instance))
        return false;
    const std::u16string note = rfMissingRowsNote(instance);
    if (note.empty())
        return true;
    RFKnownRows& known = instance.report->rowOwner().instance.states.of<RFKnownRows>();
    if (known.areWanted())
        return true;
    if (rfMayAskUser(instance)) {
        if (!instance.extensions.files.askToGoOn(instance, note + u" Write them?") || instance.hasEnded())
            return false;
        known.noteWanted();
        return true;
    }
    ShrNoteReason(note, ShrFailureKind::cancelled);
    rfShowMessage(instance, note);
    return false;
}
