/*
 * Samples the rows of the primary buffer and tells the report's author when a column holds values
 * that its editing control has no words for. Each value is looked up where the control would look:
 * in the entries of a drop-down report, in the column's code table, or among the states of a check
 * box. The scan yields whether anything was found and the first value that was not, and the
 * functions that tell decide from these two whether a doubt is worth raising. A column with a
 * filled drop-down report can pass through two of these checks, one for the report and one for its
 * codes.
 */
#include "rf/engine/objects/columns/unfound_codes.h"

#include "rf/engine/definition/doubts.h"
#include "rf/engine/definition/mistakes.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/columns/item_codes.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "runtime/text/guess.h"

#include <algorithm>

namespace {

struct Codes {
    bool hasFound = false;
    RFValueView missed = {}; // the first one, null for none
};

// Knows is called with a value and its row and says whether the control has it. With a list that
// knows A alone, the rows "A", "  " and "X" give hasFound = true and missed = "X".
template <typename Knows>
Codes codesOf(const RFDataBuffer& rows, int column, Knows knows) {
    // A value that first turns up after this many rows goes unnoticed, which keeps the cost
    // bounded for large results.
    constexpr int kEnough = 1000; // rows that say what the others are like
    Codes codes;
    for (int row = 0; row < std::min(rows.rowCount(), kEnough); ++row) {
        const RFValueView code = rows.item(row, column);
        // Blank values count neither as found nor as missed, so a column of nulls and spaces
        // raises no doubt.
        const bool isBlank = code.isNull() || (rfIsText(code.type) && ShrTrim(code.text).empty());
        if (isBlank)
            continue;
        // The loop goes on after a miss, because a later row may still turn hasFound to true, and
        // the callers need both answers.
        if (knows(code, row))
            codes.hasFound = true;
        else if (codes.missed.isNull())
            codes.missed = code;
    }
    return codes;
}

void tellOfList(RFInstance& instance, const RFColumnGob& object, RFDropDownReport& list) {
    const Codes codes = codesOf(instance.columns->primary, object.column,
                                [&](const RFValueView& code, int) { return list.findData(code) >= 0; });
    const RFDropDownSettings& settings = *object.editAs<RFDropDownSettings>();
    const RFColumnTable& table = *list.child().columns;
    // A number of 0 stands for no such column here, so the types are compared only when the list
    // does have its data column.
    const int data = table.numberOf(settings.dataColumn);
    const bool isText = rfIsText(instance.columns->columns[size_t(object.column)].type);
    // Only text against anything else counts as another kind; two different number types do not.
    const bool isOtherKind = data != 0 && rfIsText(table.columns[size_t(data)].type) != isText;
    // A list that knows some of the values and agrees in kind is left alone, as a few stray codes
    // are no sign of a wrong data column.
    if (!codes.missed.isNull() && (!codes.hasFound || isOtherKind))
        rfTellDoubt(rfNestedOwner(instance),
                    rfNameForAuthors(instance, object) + u": The list " + settings.name + u" has " +
                        (codes.hasFound ? u"not all" : u"none") + u" of its values, which are shown as they are. " +
                        u"ddrf.datacolumn=" + ShrNamed(settings.dataColumn) +
                        (isOtherKind ? u" has another type." : u" must hold what this column holds."));
}

std::u16string valuesOf(const RFInstance& instance, const RFColumnGob& object) {
    return u"values=" + ShrNamed(instance.columns->columns[size_t(object.column)].values) +
           u". First stands what people see, and behind \"~t\" what is stored.";
}

// A box and buttons show nothing of a value that they do not know, and so seem to say something else.
void tellOfChoice(RFInstance& instance, const RFColumnGob& object) {
    // Null for buttons, which look their values up in the code table; a box compares with its own
    // settings instead.
    const auto* const box = object.editAs<RFCheckBoxSettings>();
    const Codes codes = codesOf(instance.columns->primary, object.column, [&](const RFValueView& code, int row) {
        if (!box)
            return rfFindCode(instance, object, code.asText()) >= 0;
        // The box compares by row and not by the value handed in. The third state takes part only
        // when it is set, so an empty one makes no value known.
        return rfItemHolds(instance, object, row, box->on) || rfItemHolds(instance, object, row, box->off) ||
               (!box->other.empty() && rfItemHolds(instance, object, row, box->other));
    });
    // One unknown value is enough here, even when all others are known, unlike with the lists.
    if (codes.missed.isNull())
        return;
    rfTellDoubt(rfNestedOwner(instance),
                rfNameForAuthors(instance, object) + u": The database has " + ShrNamed(codes.missed.asText()) +
                    (box ? u", which is neither checkbox.on=" + ShrNamed(box->on) + u" nor checkbox.off=" +
                               ShrNamed(box->off) + u", and is shown " + (box->off.empty() ? u"with" : u"without") +
                               u" a tick. Write what is stored."
                         : u", and no button stands for it: " + valuesOf(instance, object)));
}

// A list that knows nothing of what the column holds would store something else, too.
void tellOfCodes(RFInstance& instance, const RFColumnGob& object) {
    const Codes codes = codesOf(instance.columns->primary, object.column, [&](const RFValueView& code, int) {
        return rfFindCode(instance, object, code.asText()) >= 0;
    });
    // True when the stored value is found among the display texts: with "Open~t1" in the table and
    // "Open" in the database, the two sides were probably written the wrong way round.
    const bool isReversed =
        !codes.missed.isNull() && object.codeTable(instance).findDisplay(codes.missed.asText()) >= 0;
    // A list that allows typing may well hold values outside its table, so there only the reversed
    // case is told. A single known value keeps this quiet in both cases.
    if (!codes.hasFound && !codes.missed.isNull() && (isReversed || !object.edit.has(RFEditOption::allowEdit)))
        rfTellDoubt(rfNestedOwner(instance), rfNameForAuthors(instance, object) + u": The database has " +
                                                 ShrNamed(codes.missed.asText()) +
                                                 u", and the list does not know it: " + valuesOf(instance, object));
}

} // namespace

void rfTellUnfoundCodes(RFInstance& instance) {
    instance.report->forEachObject([&](const RFGob& any) {
        if (any.kind != RFObjectKind::column)
            return;
        const auto& object = static_cast<const RFColumnGob&>(any);
        RFDropDownReport* const list =
            object.edit.has(RFEditOption::autoRetrieve) ? RFDropDownReport::of(instance, object) : nullptr;
        // An empty list would miss every value and prove nothing about its data column, so it is
        // passed over.
        if (list && !list->entries().empty())
            tellOfList(instance, object, *list);
        const RFEditControl& control = object.edit.control();
        const bool hasCodes = !object.codeTable(instance).entries.empty();
        // Buttons without a code table have nothing to be compared with. A box needs no table,
        // since its values are in its settings.
        if (control.isChoice && (!control.hasButtons || hasCodes))
            tellOfChoice(instance, object);
        else if (hasCodes && ((control.isList && !control.listsReport) || rfHasImpliedList(instance, object)))
            tellOfCodes(instance, object);
    });
}
